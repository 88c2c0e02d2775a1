// A boundary or a summary spans a run of siblings, named by the nodes at its two ends.
import type { DocumentGroup, DocumentNode } from "@velmora/format";
import { childrenByParent, siblingsOfParent, withDescendants } from "./siblings";

export interface SiblingRange {
  parentId: string;
  startNodeId: string;
  endNodeId: string;
  /** The siblings from start to end, the unselected ones between them included. */
  count: number;
}

type Nodes = readonly DocumentNode[];
type GroupRange = Pick<DocumentGroup, "parentId" | "startNodeId" | "endNodeId">;

function hasAncestorIn(node: DocumentNode, ids: Set<string>, byId: Map<string, DocumentNode>) {
  const met = new Set([node.id]);
  for (let id = node.parentId; id && !met.has(id); id = byId.get(id)?.parentId) {
    if (ids.has(id)) return true;
    met.add(id);
  }
  return false;
}

/** The run that a selection spans, or null when its topmost nodes are not siblings. */
export function resolveSelectionSiblingRange(
  nodes: Nodes,
  selectedIds: Iterable<string>,
): SiblingRange | null {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const ids = new Set([...selectedIds].filter((id) => id && byId.has(id)));
  const tops = nodes.filter((node) => ids.has(node.id) && !hasAncestorIn(node, ids, byId));
  const parentId = tops[0]?.parentId;
  if (!parentId || tops.some((node) => node.parentId !== parentId)) return null;

  const topIds = new Set(tops.map(({ id }) => id));
  const places = siblingsOfParent(nodes, parentId).flatMap(({ id }, place) =>
    topIds.has(id) ? { id, place } : [],
  );
  const [first, last] = [places[0], places.at(-1)];
  if (!first || !last) return null;
  const count = last.place - first.place + 1;
  return { parentId, startNodeId: first.id, endNodeId: last.id, count };
}

/** The siblings from one end to the other, in order; none when an end is not among them. */
function runOf(siblings: Nodes, { startNodeId, endNodeId }: GroupRange): DocumentNode[] {
  const start = siblings.findIndex(({ id }) => id === startNodeId);
  const end = siblings.findIndex(({ id }) => id === endNodeId);
  if (start < 0 || end < 0) return [];
  return siblings.slice(Math.min(start, end), Math.max(start, end) + 1);
}

function coveredIds(nodes: Nodes, children: Map<string, Nodes>, group: GroupRange): Set<string> {
  const run =
    group.parentId === null
      ? nodes.filter(({ id }) => id === group.startNodeId)
      : runOf(children.get(group.parentId) ?? [], group);
  return withDescendants(
    run.map(({ id }) => id),
    children,
  );
}

/** The group's run with all its descendants, collapsed or not. */
export function collectGroupCoveredIds(nodes: Nodes, group: GroupRange): string[] {
  return [...coveredIds(nodes, childrenByParent(nodes), group)];
}

/** The groups whose run holds the node or one of its ancestors. */
export function groupsCoveringNode<Group extends GroupRange>(
  nodes: Nodes,
  groups: readonly Group[],
  nodeId: string,
): Group[] {
  if (groups.length === 0) return [];
  const children = childrenByParent(nodes);
  return groups.filter((group) => coveredIds(nodes, children, group).has(nodeId));
}

/** A run is fixed by its parent and its two ends, whichever way round they are stored. */
function matchesExactSiblingRange(group: GroupRange, range: SiblingRange): boolean {
  const { parentId, startNodeId: start, endNodeId: end } = range;
  return (
    group.parentId === parentId &&
    ((group.startNodeId === start && group.endNodeId === end) ||
      (group.startNodeId === end && group.endNodeId === start))
  );
}

/** Of a list of boundaries or of summaries, the first that spans exactly the range. */
export function findExactGroupForRange(
  groups: readonly DocumentGroup[],
  range: SiblingRange,
): DocumentGroup | null {
  return groups.find((group) => matchesExactSiblingRange(group, range)) ?? null;
}

/** The group that spans exactly the nodes, else the smallest one that covers them all. */
export function findInnermostGroupForNodes(
  nodes: Nodes,
  groups: readonly DocumentGroup[],
  nodeIds: Iterable<string>,
): DocumentGroup | null {
  const ids = [...nodeIds].filter(Boolean);
  if (ids.length === 0 || groups.length === 0) return null;
  const range = resolveSelectionSiblingRange(nodes, ids);
  const exact = range && findExactGroupForRange(groups, range);
  if (exact) return exact;

  const children = childrenByParent(nodes);
  let innermost: DocumentGroup | null = null;
  let fewest = Number.POSITIVE_INFINITY;
  for (const group of groups) {
    const covered = coveredIds(nodes, children, group);
    if (covered.size >= fewest || !ids.every((id) => covered.has(id))) continue;
    innermost = group;
    fewest = covered.size;
  }
  return innermost;
}

/** Reads like "设计 ～ 测试", in sibling order. `plain` takes the marks out of a title. */
export function formatGroupRangeLabel(
  nodes: Nodes,
  group: GroupRange,
  plain: (title: string) => string,
): string {
  const { parentId, startNodeId, endNodeId } = group;
  const titleOf = (id: string) =>
    plain(nodes.find((node) => node.id === id)?.title ?? "").trim() || "未命名主题";
  if (parentId === null || startNodeId === endNodeId) return titleOf(startNodeId);
  const reversed = runOf(siblingsOfParent(nodes, parentId), group)[0]?.id === endNodeId;
  const ends = reversed ? [endNodeId, startNodeId] : [startNodeId, endNodeId];
  return ends.map(titleOf).join(" ～ ");
}
