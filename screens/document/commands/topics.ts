/*
 * Carries out what the user does to topics: selecting, editing, adding, deleting, folding, moving
 * and linking them. Input in progress is settled first: selecting and the menu go through
 * afterLeavingSheet, folding through afterCommit, deleting commits within its own task, and adding
 * always hands the typing over through handOverEditing, as editing does when something is being
 * typed. The remaining commands pass an action on to perform or performAndSelect.
 */
import type { DocumentNode, Point } from "@velmora/format";
import type { Editor } from "../state/Editor";
import type { ActionsSheet } from "../state/editorState";
import { canHaveSibling } from "../state/status";
import { showSelection } from "./camera";
import { beginEditing, commitEditing } from "./inlineEdit";
import { perform, performAndSelect } from "./operations";
import { chooseNode } from "./selection";
import {
  afterCommit,
  afterLeavingSheet,
  closeSheet,
  closingLosesInput,
  commitInput,
  commitSheet,
  setSheet,
} from "./sheet";
import { handOverEditing } from "./typeAhead";

export async function selectNode(editor: Editor, { id }: DocumentNode): Promise<void> {
  const { locked, selected } = editor.now;
  // Selecting the same topic again returns here, so its open forms are left as they are.
  if (locked || selected?.id === id) return;
  await afterLeavingSheet(editor, () => chooseNode(editor, id));
}

/** Commits and closes whatever is being typed, for typing to go on in a topic. */
async function makeWayForEditing(editor: Editor): Promise<boolean> {
  const options = { keepKeyboard: true };
  // With nothing to lose the sheet goes at once, and commitSheet then finds no form and resolves
  // to true without saving. A sheet with input stays until its commit has succeeded.
  if (!closingLosesInput(editor)) closeSheet(editor);
  return (await commitSheet(editor, options)) && commitEditing(editor, options);
}

export async function editNode(editor: Editor, node: DocumentNode | undefined): Promise<void> {
  const { readonly, locked, editing } = editor.now;
  if (!node || readonly || locked || editing?.id === node.id) return;
  if (editing || closingLosesInput(editor)) {
    // The task resolves to undefined when the commit fails. No new title is opened then, and the
    // old input stays where it is.
    await handOverEditing(editor, { kind: "topic", id: node.id }, async () =>
      (await makeWayForEditing(editor)) ? node.id : undefined,
    );
    return;
  }
  closeSheet(editor);
  // The view may hold an older copy of the topic, so the present one is looked up and the copy is
  // only the fallback.
  beginEditing(editor, editor.now.nodesById.get(node.id) ?? node);
}

async function addAndEdit(editor: Editor, kind: "child" | "sibling", id: string): Promise<void> {
  if (editor.now.readonly || editor.now.recovery) return;
  await handOverEditing(editor, { kind, id }, async () => {
    if (!(await makeWayForEditing(editor))) return undefined;
    // Taken after the input was committed and before the topic is made, so the ids in it tell an
    // added topic from the old ones.
    const { actions, now: before } = editor;
    const result = await editor.resultOf(
      kind === "child" ? actions.addChild(id) : actions.addSibling(id),
    );
    if (result) {
      editor.host.giveSelectionFeedback();
      return result.nodeId;
    }
    // When only the write failed, the topic is on screen, and takes what was typed for it.
    const { document, typeAhead } = editor.now;
    // If a and b were there before and a, b and c are now, `added` is c and `another` is
    // undefined. Two new topics leave it open which one is ours, so neither is taken.
    const [added, another] = document.nodes.filter((node) => !before.nodesById.has(node.id));
    const isOurs =
      added &&
      !another &&
      added.parentId === (kind === "child" ? id : before.nodesById.get(id)?.parentId);
    // Without typed text there is nothing to rescue, and undefined ends the handover.
    return typeAhead?.text && isOurs ? added.id : undefined;
  });
}

export async function addChild(editor: Editor): Promise<void> {
  const node = editor.now.commandNode;
  if (node) await addAndEdit(editor, "child", node.id);
}

export async function addSibling(editor: Editor): Promise<void> {
  const node = editor.now.commandNode;
  if (!node || !canHaveSibling(editor.now, node)) return;
  await addAndEdit(editor, "sibling", node.id);
}

export async function deleteSelected(editor: Editor, node: DocumentNode): Promise<void> {
  const { document, readonly, recovery } = editor.now;
  if (node.id === document.rootId || readonly || recovery) return;
  await editor.run(async () => {
    // A failed commit stops the deletion, so no typed text goes down with the topic.
    if (!(await commitInput(editor))) return;
    const result = await editor.resultOf(editor.actions.deleteNode(node.id));
    if (!result) return;
    // The action's own choice comes first, then the parent, then the root, so the selection does
    // not stay on the deleted topic.
    chooseNode(editor, result.nodeId ?? node.parentId ?? document.rootId);
    // commitInput leaves a form open, and that form may belong to the topic that is gone.
    closeSheet(editor);
  });
}

export async function toggleCollapse(editor: Editor, { id }: DocumentNode): Promise<void> {
  if (editor.now.locked) return;
  await afterCommit(editor, () => {
    // Read after the commit and not before it, so folds that changed meanwhile are kept.
    const collapsed = new Set(editor.now.collapsedIds);
    // `delete` reports whether the id was there. From {a, b}, toggling b gives {a}, and toggling c
    // gives {a, b, c}.
    if (!collapsed.delete(id)) collapsed.add(id);
    editor.set({ notice: "" });
    // Selecting the toggled topic keeps the selection from vanishing inside a branch that has just
    // been folded.
    editor.host.view.update({ collapsedIds: [...collapsed], selectedId: id });
  });
}

export async function openNodeMenu(
  editor: Editor,
  node: DocumentNode | undefined,
  scope: ActionsSheet["scope"] = "node",
): Promise<void> {
  if (!node || editor.now.locked) return;
  await afterLeavingSheet(editor, () => {
    editor.set({ notice: "" });
    chooseNode(editor, node.id);
    showSelection(editor);
    setSheet(editor, { kind: "actions", nodeId: node.id, scope });
  });
}

export async function moveNode(editor: Editor, nodeId: string, parentId: string, index: number) {
  if (editor.now.locked) return;
  await performAndSelect(
    editor,
    (actions) => actions.moveNodeToParent(nodeId, parentId, index),
    nodeId,
  );
}

export async function offsetNode(editor: Editor, nodeId: string, offset: Point) {
  if (editor.now.locked) return;
  await performAndSelect(editor, (actions) => actions.setNodeCanvasOffset(nodeId, offset), nodeId);
}

/** Ends the drawing of a relation at this topic. */
export async function completeConnect(editor: Editor, toId: string): Promise<void> {
  const fromId = editor.now.connectingFromId;
  // Cleared before the check, so ending on the starting topic cancels the drawing and creates
  // nothing.
  editor.set({ connectingFromId: null });
  if (!fromId || fromId === toId) return;
  await performAndSelect(editor, (actions) => actions.createRelation(fromId, toId), toId);
}

export const undo = (editor: Editor) => performAndSelect(editor, (actions) => actions.undo());
export const redo = (editor: Editor) => performAndSelect(editor, (actions) => actions.redo());

export const duplicateSubtree = (editor: Editor, { id }: DocumentNode) =>
  performAndSelect(editor, (actions) => actions.duplicateSubtree(id));

export const cutSubtree = (editor: Editor, { id }: DocumentNode) =>
  performAndSelect(editor, (actions) => actions.cutSubtree(id));

export const copySubtree = (editor: Editor, { id }: DocumentNode) =>
  perform(editor, (actions) => actions.copySubtree(id));

export const pasteSubtree = (editor: Editor, { id }: DocumentNode) =>
  performAndSelect(editor, (actions) => actions.pasteSubtree(id));
