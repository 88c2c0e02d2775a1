import type { Point } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";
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

/** The rectangle around some rectangles and the points of some segments; empty without any. */
export function unionOf(
  rects: readonly LayoutRect[],
  segments: readonly CubicSegment[] = [],
): LayoutRect {
  if (rects.length + segments.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  let left = Number.POSITIVE_INFINITY;
  let top = Number.POSITIVE_INFINITY;
  let right = Number.NEGATIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  for (const { x, y, width, height } of rects) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + width);
    bottom = Math.max(bottom, y + height);
  }
  for (const { x1, y1, c1x, c1y, c2x, c2y, x2, y2 } of segments) {
    left = Math.min(left, x1, c1x, c2x, x2);
    top = Math.min(top, y1, c1y, c2y, y2);
    right = Math.max(right, x1, c1x, c2x, x2);
    bottom = Math.max(bottom, y1, c1y, c2y, y2);
  }
  return { x: left, y: top, width: right - left, height: bottom - top };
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

export function segmentsOf(lines: readonly { segments: readonly CubicSegment[] }[]) {
  const all: CubicSegment[] = [];
  for (const { segments } of lines) for (const segment of segments) all.push(segment);
  return all;
}
