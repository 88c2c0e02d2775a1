import type { Point } from "@velmora/format";
import { cubicThrough, straightSegment } from "../cubic";
import { distanceBetween } from "../relations/sides";
import type { CubicSegment } from "../shapes";
import { type Axes, pointAt } from "./axes";

function towards(from: Point, to: Point, length: number): Point {
  const share = length / distanceBetween(from, to);
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

/** Where the control points of a quarter circle lie, as a share of the radius from its corner. */
const CORNER_CONTROL = 0.45;

/** The line through the points, its corners rounded by up to `radius`. */
export function polyline(points: readonly Point[], radius = 0): CubicSegment[] {
  const [start, ...stops] = points.filter((point, index) => {
    const previous = points[index - 1];
    return !previous || distanceBetween(previous, point) > 1e-6;
  });
  if (!start) return [];
  const segments: CubicSegment[] = [];
  let pen = start;
  stops.forEach((corner, index) => {
    const next = stops[index + 1];
    const cut = next
      ? Math.min(radius, distanceBetween(pen, corner), distanceBetween(corner, next) / 2)
      : 0;
    const from = pen;
    if (!next || cut === 0) {
      segments.push(straightSegment(from, corner));
      pen = corner;
      return;
    }
    const bend = towards(corner, from, cut);
    const control = cut * CORNER_CONTROL;
    pen = towards(corner, next, cut);
    segments.push(
      straightSegment(from, bend),
      cubicThrough(bend, towards(corner, from, control), towards(corner, next, control), pen),
    );
  });
  return segments;
}

/** A curly brace with its point at (`tip`, midway) and its two ends at (`ends`, v0 and v1). */
export function curlyBrace(axes: Axes, tip: number, ends: number, v0: number, v1: number) {
  const back = (tip + ends) / 2;
  const middle = (v0 + v1) / 2;
  const curl = Math.min(16, (v1 - v0) / 4);
  const at = (u: number, v: number) => pointAt(axes, u, v);
  const half = (end: number, way: number) => {
    const [inner, outer] = [at(back, middle + way * curl), at(back, end - way * curl)];
    return [
      cubicThrough(at(tip, middle), at(back, middle), at(back, middle + (way * curl) / 2), inner),
      straightSegment(inner, outer),
      cubicThrough(outer, at(back, end - (way * curl) / 2), at(back, end), at(ends, end)),
    ];
  };
  return [...half(v0, -1), ...half(v1, 1)];
}
