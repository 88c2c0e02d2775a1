import type { Point } from "@velmora/format";
import { cubicThrough, straightSegment } from "../cubic";
import type { CubicSegment } from "../shapes";
import { type Axes, pointAt } from "./axes";

/** From a parent to the bus, or to the back of the brace, that gathers its children. */
export const BUS_DISTANCE = 24;

/** `Math.hypot` allocates, and this runs several times for every line of a map. */
function lengthOf(from: Point, to: Point): number {
  return Math.sqrt((to.x - from.x) ** 2 + (to.y - from.y) ** 2);
}

function towards(from: Point, to: Point, length: number): Point {
  const share = length / lengthOf(from, to);
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

/** Where the control points of a quarter circle lie, as a share of the radius from its corner. */
const CORNER_CONTROL = 0.45;

/** The line through the points, its corners rounded by up to `radius`. */
export function polyline(points: readonly Point[], radius = 0): CubicSegment[] {
  const segments: CubicSegment[] = [];
  let pen = points[0];
  for (let index = 1; index < points.length; index++) {
    const corner = points[index];
    const next = points[index + 1] ?? corner;
    if (!pen || !corner || !next) break;
    const run = lengthOf(pen, corner);
    const cut = Math.min(radius, run, lengthOf(corner, next) / 2);
    const bend = cut > 0 ? towards(corner, pen, cut) : corner;
    if (run > cut) segments.push(straightSegment(pen, bend));
    if (cut > 0) {
      const control = cut * CORNER_CONTROL;
      const first = towards(corner, pen, control);
      const second = towards(corner, next, control);
      pen = towards(corner, next, cut);
      segments.push(cubicThrough(bend, first, second, pen));
    } else pen = corner;
  }
  // A list grown by `push` keeps room for many more, and a map holds thousands of these.
  return segments.slice();
}

/** From a brace's point at (`tip`, `middle`) to its end at (`ends`, `end`). `curl` has a sign. */
function braceArm(
  axes: Axes,
  tip: number,
  ends: number,
  middle: number,
  end: number,
  curl: number,
) {
  const back = (tip + ends) / 2;
  const inner = pointAt(axes, back, middle + curl);
  const outer = pointAt(axes, back, end - curl);
  return [
    cubicThrough(
      pointAt(axes, tip, middle),
      pointAt(axes, back, middle),
      pointAt(axes, back, middle + curl / 2),
      inner,
    ),
    straightSegment(inner, outer),
    cubicThrough(
      outer,
      pointAt(axes, back, end - curl / 2),
      pointAt(axes, back, end),
      pointAt(axes, ends, end),
    ),
  ];
}

/** A curly brace with its point at (`tip`, midway) and its two ends at (`ends`, v0 and v1). */
export function curlyBrace(axes: Axes, tip: number, ends: number, v0: number, v1: number) {
  const middle = (v0 + v1) / 2;
  const curl = Math.min(16, (v1 - v0) / 4);
  const first = braceArm(axes, tip, ends, middle, v0, -curl);
  return first.concat(braceArm(axes, tip, ends, middle, v1, curl));
}
