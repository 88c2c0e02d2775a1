import type { ComponentRef, Ref } from "react";
import { TextInput, type TextInputProps } from "react-native";

export type TextFieldInstance = ComponentRef<typeof TextInput>;

export interface TextFieldProps extends Omit<TextInputProps, "onEndEditing" | "ref"> {
  ref?: Ref<TextFieldInstance>;
  /** Follows the blur, with the text that the user sees. */
  onEndEditing?(event: { nativeEvent: { text: string } }): void;
  /** Whether an input method is in the middle of a word. */
  onComposingChange?(composing: boolean): void;
}

/** React Native does not report compositions. Unfinished pinyin, zhuyin or English ends in a letter. */
const OPEN_WORD = /[a-zA-Z'\u3105-\u312f]$/;

export function TextField({ onChangeText, onComposingChange, ...props }: TextFieldProps) {
  function change(text: string) {
    onChangeText?.(text);
    onComposingChange?.(OPEN_WORD.test(text));
  }
  return <TextInput {...props} onChangeText={change} />;
}
