import { TextInput } from "react-native";

/** Whether a text field has the focus. */
export function isTyping(): boolean {
  return TextInput.State.currentlyFocusedInput() != null;
}

/** Android moves the accessibility focus out of hidden views by itself. */
export function releaseHiddenFocus(): void {}
