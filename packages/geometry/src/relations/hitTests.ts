// The obstacle queries over a plain list of boxes, and the curve tests that the index shares.
import type { CurveSide } from "@velmora/format";
import { pointOnCubic } from "../cubic";
import type { CubicSegment, LayoutRect } from "../shapes";

/** A curve keeps this far from an obstacle. */
export const INFLATION = 4;
const MAX_DEPTH = 8;
const MIN_BEND = 320;
const MAX_BEND = 720;

/**
 * Whether the cubic crosses the box, found by halving it down to 1/256 of its parameter range.
 * This is the inner loop of routing: it takes plain numbers so that it allocates nothing.
 */
// biome-ignore format: the arguments read best as a curve and a box
export function cubicIntersectsScalar(
  x1: number, y1: number, c1x: number, c1y: number, c2x: number, c2y: number, x2: number, y2: number,
  left: number, top: number, right: number, bottom: number,
  depth: number,
): boolean {
  if (x1 <= left && c1x <= left && c2x <= left && x2 <= left) return false;
  if (x1 >= right && c1x >= right && c2x >= right && x2 >= right) return false;
  if (y1 <= top && c1y <= top && c2y <= top && y2 <= top) return false;
  if (y1 >= bottom && c1y >= bottom && c2y >= bottom && y2 >= bottom) return false;
  // An end inside the box stays inside through every halving.
  if (depth >= MAX_DEPTH || (x2 > left && x2 < right && y2 > top && y2 < bottom)) return true;

  const ax = (x1 + c1x) / 2, bx = (c1x + c2x) / 2, cx = (c2x + x2) / 2;
  const ay = (y1 + c1y) / 2, by = (c1y + c2y) / 2, cy = (c2y + y2) / 2;
  const abx = (ax + bx) / 2, bcx = (bx + cx) / 2, mx = (abx + bcx) / 2;
  const aby = (ay + by) / 2, bcy = (by + cy) / 2, my = (aby + bcy) / 2;
  return (
    cubicIntersectsScalar(x1, y1, ax, ay, abx, aby, mx, my, left, top, right, bottom, depth + 1) ||
    cubicIntersectsScalar(mx, my, bcx, bcy, cx, cy, x2, y2, left, top, right, bottom, depth + 1)
  );
}

export function hitCount(cubic: CubicSegment, boxes: readonly LayoutRect[], limit: number): number {
  const { x1, y1, c1x, c1y, c2x, c2y, x2, y2 } = cubic;
  let hits = 0;
  for (const { x, y, width, height } of boxes) {
    if (hits >= limit) break;
    const left = x - INFLATION;
    const top = y - INFLATION;
    const right = x + width + INFLATION;
    const bottom = y + height + INFLATION;
    if (cubicIntersectsScalar(x1, y1, c1x, c1y, c2x, c2y, x2, y2, left, top, right, bottom, 0)) {
      hits++;
    }
  }
  return hits;
}

/** Whether a relation runs through one of its own end boxes. Its ends lie on their edges. */
export function curveHitsSelf(cubic: CubicSegment, box: LayoutRect): boolean {
  const insetX = box.width > 6 ? 2 : 0;
  const insetY = box.height > 6 ? 2 : 0;
  for (let sample = 1; sample < 16; sample++) {
    const { x, y } = pointOnCubic(cubic, sample / 16);
    const withinX = x > box.x + insetX && x < box.x + box.width - insetX;
    if (withinX && y > box.y + insetY && y < box.y + box.height - insetY) return true;
  }
  return false;
}

/** The anchors' range along a side's normal, and the band across it, on their own axes. */
export interface BlockerRegion {
  xLo: number;
  xHi: number;
  yLo: number;
  yHi: number;
}

/** The peak, moved out to the box's outer edge when the box stands in the way of an arch. */
export function raisePeak(box: LayoutRect, side: CurveSide, peak: number, region: BlockerRegion) {
  const { xLo, xHi, yLo, yHi } = region;
  const right = box.x + box.width;
  const bottom = box.y + box.height;
  if (side === "left" || side === "right") {
    if (bottom + INFLATION < yLo || box.y - INFLATION > yHi) return peak;
    if (side === "right") return right > xLo ? Math.max(peak, right) : peak;
    return box.x < xHi ? Math.min(peak, box.x) : peak;
  }
  if (right + INFLATION < xLo || box.x - INFLATION > xHi) return peak;
  if (side === "bottom") return bottom > yLo ? Math.max(peak, bottom) : peak;
  return box.y < yHi ? Math.min(peak, box.y) : peak;
}

/** How far out of a side the boxes beside a relation reach. */
export function findBlockerPeakList(
  boxes: readonly LayoutRect[],
  side: CurveSide,
  start: number,
  region: BlockerRegion,
): number {
  return boxes.reduce((peak, box) => raisePeak(box, side, peak, region), start);
}

export function reachOf(box: LayoutRect): number {
  return box.width + box.height + 80;
}

/** How far an arch may be pushed out: far enough to get round the largest box. */
export function bendLimit(boxes: readonly LayoutRect[]): number {
  const reach = boxes.reduce((most, box) => Math.max(most, reachOf(box)), MIN_BEND);
  return Math.min(MAX_BEND, reach);
}
