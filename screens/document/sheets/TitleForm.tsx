/*
 * Edits the document's title inside the sheet. The text comes from the sheet's state and each
 * change goes back through `changeDocumentTitle`, so the field keeps no copy here. A readonly
 * document gets the same form with a locked field, a close label and no done button.
 */
import { ConfirmedTextInput, fieldLook, SheetHeader } from "@velmora/ui";
import { ScrollView } from "react-native";
import { changeDocumentTitle } from "../commands/sheet";
import type { EditorProps } from "../editorProps";
import type { TitleSheet } from "../state/editorState";
import { SheetNotice } from "./SheetNotice";

export function TitleForm({ sheet, ...props }: EditorProps & { sheet: TitleSheet }) {
  const { editor, now, handlers, layout, frame } = props;
  const { onCancel, onDone } = handlers.sheetHeader;
  // The form stays on screen while its sheet leaves, so whether it is open is read from
  // `now.sheet`, not from the `sheet` prop; both header buttons go dead at that moment.
  const disabled = now.busy || now.sheet?.kind !== "title";
  // The return key runs the same `onDone` as this button.
  const done = {
    label: now.busy ? "保存中" : "完成",
    testID: "jor-sheet-done",
    disabled,
    onPress: onDone,
  };
  return (
    <>
      <SheetHeader
        frame={frame}
        title="文档名称"
        compact={layout.compact}
        leftAction={{
          label: now.readonly ? "关闭" : "取消",
          testID: "jor-sheet-cancel",
          disabled,
          onPress: onCancel,
        }}
        rightAction={now.readonly ? undefined : done}
      />
      <SheetNotice {...props} leaving={now.sheet?.kind !== "title"} />
      <ScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[frame.styles.form, layout.compact && frame.styles.formCompact]}
      >
        <ConfirmedTextInput
          {...fieldLook(frame)}
          ref={editor.refs.titleInput}
          testID="jor-document-title-input"
          aria-label="文档名称"
          autoFocus
          editable={now.sheet?.kind === "title" && !now.readonly}
          waiting={now.busy}
          returnKeyType="done"
          clearButtonMode="while-editing"
          value={sheet.title}
          onChangeText={(title) => changeDocumentTitle(editor, title)}
          onSubmitEditing={() => onDone()}
        />
      </ScrollView>
    </>
  );
}
