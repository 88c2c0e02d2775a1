/*
 * Finds, opens, creates and removes groups over runs of sibling topics. The lookups read a given
 * snapshot, while opening goes by the editor's current one: it looks for a group over exactly the
 * same run and creates one only if there is none, so a repeated call selects the existing group.
 */
import type { GroupRef } from "@velmora/format";
import {
  findExactGroupForRange,
  findInnermostGroupForNodes,
  type SiblingRange,
} from "@velmora/geometry";
import { deleteGroup, type GroupKind, groupsOfKind } from "../../dialogs/groupEdits";
import type { Editor } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { perform } from "./operations";

export function exactGroup(now: EditorSnapshot, kind: GroupKind, range: SiblingRange) {
  return findExactGroupForRange(groupsOfKind(now.document, kind), range);
}

export function enclosingGroup(now: EditorSnapshot, kind: GroupKind, nodeId: string) {
  return findInnermostGroupForNodes(now.document.nodes, groupsOfKind(now.document, kind), [nodeId]);
}

async function createGroup(editor: Editor, kind: GroupKind, range: SiblingRange) {
  const { parentId, startNodeId, endNodeId } = range;
  // Only these three fields are sent, whatever else the range object carries.
  const run = { parentId, startNodeId, endNodeId };
  const { createBoundary, createSummary } = editor.actions;
  return kind === "boundary"
    ? (await editor.resultOf(createBoundary({ ...run, shape: "rounded" })))?.boundaryId
    : (await editor.resultOf(createSummary({ ...run, title: "概要" })))?.summaryId;
}

/** Opens the sheet of the group over exactly this run, creating it if there is none. */
export async function openGroupOver(editor: Editor, kind: GroupKind, range: SiblingRange) {
  const open = (id: string | undefined) => {
    // A creation that gave no result has no id, and then both the selected group and the multiple
    // selection stay as they were.
    if (id) editor.set({ selectedGroup: { kind, id }, multiSelectIds: null });
  };
  const existing = exactGroup(editor.now, kind, range);
  if (existing) open(existing.id);
  else await editor.run(async () => open(await createGroup(editor, kind, range)));
}

export function removeGroup(editor: Editor, group: GroupRef): Promise<boolean> {
  return perform(editor, (actions) => deleteGroup(actions, group));
}
