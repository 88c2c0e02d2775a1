// Finds what a window shows without looking at the rest of the sheet.
import type { LineShape } from "@velmora/format";
import { rectCenter, unionRects } from "../boxes";
import { ORIGIN } from "../layout/axes";
import { drawLink, drawMovedLink } from "../layout/edges";
import { moveRect, moveSegments } from "../layout/rects";
import type { Topic } from "../layout/topic";
import type { LayoutDecoration, LayoutEdge, NodePosition } from "../layout/types";
import { type CullWindow, rectIntersectsCull } from "../scene/culling";
import type { PlacedTree } from "./placement";
import type { Lines } from "./types";

/** As far as culling lets a line lie outside the window. */
const MARGIN = 16;

type BoxOf = (topic: Topic) => NodePosition | undefined;

function edgeTo(topic: Topic, parent: Topic, boxOf: BoxOf, lineShape: LineShape) {
  const { link, node, depth: level } = topic;
  const from = boxOf(link?.sibling ?? parent);
  const to = boxOf(topic);
  if (!link || !from || !to) return undefined;
  const moved = topic.offset !== ORIGIN || (link.sibling && link.sibling.offset !== ORIGIN);
  const segments = (moved ? drawMovedLink : drawLink)(link, from, to, lineShape);
  const parentId = parent.node.id;
  const id = `${parentId}->${node.id}`;
  return { id, parentId, childId: node.id, kind: link.kind, level, segments };
}

function edgeLength({ segments }: LayoutEdge): number {
  const [first, last] = [segments[0], segments.at(-1)];
  return first && last ? Math.abs(last.x2 - first.x1) + Math.abs(last.y2 - first.y1) : 0;
}

/** Goes through the topics in pre-order, but not below those whose subtree stays clear of the window. */
function visitNear(
  window: CullWindow | null | undefined,
  trees: readonly PlacedTree[],
  boxOf: BoxOf,
  visit: (topic: Topic, box: NodePosition, parent: Topic | undefined) => void,
) {
  const path: Topic[] = [];
  const pending = trees.map(({ top }) => top).reverse();
  for (let topic = pending.pop(); topic; topic = pending.pop()) {
    const { depth, below, children } = topic;
    const box = boxOf(topic);
    if (!box) continue;
    visit(topic, box, path[depth - 1]);
    if (!below) continue;
    // A line to a child that was moved by hand may begin anywhere on the box.
    const reach = unionRects(box, moveRect(below.bounds, rectCenter(box)));
    if (window && !rectIntersectsCull(reach, window, MARGIN)) continue;
    path[depth] = topic;
    for (const child of [...children].reverse()) pending.push(child);
  }
}

export function topicsNear(window: CullWindow, trees: readonly PlacedTree[], boxOf: BoxOf) {
  const found: NodePosition[] = [];
  visitNear(window, trees, boxOf, (_, box) => {
    if (rectIntersectsCull(box, window)) found.push(box);
  });
  return found;
}

export function linesNear(
  window: CullWindow | null | undefined,
  trees: readonly PlacedTree[],
  boxOf: BoxOf,
  lineShape: LineShape,
): Lines {
  const mainEdges: LayoutEdge[] = [];
  const deeperEdges: LayoutEdge[] = [];
  const decorations: LayoutDecoration[] = [];
  visitNear(window, trees, boxOf, (topic, box, parent) => {
    const edge = parent && edgeTo(topic, parent, boxOf, lineShape);
    if (edge) (topic.depth === 1 ? mainEdges : deeperEdges).push(edge);
    for (const { kind, branchRootId, rect, segments } of topic.decorations) {
      const center = rectCenter(box);
      decorations.push({
        kind,
        branchRootId,
        rect: rect && moveRect(rect, center),
        segments: moveSegments(segments, center),
      });
    }
  });
  // Main branches differ in colour and share a bus or a stem: short lines go over the long ones.
  mainEdges.sort((a, b) => edgeLength(b) - edgeLength(a));
  return { edges: mainEdges.concat(deeperEdges), decorations };
}
