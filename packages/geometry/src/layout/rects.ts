import type { Point } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";
import { ORIGIN } from "./axes";
import type { RectsById } from "./types";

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
export interface Hull {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export function emptyHull(): Hull {
  return { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
}

/** Both take in a shape that is measured from `origin`. */
export function coverRect(hull: Hull, { x, y, width, height }: LayoutRect, origin = ORIGIN) {
  const left = origin.x + x;
  const top = origin.y + y;
  if (left < hull.left) hull.left = left;
  if (top < hull.top) hull.top = top;
  if (left + width > hull.right) hull.right = left + width;
  if (top + height > hull.bottom) hull.bottom = top + height;
}

export function coverPoint(hull: Hull, point: Point, origin = ORIGIN) {
  const x = origin.x + point.x;
  const y = origin.y + point.y;
  if (x < hull.left) hull.left = x;
  if (y < hull.top) hull.top = y;
  if (x > hull.right) hull.right = x;
  if (y > hull.bottom) hull.bottom = y;
}

function coverSegments(hull: Hull, segments: readonly CubicSegment[]) {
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
