/*
 * Opens, edits and refreshes the properties sheet, which works on copies of a topic's title, note
 * and note format. Opening goes through afterLeavingSheet and ends in inspect, which sets the
 * caret, the view mode and the sheet. Edits replace the sheet and do not touch the document until
 * a commit. Two reactions then keep the sheet in step: one with its topic, the other, when docked,
 * with the selection.
 */
import type { DocumentNode, GroupRef } from "@velmora/format";
import { editableTitle } from "@velmora/markdown";
import type { MarkdownInsertMode } from "../../inspector/markdownToolbar";
import type { Editor, Reaction } from "../state/Editor";
import { hasChanges, type PropertiesSheet } from "../state/editorState";
import { insertIntoNote } from "./markdownInsertion";
import { chooseNode } from "./selection";
import {
  afterCommit,
  afterLeavingSheet,
  closeSheet,
  closingLosesInput,
  commitSheet,
  putAway,
  requestSheetClose,
  setSheet,
} from "./sheet";

/** A first note is written in Markdown; an older one that names no format is plain text. */
export function sheetFor(node: DocumentNode): PropertiesSheet {
  const { id, note = "", noteFormat: own } = node;
  const title = editableTitle(node.title);
  const noteFormat = own ?? (note.trim() ? "plain" : "markdown");
  const baseline = { initialTitle: title, initialNote: note, initialNoteFormat: noteFormat };
  return { kind: "properties", id, title, note, noteFormat, ...baseline };
}

function placeCaret(editor: Editor, offset: number): void {
  editor.refs.noteSelection.current = { start: offset, end: offset };
}

function inspect(editor: Editor, sheet: PropertiesSheet, preferPreview = false) {
  // A reader without the right to edit gets the preview even for an empty note; for others, a
  // blank note opens for writing despite preferPreview.
  const preview = editor.now.readonly || (preferPreview && sheet.note.trim() !== "");
  placeCaret(editor, sheet.note.length);
  editor.set({ notice: "", noteViewMode: preview ? "preview" : "edit" });
  setSheet(editor, sheet);
}

export function showProperties(editor: Editor, sheet: PropertiesSheet, preferPreview = false) {
  chooseNode(editor, sheet.id);
  inspect(editor, sheet, preferPreview);
}

export async function openPropertiesForNodeId(
  editor: Editor,
  nodeId: string | undefined,
  { preferPreview = false } = {},
): Promise<void> {
  if (!nodeId || editor.now.locked) return;
  await afterLeavingSheet(editor, () => {
    // Looked up only after the last sheet has been left, since a commit on the way may have
    // changed or removed the topic.
    const node = editor.now.nodesById.get(nodeId);
    if (node && !editor.now.recovery) showProperties(editor, sheetFor(node), preferPreview);
  });
}

export function properties(editor: Editor): Promise<void> {
  return openPropertiesForNodeId(editor, editor.now.commandNode?.id);
}

export function toggleInspector(editor: Editor): Promise<void> {
  return editor.now.sheet?.kind === "properties" ? requestSheetClose(editor) : properties(editor);
}

export function changeProperties(
  editor: Editor,
  patch: Partial<Pick<PropertiesSheet, "title" | "note" | "noteFormat">>,
): void {
  const { sheet } = editor.now;
  if (sheet?.kind === "properties") setSheet(editor, { ...sheet, ...patch });
}

export function clearNote(editor: Editor): void {
  // The old offsets would point past the end of the emptied note.
  placeCaret(editor, 0);
  changeProperties(editor, { note: "" });
}

export function insertMarkdown(editor: Editor, marker: string, mode: MarkdownInsertMode): void {
  const { sheet } = editor.now;
  if (sheet?.kind !== "properties") return;
  const selection = editor.refs.noteSelection.current;
  const { note, caret } = insertIntoNote(sheet.note, selection, marker, mode);
  placeCaret(editor, caret);
  // The format changes along with the text, as the inserted markers mean nothing in a plain note.
  changeProperties(editor, { note, noteFormat: "markdown" });
}

export function startConnecting(editor: Editor, nodeId: string): Promise<void> {
  return afterCommit(editor, () => {
    closeSheet(editor);
    editor.set({ connectingFromId: nodeId });
  });
}

export function openGroupDetail(editor: Editor, group: GroupRef): Promise<void> {
  return afterLeavingSheet(editor, () => {
    closeSheet(editor);
    editor.set({ selectedGroup: group });
  });
}

/** Without changes, a properties sheet shows its topic as it is now. It goes with its topic. */
export const followInspectedNode: Reaction = {
  on: (now) => [now.nodesById, now.sheet],
  run(editor) {
    const { sheet, nodesById, inspectorDocked } = editor.now;
    if (sheet?.kind !== "properties") return;
    const node = nodesById.get(sheet.id);
    if (!node) {
      // An unchanged docked sheet is left for inspectSelectedNode to move to the next selected
      // topic.
      if (inspectorDocked && !hasChanges(sheet)) return;
      editor.host.dismissKeyboard();
      return putAway(editor);
    }
    if (hasChanges(sheet)) return;
    // A topic that names no format is taken to have the sheet's. Otherwise undefined would differ
    // from "plain" on every run, and each run would set a new sheet, which this reaction itself
    // watches.
    const { note = "", noteFormat = sheet.noteFormat } = node;
    const title = editableTitle(node.title);
    if (title !== sheet.title || note !== sheet.note || noteFormat !== sheet.noteFormat) {
      setSheet(editor, sheetFor(node));
    }
  },
};

/** What was typed for the inspected topic goes there. Its forms keep a text that is refused. */
async function commitInspected(editor: Editor): Promise<boolean> {
  // The open forms go first, while the sheet still belongs to the topic they were filled in for.
  await editor.fieldDrafts.submitOpenForms();
  return commitSheet(editor, { close: false });
}

/**
 * A docked inspector follows the selection, whatever has changed that. A title or a note that cannot
 * be saved stays on screen until it can.
 */
export function inspectSelectedNode(): Reaction {
  // The selected topic for which a commit has already been tried. Without it, a refused commit
  // would start again each time busy ends.
  let committedFor: string | undefined;
  return {
    on: ({ selected, sheet, inspectorDocked, busy }) => [selected, sheet, inspectorDocked, busy],
    run(editor) {
      const { selected, sheet, inspectorDocked, busy } = editor.now;
      const inspected = inspectorDocked && sheet?.kind === "properties" ? sheet : undefined;
      // Once the sheet and the selection agree, or either is missing, a later change of selection
      // may commit again.
      if (!selected || !inspected || inspected.id === selected.id) committedFor = undefined;
      else if (!busy) {
        const mayCommit = committedFor !== selected.id;
        committedFor = selected.id;
        // With A inspected and B selected, the first run commits A's input. When busy ends, the
        // next run does not commit again: it shows B if A has no changes left, and otherwise keeps
        // A on screen.
        if (mayCommit && closingLosesInput(editor)) void editor.run(() => commitInspected(editor));
        else if (!hasChanges(inspected)) inspect(editor, sheetFor(selected));
      }
    },
  };
}
