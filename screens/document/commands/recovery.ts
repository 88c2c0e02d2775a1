// Input that the journal kept and the document never got.
import type { EditorDraft } from "@velmora/storage";
import type { Editor, Reaction } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { setEditing } from "./inlineEdit";
import { showProperties } from "./properties";
import { chooseNode } from "./selection";
import { setSheet } from "./sheet";

type Draft = NonNullable<EditorDraft>;

function isInDocument(draft: Draft, { document, nodesById }: EditorSnapshot): boolean {
  if (draft.kind === "title") return document.title === draft.title;
  const node = nodesById.get(draft.id);
  if (!node) return false;
  if (draft.kind === "node") return node.title === draft.text;
  const sameFormat = !draft.noteFormat || draft.noteFormat === (node.noteFormat ?? "plain");
  return node.title === draft.title && (node.note ?? "") === draft.note && sameFormat;
}

export const offerJournalDraft: Reaction = {
  on: (now) => [now.ready],
  run(editor) {
    const { journal } = editor.host;
    const draft = journal.getSnapshot().value;
    if (!editor.now.ready || !draft) return;
    if (!isInDocument(draft, editor.now)) return editor.set({ recovery: draft });
    journal.write(null, { silent: true });
    void journal.flushQuietly();
  },
};

export function draftText(draft: Draft): string {
  if (draft.kind === "node") return draft.text;
  return draft.kind === "title" ? draft.title : `${draft.title}\n${draft.note}`;
}

const NODE_GONE = {
  node: "原节点已不存在。上次输入仍已保留，请先复制后再丢弃。",
  properties: "原节点已不存在，上次输入仍已保留。",
};

/** A draft names no sheet, and a document opens on its first. Stays put when none has the topic. */
async function turnToSheetOf(editor: Editor, nodeId: string): Promise<boolean> {
  const { sheets, activeSheetId } = editor.now.document;
  const select = (sheetId: string) => editor.step(editor.actions.selectSheet(sheetId));
  for (const { id } of sheets.filter((sheet) => sheet.id !== activeSheetId)) {
    if (!(await select(id))) return false;
    if (editor.now.nodesById.has(nodeId)) return true;
  }
  return editor.now.document.activeSheetId === activeSheetId || select(activeSheetId);
}

export async function restoreInput(editor: Editor): Promise<void> {
  const { recovery: draft, readonly } = editor.now;
  if (!draft || readonly) return;
  if (draft.kind !== "title" && !editor.now.nodesById.has(draft.id)) {
    if (!(await editor.run(() => turnToSheetOf(editor, draft.id)))) return;
    if (!editor.now.nodesById.has(draft.id)) return editor.set({ notice: NODE_GONE[draft.kind] });
  }

  editor.set({ recovery: null, notice: "" });
  if (draft.kind === "title") {
    setSheet(editor, draft);
  } else if (draft.kind === "node") {
    chooseNode(editor, draft.id);
    setEditing(editor, { id: draft.id, text: draft.text, initial: draft.initial });
  } else {
    const initialNoteFormat = editor.now.nodesById.get(draft.id)?.noteFormat ?? "plain";
    const noteFormat = draft.noteFormat ?? initialNoteFormat;
    showProperties(editor, { ...draft, noteFormat, initialNoteFormat });
  }
}

export function discardRecovery(editor: Editor): Promise<boolean> {
  return editor.run(async () => {
    editor.host.journal.write(null);
    await editor.host.journal.flush();
    editor.set({ recovery: null });
  });
}
