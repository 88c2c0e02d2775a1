import type { Point } from "@velmora/format";
import { unionRects } from "../boxes";
import type { LayoutRect } from "../shapes";
import { type Axes, OPPOSITE, pointAt, reach, sizeAlong, toRect } from "./axes";
import { frameRuns, type Run } from "./groupFrames";
import type { Outline } from "./outline";
import { coverRect, emptyHull, hullRect, moveRect, unionOf } from "./rects";
import type { EdgeKind, LayoutDecoration, Side, SizedRow } from "./types";

export interface Gap {
  /** Between a parent and its children. */
  x: number;
  /** Between siblings. */
  y: number;
}

/** How a topic arranges its children. */
export interface Structure {
  /** The side on which they lie. */
  flow: Side;
  /** They also lie on the opposite side. */
  twoSided?: boolean;
  /** The direction of the table that the topic heads or is a cell of. */
  table?: Side;
  /** Gives each child, by index, the structure it follows unless it has its own. Runs top-down. */
  handDown(topic: Topic): (index: number) => Structure;
  /** Places and links the children, whose subtrees are finished. Runs bottom-up. */
  arrange?(topic: Topic, gap: Gap): void;
}

/** The line that leads to a topic. */
export interface Link {
  kind: EdgeKind;
  /** Its `flow` is the way in which the line arrives. */
  axes: Axes;
  /** Where the line begins, measured from the centre of `source`. */
  foot: Point;
  source: Topic;
  /** Its last stretch, which moves with the topic: from the edge of the subtree to the topic. */
  lead: Point[];
}

/**
 * A topic while it is laid out. (x, y) is its centre, measured from its parent's until the whole
 * tree stands. Its rectangles and lines are measured from its own centre.
 */
export interface Topic extends SizedRow, Point {
  id: string;
  /** Null at the top. */
  parentId: string | null;
  /** Its place in the tree's pre-order. */
  row: number;
  parent: Topic | undefined;
  children: Topic[];
  /** Its place among its siblings. */
  index: number;
  /** The number of topics in its subtree, folded ones included. */
  weight: number;
  runs: readonly Run[];
  structure: Structure;
  /** Whether it departs from the structure that its parent hands down. */
  standsApart: boolean;
  link?: Link;
  decorations: readonly LayoutDecoration[];
  footprint: LayoutRect;
  /** Holds the footprints and group frames of the whole subtree. */
  extent: LayoutRect;
  /** The exact shape of the subtree, where it fans out one way. */
  outline?: Outline;
  summarySide: Side;
  inTable: boolean;
}

export function ownRect({ width, height }: { width: number; height: number }): LayoutRect {
  return { x: -width / 2, y: -height / 2, width, height };
}

export function rectAround({ x, y, width, height }: Topic): LayoutRect {
  return { x: x - width / 2, y: y - height / 2, width, height };
}

export const halfAlong = (topic: Topic, side: Side) => sizeAlong(topic, side) / 2;

export function place(topic: Topic, { x, y }: Point) {
  topic.x = x;
  topic.y = y;
}

export function occupy(topic: Topic, rect: LayoutRect) {
  const footprint = unionRects(topic.footprint, rect);
  // Until it encloses children, a topic's extent is its footprint.
  topic.extent = topic.extent === topic.footprint ? footprint : unionRects(topic.extent, rect);
  topic.footprint = footprint;
}

export function decorate(topic: Topic, decoration: LayoutDecoration) {
  topic.decorations = topic.decorations.concat(decoration);
  if (decoration.rect) occupy(topic, decoration.rect);
  else occupy(topic, unionOf([], decoration.segments));
}

/** The group frames over siblings as they stand now. */
export function framesOver(runs: readonly Run[], siblings: readonly Topic[]) {
  if (runs.length === 0) return [];
  return frameRuns(
    runs,
    siblings.map((topic) => ({
      extent: moveRect(topic.extent, topic),
      summarySide: topic.summarySide,
      inTable: topic.inTable,
    })),
  );
}

/** The placed subtrees of a topic's children and the group frames over them. */
export function partsBelow({ runs, children }: Topic): LayoutRect[] {
  const parts = children.map((child) => moveRect(child.extent, child));
  for (const { bounds } of framesOver(runs, children)) parts.push(bounds);
  return parts;
}

export function encloseChildren(topic: Topic) {
  if (topic.children.length === 0) return;
  const hull = emptyHull();
  for (const child of topic.children) coverRect(hull, moveRect(child.extent, child));
  for (const { bounds } of framesOver(topic.runs, topic.children)) coverRect(hull, bounds);
  topic.extent = unionRects(topic.extent, hullRect(hull));
}

const DETOUR = 16;

/**
 * The way in to a topic for a line that arrives along `axes.flow`. When the topic's own children
 * are in that way, the line passes beside them, and the topic takes the room for it.
 */
export function leadIn(topic: Topic, axes: Axes): Point[] {
  const { flow, twoSided } = topic.structure;
  const start = -reach(topic.extent, OPPOSITE[axes.flow]);
  const blocked = flow === OPPOSITE[axes.flow] || (twoSided && flow === axes.flow);
  if (!blocked || topic.children.length === 0) {
    const edge = -halfAlong(topic, axes.flow);
    const end = pointAt(axes, edge, 0);
    return start < edge ? [pointAt(axes, start, 0), end] : [end];
  }
  const lane = -reach(topic.extent, OPPOSITE[axes.order]) - DETOUR;
  occupy(topic, toRect(axes, { u0: start, u1: 0, v0: lane - DETOUR, v1: lane }));
  return [
    pointAt(axes, start, lane),
    pointAt(axes, 0, lane),
    pointAt(axes, 0, -halfAlong(topic, axes.order)),
  ];
}
