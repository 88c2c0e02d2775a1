import { TextField, type TextFieldInstance } from "@velmora/platform/TextField";
import { memo, useImperativeHandle, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import { StyleSheet } from "react-native";
import { changeTypeAhead, leaveTypeAhead } from "./commands/typeAhead";
import type { Editor } from "./state/Editor";
import { isForm } from "./state/editorState";

/**
 * Out of sight, it takes what is typed while the next topic is on its way. It follows the editor
 * by itself, since it must have the focus before the next key comes.
 */
export const TypeAheadField = memo(function TypeAheadField({ editor }: { editor: Editor }) {
  const needed = useSyncExternalStore(
    editor.subscribe,
    () => editor.now.typing || isForm(editor.now.sheet),
  );
  const listening = useSyncExternalStore(editor.subscribe, () => editor.now.typeAhead !== null);
  return needed || listening ? <Field editor={editor} listening={listening} /> : null;
});

function Field({ editor, listening }: { editor: Editor; listening: boolean }) {
  const field = useRef<TextFieldInstance>(null);

  useImperativeHandle(
    editor.refs.typeAheadInput,
    () => ({
      restart() {
        field.current?.clear();
        field.current?.focus();
      },
    }),
    [],
  );
  useLayoutEffect(() => {
    if (!listening) field.current?.blur();
  }, [listening]);

  return (
    <TextField
      ref={field}
      testID="jor-type-ahead"
      aria-label="继续输入"
      aria-hidden={!listening}
      tabIndex={-1}
      autoFocus={listening}
      multiline
      caretHidden
      disableFullscreenUI
      onChangeText={(text) => changeTypeAhead(editor, { text })}
      onComposingChange={(composing) => changeTypeAhead(editor, { composing })}
      onEndEditing={({ nativeEvent }) => leaveTypeAhead(editor, nativeEvent.text)}
      style={styles.field}
    />
  );
}

const styles = StyleSheet.create({
  // In the middle, since an input method may show its candidates beside it.
  field: {
    position: "absolute",
    top: "40%",
    left: "40%",
    width: 1,
    height: 1,
    opacity: 0,
    pointerEvents: "none",
  },
});
