/*
 * Offers plain text or Markdown as the format of the note, with the value and its change handler
 * both supplied by the host; a read-only document shows the choice disabled.
 */
import { SegmentedControl } from "@velmora/ui";
import { type Inspection, Section } from "./Section";

const NOTE_FORMATS = [
  { id: "plain", label: "纯文本" },
  { id: "markdown", label: "Markdown" },
] as const;

export function NoteFormatSection({ frame, readonly, testId, ...note }: Inspection) {
  return (
    <Section frame={frame} title="备注排版格式">
      <SegmentedControl
        frame={frame}
        options={NOTE_FORMATS}
        value={note.noteFormat}
        testIDPrefix={testId("jor-note-format-")}
        disabled={readonly}
        onChange={note.onChangeNoteFormat}
      />
    </Section>
  );
}
