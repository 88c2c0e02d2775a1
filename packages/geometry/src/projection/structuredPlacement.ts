import {
  type DocumentGroups,
  type LayoutSpec,
  type LineShape,
  legacyDirectionToSpec,
  type Point,
} from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import { applyOffsetsToLayoutOutput, moveDecoration } from "../layout/applyOffsets";
import { addPoints } from "../layout/axes";
import {
  boundsWithGroups,
  computeGroupsGeometry,
  type GroupsGeometry,
} from "../layout/groupsGeometry";
import { layoutWithSpec } from "../layout/layoutWithSpec";
import {
  boundsOfRects,
  emptyRecord,
  moveRect,
  moveSegments,
  segmentBox,
  unionOf,
} from "../layout/rects";
import type { LayoutDecoration, LayoutEdge, NodeMeta } from "../layout/types";
import type { LayoutRect } from "../shapes";
import { canvasSize, type SizedRow, type SizedSheet } from "./sheet";
import type { NodePosition, Placement } from "./types";

const { parentGap, siblingGap, padding } = MAP_LAYOUT;

interface Styling {
  spec: LayoutSpec;
  nodeLayouts: Record<string, LayoutSpec>;
  lineShape: LineShape;
  groups?: DocumentGroups;
}

export function moveGroups({ boundaries, summaries }: GroupsGeometry, by: Point): GroupsGeometry {
  return {
    boundaries: boundaries.map(({ rect, titleRect, ...group }) => ({
      ...group,
      rect: moveRect(rect, by),
      ...(titleRect && { titleRect: moveRect(titleRect, by) }),
    })),
    summaries: summaries.map(({ braceSegments, boxRect, ...group }) => ({
      ...group,
      braceSegments: moveSegments(braceSegments, by),
      boxRect: moveRect(boxRect, by),
    })),
  };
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
  const decorated = placed.decorations.flatMap(({ rect, segments }) =>
    rect ? [rect] : segments.map(segmentBox),
  );
  const drawn = boundsWithGroups(unionOf([boundsOfRects(placed.rects), ...decorated]), groups);
  return { rows, base, placed, groups, drawn };
}

/** Places a sheet in its structure, one tree below the other. */
export function structuredPlacement(sheet: SizedSheet, styling: Styling): Placement {
  let top = 0;
  const trees = sheet.trees.map((rows) => {
    const tree = { ...layOutTree(rows, sheet, styling), origin: { x: 0, y: top } };
    // Stacked as they stand before offsets, or stacking would undo the drag of a further tree.
    top += tree.base.bounds.height + siblingGap;
    return tree;
  });
  const bounds = unionOf(trees.map(({ drawn, origin }) => moveRect(drawn, origin)));

  const positions: NodePosition[] = [];
  const baseRects = emptyRecord<LayoutRect>();
  const placedRects = emptyRecord<LayoutRect>();
  const nodeMeta = emptyRecord<NodeMeta>();
  const layoutEdges: LayoutEdge[] = [];
  const decorations: LayoutDecoration[] = [];
  const groups = trees.map(({ rows, base, placed, groups, origin }) => {
    const by = addPoints(origin, { x: padding - bounds.x, y: padding - bounds.y });
    for (const { node, depth } of rows) {
      const { id } = node;
      const [baseRect, placedRect, meta] = [base.rects[id], placed.rects[id], placed.nodeMeta[id]];
      if (!baseRect || !placedRect || !meta) continue;
      const rect = moveRect(placedRect, by);
      baseRects[id] = moveRect(baseRect, by);
      placedRects[id] = rect;
      nodeMeta[id] = meta;
      const side = id === sheet.rootId ? "center" : meta.collapseFlow;
      positions.push({
        node,
        depth,
        x: rect.x,
        y: rect.y,
        width: rect.width,
        height: rect.height,
        side,
        meta,
      });
    }
    for (const edge of placed.edges) {
      layoutEdges.push({ ...edge, segments: moveSegments(edge.segments, by) });
    }
    for (const decoration of placed.decorations) decorations.push(moveDecoration(decoration, by));
    return moveGroups(groups, by);
  });
  return {
    positions,
    baseRects,
    placedRects,
    nodeMeta,
    layoutEdges,
    decorations,
    boundaries: groups.flatMap(({ boundaries }) => boundaries),
    summaries: groups.flatMap(({ summaries }) => summaries),
    ...canvasSize(padding + bounds.width, padding + bounds.height),
  };
}
