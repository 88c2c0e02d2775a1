import type { Point } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";
import type { LayoutDecoration, RectsById } from "./types";

/** Without a prototype, so that any topic id is a safe key. */
export function emptyRecord<T>(): Record<string, T> {
  return Object.create(null);
}

export function moveRect({ x, y, width, height }: LayoutRect, by: Point): LayoutRect {
  return { x: x + by.x, y: y + by.y, width, height };
}

export function moveSegments(segments: readonly CubicSegment[], { x, y }: Point): CubicSegment[] {
  return segments.map((segment) => ({
    x1: segment.x1 + x,
    y1: segment.y1 + y,
    c1x: segment.c1x + x,
    c1y: segment.c1y + y,
    c2x: segment.c2x + x,
    c2y: segment.c2y + y,
    x2: segment.x2 + x,
    y2: segment.y2 + y,
  }));
}

/** A rectangle that grows around shapes as they are made, so that they need not be listed first. */
interface Hull {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export function emptyHull(): Hull {
  return { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
}

export function coverRect(hull: Hull, { x, y, width, height }: LayoutRect) {
  hull.left = Math.min(hull.left, x);
  hull.top = Math.min(hull.top, y);
  hull.right = Math.max(hull.right, x + width);
  hull.bottom = Math.max(hull.bottom, y + height);
}

export function coverSegments(hull: Hull, segments: readonly CubicSegment[]) {
  for (const { x1, y1, c1x, c1y, c2x, c2y, x2, y2 } of segments) {
    hull.left = Math.min(hull.left, x1, c1x, c2x, x2);
    hull.top = Math.min(hull.top, y1, c1y, c2y, y2);
    hull.right = Math.max(hull.right, x1, c1x, c2x, x2);
    hull.bottom = Math.max(hull.bottom, y1, c1y, c2y, y2);
  }
}

export function hullRect({ left, top, right, bottom }: Hull): LayoutRect {
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The rectangle around some rectangles and the points of some segments; empty without any. */
export function unionOf(
  rects: readonly LayoutRect[],
  segments: readonly CubicSegment[] = [],
): LayoutRect {
  if (rects.length + segments.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  const hull = emptyHull();
  for (const rect of rects) coverRect(hull, rect);
  coverSegments(hull, segments);
  return hullRect(hull);
}

export function boundsOfRects(rects: RectsById): LayoutRect {
  return unionOf(Object.values(rects));
}

export function segmentBox(segment: CubicSegment): LayoutRect {
  return unionOf([], [segment]);
}

/** The point of a rectangle that lies nearest to the given one. */
export function nearestPoint({ x, y, width, height }: LayoutRect, point: Point): Point {
  return {
    x: Math.min(x + width, Math.max(x, point.x)),
    y: Math.min(y + height, Math.max(y, point.y)),
  };
}

/** The shifts move fresh shapes in place: copying them costs as much as making them. */
export function shiftRect(rect: LayoutRect, by: Point) {
  rect.x += by.x;
  rect.y += by.y;
}

export function shiftSegments(segments: readonly CubicSegment[], { x, y }: Point) {
  for (const segment of segments) {
    segment.x1 += x;
    segment.y1 += y;
    segment.c1x += x;
    segment.c1y += y;
    segment.c2x += x;
    segment.c2y += y;
    segment.x2 += x;
    segment.y2 += y;
  }
}

export function shiftDecoration({ segments, rect }: LayoutDecoration, by: Point) {
  shiftSegments(segments, by);
  if (rect) shiftRect(rect, by);
}
