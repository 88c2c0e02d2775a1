/*
 * Lets the user write a topic's note or read it drawn as Markdown. The text lives in the parent's
 * draft: the editor, the task boxes and the toolbar all report changes upward and redraw from what
 * comes back. The input field may hold text that the draft does not have yet, so leaving the
 * editor first ends the field's editing and takes over its final text. The caret is shared with
 * the parent through noteSelectionRef.
 */
import { hasMarkdownOrMathSyntax, toggleMarkdownTaskAtLine } from "@velmora/markdown";
import {
  Chip,
  ChipRow,
  ConfirmedTextInput,
  fieldLook,
  SectionLabel,
  SheetButton,
  surfaces,
} from "@velmora/ui";
import { useDeferredValue, useState } from "react";
import { Keyboard, StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "../dialogs/dialogStyles";
import type { DraftInputs } from "./inspectorProps";
import { MarkdownPreview } from "./MarkdownPreview";
import { MARKDOWN_TOOLBAR_ITEMS, type NoteSelection } from "./markdownToolbar";
import { testIds } from "./testIds";

const PLACEHOLDERS = {
  markdown: "补充想法、背景、待办或 $LaTeX$ 公式（支持 Markdown）…",
  plain: "补充纯文本备注…",
};

export function NoteArea(props: DraftInputs) {
  const { frame, readonly } = props;
  // A read-only note is previewed whatever the view mode says, so the editor is not mounted for
  // it.
  const previewing = readonly || props.noteViewMode === "preview";
  return (
    <>
      <ModeRow {...props} previewing={previewing} />
      <FormatHint {...props} />
      {previewing ? <NotePreview {...props} /> : <NoteEditor {...props} />}
      {!props.compact && (
        <Text style={frame.styles.noteHelper}>
          {readonly ? "当前脑图为只读状态。" : "支持 Markdown 与多行记录，点击右上角「完成」保存。"}
        </Text>
      )}
    </>
  );
}

function ModeRow({ frame, readonly, previewing, ...props }: DraftInputs & { previewing: boolean }) {
  const testId = testIds(props.suppressTestIds);

  // The order matters: the field's last text goes into the draft before the mode changes, since
  // the change unmounts the field and its text would go with it.
  async function showPreview() {
    // Null when the preview is already showing. There is then no text to fetch, and only the mode
    // is set.
    const field = props.noteInputRef.current;
    if (field) {
      // A field that cannot end its editing stays open, with its text.
      const note = await field.endEditing().catch(() => undefined);
      // Compared with undefined, because an empty note is a valid result and must still reach the
      // draft.
      if (note === undefined) return;
      // Puts the shared caret at the end, so a note of 12 characters gives 12 to 12. An older
      // position could lie beyond the end of a note that has become shorter.
      props.noteSelectionRef.current = { start: note.length, end: note.length };
      props.onChangeNote(note);
    }
    Keyboard.dismiss();
    props.onChangeNoteViewMode("preview");
  }

  return (
    <View style={own.modes}>
      {!readonly && (
        <Chip
          frame={frame}
          label="编辑备注"
          testID={testId("jor-note-tab-edit")}
          selected={!previewing}
          onPress={() => props.onChangeNoteViewMode("edit")}
          style={own.chip}
        />
      )}
      <Chip
        frame={frame}
        label={readonly ? "Markdown 阅读" : "Markdown 预览"}
        testID={testId("jor-note-tab-preview")}
        selected={previewing}
        onPress={showPreview}
        style={own.chip}
      />
      {!readonly && props.draft.note !== "" && (
        <SheetButton
          frame={frame}
          small
          variant="danger"
          label="清空备注"
          testID={testId("jor-note-clear")}
          onPress={props.onClearNote}
          style={[own.chip, own.clear]}
        />
      )}
    </View>
  );
}

function FormatHint({ frame, readonly, noteFormat, draft, onChangeNoteFormat }: DraftInputs) {
  // The hint shows only for an editable note that is set to plain and yet contains Markdown or
  // formula syntax. Its button changes the format and leaves the text alone.
  if (readonly || noteFormat !== "plain" || !hasMarkdownOrMathSyntax(draft.note)) return null;
  return (
    <View style={[dialogStyles.linkRow, surfaces(frame.colors).inset]}>
      <Text style={[frame.styles.caption, dialogStyles.fill]}>
        当前按纯文本展示，检测到 Markdown / 公式语法
      </Text>
      <SheetButton
        frame={frame}
        small
        label="切换 Markdown"
        onPress={() => onChangeNoteFormat("markdown")}
      />
    </View>
  );
}

function toggleTask({ draft: { note }, onChangeNote }: DraftInputs, lineIndex: number) {
  const toggled = toggleMarkdownTaskAtLine(note, lineIndex);
  // An unchanged text is not reported, so a toggle without effect does not touch the draft.
  if (toggled !== note) onChangeNote(toggled);
}

function NotePreview(props: DraftInputs) {
  const { frame, readonly } = props;
  return (
    <View
      testID={testIds(props.suppressTestIds)("jor-note-preview")}
      style={[frame.styles.noteSurface, props.compact && frame.styles.noteSurfaceCompact]}
    >
      <MarkdownPreview
        frame={frame}
        text={props.draft.note}
        format={props.noteFormat}
        readonly={readonly}
        onToggleTask={(lineIndex) => toggleTask(props, lineIndex)}
        onPressEdit={readonly ? undefined : () => props.onChangeNoteViewMode("edit")}
      />
    </View>
  );
}

/**
 * Edits the raw text, and with Markdown adds the toolbar and a live preview. The field normally
 * controls its own caret; the selection is set from here only after a toolbar insert, until the
 * next typing or caret move.
 */
function NoteEditor(props: DraftInputs) {
  const { frame, draft, noteFormat, noteSelectionRef } = props;
  const testId = testIds(props.suppressTestIds);
  const look = fieldLook(frame, true);
  const markdown = noteFormat === "markdown";
  // Typing goes on behind an inserted marker. The caret waits for the text that holds the marker.
  const [insertion, setInsertion] = useState<{ before: string; caret: NoteSelection }>();
  // Say the note is "ab" when a marker is pressed. While the draft still reads "ab" the caret is
  // left alone, as the new offset may lie outside that text. Once the draft differs, the stored
  // caret is applied.
  const caret = insertion?.before === draft.note ? undefined : insertion?.caret;
  // Formulas take time to set, and typing must not wait for them.
  const previewed = useDeferredValue(draft.note);

  return (
    <>
      {markdown && (
        <ChipRow scroll>
          {MARKDOWN_TOOLBAR_ITEMS.map(({ marker, label, mode }) => (
            <Chip
              key={marker}
              frame={frame}
              label={label}
              accessibilityLabel={`插入 ${label}`}
              waiting={props.busy}
              style={own.chip}
              onPress={() => {
                // Must come before the next line, which reads the selection that the insert leaves
                // in the ref. The draft.note read there is still this render's text, from before
                // the insert.
                props.onInsertMarkdown(marker, mode);
                setInsertion({ before: draft.note, caret: noteSelectionRef.current });
              }}
            />
          ))}
        </ChipRow>
      )}
      <ConfirmedTextInput
        {...look}
        ref={props.noteInputRef}
        testID={testId("jor-note-input")}
        aria-label="节点备注"
        placeholder={PLACEHOLDERS[noteFormat]}
        value={draft.note}
        selection={caret}
        waiting={props.busy}
        onChangeText={(note) => {
          // Lets go of the stored caret. If it stayed, the field would be held at the old offset
          // while the user types on.
          setInsertion(undefined);
          props.onChangeNote(note);
        }}
        onSelectionChange={({ nativeEvent }) => {
          // A caret moved by the user also outranks the stored one. The ref is kept up to date for
          // the next toolbar insert.
          setInsertion(undefined);
          noteSelectionRef.current = nativeEvent.selection;
        }}
        style={[look.style, frame.styles.note, props.compact && frame.styles.noteCompact]}
      />
      {markdown && draft.note.trim() !== "" && (
        <View
          testID={testId("jor-note-live-preview")}
          style={[frame.styles.noteSurface, surfaces(frame.colors).inset, own.livePreview]}
        >
          <SectionLabel frame={frame}>实时预览</SectionLabel>
          <MarkdownPreview
            frame={frame}
            compact
            text={previewed}
            onToggleTask={(lineIndex) => toggleTask(props, lineIndex)}
          />
        </View>
      )}
    </>
  );
}

const own = StyleSheet.create({
  modes: { flexDirection: "row", flexWrap: "wrap", gap: 6 },
  chip: { minHeight: 36, paddingHorizontal: 11 },
  clear: { marginLeft: "auto" },
  livePreview: { gap: 6 },
});
