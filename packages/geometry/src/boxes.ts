/*
 * Arithmetic on boxes held as a corner and a size, returning new objects.
 */
import type { Point } from "@velmora/format";
import type { LayoutRect } from "./shapes";

export function rectCenter({ x, y, width, height }: LayoutRect): Point {
  return { x: x + width / 2, y: y + height / 2 };
}

export function inflateRect({ x, y, width, height }: LayoutRect, by: number): LayoutRect {
  return { x: x - by, y: y - by, width: width + 2 * by, height: height + 2 * by };
}

/**
 * Sizes come from the far edges: spans 0 to 10 and 5 to 20 give width 20, not 25.
 */
export function unionRects(a: LayoutRect, b: LayoutRect): LayoutRect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  const width = Math.max(a.x + a.width, b.x + b.width) - x;
  return { x, y, width, height: Math.max(a.y + a.height, b.y + b.height) - y };
}
