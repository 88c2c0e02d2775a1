import type { ComponentRef, Ref } from "react";
import { TextInput, type TextInputProps } from "react-native";

export type TextFieldInstance = ComponentRef<typeof TextInput>;

export interface TextFieldProps extends Omit<TextInputProps, "onEndEditing" | "ref"> {
  ref?: Ref<TextFieldInstance>;
  /** Follows the blur, with the text that the user sees. */
  onEndEditing?(event: { nativeEvent: { text: string } }): void;
}

export function TextField(props: TextFieldProps) {
  return <TextInput {...props} />;
}
