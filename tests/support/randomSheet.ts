/*
 * Makes random trees, random groups over their siblings, and a list of the catalog's structures in
 * each of their directions. `randomGroups` expects the root first and at least one more topic,
 * because summaries start from the nodes after the first and `pick` throws on an empty list.
 */
import {
  type DocumentGroup,
  type DocumentGroups,
  type DocumentNode,
  type LayoutSpec,
  STRUCTURE_CATALOG,
} from "@velmora/format";
import type { SeededRandom } from "./random";

export const ALL_LAYOUTS: LayoutSpec[] = STRUCTURE_CATALOG.flatMap(({ structure, directions }) =>
  directions.map((direction) => ({ structure, direction })),
);

/** A tree under "n0" whose titles make topics of many sizes. Siblings stand in list order. */
export function randomTopics(random: SeededRandom, count: number): DocumentNode[] {
  // The parent's index is below the topic's own, so parents come first and no cycle can form.
  // Squaring the draw favours early topics: for index 10, a draw of 0.5 gives 0.25 * 10, hence
  // "n2".
  return Array.from({ length: count }, (_, index) => ({
    id: `n${index}`,
    parentId: index === 0 ? undefined : `n${Math.floor(random.next() ** 2 * index)}`,
    title: "主".repeat(random.chance(0.15) ? random.int(8, 60) : random.int(1, 8)),
  }));
}

/** Boundaries and summaries over random runs, which may nest, cross or coincide. */
export function randomGroups(random: SeededRandom, nodes: DocumentNode[]): DocumentGroups {
  const group = (id: string, pool: DocumentNode[], shortestTitle: number): DocumentGroup => {
    const start = random.pick(pool);
    const siblings = nodes.filter(({ parentId }) => parentId === start.parentId);
    const at = siblings.indexOf(start);
    // The end lies at most two siblings away on either side, so it may precede the start.
    // `Math.max` matters near the front, where a negative index would count from the back.
    const end = random.pick(siblings.slice(Math.max(0, at - 2), at + 3));
    const title = "组".repeat(random.pick([shortestTitle, 4, 40]));
    return {
      id,
      parentId: start.parentId ?? null,
      startNodeId: start.id,
      endNodeId: end.id,
      title,
    };
  };
  const some = () => Array.from({ length: random.int(1, 4) }, (_, index) => index);
  return {
    boundaries: some().map((index) => group(`b${index}`, nodes, 0)),
    summaries: some().map((index) => group(`s${index}`, nodes.slice(1), 1)),
  };
}
