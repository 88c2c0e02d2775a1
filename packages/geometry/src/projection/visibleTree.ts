import type { DocumentNode } from "@velmora/format";
import { emptyRecord } from "../layout/rects";
import { childrenByParent } from "../siblings";
import type { TreeRow, VisibleTree } from "./types";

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
  const shown = new Map<string, boolean>();

  const visit = (top: DocumentNode) => {
    const pending: (TreeRow & { hiddenBy?: string })[] = [{ node: top, depth: 0 }];
    for (let next = pending.pop(); next; next = pending.pop()) {
      const { node, depth } = next;
      if (shown.has(node.id)) continue;
      shown.set(node.id, next.hiddenBy === undefined);
      if (next.hiddenBy === undefined) rows.push({ node, depth });
      else hiddenCounts.set(next.hiddenBy, (hiddenCounts.get(next.hiddenBy) ?? 0) + 1);

      const hiddenBy = next.hiddenBy ?? (collapsedIds?.has(node.id) ? node.id : undefined);
      const below = children.get(node.id);
      if (!below) continue;
      for (const child of [...below].reverse()) {
        pending.push({ node: child, depth: depth + 1, hiddenBy });
      }
    }
  };
  const root = nodes.find(({ id }) => id === rootId);
  if (root) visit(root);
  if (shown.size < nodes.length) nodes.forEach(visit);

  const parents = emptyRecord<string | null>();
  for (const { node } of rows) {
    parents[node.id] = node.parentId && shown.get(node.parentId) ? node.parentId : null;
  }
  const childCounts = new Map<string, number>();
  for (const [id, list] of children) childCounts.set(id, list.length);
  return { rows, hiddenCounts, childCounts, parents };
}
