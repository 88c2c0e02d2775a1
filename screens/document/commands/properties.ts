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

export function showProperties(editor: Editor, sheet: PropertiesSheet, preferPreview = false) {
  const preview = editor.now.readonly || (preferPreview && sheet.note.trim() !== "");
  chooseNode(editor, sheet.id);
  placeCaret(editor, sheet.note.length);
  editor.set({ notice: "", noteViewMode: preview ? "preview" : "edit" });
  setSheet(editor, sheet);
}

export async function openPropertiesForNodeId(
  editor: Editor,
  nodeId: string | undefined,
  { preferPreview = false } = {},
): Promise<void> {
  if (!nodeId || editor.now.locked) return;
  await afterCommit(editor, () => {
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
  placeCaret(editor, 0);
  changeProperties(editor, { note: "" });
}

export function insertMarkdown(editor: Editor, marker: string, mode: MarkdownInsertMode): void {
  const { sheet } = editor.now;
  if (sheet?.kind !== "properties") return;
  const selection = editor.refs.noteSelection.current;
  const { note, caret } = insertIntoNote(sheet.note, selection, marker, mode);
  placeCaret(editor, caret);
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

/** A properties sheet goes with its topic. Without changes it shows the topic as it is now. */
export const followInspectedNode: Reaction = {
  on: (now) => [now.nodesById, now.sheet],
  run(editor) {
    const { sheet, nodesById } = editor.now;
    if (sheet?.kind !== "properties") return;
    const node = nodesById.get(sheet.id);
    if (!node) {
      editor.host.dismissKeyboard();
      return putAway(editor);
    }
    if (hasChanges(sheet)) return;
    const { note = "", noteFormat = sheet.noteFormat } = node;
    const title = editableTitle(node.title);
    if (title !== sheet.title || note !== sheet.note || noteFormat !== sheet.noteFormat) {
      setSheet(editor, sheetFor(node));
    }
  },
};
