import type { Point } from "@velmora/format";
import type { CubicSegment } from "./shapes";

/** Relation routing compares lengths, so a different count would change its routes. */
const LENGTH_CHORDS = 24;

export function cubicThrough(start: Point, c1: Point, c2: Point, end: Point): CubicSegment {
  return {
    x1: start.x,
    y1: start.y,
    c1x: c1.x,
    c1y: c1.y,
    c2x: c2.x,
    c2y: c2.y,
    x2: end.x,
    y2: end.y,
  };
}

export function straightSegment(start: Point, end: Point): CubicSegment {
  return cubicThrough(start, start, end, end);
}

/** An S-curve that leaves and arrives parallel to the axis. */
export function sCurve(start: Point, end: Point, axis: keyof Point): CubicSegment {
  const middle = (start[axis] + end[axis]) / 2;
  return bendAt(start, end, axis, middle);
}

/** The curve whose control points are its ends, moved along the axis to one coordinate. */
export function bendAt(start: Point, end: Point, axis: keyof Point, at: number): CubicSegment {
  return axis === "x"
    ? cubicThrough(start, { x: at, y: start.y }, { x: at, y: end.y }, end)
    : cubicThrough(start, { x: start.x, y: at }, { x: end.x, y: at }, end);
}

function bernstein(start: number, c1: number, c2: number, end: number, t: number): number {
  const u = 1 - t;
  return u * u * u * start + 3 * u * u * t * c1 + 3 * u * t * t * c2 + t * t * t * end;
}

export function pointOnCubic(cubic: CubicSegment, t: number): Point {
  const clamped = Math.max(0, Math.min(1, t));
  return {
    x: bernstein(cubic.x1, cubic.c1x, cubic.c2x, cubic.x2, clamped),
    y: bernstein(cubic.y1, cubic.c1y, cubic.c2y, cubic.y2, clamped),
  };
}

/** Walks the chords by forward differences, since routing measures every curve that it considers. */
export function cubicArcLength({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: CubicSegment): number {
  const step = 1 / LENGTH_CHORDS;
  const jerkX = 6 * (x2 - x1 + 3 * (c1x - c2x)) * step ** 3;
  const jerkY = 6 * (y2 - y1 + 3 * (c1y - c2y)) * step ** 3;
  let turnX = 6 * (x1 - 2 * c1x + c2x) * step ** 2 + jerkX;
  let turnY = 6 * (y1 - 2 * c1y + c2y) * step ** 2 + jerkY;
  let chordX = bernstein(0, c1x - x1, c2x - x1, x2 - x1, step);
  let chordY = bernstein(0, c1y - y1, c2y - y1, y2 - y1, step);
  let length = 0;
  for (let chord = 0; chord < LENGTH_CHORDS; chord++) {
    length += Math.sqrt(chordX * chordX + chordY * chordY);
    chordX += turnX;
    chordY += turnY;
    turnX += jerkX;
    turnY += jerkY;
  }
  return length;
}

export function connectorCubicToSvg({ x1, y1, c1x, c1y, c2x, c2y, x2, y2 }: CubicSegment): string {
  return `M ${x1} ${y1} C ${c1x} ${c1y}, ${c2x} ${c2y}, ${x2} ${y2}`;
}

/** The path text of a layout edge, a decoration or a brace. */
export function segmentsToSvg(segments: readonly CubicSegment[]): string {
  return segments.map(connectorCubicToSvg).join(" ");
}
