/*
 * Turns laid-out topics into final rectangles, lines and overall bounds in one pass. A topic's
 * shift is its parent's shift plus its own offset, so parents must precede their children, and the
 * source of a line must precede the topic it leads to. Each topic gets its position first, then
 * its decorations are shifted, then its line is drawn from the source's finished position. Edges
 * are put in order once the pass is over.
 */
import type { Point } from "@velmora/format";
import type { LayoutRect } from "../shapes";
import { addPoints, ORIGIN } from "./axes";
import { drawLink, drawMovedLink } from "./edges";
import type { LayoutOutput } from "./layoutWithSpec";
import { coverRect, coverSegments, emptyHull, hullRect, shiftDecoration } from "./rects";
import { rectAround, type Topic } from "./topic";
import type { LayoutDecoration, LayoutEdge, NodeMeta, NodePosition } from "./types";

export interface PlacedLayout {
  /** In the order of the topics. */
  positions: NodePosition[];
  /** Where the topics that offsets have moved stood before. */
  movedFrom: Map<string, LayoutRect>;
  /** Around the topics, their lines and the decorations. */
  bounds: LayoutRect;
  edges: LayoutEdge[];
  decorations: LayoutDecoration[];
}

function metaOf(topic: Topic): NodeMeta {
  const { structure, link, footprint, summarySide } = topic;
  const meta: NodeMeta = {
    collapseFlow: structure.flow,
    siblingFlow: link?.axes.order ?? "down",
    summarySide,
    footprint,
  };
  if (topic.inTable) meta.inTable = true;
  if (structure.table) meta.tableCell = true;
  if (structure.table && structure.arrange) meta.tableHeader = true;
  return meta;
}

function positionOf(topic: Topic, shift: Point): NodePosition {
  const { node, depth, width, height } = topic;
  // A topic's `x` and `y` are its centre, a position's are its corner: centre 100, shift 20 and
  // width 60 give 90.
  const x = topic.x + shift.x - width / 2;
  const y = topic.y + shift.y - height / 2;
  const meta = metaOf(topic);
  return { node, depth, x, y, width, height, side: meta.collapseFlow, meta };
}

/**
 * Horizontal plus vertical distance between the two ends, not the path's length: (0, 0) to (30,
 * -40) gives 70. An edge without segments counts as 0.
 */
function edgeLength({ segments }: LayoutEdge): number {
  const [first, last] = [segments[0], segments.at(-1)];
  return first && last ? Math.abs(last.x2 - first.x1) + Math.abs(last.y2 - first.y1) : 0;
}

/**
 * Moves topics by their manual offsets, each with its subtree, and draws the lines between them.
 * The layout is used up: its decorations move into the result.
 */
export function applyOffsetsToLayoutOutput(
  { topics, lineShape }: LayoutOutput,
  offsets: ReadonlyMap<string, Point>,
): PlacedLayout {
  const positions: NodePosition[] = [];
  const movedFrom = new Map<string, LayoutRect>();
  const decorations: LayoutDecoration[] = [];
  const mainEdges: LayoutEdge[] = [];
  const deeperEdges: LayoutEdge[] = [];
  const aroundTopics = emptyHull();
  const aroundAll = emptyHull();
  // Holds shifted topics only. A miss, as for a top topic's absent parent, gives the shared
  // `ORIGIN` object, which the identity test below relies on.
  const shifts = new Map<Topic | undefined, Point>();
  const shiftOf = (topic?: Topic) => shifts.get(topic) ?? ORIGIN;

  for (const topic of topics) {
    const { id, parent, link, depth } = topic;
    const offset = offsets.get(id);
    // A parent shifted by (10, 0) and an own offset of (0, 5) give (10, 5). Without an offset the
    // parent's very object is passed on.
    const shift = offset ? addPoints(shiftOf(parent), offset) : shiftOf(parent);
    if (shift !== ORIGIN) {
      shifts.set(topic, shift);
      movedFrom.set(id, rectAround(topic));
    }
    const position = positionOf(topic, shift);
    positions.push(position);
    coverRect(aroundTopics, position);
    for (const decoration of topic.decorations) {
      shiftDecoration(decoration, addPoints(topic, shift));
      decorations.push(decoration);
      coverSegments(aroundAll, decoration.segments);
      if (decoration.rect) coverRect(aroundAll, decoration.rect);
    }
    // `row` has to be the source's index in `positions`, already filled by now.
    const from = link && positions[link.source.row];
    if (!parent || !link || !from) continue;

    // Compares objects, not coordinates: siblings with equal offsets of their own still count as
    // moved apart.
    const draw = shift === shiftOf(link.source) ? drawLink : drawMovedLink;
    const segments = draw(link, from, position, lineShape);
    coverSegments(aroundAll, segments);
    (depth === 1 ? mainEdges : deeperEdges).push({
      id: `${parent.id}->${id}`,
      parentId: parent.id,
      childId: id,
      kind: link.kind,
      level: depth,
      segments,
    });
  }
  // Main branches differ in colour and share a bus or a stem: short lines go over the long ones.
  mainEdges.sort((a, b) => edgeLength(b) - edgeLength(a));
  const edges = mainEdges.concat(deeperEdges);
  coverRect(aroundAll, hullRect(aroundTopics));
  return { positions, movedFrom, bounds: hullRect(aroundAll), decorations, edges };
}
