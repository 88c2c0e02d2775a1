import type { Point } from "@velmora/format";
import { unionRects } from "../boxes";
import type { LayoutRect } from "../shapes";
import { type Axes, OPPOSITE, pointAt, reach, sizeAlong, toRect } from "./axes";
import { type Frame, frameRuns, type Run } from "./groupFrames";
import type { Outline } from "./outline";
import { moveRect, unionOf } from "./rects";
import type { EdgeKind, LayoutDecoration, NodeMeta, Side, SizedRow } from "./types";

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
  /** It only stacks boxes, as on a sheet that has nothing but a direction. */
  plain?: boolean;
  /** Gives each child, by index, the structure it follows unless it has its own. Runs top-down. */
  handDown(branch: Branch): (index: number) => Structure;
  /** Places and links the children, whose subtrees are finished. Runs bottom-up. */
  arrange?(topic: Topic, gap: Gap): void;
  /** For a cell, in place of `arrange`. */
  measure?(topic: Topic): Measure;
}

/** What the cells of one level of a table ask for along its flow. */
export interface Level {
  /** The longest cell that has children. The others may run past their level. */
  size: number;
  /** The longest of all. */
  need: number;
  deeper: Level | undefined;
}

/** What the cells under a cell ask for. */
export interface Measure {
  /** The least room of each child across the flow, with the cells under that. */
  spans: readonly number[];
  levels: Level;
  /** How they were placed last, and for which room. */
  tiled:
    | {
        columns: string;
        level: number;
        breadth: number;
        inside: Pick<Topic, "children" | "extent" | "below">;
      }
    | undefined;
}

/** The line that leads to a topic. */
export interface Link {
  kind: EdgeKind;
  /** Its `flow` is the way in which the line arrives. */
  axes: Axes;
  /** Where the line begins, measured from the centre of the parent, or of `sibling`. */
  foot: Point;
  sibling?: Topic;
  /** Its last stretch, which moves with the topic: from the edge of the subtree to the topic. */
  lead: Point[];
}

export interface Family<Child> extends SizedRow {
  /** The number under which a projection notes its row. */
  slot: number;
  /** The number of topics in its subtree, folded ones included. */
  weight: number;
  /** How far it was moved by hand, with its subtree. `ORIGIN` itself for one that was not. */
  offset: Point;
  /** None while it is folded. */
  children: readonly Child[];
  /** The groups over its children. */
  runs: readonly Run[];
}

/** A sized topic with its visible subtree. It is replaced when anything in it changes. */
export interface Branch extends Family<Branch> {
  /** Its latest layout, as it was before a parent placed it, and the structure then handed down. */
  arranged: { inherited: Structure; topic: Topic } | undefined;
}

/** What lies below a topic once manual offsets have moved it, measured from the topic's centre. */
export interface Below {
  /** Around the boxes, lines, decorations and groups. */
  bounds: LayoutRect;
  /** Around the footprints and group frames, which is what a group farther up has to hold. */
  extent: LayoutRect;
  /** The groups over the topic's own children, inner ones first. */
  frames: readonly Frame[];
}

/**
 * A topic as it is laid out. (x, y) is its centre, measured from its parent's, and its rectangles
 * and lines are measured from its own. So nothing in a subtree changes when that moves.
 */
export interface Topic extends Family<Topic>, Point {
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
  measure?: Measure;
  /** Set when its children stand. */
  below?: Below;
  /** Set when its parent has placed it. */
  meta?: NodeMeta;
}

export function ownRect({ width, height }: { width: number; height: number }): LayoutRect {
  return { x: -width / 2, y: -height / 2, width, height };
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
