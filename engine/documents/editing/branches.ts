/*
 * Takes a branch out of a sheet as plain data, gives such data fresh ids, and works out which
 * topics lead a selection and which one to select after a removal. A copied branch still carries
 * the ids of its source, so it goes through the renaming step before it can stand beside the
 * original. Nothing here changes the sheet or the input.
 */
import type { DocumentGroup, Subtree } from "@velmora/format";
import { branchOf, type DocumentContent, findTopic, type Sheet, type Topic } from "../content";
import { newId } from "../ids";
import { toDocumentGroups, toFormatNode } from "../portable";

export function copyBranch(content: DocumentContent, sheet: Sheet, rootId: string): Subtree {
  const nodes = branchOf(findTopic(sheet, rootId)).map(toFormatNode);
  // A relation or group comes along only if both its ends are in this set, so the copy never
  // points at a topic it lacks.
  const ids = new Set<string | null>(nodes.map(({ id }) => id));
  const assetIds = new Set(nodes.flatMap((node) => node.assetIds ?? []));
  return {
    rootId,
    nodes,
    relations: sheet.relations
      .map(({ data }) => data)
      .filter(({ from, to }) => ids.has(from) && ids.has(to)),
    groups: toDocumentGroups(
      sheet.groups.filter(({ data }) => ids.has(data.startNodeId) && ids.has(data.endNodeId)),
    ),
    assets: content.assets.filter(({ id }) => assetIds.has(id)),
  };
}

export function withNewIds({ rootId, nodes, relations, groups, assets }: Subtree): Subtree {
  // Filled before anything is renamed, because children, relations and groups refer to nodes by
  // their old ids. A group whose parent was not copied ends up with null as its parent.
  const ids = new Map(nodes.map(({ id }) => [id, newId("topic")]));
  const renamed = (id: string) => ids.get(id) ?? "";
  const renameGroup = (kind: "boundary" | "summary") => (group: DocumentGroup) => ({
    ...group,
    id: newId(kind),
    parentId: ids.get(group.parentId ?? "") ?? null,
    startNodeId: renamed(group.startNodeId),
    endNodeId: renamed(group.endNodeId),
  });
  return {
    rootId: renamed(rootId),
    nodes: nodes.map((node) => ({
      ...node,
      id: renamed(node.id),
      children: node.children.map(renamed),
    })),
    relations: relations?.map((relation) => ({
      ...relation,
      id: newId("relation"),
      from: renamed(relation.from),
      to: renamed(relation.to),
    })),
    groups: groups && {
      boundaries: groups.boundaries.map(renameGroup("boundary")),
      summaries: groups.summaries.map(renameGroup("summary")),
    },
    assets,
  };
}

/** Of the given topics, those that lie below none of the others, in outline order. */
export function topmost(sheet: Sheet, topics: readonly Topic[]): Topic[] {
  const chosen = new Set(topics);
  // Holds each topic that is chosen or lies below a chosen one, which works in one pass because
  // parents come before their children. With A > B > C and A and C chosen, B is covered through A,
  // so C is dropped although B was not chosen.
  const covered = new Set<Topic | undefined>();
  return [...sheet.topics.values()].filter((topic) => {
    const isBelow = covered.has(topic.parent);
    if (isBelow || chosen.has(topic)) covered.add(topic);
    return chosen.has(topic) && !isBelow;
  });
}

/** What to select once the topic is gone: the nearest sibling or ancestor that `remains`. */
export function neighbourOf(topic: Topic, remains: (topic: Topic) => boolean): Topic | undefined {
  // For c among a, b, c, d the order is b, a, d, then the parent. If none of them remains, the
  // same search starts from the parent.
  for (let at = topic; at.parent; at = at.parent) {
    const siblings = at.parent.children;
    const near =
      siblings.slice(0, at.order).reverse().find(remains) ??
      siblings.slice(at.order + 1).find(remains);
    if (near || remains(at.parent)) return near ?? at.parent;
  }
  return undefined;
}
