import type { CurveSide, Point } from "@velmora/format";
import { rectCenter } from "../boxes";
import type { LayoutRect } from "../shapes";

interface SideTraits {
  /** The axis of the outward normal, and its sign. */
  axis: keyof Point;
  sign: 1 | -1;
  /** The axis that runs along the side. */
  along: keyof Point;
  normal: Point;
  opposite: CurveSide;
}

export const SIDES: Record<CurveSide, SideTraits> = {
  top: { axis: "y", sign: -1, along: "x", normal: { x: 0, y: -1 }, opposite: "bottom" },
  right: { axis: "x", sign: 1, along: "y", normal: { x: 1, y: 0 }, opposite: "left" },
  bottom: { axis: "y", sign: 1, along: "x", normal: { x: 0, y: 1 }, opposite: "top" },
  left: { axis: "x", sign: -1, along: "y", normal: { x: -1, y: 0 }, opposite: "right" },
};

function relationSideNormal(side: CurveSide): Point {
  return SIDES[side].normal;
}

/** The point moved out of a side by a distance. */
export function outFrom(point: Point, side: CurveSide, distance: number): Point {
  const normal = relationSideNormal(side);
  return { x: point.x + normal.x * distance, y: point.y + normal.y * distance };
}

/** Of two coordinates on a side's axis, the one farther out. */
export function fartherOut(side: CurveSide, a: number, b: number): number {
  return SIDES[side].sign > 0 ? Math.max(a, b) : Math.min(a, b);
}

function slotOffset(slot: number, spacing: number, limit: number): number {
  return Math.max(-limit, Math.min(limit, slot * spacing));
}

/** Where a relation meets a side. A negative slot moves the point up or to the left. */
export function relationSideAnchor(box: LayoutRect, side: CurveSide, slot = 0): Point {
  const { x, y, width, height } = box;
  const center = rectCenter(box);
  if (SIDES[side].axis === "x") {
    const offset = slotOffset(slot, Math.min(10, 0.24 * height), Math.min(12, 0.3 * height));
    return { x: side === "left" ? x : x + width, y: center.y + offset };
  }
  const offset = slotOffset(slot, Math.min(18, 0.22 * width), Math.min(48, 0.34 * width));
  return { x: center.x + offset, y: side === "top" ? y : y + height };
}

export function sideToward(dx: number, dy: number): CurveSide {
  if (Math.abs(dx) >= Math.abs(dy)) return dx >= 0 ? "right" : "left";
  return dy >= 0 ? "bottom" : "top";
}

export function sideFacingPoint(box: LayoutRect, point: Point): CurveSide {
  const center = rectCenter(box);
  return sideToward(
    (point.x - center.x) / Math.max(box.width / 2, 1),
    (point.y - center.y) / Math.max(box.height / 2, 1),
  );
}

export function distanceBetween(a: Point, b: Point): number {
  return Math.hypot(b.x - a.x, b.y - a.y);
}

export function sameBox(a: LayoutRect, b: LayoutRect): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}
