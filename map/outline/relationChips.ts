import type { DocumentNode, DocumentRelation } from "@velmora/format";
import { shownTitle } from "../topic/topicText";

/** A relation as one of its ends lists it. */
export interface RelationChip {
  relation: DocumentRelation;
  otherId: string;
  /** An arrow and the title at the other end, with its marks and formulas. */
  text: string;
}

/** The chips of every topic that has a relation. One from a topic to itself is listed once. */
export function relationChipsByNode(
  nodes: readonly DocumentNode[],
  relations: readonly DocumentRelation[] = [],
): Map<string, RelationChip[]> {
  const chips = new Map<string, RelationChip[]>();
  if (relations.length === 0) return chips;
  const ends = new Set(relations.flatMap(({ from, to }) => [from, to]));
  const titles = new Map(
    nodes.filter(({ id }) => ends.has(id)).map((node) => [node.id, shownTitle(node)]),
  );
  const add = (relation: DocumentRelation, id: string, arrow: string, otherId: string) => {
    const text = `${arrow} ${titles.get(otherId) ?? "节点"}`;
    chips.set(id, [...(chips.get(id) ?? []), { relation, otherId, text }]);
  };
  for (const relation of relations) {
    const { from, to } = relation;
    add(relation, from, "→", to);
    if (to !== from) add(relation, to, "←", from);
  }
  return chips;
}
