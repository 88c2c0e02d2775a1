// The way from one topic's field to the next. Saving the old title and making the new topic take a
// moment, during which a field out of sight holds the focus, and with it the keyboard. Its text
// always comes after the keys that are held.
import type { FieldTarget } from "../../dialogs/fieldDrafts";
import type { Editor, Reaction } from "../state/Editor";
import type { TypeAhead } from "../state/editorState";
import { isTypingBehindKeys } from "../state/status";
import { beginEditing, setEditing } from "./inlineEdit";

export function beginTypeAhead(editor: Editor, target: FieldTarget): void {
  editor.set({ typeAhead: { target, text: "", composing: false } });
  editor.refs.typeAheadInput.current?.restart();
}

/**
 * Runs a task that leads to the editing of a topic, whose id it resolves to. The chrome stays in
 * its editing form meanwhile.
 */
export function handOverEditing(
  editor: Editor,
  target: FieldTarget,
  task: () => Promise<string | undefined>,
) {
  return editor.run(async () => {
    editor.set({ handingOver: true, pendingEditNodeId: null });
    const earlier = editor.now.typeAhead;
    if (earlier?.deaf) editor.fieldDrafts.discard(earlier.target);
    // Before the old field is told to end: Android hides the keyboard for a blur, not for a move.
    if (!isTypingBehindKeys(editor.now)) beginTypeAhead(editor, target);
    let nodeId: string | undefined;
    try {
      nodeId = await task();
    } finally {
      editor.set(nodeId ? { pendingEditNodeId: nodeId } : { handingOver: false, typeAhead: null });
    }
  });
}

/** Android also types a held Enter or space into the field. */
function textLeft({ text, taken }: TypeAhead): string {
  return taken === undefined ? text : text.slice(taken).replace(/^[\n ]/, "");
}

/** For a key that is to be held: the text that came before it and has reached no title yet, and the rest. */
export function splitTypeAhead(typeAhead: TypeAhead | null, { deaf }: { deaf: boolean }) {
  if (!typeAhead || typeAhead.deaf) return { before: "", rest: typeAhead };
  const { target, text, lead } = typeAhead;
  return {
    before: lead === undefined ? textLeft(typeAhead) : "",
    rest: { target, text, composing: false, taken: text.length, deaf },
  };
}

/** Moving the focus would cut a composition in two, so the topic's field waits for its end. */
function passOn(editor: Editor, typeAhead: TypeAhead): void {
  const text = (typeAhead.lead ?? "") + textLeft(typeAhead);
  setEditing(editor, (edit) => edit && { ...edit, text, composedElsewhere: typeAhead.composing });
}

export function changeTypeAhead(editor: Editor, change: Partial<TypeAhead>): void {
  const before = editor.now.typeAhead;
  if (!before || before.deaf) return;
  const typeAhead = { ...before, ...change };
  if (typeAhead.text === before.text && typeAhead.composing === before.composing) return;
  editor.set({ typeAhead });
  if (typeAhead.lead === undefined) editor.fieldDrafts.type(typeAhead.target, typeAhead.text);
  else passOn(editor, typeAhead);
}

/** The field out of sight has lost the focus, as a rule to the topic's own. */
export function leaveTypeAhead(editor: Editor, text: string): void {
  changeTypeAhead(editor, { text, composing: false });
  const { typeAhead, handingOver } = editor.now;
  if (!typeAhead || handingOver) return;
  if (textLeft(typeAhead) === "") editor.fieldDrafts.discard(typeAhead.target);
  editor.set({ typeAhead: null });
}

/** Waits for the end of the task, because a field that appears while busy cannot take the focus. */
export const editPendingNode: Reaction = {
  on: (now) => [now.pendingEditNodeId, now.nodesById, now.running],
  run(editor) {
    const { pendingEditNodeId, nodesById, running, typeAhead } = editor.now;
    if (!pendingEditNodeId || running) return;
    const node = nodesById.get(pendingEditNodeId);
    editor.set({ handingOver: false, ...(node && { pendingEditNodeId: null }) });
    if (!node) return;
    beginEditing(editor, node);
    if (typeAhead?.deaf) editor.fieldDrafts.discard(typeAhead.target);
  },
};

/** Once nothing is ahead of it, the text goes into the open title. Without one it is offered. */
export const deliverTypeAhead: Reaction = {
  on: (now) => [now.heldKeys.length, now.handingOver, now.running, now.editing?.id],
  run(editor) {
    const { typeAhead, heldKeys, handingOver, running, editing, titleSelected } = editor.now;
    if (!typeAhead || heldKeys.length > 0 || handingOver || running) return;
    if (editing && typeAhead.lead !== undefined) return;
    const hasText = textLeft(typeAhead) !== "" || typeAhead.composing;
    if (editing || !hasText) editor.fieldDrafts.discard(typeAhead.target);
    if (!editing) return editor.set({ typeAhead: null });

    const delivered = { ...typeAhead, lead: titleSelected ? "" : editing.text };
    editor.set({ typeAhead: delivered });
    if (hasText) passOn(editor, delivered);
    else if (editing.composedElsewhere)
      setEditing(editor, { ...editing, composedElsewhere: false });
  },
};
