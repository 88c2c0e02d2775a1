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
import { emptyRecord, moveRect, segmentsOf, unionOf } from "../layout/rects";
import type { CubicSegment, LayoutRect } from "../shapes";
import { canvasSize, type SizedRow, type SizedSheet } from "./sheet";
import type { NodePosition, Placement } from "./types";

const { parentGap, siblingGap, padding } = MAP_LAYOUT;

interface Styling {
  spec: LayoutSpec;
  nodeLayouts: Record<string, LayoutSpec>;
  lineShape: LineShape;
  groups?: DocumentGroups;
}

/** One tree with its groups, in a frame of its own. */
function layOutTree(rows: readonly SizedRow[], sheet: SizedSheet, styling: Styling) {
  const nodes = rows.map(({ node, depth, width, height }) => {
    return { id: node.id, parentId: depth === 0 ? null : (node.parentId ?? null), width, height };
  });
  const isMain = nodes[0]?.id === sheet.rootId;
  const spec = isMain ? styling.spec : legacyDirectionToSpec(sheet.direction);
  const base = layoutWithSpec({ ...styling, nodes, spec, gap: { x: parentGap, y: siblingGap } });
  const placed = applyOffsetsToLayoutOutput(base, sheet.offsets);
  const groups = styling.groups
    ? computeGroupsGeometry({ ...placed, nodes, groups: styling.groups })
    : { boundaries: [], summaries: [] };
  return {
    ...placed,
    ...groups,
    rows,
    baseRects: base.rects,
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
  for (const { node } of tree.rows) {
    shiftRect(tree.baseRects[node.id]);
    shiftRect(tree.rects[node.id]);
  }
  segmentsOf(tree.edges).forEach(shiftSegment);
  segmentsOf(tree.decorations).forEach(shiftSegment);
  for (const { rect } of tree.decorations) shiftRect(rect);
  for (const { rect, titleRect } of tree.boundaries) [rect, titleRect].forEach(shiftRect);
  for (const { boxRect, braceSegments } of tree.summaries) {
    shiftRect(boxRect);
    braceSegments.forEach(shiftSegment);
  }
}

function positionsOf({ rows, rects, nodeMeta }: Tree, rootId: string): NodePosition[] {
  const positions: NodePosition[] = [];
  for (const { node, depth } of rows) {
    const rect = rects[node.id];
    const meta = nodeMeta[node.id];
    if (!rect || !meta) continue;
    const { x, y, width, height } = rect;
    const side = node.id === rootId ? "center" : meta.collapseFlow;
    positions.push({ node, depth, x, y, width, height, side, meta });
  }
  return positions;
}

/** Gathers the trees' records in the first, which is by far the largest. */
function mergeRecords<T>(records: readonly Record<string, T>[]): Record<string, T> {
  const [merged = emptyRecord<T>(), ...further] = records;
  for (const record of further) Object.assign(merged, record);
  return merged;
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
  return {
    positions: trees.flatMap((tree) => positionsOf(tree, sheet.rootId)),
    baseRects: mergeRecords(trees.map((tree) => tree.baseRects)),
    placedRects: mergeRecords(trees.map((tree) => tree.rects)),
    nodeMeta: mergeRecords(trees.map((tree) => tree.nodeMeta)),
    layoutEdges: trees.flatMap((tree) => tree.edges),
    decorations: trees.flatMap((tree) => tree.decorations),
    boundaries: trees.flatMap((tree) => tree.boundaries),
    summaries: trees.flatMap((tree) => tree.summaries),
    ...canvasSize(padding + bounds.width, padding + bounds.height),
  };
}
