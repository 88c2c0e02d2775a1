import { type ComponentRef, type Ref, useLayoutEffect, useState } from "react";
import { TextInput, type TextInputProps } from "react-native";

export type TextFieldInstance = ComponentRef<typeof TextInput>;

export interface TextFieldProps extends Omit<TextInputProps, "onEndEditing" | "ref"> {
  ref?: Ref<TextFieldInstance>;
  /** Cannot be entered while an operation runs. On Android, who is typing already may go on. */
  waiting?: boolean;
  /** Follows the blur, with the text that the user sees. */
  onEndEditing?(event: { nativeEvent: { text: string } }): void;
  /** Whether an input method is in the middle of a word. */
  onComposingChange?(composing: boolean): void;
}

/** React Native does not report compositions. Unfinished pinyin, zhuyin or English ends in a letter. */
const OPEN_WORD = /[a-zA-Z'\u3105-\u312f]$/;

/**
 * React Native writes `value` over whatever was typed if it is another text in the very next commit.
 * That moves the caret and ends a composition. But what an overlay shows comes one or more commits
 * later, so the field goes on with the typed text until its owner has answered.
 */
function useTypedText(value: string | undefined) {
  const [typed, setTyped] = useState<{ text: string; over: string }>();
  const unanswered = typed?.over === value ? typed : undefined;
  if (typed && !unanswered) setTyped(undefined);

  useLayoutEffect(() => {
    if (!unanswered) return;
    // Runs after every commit that follows from the change. An owner who still has the old text by
    // then has refused the new one.
    let mayAnswer = true;
    void Promise.resolve().then(() => mayAnswer && setTyped(undefined));
    return () => {
      mayAnswer = false;
    };
  }, [unanswered]);

  return {
    shown: unanswered?.text ?? value,
    noteTyped(text: string) {
      if (value !== undefined) setTyped({ text, over: value });
    },
  };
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

  return (
    <TextInput
      {...props}
      value={shown}
      editable={editable && (focused || !waiting)}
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
