// From the layout, in which everything is measured from its parent, to places on the canvas.
import type { LineShape, Point } from "@velmora/format";
import { addPoints, ORIGIN } from "../layout/axes";
import type { Frame } from "../layout/groupFrames";
import { moveRect, moveSegments } from "../layout/rects";
import type { Topic } from "../layout/topic";
import type { BoundaryGeometry, NodePosition, SummaryGeometry } from "../layout/types";
import { linesNear, topicsNear } from "./nearWindow";
import type { PlacedTree } from "./placement";
import type { Drawing } from "./types";

/**
 * What drawPicture needs to place one layout again, under another shift or without the offsets of
 * its topics. Coordinates inside the trees count from a parent's centre, so a shift changes none
 * of them.
 */
export interface Picture {
  trees: readonly PlacedTree[];
  rootId: string;
  slots: ReadonlyMap<string, number>;
  /** Absent for a sheet that has nothing but a direction. */
  lineShape: LineShape | undefined;
}

interface Groups {
  boundaries: BoundaryGeometry[];
  summaries: SummaryGeometry[];
}

/**
 * Moves copies and leaves the frames as they are, because the same picture may be drawn again
 * under another shift.
 */
function addGroups({ boundaries, summaries }: Groups, frames: readonly Frame[], by: Point) {
  for (const { boundary, summary } of [...frames].reverse()) {
    if (boundary) {
      const moved = { ...boundary, rect: moveRect(boundary.rect, by) };
      if (boundary.titleRect) moved.titleRect = moveRect(boundary.titleRect, by);
      boundaries.push(moved);
    } else {
      const braceSegments = moveSegments(summary.braceSegments, by);
      summaries.push({ ...summary, braceSegments, boxRect: moveRect(summary.boxRect, by) });
    }
  }
}

/**
 * Gives every topic its box. This is the one pass of an edit that meets them all, so it only adds
 * up coordinates, and makes nothing but the box.
 */
export function drawPicture(picture: Picture, shift = ORIGIN, withOffsets = true): Drawing {
  const { trees, rootId, slots, lineShape } = picture;
  const positions: NodePosition[] = [];
  // Row numbers by slot. A topic that is not drawn, such as one under a collapsed parent, keeps
  // -1.
  const rows = new Int32Array(slots.size).fill(-1);
  const groups: Groups = { boundaries: [], summaries: [] };
  for (const { top, origin, whole } of trees) {
    /** By depth, the centre of the parent. */
    const centers = [addPoints(origin, shift)];
    addGroups(groups, whole.frames, addPoints(origin, shift));
    const pending: (Topic | undefined)[] = [top];
    for (let topic = pending.pop(); topic; topic = pending.pop()) {
      const { node, depth, width, height, meta, below } = topic;
      const parent = centers[depth] ?? ORIGIN;
      const offset = withOffsets ? topic.offset : ORIGIN;
      const centerX = parent.x + topic.x + offset.x;
      const centerY = parent.y + topic.y + offset.y;
      const x = centerX - width / 2;
      const y = centerY - height / 2;
      rows[topic.slot] = positions.length;
      positions.push({ node, depth, x, y, width, height, side: topic.structure.flow, meta });
      if (!below) continue;
      const center = { x: centerX, y: centerY };
      // Children read this at their own depth. A topic at depth 1 with its centre at x 300 writes
      // entry 2, so a child with x 120 and an offset of 10 is centred at 430. The next sibling
      // overwrites the entry only after this whole subtree has been taken from the stack.
      centers[depth + 1] = center;
      if (below.frames.length > 0) addGroups(groups, below.frames, center);
      const { children } = topic;
      // Pushed from last to first, so that the first child is popped next and the positions come
      // out in pre-order.
      for (let at = children.length - 1; at >= 0; at--) pending.push(children[at]);
    }
  }
  const [root] = positions;
  if (root?.node.id === rootId && (lineShape || trees[0]?.top.structure.twoSided)) {
    root.side = "center";
  }
  const boxOf = ({ slot }: Topic) => positions[rows[slot] ?? -1];
  return {
    positions,
    // An id without a slot gives -1, and so does a slot handed out after this drawing, which lies
    // beyond the end of the array.
    rowOf: (id) => rows[slots.get(id) ?? -1] ?? -1,
    ...groups,
    topicsNear: (window) => topicsNear(window, trees, boxOf),
    linesNear: lineShape && ((window) => linesNear(window, trees, boxOf, lineShape)),
  };
}
