/*
 * Computes the new text of a note and its caret for one Markdown insertion, from strings alone;
 * the caller has to store both.
 */
import type { MarkdownInsertMode, NoteSelection } from "../../inspector/markdownToolbar";

const PLACEHOLDERS: Record<string, string> = {
  "**": "重点",
  "*": "斜体",
  "~~": "删除线",
  $: "x^2",
};

/** The note with the selection replaced, and where the caret goes. */
export function insertIntoNote(
  note: string,
  selection: NoteSelection,
  marker: string,
  mode: MarkdownInsertMode,
): { note: string; caret: number } {
  const start = Math.min(Math.max(selection.start, 0), note.length);
  // The end is never before the start, so offsets left over from a longer note still work: 9 to 12
  // in a note of 5 becomes 5 to 5.
  const end = Math.max(start, Math.min(selection.end, note.length));
  const [before, selected, after] = [note.slice(0, start), note.slice(start, end), note.slice(end)];
  const breakBefore = before === "" || before.endsWith("\n") ? "" : "\n";
  const breakAfter = after === "" || after.startsWith("\n") ? "" : "\n";

  const aroundCaret = (head: string, tail = "") => ({
    note: before + head + tail + after,
    caret: start + head.length,
  });
  switch (mode) {
    case "wrap":
      return aroundCaret(marker + (selected || PLACEHOLDERS[marker] || "代码") + marker);
    case "block":
      // The caret stays inside the block: in an empty note the head has 11 characters, so it lands
      // at 11, before the closing line.
      return aroundCaret(`${breakBefore}$$\n${selected || "E = mc^2"}`, `\n$$${breakAfter}`);
    case "line":
      return aroundCaret(breakBefore + marker, selected);
  }
}
