import type { Point } from "@velmora/format";
import { unionRects } from "../boxes";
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

export function unionOf(rects: readonly LayoutRect[]): LayoutRect {
  return rects.length > 0 ? rects.reduce(unionRects) : { x: 0, y: 0, width: 0, height: 0 };
}

export function boundsOfRects(rects: RectsById): LayoutRect {
  return unionOf(Object.values(rects));
}

export function segmentBox({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: CubicSegment): LayoutRect {
  const x = Math.min(x1, c1x, c2x, x2);
  const y = Math.min(y1, c1y, c2y, y2);
  return { x, y, width: Math.max(x1, c1x, c2x, x2) - x, height: Math.max(y1, c1y, c2y, y2) - y };
}
