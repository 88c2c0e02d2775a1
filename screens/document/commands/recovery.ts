// Input that the journals kept and the document never got.
import { editableTitle } from "@velmora/markdown";
import type { EditorDraft, FieldText } from "@velmora/storage";
import { GROUP_NAMES } from "../../dialogs/groupEdits";
import type { Editor, Reaction } from "../state/Editor";
import { isWorthOffering, storedTextOf } from "../state/fieldTexts";
import type { EditorSnapshot } from "../state/snapshot";
import { commitEditing, setEditing, withoutEmptyEnd } from "./inlineEdit";
import { sheetFor, showProperties } from "./properties";
import { chooseNode } from "./selection";
import { commitSheet, setSheet } from "./sheet";

/**
 * What the journal can hold: the document's title, the title of a topic ("node"), or a whole
 * properties sheet.
 */
type Draft = NonNullable<EditorDraft>;

/**
 * Tells whether the document already has what the draft says. A draft whose topic is not in
 * nodesById counts as not stored, so that it is still offered.
 */
function isInDocument(draft: Draft, { document, nodesById }: EditorSnapshot): boolean {
  if (draft.kind === "title") return document.title === draft.title;
  const node = nodesById.get(draft.id);
  if (!node) return false;
  const title = editableTitle(node.title);
  if (draft.kind === "node") return withoutEmptyEnd(title) === withoutEmptyEnd(draft.text);
  // A draft without a format agrees with any; a topic without one counts as plain. So a "markdown"
  // draft for a topic that names no format is offered even when the texts are equal.
  const sameFormat = !draft.noteFormat || draft.noteFormat === (node.noteFormat ?? "plain");
  return title === draft.title && (node.note ?? "") === draft.note && sameFormat;
}

export const offerJournalDraft: Reaction = {
  on: (now) => [now.ready],
  run(editor) {
    const { journal } = editor.host;
    const draft = journal.getSnapshot().value;
    if (!editor.now.ready || !draft) return;
    // Only a draft that differs is offered. One that the document already holds is cleared from
    // the journal below, or it would come up again at the next opening.
    if (!isInDocument(draft, editor.now)) return editor.set({ recovery: draft });
    journal.write(null, { silent: true });
    void journal.flushQuietly();
  },
};

/** Not before the document is stored: until then the draft may be the only copy on the device. */
export const dropSettledFieldTexts: Reaction = {
  on: (now) => [now.strandedTexts.length, now.nodesById, now.model.saveState, now.typeAhead],
  run({ now, fieldDrafts }) {
    if (now.model.saveState !== "saved" || now.typeAhead) return;
    for (const draft of now.strandedTexts) {
      if (!isWorthOffering(draft, now)) fieldDrafts.discard(draft);
    }
  },
};

/** For a dialog that was closed by a deletion or a lost right to edit, and not by the user. */
export function offerIfTopicIsGone({ now, fieldDrafts }: Editor, id: string, text: string): void {
  // Stranded as a "child" text, it can be restored by restoreFieldText as the title of a new topic
  // under this id.
  if (now.readonly || !now.nodesById.has(id)) fieldDrafts.strand({ kind: "child", id, text });
}

function draftText(draft: Draft | FieldText): string {
  if ("text" in draft) return draft.text;
  return draft.kind === "title" ? draft.title : `${draft.title}\n${draft.note}`;
}

/** What was typed for a topic in one sheet is offered as one. */
function offeredDrafts({ recovery, strandedTexts }: EditorSnapshot): (Draft | FieldText)[] {
  if (recovery?.kind !== "properties") return recovery ? [recovery] : [];
  // Speaker notes and links have their own field drafts, so they are matched to the recovered
  // sheet by topic id. Those of other topics stay out.
  const isItsOwn = ({ kind, id }: FieldText) =>
    (kind === "speakerNote" || kind === "link") && id === recovery.id;
  return [recovery, ...strandedTexts.filter(isItsOwn)];
}

export function offeredText(now: EditorSnapshot): string {
  return offeredDrafts(now).map(draftText).join("\n");
}

function isFieldText(draft: Draft | FieldText): draft is FieldText {
  // Having a text is not enough: a "node" draft from the journal has one too.
  return draft.kind !== "node" && "text" in draft;
}

function hasItsSubject(draft: Draft | FieldText, now: EditorSnapshot): boolean {
  // Here undefined means that the subject is gone; an empty stored text still counts as a subject.
  if (isFieldText(draft)) return storedTextOf(draft, now) !== undefined;
  return draft.kind === "title" || now.nodesById.has(draft.id);
}

function subjectGone({ kind }: Draft | FieldText): string {
  if (kind === "properties") return "原节点已不存在，上次输入仍已保留。";
  const names: Partial<Record<string, string>> = { ...GROUP_NAMES, relation: "关系线" };
  const subject = names[kind] ?? "节点";
  return `原${subject}已不存在。上次输入仍已保留，请先复制后再丢弃。`;
}

/** A draft names no sheet, and a document opens on its first. Stays put when none has its subject. */
async function turnToSheetOf(editor: Editor, draft: Draft | FieldText): Promise<boolean> {
  const { sheets, activeSheetId } = editor.now.document;
  const select = (sheetId: string) => editor.step(editor.actions.selectSheet(sheetId));
  // Each sheet has to be selected before its topics can be looked up. With A active and the topic
  // on C, this selects B, then C, and stops there.
  for (const { id } of sheets.filter((sheet) => sheet.id !== activeSheetId)) {
    if (!(await select(id))) return false;
    if (hasItsSubject(draft, editor.now)) return true;
  }
  // True says only that no switch failed, not that the subject was found, so restoreInput looks
  // again.
  return editor.now.document.activeSheetId === activeSheetId || select(activeSheetId);
}

async function addTopicFor(editor: Editor, { kind, id }: FieldText): Promise<string | undefined> {
  let nodeId: string | undefined;
  await editor.run(async () => {
    // The new topic is added only to a saved document. After any failure nodeId stays undefined,
    // and the caller restores nothing.
    if (!(await editor.ensureSaved())) return;
    const { addChild, addSibling } = editor.actions;
    nodeId = (await editor.resultOf(kind === "child" ? addChild(id) : addSibling(id)))?.nodeId;
  });
  return nodeId;
}

/** A field that opens takes up its draft by itself. A title moves into the edit of its topic. */
async function restoreFieldText(editor: Editor, draft: FieldText): Promise<void> {
  const { kind, id, text } = draft;
  if (kind === "boundary" || kind === "summary") {
    return editor.set({ selectedGroup: { kind, id } });
  }
  if (kind === "relation") return editor.set({ relationId: id });
  // A "child" or "sibling" text was meant for a topic that does not exist yet, so one is added
  // first. The other kinds name their topic directly.
  const nodeId = kind === "child" || kind === "sibling" ? await addTopicFor(editor, draft) : id;
  const node = nodeId && editor.now.nodesById.get(nodeId);
  if (!node) return;
  if (kind === "speakerNote" || kind === "link") return showProperties(editor, sheetFor(node));
  chooseNode(editor, node.id);
  setEditing(editor, { id: node.id, text, initial: editableTitle(node.title) });
  // Discarded last, when the edit has the text; if no topic could be found or added, the return
  // above leaves the draft in place.
  editor.fieldDrafts.discard(draft);
}

export async function restoreInput(editor: Editor): Promise<void> {
  const { recovery: draft, readonly, editing, sheet } = editor.now;
  if (!draft || readonly) return;
  // The text of a field can be stranded while something else is being typed.
  if (editing || sheet) {
    // What is being typed now is committed before the edit or the sheet is replaced. If that is
    // refused, the offer stays as it was.
    const makeWay = async () => (await commitEditing(editor)) && commitSheet(editor);
    if (!(await editor.run(makeWay))) return;
  }
  if (!hasItsSubject(draft, editor.now)) {
    if (!(await editor.run(() => turnToSheetOf(editor, draft)))) return;
    // The recovery is not cleared here, so the text can still be copied from the offer.
    if (!hasItsSubject(draft, editor.now)) return editor.set({ notice: subjectGone(draft) });
  }

  // From here on the subject is known to exist on the active sheet, so the offer can go before its
  // text is put back.
  editor.set({ recovery: null, notice: "" });
  if (isFieldText(draft)) {
    await restoreFieldText(editor, draft);
  } else if (draft.kind === "title") {
    setSheet(editor, draft);
  } else if (draft.kind === "node") {
    chooseNode(editor, draft.id);
    setEditing(editor, { id: draft.id, text: draft.text, initial: draft.initial });
  } else {
    // The starting format is the topic's own, not the draft's. With a topic that names none and a
    // "markdown" draft, the sheet starts from "plain" and shows the format as changed.
    const initialNoteFormat = editor.now.nodesById.get(draft.id)?.noteFormat ?? "plain";
    const noteFormat = draft.noteFormat ?? initialNoteFormat;
    showProperties(editor, { ...draft, noteFormat, initialNoteFormat });
  }
}

export function discardRecovery(editor: Editor): Promise<boolean> {
  return editor.run(async () => {
    const offered = offeredDrafts(editor.now);
    // Discards exactly what offeredText showed, including the speaker note and link that came
    // along with a properties draft.
    for (const draft of offered.filter(isFieldText)) editor.fieldDrafts.discard(draft);
    await editor.host.fields.flush();
    // Field texts are not kept in the journal, so when nothing else was offered it is left alone.
    if (offered.every(isFieldText)) return;
    editor.host.journal.write(null);
    await editor.host.journal.flush();
    // Comes after the flush, so that the offer stays if clearing the journal throws.
    editor.set({ recovery: null });
  });
}
