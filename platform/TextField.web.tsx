import { type FocusEvent, useRef, useState } from "react";
import { TextInput } from "react-native";
import type { TextFieldProps } from "./TextField";
import { useTypedText } from "./typedText";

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
  const [composing, setComposing] = useState(false);
  const { shown, noteTyped } = useTypedText(value, composing);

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
    setComposing(false);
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
        setComposing(true);
        onComposingChange?.(true);
      }}
      onCompositionEnd={() => {
        setComposing(false);
        onComposingChange?.(false);
      }}
    >
      <TextInput
        {...props}
        editable={editable && !waiting}
        value={shown}
        onChangeText={(text) => {
          noteTyped(text);
          onChangeText?.(text);
        }}
      />
    </div>
  );
}
