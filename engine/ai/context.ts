import { type AiContext, PRIVATE_SCOPE_PREFIX } from "@velmora/format";
import { branchOf, flatten, type Topic } from "../documents/content";
import { isMarkedPrivate, isPrivate } from "../documents/privacy";
import { refuse } from "../documents/refuse";

export type ContextNode = AiContext["nodes"][number];

/** The branch without its private topics and all below them. Empty when it lies in such a part. */
function publicBranchOf(root: Topic): Topic[] {
  if (isPrivate(root)) return [];
  return flatten(root, ({ children }) => children.filter(({ data }) => !isMarkedPrivate(data)));
}

/** Titles and notes only. A presenter's private note stays behind even on a public topic. */
export function contextNodesOf(root: Topic): ContextNode[] {
  return publicBranchOf(root).map((topic) => ({
    id: topic.id,
    parentId: topic === root ? null : (topic.parent?.id ?? null),
    title: topic.data.title,
    note: topic.data.note?.text ?? "",
  }));
}

export function isSameNode(node: ContextNode, seen: ContextNode | undefined): boolean {
  return (["id", "parentId", "title", "note"] as const).every((key) => node[key] === seen?.[key]);
}

export function buildContext(
  root: Topic,
  place: Pick<AiContext, "documentId" | "sheetId" | "cloudDocument">,
): AiContext {
  const nodes = contextNodesOf(root);
  // The host has a sentence of its own for each kind of task.
  if (nodes.length === 0) refuse("PRIVATE_SCOPE", PRIVATE_SCOPE_PREFIX);
  const privateExcludedCount = branchOf(root).length - nodes.length;
  return { ...place, rootNodeId: root.id, privateExcludedCount, nodes };
}
