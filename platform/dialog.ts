import type { ViewProps } from "react-native";

/** What makes a view a modal dialog. It gets no label here, which would be read in place of its texts. */
export function dialogProps(_name: string | undefined, modal: boolean): ViewProps {
  return { role: "dialog", "aria-modal": modal };
}

/** Android keeps the focus out of hidden views by itself. Gives the function that lets go. */
export function holdFocusInDialog(): () => void {
  return () => {};
}
