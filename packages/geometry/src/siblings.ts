import type { DocumentNode } from "@velmora/format";

/** For a stable sort: siblings without an order of their own keep their places in the node list. */
function byChildOrder(a: DocumentNode, b: DocumentNode): number {
  return a.childOrder === undefined || b.childOrder === undefined ? 0 : a.childOrder - b.childOrder;
}

function isBeforePrevious(node: DocumentNode, index: number, siblings: DocumentNode[]): boolean {
  return index > 0 && byChildOrder(siblings[index - 1] ?? node, node) > 0;
}

export function siblingsOfParent(
  nodes: readonly DocumentNode[],
  parentId: string | null | undefined,
): DocumentNode[] {
  return parentId ? nodes.filter((node) => node.parentId === parentId).sort(byChildOrder) : [];
}

/** These topics and all below them. */
export function withDescendants(
  ids: Iterable<string>,
  children: ReadonlyMap<string, readonly DocumentNode[]>,
): Set<string> {
  const all = new Set(ids);
  // A set's iteration also visits what is added on the way.
  for (const id of all) {
    for (const child of children.get(id) ?? []) all.add(child.id);
  }
  return all;
}

/** The children of every parent, in sibling order. */
export function childrenByParent(nodes: readonly DocumentNode[]): Map<string, DocumentNode[]> {
  const children = new Map<string, DocumentNode[]>();
  for (const node of nodes) {
    if (!node.parentId) continue;
    const siblings = children.get(node.parentId);
    if (siblings) siblings.push(node);
    else children.set(node.parentId, [node]);
  }
  for (const siblings of children.values()) {
    // The engine lists them in order, and thousands of needless sorts add up.
    if (siblings.some(isBeforePrevious)) siblings.sort(byChildOrder);
  }
  return children;
}
