import { TextInput } from "react-native";

/** Whether a text field has the focus. */
export function isTyping(): boolean {
  return TextInput.State.currentlyFocusedInput() != null;
}
