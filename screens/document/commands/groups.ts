import type { GroupRef } from "@velmora/format";
import {
  findExactGroupForRange,
  findInnermostGroupForNodes,
  type SiblingRange,
} from "@velmora/geometry";
import type { Editor } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { perform } from "./operations";

type Kind = GroupRef["kind"];

function groupsOf({ document }: EditorSnapshot, kind: Kind) {
  return document.groups?.[kind === "boundary" ? "boundaries" : "summaries"] ?? [];
}

export function exactGroup(now: EditorSnapshot, kind: Kind, range: SiblingRange) {
  return findExactGroupForRange(groupsOf(now, kind), range);
}

export function enclosingGroup(now: EditorSnapshot, kind: Kind, nodeId: string) {
  return findInnermostGroupForNodes(now.document.nodes, groupsOf(now, kind), [nodeId]);
}

async function createGroup(editor: Editor, kind: Kind, range: SiblingRange) {
  const { parentId, startNodeId, endNodeId } = range;
  const run = { parentId, startNodeId, endNodeId };
  const { createBoundary, createSummary } = editor.actions;
  return kind === "boundary"
    ? (await editor.resultOf(createBoundary({ ...run, shape: "rounded" })))?.boundaryId
    : (await editor.resultOf(createSummary({ ...run, title: "概要" })))?.summaryId;
}

/** Opens the sheet of the group over exactly this run, creating it if there is none. */
export async function openGroupOver(editor: Editor, kind: Kind, range: SiblingRange) {
  const open = (id: string | undefined) => {
    if (id) editor.set({ selectedGroup: { kind, id }, multiSelectIds: null });
  };
  const existing = exactGroup(editor.now, kind, range);
  if (existing) open(existing.id);
  else await editor.run(async () => open(await createGroup(editor, kind, range)));
}

export function removeGroup(editor: Editor, { kind, id }: GroupRef): Promise<boolean> {
  return perform(editor, (actions) =>
    kind === "boundary" ? actions.deleteBoundary(id) : actions.deleteSummary(id),
  );
}
