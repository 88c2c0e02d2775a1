/*
 * Keeps the topics picked for a batch command. Null means that the mode is off, an empty set that
 * it is on with nothing picked.
 */
import type { BatchOperation } from "@velmora/format";
import type { Editor } from "../state/Editor";
import { perform } from "./operations";

export function startMultiSelect(editor: Editor, nodeId: string): void {
  editor.set({ multiSelectIds: new Set([nodeId]) });
}

export function toggleMultiSelect(editor: Editor, { id }: { id: string }): void {
  if (!editor.now.multiSelectIds) return;
  // Works on a copy, because the current set is part of the snapshot.
  const multiSelectIds = new Set(editor.now.multiSelectIds);
  if (!multiSelectIds.delete(id)) multiSelectIds.add(id);
  editor.set({ multiSelectIds });
}

export function endMultiSelect(editor: Editor): void {
  editor.set({ multiSelectIds: null });
}

export async function applyBatch(editor: Editor, operation: BatchOperation): Promise<void> {
  const nodeIds = [...(editor.now.multiSelectIds ?? [])];
  const done = await perform(editor, (actions) => actions.batchNodes({ nodeIds, operation }));
  // After a deletion the picked ids name no topics; other operations keep them for a further
  // batch.
  if (done && operation.kind === "delete") endMultiSelect(editor);
}
