import type { CubicSegment, LayoutRect } from "../shapes";

/** The part of the canvas worth drawing, in content units. */
export interface CullWindow {
  minX: number;
  minY: number;
  maxX: number;
  maxY: number;
}

/** Whether the rectangle, grown by the margin, meets the window. Touching counts. */
export function rectIntersectsCull(rect: LayoutRect, window: CullWindow, margin = 0): boolean {
  return (
    rect.y - margin <= window.maxY &&
    rect.y + rect.height + margin >= window.minY &&
    rect.x - margin <= window.maxX &&
    rect.x + rect.width + margin >= window.minX
  );
}

/** Tests the box of the control points, which holds the curve. It runs for every edge of a map. */
export function segmentsIntersectCull(
  segments: readonly CubicSegment[],
  window: CullWindow,
  margin = 16,
): boolean {
  let left = Number.POSITIVE_INFINITY;
  let top = left;
  let right = Number.NEGATIVE_INFINITY;
  let bottom = right;
  for (const { x1, y1, c1x, c1y, c2x, c2y, x2, y2 } of segments) {
    left = Math.min(left, x1, c1x, c2x, x2);
    right = Math.max(right, x1, c1x, c2x, x2);
    top = Math.min(top, y1, c1y, c2y, y2);
    bottom = Math.max(bottom, y1, c1y, c2y, y2);
  }
  return (
    top - margin <= window.maxY &&
    bottom + margin >= window.minY &&
    left - margin <= window.maxX &&
    right + margin >= window.minX
  );
}
