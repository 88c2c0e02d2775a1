/*
 * Lays out each tree of a sheet in its structure, piles the trees up and moves them onto the
 * canvas. A tree is first worked out in a frame of its own, offsets before groups. Its shapes are
 * shifted in place only when the bounds of all trees are known, so coordinates read before that
 * are not yet those of the canvas.
 */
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
import { moveRect, shiftDecoration, shiftRect, shiftSegments, unionOf } from "../layout/rects";
import type { SizedRow } from "../layout/types";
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
  // Only the main tree follows the chosen structure; the others get the one that matches the plain
  // direction.
  const spec = isMain ? styling.spec : legacyDirectionToSpec(sheet.direction);
  const gap = { x: parentGap, y: siblingGap };
  // The spec stands after the spread, so it replaces the one in styling.
  const base = layoutWithSpec({ ...styling, rows, hiddenCounts: sheet.hiddenCounts, spec, gap });
  const placed = applyOffsetsToLayoutOutput(base, sheet.offsets);
  // Groups are measured on the positions after offsets, so they follow topics that were dragged.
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

/**
 * Changes the tree in place. Whatever a tree draws must be shifted here, movedFrom included, or it
 * would stay behind in the tree's own frame.
 */
function shiftTree(tree: Tree, by: Point) {
  for (const position of tree.positions) shiftRect(position, by);
  for (const rect of tree.movedFrom.values()) shiftRect(rect, by);
  for (const { segments } of tree.edges) shiftSegments(segments, by);
  for (const decoration of tree.decorations) shiftDecoration(decoration, by);
  for (const { rect, titleRect } of tree.boundaries) {
    shiftRect(rect, by);
    if (titleRect) shiftRect(titleRect, by);
  }
  for (const { boxRect, braceSegments } of tree.summaries) {
    shiftRect(boxRect, by);
    shiftSegments(braceSegments, by);
  }
}

/** Nearly every sheet is one tree, whose long lists need no copy. */
function joined<T>(lists: T[][]): T[] {
  // A single list is handed back itself, so the result and the tree share one array.
  return lists.length === 1 && lists[0] ? lists[0] : lists.flat();
}

/** Places a sheet in its structure, one tree below the other. */
export function structuredPlacement(sheet: SizedSheet, styling: Styling): Placement {
  const trees = sheet.trees.map((rows) => layOutTree(rows, sheet, styling));
  // Trees are stacked as they stand before offsets, or stacking would undo the drag of one.
  let bottom = 0;
  const stacked = trees.map((tree) => {
    const top = bottom;
    // A first tree 57 high with a gap of 16 starts the second at 73, whatever offsets did to the
    // bounds of the first.
    bottom += tree.baseHeight + siblingGap;
    return { tree, top };
  });
  const bounds = unionOf(stacked.map(({ tree, top }) => moveRect(tree.bounds, { x: 0, y: top })));
  for (const { tree, top } of stacked) {
    // A drag can push the bounds below zero. Subtracting their corner puts the outermost edges of
    // the whole pile on the margin, and the same shift for every tree keeps their distances.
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
