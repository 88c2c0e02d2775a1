import type { DocumentNode } from "@velmora/format";
import type { TreeRow } from "../layout/types";
import { childrenByParent } from "../siblings";
import type { VisibleTree } from "./types";

/**
 * The rows of a sheet, which is all that an outline needs. A topic that the root does not lead to
 * becomes the top of a further tree, so that a damaged document hides nothing.
 */
export function visibleTree(
  nodes: readonly DocumentNode[],
  rootId: string,
  collapsedIds?: ReadonlySet<string>,
): VisibleTree {
  const children = childrenByParent(nodes);
  const rows: TreeRow[] = [];
  const hiddenCounts = new Map<string, number>();
  const visited = new Set<string>();

  /** Goes through what is new of a branch in pre-order, and below a topic only when told to. */
  const walk = (top: DocumentNode, enter: (row: TreeRow) => boolean) => {
    const pending: TreeRow[] = [{ node: top, depth: 0 }];
    for (let row = pending.pop(); row; row = pending.pop()) {
      const { node, depth } = row;
      // One look-up in place of two: they are the dearest part of a walk over a large sheet.
      const known = visited.size;
      if (visited.add(node.id).size === known) continue;
      const below = enter(row) ? children.get(node.id) : undefined;
      if (!below) continue;
      for (let at = below.length - 1; at >= 0; at--) {
        const child = below[at];
        if (child) pending.push({ node: child, depth: depth + 1 });
      }
    }
  };
  const hideBelow = (id: string) => {
    const before = visited.size;
    for (const child of children.get(id) ?? []) walk(child, () => true);
    if (visited.size > before) hiddenCounts.set(id, visited.size - before);
  };
  const show = (row: TreeRow) => {
    rows.push(row);
    const collapsed = collapsedIds?.has(row.node.id);
    if (collapsed) hideBelow(row.node.id);
    return !collapsed;
  };
  const root = nodes.find(({ id }) => id === rootId);
  if (root) walk(root, show);
  if (visited.size < nodes.length) for (const node of nodes) walk(node, show);

  return withChildCounts(rows, hiddenCounts, nodes);
}

/** Only an outline reads the counts, so a map does not pay for them. */
function withChildCounts(
  rows: TreeRow[],
  hiddenCounts: Map<string, number>,
  nodes: readonly DocumentNode[],
): VisibleTree {
  let counts: Map<string, number> | undefined;
  return {
    rows,
    hiddenCounts,
    get childCounts() {
      counts ??= countChildren(nodes);
      return counts;
    },
  };
}

function countChildren(nodes: readonly DocumentNode[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { parentId } of nodes) {
    if (parentId) counts.set(parentId, (counts.get(parentId) ?? 0) + 1);
  }
  return counts;
}
