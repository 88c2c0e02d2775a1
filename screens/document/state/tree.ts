/*
 * Answers questions about a map's tree from the flat list of topics, whose `parentId` links form
 * it. Nothing here changes its input.
 */
import type { DocumentNode, EngineDocument } from "@velmora/format";
import { childrenByParent, withDescendants } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { NodesById } from "./nodeIndex";

/** The topic and its ancestors, nearest first. */
export function pathToRoot(nodes: NodesById, nodeId: string): DocumentNode[] {
  // A set keeps the order of the walk and ends it if parents form a loop: a → b → a gives [a, b].
  // An unknown id gives an empty path.
  const path = new Set<DocumentNode>();
  let node = nodes.get(nodeId);
  while (node && !path.has(node)) {
    path.add(node);
    node = node.parentId ? nodes.get(node.parentId) : undefined;
  }
  return [...path];
}

/**
 * A branch contains its own root.
 */
export function isInBranch(nodes: NodesById, branchId: string, nodeId: string): boolean {
  return pathToRoot(nodes, nodeId).some(({ id }) => id === branchId);
}

/** The document as if that topic were its root. */
export function narrowToBranch(document: EngineDocument, rootId: string): EngineDocument {
  // The same object comes back, so comparisons by identity see no change.
  if (rootId === document.rootId) return document;
  const ids = withDescendants([rootId], childrenByParent(document.nodes));
  return { ...document, rootId, nodes: document.nodes.filter(({ id }) => ids.has(id)) };
}

export function findNodes(nodes: readonly DocumentNode[], query: string): DocumentNode[] {
  const wanted = query.trim().toLocaleLowerCase();
  if (!wanted) return [];
  const holds = (text = "") => text.toLocaleLowerCase().includes(wanted);
  // Titles are searched without their markup, notes as written.
  return nodes.filter(({ title, note }) => holds(stripInlineMarkdownText(title)) || holds(note));
}
