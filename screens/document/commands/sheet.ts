// The editor's one sheet: how its title and properties forms are committed, discarded and closed.
import type { Editor } from "../state/Editor";
import {
  type EditorSheet,
  type FormSheet,
  hasChanges,
  isForm,
  type PropertiesSheet,
  type TitleSheet,
} from "../state/editorState";
import { isBeyondSaving } from "../state/status";
import { type CommitOptions, commitEditing, sendNodeTitle } from "./inlineEdit";

/** Sets the sheet, and mirrors a form into the journal. A menu leaves the journal alone. */
export function setSheet(editor: Editor, sheet: EditorSheet | null): void {
  const { sheet: before, discarding } = editor.now;
  if (discarding) return;
  if (isForm(sheet) || (!sheet && isForm(before))) {
    editor.host.journal.write(isForm(sheet) && hasChanges(sheet) ? sheet : null, { silent: true });
  }
  editor.set({ sheet });
}

export function closeSheet(editor: Editor): void {
  setSheet(editor, null);
}

export function openTitleSheet(editor: Editor): void {
  const { title } = editor.now.document;
  setSheet(editor, { kind: "title", title, initial: title });
}

export function changeDocumentTitle(editor: Editor, title: string): void {
  const { sheet } = editor.now;
  if (sheet?.kind === "title") setSheet(editor, { ...sheet, title });
}

/** Ends the input in the form's fields, and stores their final texts. */
async function readSheetNative(editor: Editor, sheet: FormSheet): Promise<FormSheet> {
  const { titleInput, propTitleInput, noteInput } = editor.refs;
  const titleField = sheet.kind === "title" ? titleInput : propTitleInput;
  const [title = sheet.title, note] = await Promise.all([
    titleField.current?.endEditing(),
    sheet.kind === "properties" ? noteInput.current?.endEditing() : undefined,
  ]);
  const read = { ...sheet, title, ...(note !== undefined && { note }) };
  setSheet(editor, read);
  return read;
}

async function sendTitle(editor: Editor, { title, initial }: TitleSheet): Promise<boolean> {
  if (title === initial || title === editor.now.document.title) return true;
  return editor.step(editor.actions.renameDocument(title));
}

/** Sends only what the user changed, so that a collaborator's work on the rest stays. */
async function sendProperties(editor: Editor, sheet: PropertiesSheet): Promise<boolean> {
  const { id, title, noteFormat } = sheet;
  const node = () => editor.now.nodesById.get(id);
  if (!(await sendNodeTitle(editor, { id, text: title, initial: sheet.initialTitle })))
    return false;

  const current = node()?.note ?? "";
  const [note, base] =
    sheet.note === sheet.initialNote ? [current, current] : [sheet.note, sheet.initialNote];
  const formatChanged = noteFormat !== sheet.initialNoteFormat;
  if (!formatChanged && note === current && node()) return true;
  const format = formatChanged || noteFormat !== "plain" ? noteFormat : undefined;
  return editor.step(editor.actions.setNodeNote(id, note, format, base));
}

function sheetHoldsInput({ now, fieldDrafts }: Editor): boolean {
  return hasChanges(now.sheet) || fieldDrafts.openFieldsHoldUnsentText();
}

export function closingLosesInput({ now, fieldDrafts }: Editor): boolean {
  return hasChanges(now.sheet) || fieldDrafts.openFormsAreFilled();
}

function withNewBaseline(sheet: FormSheet): FormSheet {
  if (sheet.kind === "title") return { ...sheet, initial: sheet.title };
  const { title, note, noteFormat } = sheet;
  return { ...sheet, initialTitle: title, initialNote: note, initialNoteFormat: noteFormat };
}

/** Closes a sheet that has nothing to send. What was typed and cannot be sent is kept. */
export function putAway(editor: Editor): void {
  const { sheet } = editor.now;
  if (isForm(sheet) && hasChanges(sheet)) editor.set({ sheet: null, recovery: sheet });
  else closeSheet(editor);
}

/** Resolves to true when the sheet holds nothing uncommitted. Else it stays open with its texts. */
export async function commitSheet(
  editor: Editor,
  { close = true, keepKeyboard }: CommitOptions & { close?: boolean } = {},
): Promise<boolean> {
  const { sheet: open, readonly } = editor.now;
  if (!isForm(open) || readonly) {
    if (close || hasChanges(open)) putAway(editor);
    return true;
  }

  const sheet = await readSheetNative(editor, open);
  if (!(await editor.ensureSaved())) return false;
  // The inspector's own fields, such as the speaker note, show their failures themselves.
  if (!(await editor.fieldDrafts.flushOpenFields())) return false;
  if (close && !(await editor.fieldDrafts.submitOpenForms())) return false;
  const sending = sheet.kind === "title" ? sendTitle(editor, sheet) : sendProperties(editor, sheet);
  if (!(await sending) || !(await editor.ensureSaved())) return false;

  setSheet(editor, close ? null : withNewBaseline(sheet));
  if (close && !keepKeyboard) editor.host.dismissKeyboard();
  await editor.host.journal.flushQuietly();
  return true;
}

export function finishSheet(editor: Editor): Promise<boolean> {
  return editor.run(() => commitSheet(editor));
}

/** Commits the inline edit and a changed form, which stays open. For use inside a task. */
export async function commitInput(editor: Editor): Promise<boolean> {
  if (!(await commitEditing(editor))) return false;
  return !sheetHoldsInput(editor) || commitSheet(editor, { close: false });
}

/** Goes on at once when nothing is being typed, else only after that has been committed. */
export async function afterCommit(editor: Editor, proceed: () => unknown): Promise<void> {
  const uncommitted = editor.now.editing !== null || sheetHoldsInput(editor);
  if (!uncommitted || (await editor.run(() => commitInput(editor)))) await proceed();
}

/** For what takes the place of the sheet or of its topic: the forms go too, so they are submitted first. */
export async function afterLeavingSheet(editor: Editor, proceed: () => unknown): Promise<void> {
  const { openFormsAreFilled, submitOpenForms } = editor.fieldDrafts;
  if (!openFormsAreFilled() || (await editor.run(submitOpenForms))) {
    await afterCommit(editor, proceed);
  }
}

async function discardSheetDraft(editor: Editor): Promise<void> {
  editor.set({ discarding: true });
  try {
    editor.host.journal.write(null);
    await editor.host.journal.flush();
    editor.set({ sheet: null, notice: "" });
    // The sheet stays mounted while it slides out, and may be opened again meanwhile.
    editor.fieldDrafts.clearOpenForms();
    editor.host.dismissKeyboard();
  } finally {
    editor.set({ discarding: false });
  }
}

/** The back button, the escape key and a tap outside never drop changes. */
export async function requestSheetClose(editor: Editor): Promise<void> {
  const { busy, sheet, readonly } = editor.now;
  if (busy) return;
  if (!isForm(sheet) || readonly || isBeyondSaving(editor.now)) return putAway(editor);
  await editor.run(async () => {
    await readSheetNative(editor, sheet);
    if (!closingLosesInput(editor)) return discardSheetDraft(editor);
    editor.set({ notice: "修改尚未保存，请点击完成保存，或取消本次修改。" });
  });
}

/** The cancel button drops them without asking. */
export async function cancelSheet(editor: Editor): Promise<void> {
  const { busy, sheet, readonly } = editor.now;
  if (busy) return;
  if (!isForm(sheet) || readonly) return putAway(editor);
  await editor.run(() => discardSheetDraft(editor));
}
