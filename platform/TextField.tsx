import { type ComponentRef, type Ref, useEffect, useState } from "react";
import { TextInput, type TextInputProps } from "react-native";
import { useTypedText } from "./typedText";

export type TextFieldInstance = ComponentRef<typeof TextInput>;

export interface TextFieldProps extends Omit<TextInputProps, "onEndEditing" | "ref"> {
  ref?: Ref<TextFieldInstance>;
  /** Cannot be entered while an operation runs. On Android, whoever is typing already may go on. */
  waiting?: boolean;
  /** Follows the blur, with the text that the user sees. */
  onEndEditing?(event: { nativeEvent: { text: string } }): void;
  /** Whether an input method is in the middle of a word. */
  onComposingChange?(composing: boolean): void;
}

/** React Native does not report compositions. Unfinished pinyin, zhuyin or English ends in a letter. */
const OPEN_WORD = /[a-zA-Z'\u3105-\u312f]$/;

/** Leaving one field may start an operation, and the next field hears of its focus only after that. */
const FOCUS_ARRIVES_MS = 50;

function useLasting(waiting: boolean): boolean {
  const [lasting, setLasting] = useState(false);
  useEffect(() => {
    if (!waiting) return;
    const timer = setTimeout(() => setLasting(true), FOCUS_ARRIVES_MS);
    return () => {
      clearTimeout(timer);
      setLasting(false);
    };
  }, [waiting]);
  return waiting && lasting;
}

export function TextField({
  value,
  editable = true,
  waiting = false,
  onChangeText,
  onComposingChange,
  selectTextOnFocus,
  onFocus,
  onBlur,
  ...props
}: TextFieldProps) {
  const { shown, noteTyped } = useTypedText(value);
  // While a field has the focus, disabling it would hide the keyboard for good, and allowing it to
  // select its text would do so at the next layout.
  const [focused, setFocused] = useState(false);
  const closed = useLasting(waiting) && !focused;

  return (
    <TextInput
      {...props}
      value={shown}
      editable={editable && !closed}
      selectTextOnFocus={selectTextOnFocus && !focused}
      onChangeText={(text) => {
        noteTyped(text);
        onChangeText?.(text);
        onComposingChange?.(OPEN_WORD.test(text));
      }}
      onFocus={(event) => {
        setFocused(true);
        onFocus?.(event);
      }}
      onBlur={(event) => {
        setFocused(false);
        onBlur?.(event);
      }}
    />
  );
}
