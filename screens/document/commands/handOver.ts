// The way from one topic's field to the next. Saving the old title and making the new topic take a
// moment, during which a field out of sight holds the focus, and with it the keyboard.
import type { FieldTarget } from "../../dialogs/fieldDrafts";
import type { Editor, Reaction } from "../state/Editor";
import type { TypeAhead } from "../state/editorState";
import { beginEditing, setEditing } from "./inlineEdit";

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
    const typeAhead = { target, text: "", composing: false };
    editor.set({ handingOver: true, pendingEditNodeId: null, typeAhead });
    // Before the old field is told to end: Android hides the keyboard for a blur, not for a move.
    editor.refs.typeAheadInput.current?.restart();
    let nodeId: string | undefined;
    try {
      nodeId = await task();
    } finally {
      editor.set(nodeId ? { pendingEditNodeId: nodeId } : { handingOver: false, typeAhead: null });
    }
  });
}

/** Moving the focus would cut a composition in two, so the topic's field waits for its end. */
function passOn(editor: Editor, { text, composing }: TypeAhead): void {
  setEditing(editor, (edit) => edit && { ...edit, text, composedElsewhere: composing });
}

export function changeTypeAhead(editor: Editor, change: Partial<TypeAhead>): void {
  const { typeAhead: before, handingOver } = editor.now;
  if (!before || before.deaf) return;
  const typeAhead = { ...before, ...change };
  if (typeAhead.text === before.text && typeAhead.composing === before.composing) return;
  editor.set({ typeAhead });
  if (handingOver) editor.fieldDrafts.type(typeAhead.target, typeAhead.text);
  else passOn(editor, typeAhead);
}

/** The field out of sight has lost the focus, as a rule to the topic's own. */
export function leaveTypeAhead(editor: Editor, text: string): void {
  changeTypeAhead(editor, { text, composing: false });
  if (!editor.now.handingOver) editor.set({ typeAhead: null });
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
    if (!typeAhead) return;
    if (typeAhead.text || typeAhead.composing) passOn(editor, typeAhead);
    editor.fieldDrafts.discard(typeAhead.target);
  },
};

export const endTypeAheadWithTyping: Reaction = {
  on: (now) => [now.typing],
  run(editor) {
    if (!editor.now.typing && editor.now.typeAhead) editor.set({ typeAhead: null });
  },
};
