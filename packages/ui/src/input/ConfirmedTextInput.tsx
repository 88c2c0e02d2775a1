import {
  TextField,
  type TextFieldInstance,
  type TextFieldProps,
} from "@velmora/platform/TextField";
import { type Ref, useEffect, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { createInputSession } from "./inputSession";
import { createTypedHistory } from "./typedHistory";

export interface ConfirmedTextInputHandle {
  /** Ends editing and gives the text to save. Rejects with a sentence for the user. */
  endEditing(): Promise<string>;
}

export interface ConfirmedTextInputProps extends Omit<TextFieldProps, "ref"> {
  ref?: Ref<ConfirmedTextInputHandle>;
}

/**
 * The field for text that gets saved. An input method may still hold the last word when the user
 * taps "done", so the saver awaits `endEditing()` rather than trust its own copy of the text.
 */
export function ConfirmedTextInput({ ref, ...props }: ConfirmedTextInputProps) {
  const value = props.value ?? props.defaultValue ?? "";
  const field = useRef<TextFieldInstance>(null);
  const [session] = useState(() => createInputSession(value));
  const [history] = useState(() => createTypedHistory(session, value));

  useLayoutEffect(() => history.reconcile(value), [history, value]);
  // `autoFocus` may also be given later.
  const mayAutoFocus = useRef(!props.autoFocus);
  useLayoutEffect(() => {
    if (props.autoFocus && mayAutoFocus.current) field.current?.focus();
    mayAutoFocus.current = !props.autoFocus;
  }, [props.autoFocus]);
  useEffect(() => session.dispose, [session]);
  useImperativeHandle(ref, () => {
    const blur = () => {
      if (!field.current) throw new Error("The field is not mounted.");
      field.current.blur();
    };
    return { endEditing: () => session.finish(blur) };
  }, [session]);

  return (
    <TextField
      {...props}
      ref={field}
      disableFullscreenUI
      onFocus={(event) => {
        session.focus();
        props.onFocus?.(event);
      }}
      onChangeText={(text) => {
        history.add(text);
        session.changed(text);
        props.onChangeText?.(text);
      }}
      onBlur={(event) => {
        session.blurred();
        props.onBlur?.(event);
      }}
      onEndEditing={(event) => {
        const { text } = event.nativeEvent;
        history.clear();
        session.ended(text);
        props.onChangeText?.(text);
        props.onEndEditing?.(event);
      }}
    />
  );
}
