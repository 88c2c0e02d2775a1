import { type FocusEvent, useLayoutEffect, useRef, useState } from "react";
import { TextInput } from "react-native";
import type { TextFieldProps } from "./TextField";

const NO_BOX = { display: "contents" };

function isField(target: Element): target is HTMLInputElement | HTMLTextAreaElement {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}

/** Adds what the browser's text input lacks: an end of editing, and care for input methods. */
export function TextField({
  value,
  onChangeText,
  onEndEditing,
  onComposingChange,
  selectTextOnFocus,
  waiting = false,
  editable = true,
  ...props
}: TextFieldProps) {
  // Writing a value into the field aborts a composition. So composed text stays as it is until the
  // composition is over and the owner has answered.
  const composing = useRef(false);
  const [composed, setComposed] = useState<string>();

  // A new value is that answer.
  useLayoutEffect(() => {
    if (!composing.current) setComposed(undefined);
  }, [value]);

  function change(text: string) {
    setComposed(composing.current ? text : undefined);
    onChangeText?.(text);
  }

  // At once: react-native-web selects from a timer, and so catches what was typed in between.
  // Like Android, a field that takes the focus by itself starts at the end of its text.
  const neverFocused = useRef(true);
  function placeSelection({ target }: FocusEvent) {
    if (!isField(target)) return;
    const end = target.value.length;
    if (selectTextOnFocus) target.select();
    else if (props.autoFocus && neverFocused.current && target.selectionStart !== null) {
      target.setSelectionRange(end, end);
    }
    neverFocused.current = false;
  }

  function endEditing({ target }: FocusEvent) {
    composing.current = false;
    setComposed(undefined);
    if (isField(target)) {
      onEndEditing?.({ nativeEvent: { text: target.value } });
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the events of the field inside
    <div
      style={NO_BOX}
      onFocus={placeSelection}
      onBlur={endEditing}
      onCompositionStart={() => {
        composing.current = true;
        onComposingChange?.(true);
      }}
      onCompositionEnd={() => {
        composing.current = false;
        onComposingChange?.(false);
      }}
    >
      <TextInput
        {...props}
        editable={editable && !waiting}
        value={value === undefined ? undefined : (composed ?? value)}
        onChangeText={change}
      />
    </div>
  );
}
