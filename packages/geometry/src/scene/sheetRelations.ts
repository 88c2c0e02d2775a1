/*
 * Routes the relations of one sheet as curves and places their labels. Each call gathers the boxes
 * around the relations' ends, has all routes computed together, then walks the relations in order
 * to settle each curve and label. The returned function remembers its last round and gives it to
 * the next, so one router should serve successive layouts of the same sheet.
 */
import type { BaseDirection, DocumentRelation } from "@velmora/format";
import { emptyRecord } from "../layout/rects";
import type { Boxes } from "../relations/boxChanges";
import { relationLabelText } from "../relations/label";
import { RelationRound } from "../relations/RelationRound";
import { computeSheetRelationGeometries } from "../relations/sheetRouting";
import type { CubicSegment, LayoutRect } from "../shapes";

export interface RoutedRelation {
  rel: DocumentRelation;
  cubic: CubicSegment;
  /** Empty for a relation without a label. */
  labelText: string;
  labelFrame: LayoutRect | null;
}

/** The boxes of the relations' ends and of their parents and children, and how those are tied. */
function kinOfEnds({ positions, rowOf }: Boxes, relations: readonly DocumentRelation[]) {
  const ends = new Set<string | undefined>(relations.flatMap(({ from, to }) => [from, to]));
  const rects = emptyRecord<LayoutRect>();
  const parents: [string, string | undefined][] = [];
  for (const position of positions) {
    const { id, parentId } = position.node;
    // A topic is kept if it is an end or the direct child of one. Deeper descendants are skipped.
    if (!ends.has(id) && !ends.has(parentId)) continue;
    const parent = parentId && positions[rowOf(parentId)];
    rects[id] = position;
    // The parent gets a box even if it is no end itself. A parent without a position adds none.
    if (parent) rects[parentId] = parent;
    parents.push([id, parentId]);
  }
  return { rects, parents };
}

/** Makes the function that routes a sheet's relations, less those with an end that is not shown. */
export function createRelationRouter() {
  let last: RelationRound | undefined;
  return (
    { positions, rowOf }: Boxes,
    relations: readonly DocumentRelation[],
    direction: BaseDirection,
  ): RoutedRelation[] => {
    const boxes = { positions, rowOf };
    const round = relations.length > 0 ? new RelationRound(boxes, last) : undefined;
    // This comes before the early return, so a call without relations also drops the memory and
    // the next round starts afresh.
    last = round;
    if (!round) return [];
    const { rects, parents } = kinOfEnds(boxes, relations);
    const routes = computeSheetRelationGeometries(
      { relations, rects, parents, direction },
      round.route,
    );
    const labels: LayoutRect[] = [];
    return relations.flatMap((rel) => {
      const [from, to] = [rects[rel.from], rects[rel.to]];
      if (!from || !to) return [];
      const link = { relation: rel, from, to };
      const { cubic } = routes.get(rel.id) ?? round.route(link, {});
      const labelText = relationLabelText(rel.label ?? "");
      const labelFrame = round.label(link, labelText, cubic, labels);
      // Added only after its own placement, so each label is given the frames of the earlier ones,
      // and the order of the relations matters.
      if (labelFrame) labels.push(labelFrame);
      return { rel, cubic, labelText, labelFrame };
    });
  };
}
