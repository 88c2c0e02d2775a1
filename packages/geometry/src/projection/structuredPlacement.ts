import {
  type DocumentGroups,
  type LayoutSpec,
  type LineShape,
  legacyDirectionToSpec,
  type Point,
} from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import { applyOffsetsToLayoutOutput } from "../layout/applyOffsets";
import { boundsWithGroups, computeGroupsGeometry } from "../layout/groupsGeometry";
import { layoutWithSpec } from "../layout/layoutWithSpec";
import { moveRect, unionOf } from "../layout/rects";
import type { SizedRow } from "../layout/types";
import type { CubicSegment, LayoutRect } from "../shapes";
import { canvasSize, type SizedSheet } from "./sheet";
import type { Placement } from "./types";

const { parentGap, siblingGap, padding } = MAP_LAYOUT;

interface Styling {
  spec: LayoutSpec;
  lineShape: LineShape;
  groups?: DocumentGroups;
}

/** One tree with its groups, in a frame of its own. */
function layOutTree(rows: readonly SizedRow[], sheet: SizedSheet, styling: Styling) {
  const isMain = rows[0]?.node.id === sheet.rootId;
  const spec = isMain ? styling.spec : legacyDirectionToSpec(sheet.direction);
  const base = layoutWithSpec({ ...styling, rows, spec, gap: { x: parentGap, y: siblingGap } });
  const placed = applyOffsetsToLayoutOutput(base, sheet.offsets);
  const groups = styling.groups
    ? computeGroupsGeometry(placed.positions, styling.groups)
    : { boundaries: [], summaries: [] };
  return {
    ...placed,
    ...groups,
    baseHeight: base.bounds.height,
    bounds: boundsWithGroups(placed.bounds, groups),
  };
}

type Tree = ReturnType<typeof layOutTree>;

/** Moves a tree's shapes in place: they are fresh, and copying them costs as much as making them. */
function shiftTree(tree: Tree, { x, y }: Point) {
  const shiftRect = (rect: LayoutRect | undefined) => {
    if (!rect) return;
    rect.x += x;
    rect.y += y;
  };
  const shiftSegment = (segment: CubicSegment) => {
    segment.x1 += x;
    segment.y1 += y;
    segment.c1x += x;
    segment.c1y += y;
    segment.c2x += x;
    segment.c2y += y;
    segment.x2 += x;
    segment.y2 += y;
  };
  tree.positions.forEach(shiftRect);
  tree.movedFrom.forEach(shiftRect);
  for (const { segments } of tree.edges) segments.forEach(shiftSegment);
  for (const { segments } of tree.decorations) segments.forEach(shiftSegment);
  for (const { rect } of tree.decorations) shiftRect(rect);
  for (const { rect, titleRect } of tree.boundaries) [rect, titleRect].forEach(shiftRect);
  for (const { boxRect, braceSegments } of tree.summaries) {
    shiftRect(boxRect);
    braceSegments.forEach(shiftSegment);
  }
}

/** Nearly every sheet is one tree, whose long lists need no copy. */
function joined<T>(lists: T[][]): T[] {
  return lists.length === 1 && lists[0] ? lists[0] : lists.flat();
}

/** Places a sheet in its structure, one tree below the other. */
export function structuredPlacement(sheet: SizedSheet, styling: Styling): Placement {
  const trees = sheet.trees.map((rows) => layOutTree(rows, sheet, styling));
  // Trees are stacked as they stand before offsets, or stacking would undo the drag of one.
  let bottom = 0;
  const stacked = trees.map((tree) => {
    const top = bottom;
    bottom += tree.baseHeight + siblingGap;
    return { tree, top };
  });
  const bounds = unionOf(stacked.map(({ tree, top }) => moveRect(tree.bounds, { x: 0, y: top })));
  for (const { tree, top } of stacked) {
    shiftTree(tree, { x: padding - bounds.x, y: top + padding - bounds.y });
  }
  const positions = joined(trees.map((tree) => tree.positions));
  if (positions[0]?.node.id === sheet.rootId) positions[0].side = "center";
  return {
    positions,
    movedFrom: new Map(trees.flatMap((tree) => [...tree.movedFrom])),
    layoutEdges: joined(trees.map((tree) => tree.edges)),
    decorations: joined(trees.map((tree) => tree.decorations)),
    boundaries: trees.flatMap((tree) => tree.boundaries),
    summaries: trees.flatMap((tree) => tree.summaries),
    ...canvasSize(padding + bounds.width, padding + bounds.height),
  };
}
