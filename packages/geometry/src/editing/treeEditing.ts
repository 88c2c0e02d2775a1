/*
 * Works out where a dropped topic lands, and which topics lie below another. Placement runs on
 * child lists made by dropNodesOf, while the other queries use a map from id to parent. Each walk
 * remembers the ids it has met, so a cycle of parents cannot hang it.
 */
import type { DocumentNode } from "@velmora/format";
import type { ParentsById } from "../layout/types";
import { childrenByParent } from "../siblings";

export type DropZone = "before" | "after" | "inside";

export interface DropNode {
  id: string;
  /** In sibling order. */
  children: readonly string[];
}

export interface DropPlacement {
  parentId: string;
  /** Counts the new siblings without the moved topic. */
  index: number;
}

export function dropNodesOf(nodes: readonly DocumentNode[]): DropNode[] {
  const children = childrenByParent(nodes);
  return nodes.map(({ id }) => ({
    id,
    children: children.get(id)?.map((child) => child.id) ?? [],
  }));
}

function collectSubtree(topId: string, childrenOf: (id: string) => readonly string[] | undefined) {
  const ids = new Set([topId]);
  // A Set's iterator also visits ids added during the loop, so this reaches every level. Adding a
  // known id changes nothing, which ends a cycle.
  for (const id of ids) for (const child of childrenOf(id) ?? []) ids.add(child);
  return ids;
}

/** The topic and all below it. */
export function subtreeIds(parents: ParentsById, nodeId: string): Set<string> {
  const children = new Map<string | null, string[]>();
  for (const [id, parentId] of Object.entries(parents)) {
    const siblings = children.get(parentId);
    if (siblings) siblings.push(id);
    else children.set(parentId, [id]);
  }
  return collectSubtree(nodeId, (id) => children.get(id));
}

export function isDescendantOrSelf(parents: ParentsById, ancestorId: string, nodeId: string) {
  const climbed = new Set<string>();
  let at: string | null | undefined = nodeId;
  // Stops at a top, at an id without an entry, or on meeting an id again.
  for (; at != null && !climbed.has(at); at = parents[at]) {
    if (at === ancestorId) return true;
    climbed.add(at);
  }
  return false;
}

/** The move that a drop stands for. There is none into the topic's own subtree or beside a top. */
export function placementForDrop(
  nodes: readonly DropNode[],
  draggedId: string,
  targetId: string,
  zone: DropZone,
): DropPlacement | null {
  // For "inside" the target is the new parent. Otherwise it is the topic that lists the target as
  // a child.
  const parent = nodes.find(({ id, children }) =>
    zone === "inside" ? id === targetId : children.includes(targetId),
  );
  const byId = new Map<string, DropNode>();
  for (const node of nodes) byId.set(node.id, node);
  if (!parent || !byId.has(draggedId)) return null;
  // The set includes the dragged topic, so a drop on itself is refused too.
  if (collectSubtree(draggedId, (id) => byId.get(id)?.children).has(targetId)) return null;

  // Removing the topic first keeps the index right: in a, b, c, moving a after c gives 2, not 3.
  const siblings = parent.children.filter((id) => id !== draggedId);
  if (zone === "inside") return { parentId: parent.id, index: siblings.length };
  return { parentId: parent.id, index: siblings.indexOf(targetId) + (zone === "after" ? 1 : 0) };
}
