import type { LineShape } from "@velmora/format";
import { rectCenter, unionRects } from "../boxes";
import { drawLink, drawMovedLink } from "../layout/edges";
import { isMovedByHand } from "../layout/offsets";
import { moveRect, moveSegments } from "../layout/rects";
import type { Topic } from "../layout/topic";
import type { LayoutDecoration, LayoutEdge } from "../layout/types";
import { type CullWindow, rectIntersectsCull } from "../scene/culling";
import type { LayoutRect } from "../shapes";
import type { PlacedTree } from "./placement";
import type { Lines } from "./types";

/** As far as culling lets a line lie outside the window. */
const MARGIN = 16;

type BoxOf = (topic: Topic) => LayoutRect | undefined;

function edgeTo(topic: Topic, parent: Topic, boxOf: BoxOf, lineShape: LineShape) {
  const { link, node, depth: level } = topic;
  const from = boxOf(link?.sibling ?? parent);
  const to = boxOf(topic);
  if (!link || !from || !to) return undefined;
  const moved = isMovedByHand(topic) || (link.sibling && isMovedByHand(link.sibling));
  const segments = (moved ? drawMovedLink : drawLink)(link, from, to, lineShape);
  const parentId = parent.node.id;
  const id = `${parentId}->${node.id}`;
  return { id, parentId, childId: node.id, kind: link.kind, level, segments };
}

function edgeLength({ segments }: LayoutEdge): number {
  const [first, last] = [segments[0], segments.at(-1)];
  return first && last ? Math.abs(last.x2 - first.x1) + Math.abs(last.y2 - first.y1) : 0;
}

/** Draws lines and decorations, leaving out the subtrees that stay clear of the window. */
export function linesNear(
  window: CullWindow | null | undefined,
  trees: readonly PlacedTree[],
  boxOf: BoxOf,
  lineShape: LineShape,
): Lines {
  const mainEdges: LayoutEdge[] = [];
  const deeperEdges: LayoutEdge[] = [];
  const decorations: LayoutDecoration[] = [];
  const path: Topic[] = [];
  const pending = trees.map(({ top }) => top).reverse();
  for (let topic = pending.pop(); topic; topic = pending.pop()) {
    const { depth, below, children } = topic;
    const box = boxOf(topic);
    if (!box) continue;
    const center = rectCenter(box);
    const parent = depth > 0 && path[depth - 1];
    const edge = parent && edgeTo(topic, parent, boxOf, lineShape);
    if (edge) (depth === 1 ? mainEdges : deeperEdges).push(edge);
    for (const { rect, segments, ...decoration } of topic.decorations) {
      const shape = {
        segments: moveSegments(segments, center),
        rect: rect && moveRect(rect, center),
      };
      decorations.push({ ...decoration, ...shape });
    }
    if (!below) continue;
    // A line to a child that was moved by hand may begin anywhere on the box.
    const reach = unionRects(box, moveRect(below.bounds, center));
    if (window && !rectIntersectsCull(reach, window, MARGIN)) continue;
    path[depth] = topic;
    for (const child of [...children].reverse()) pending.push(child);
  }
  // Main branches differ in colour and share a bus or a stem: short lines go over the long ones.
  mainEdges.sort((a, b) => edgeLength(b) - edgeLength(a));
  return { edges: mainEdges.concat(deeperEdges), decorations };
}
