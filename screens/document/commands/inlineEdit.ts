import type { DocumentNode } from "@velmora/format";
import { editableTitle, editedTitle, literalTitle } from "@velmora/markdown";
import type { InlineEdit } from "@/map/documentViewInputs";
import type { Editor, Reaction } from "../state/Editor";
import { draftOfEdit } from "../state/editorState";
import { chooseNode } from "./selection";

type Edit = InlineEdit | null;

export interface CommitOptions {
  /** Typing goes on in another field. */
  keepKeyboard?: boolean;
}

/** Sets the inline edit, and mirrors it into the journal. */
export function setEditing(editor: Editor, change: Edit | ((current: Edit) => Edit)): void {
  const before = editor.now.editing;
  const editing = typeof change === "function" ? change(before) : change;
  const draft = draftOfEdit(editing);
  if (draft || before) editor.host.journal.write(draft, { silent: true });
  editor.set({ editing: draft && editing?.untouched ? { ...editing, untouched: false } : editing });
}

export function beginEditing(editor: Editor, { id, title }: DocumentNode): void {
  chooseNode(editor, id);
  const text = editableTitle(title);
  setEditing(editor, { id, text, initial: text, untouched: true });
}

/** On a phone, Enter at the end of a title only adds an empty line. */
export const withoutEmptyEnd = (title: string) => title.replace(/\n\s*$/, "");

/** Gives a topic the title that its field holds, unless it has that already. */
export async function sendNodeTitle(editor: Editor, { id, text, initial }: InlineEdit) {
  if (text === initial) return true;
  const current = editor.now.nodesById.get(id)?.title;
  // The field began with a plain title's text, where the document holds it with escapes.
  const base = current && editableTitle(current) !== current ? literalTitle(initial) : initial;
  const title = editedTitle(base, text);
  return title === current || editor.step(editor.actions.setNodeTitle(id, title, base));
}

/** Resolves to true when nothing of the edit is left uncommitted. Else it stays open with its text. */
export async function commitEditing(editor: Editor, options: CommitOptions = {}): Promise<boolean> {
  const edit = editor.now.editing;
  if (!edit) return true;

  // The field is gone when a collaborator has moved the topic out of sight.
  const typed = (await editor.refs.nodeInput.current?.endEditing()) ?? edit.text;
  const text = typed === edit.initial ? typed : withoutEmptyEnd(typed);
  setEditing(editor, (current) =>
    current?.id === edit.id && current.text !== text ? { ...current, text } : current,
  );
  if (!(await editor.ensureSaved())) return false;
  // It was set aside in the meantime.
  if (!editor.now.editing) return false;

  if (!(await sendNodeTitle(editor, { ...edit, text }))) return false;

  setEditing(editor, null);
  if (!options.keepKeyboard && !editor.now.typeAhead) editor.host.dismissKeyboard();
  // Nothing waits for this: a draft that the document already holds is never offered.
  void editor.host.journal.flushQuietly();
  return true;
}

export async function finishEditing(editor: Editor): Promise<void> {
  if (editor.now.editing) await editor.run(() => commitEditing(editor));
}

/** The text stays in the journal, and is offered in the recovery banner. */
export function setEditAside(editor: Editor): void {
  editor.set({ editing: null, recovery: draftOfEdit(editor.now.editing) });
  editor.host.dismissKeyboard();
}

/** An edit whose topic or whose right to edit has gone could never be committed. */
export const setAsideStrandedEdit: Reaction = {
  on: (now) => [now.editing?.id, now.nodesById, now.readonly],
  run(editor) {
    const { editing, nodesById, readonly } = editor.now;
    if (editing && (readonly || !nodesById.has(editing.id))) setEditAside(editor);
  },
};
