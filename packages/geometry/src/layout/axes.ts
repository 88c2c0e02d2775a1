import type { Point } from "@velmora/format";
import type { LayoutRect } from "../shapes";
import type { Side } from "./types";

export const OPPOSITE: Record<Side, Side> = {
  right: "left",
  left: "right",
  down: "up",
  up: "down",
};

export const ORIGIN: Point = { x: 0, y: 0 };

export const isHorizontal = (side: Side) => side === "right" || side === "left";

const signOf = (side: Side) => (side === "right" || side === "down" ? 1 : -1);

/** How far a point lies towards a side. */
export function along(point: Point, side: Side): number {
  return (isHorizontal(side) ? point.x : point.y) * signOf(side);
}

/** How far a rectangle reaches towards a side. */
export function reach(rect: LayoutRect, side: Side): number {
  if (side === "right") return rect.x + rect.width;
  if (side === "down") return rect.y + rect.height;
  return side === "left" ? -rect.x : -rect.y;
}

export function sizeAlong(size: { width: number; height: number }, side: Side): number {
  return isHorizontal(side) ? size.width : size.height;
}

/**
 * A structure is written once and turned into each of its directions by its axes: u runs along
 * `flow`, away from the parent, and v along `order`, from one sibling to the next.
 */
export interface Axes {
  flow: Side;
  order: Side;
}

/** A rectangle in the terms of some axes. */
export interface Box {
  u0: number;
  u1: number;
  v0: number;
  v1: number;
}

/** Siblings follow one another as text is read. */
export function readingAxes(flow: Side): Axes {
  return { flow, order: isHorizontal(flow) ? "down" : "right" };
}

export function pointAt({ flow, order }: Axes, u: number, v: number): Point {
  const first = u * signOf(flow);
  const second = v * signOf(order);
  return isHorizontal(flow) ? { x: first, y: second } : { x: second, y: first };
}

export function toBox({ flow, order }: Axes, rect: LayoutRect): Box {
  return {
    u0: -reach(rect, OPPOSITE[flow]),
    u1: reach(rect, flow),
    v0: -reach(rect, OPPOSITE[order]),
    v1: reach(rect, order),
  };
}

export function toRect({ flow, order }: Axes, { u0, u1, v0, v1 }: Box): LayoutRect {
  const u = Math.min(u0 * signOf(flow), u1 * signOf(flow));
  const v = Math.min(v0 * signOf(order), v1 * signOf(order));
  const length = Math.abs(u1 - u0);
  const breadth = Math.abs(v1 - v0);
  return isHorizontal(flow)
    ? { x: u, y: v, width: length, height: breadth }
    : { x: v, y: u, width: breadth, height: length };
}

export function addPoints(a: Point, b: Point): Point {
  return { x: a.x + b.x, y: a.y + b.y };
}
