// The obstacle queries over an index. They give the results of the list forms in hitTests.ts.
import type { CurveSide } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";
import {
  type BlockerRegion,
  bendLimit,
  cubicIntersectsScalar,
  INFLATION,
  raisePeak,
} from "./hitTests";
import type { ObstacleIndex } from "./obstacleIndex";
import { SIDES, sameBox } from "./sides";

/**
 * Must stay 2 to the power of PIECE_DEPTH. The pieces enter cubicIntersectsScalar at that depth,
 * so its halving ends at the same 1/256 of the curve as in the list form.
 */
const PIECES = 16;
const PIECE_DEPTH = 4;
/** A piece is x1, y1, c1x, c1y, c2x, c2y, x2, y2. */
const PIECE_LENGTH = 8;
const STAMP_LIMIT = 2147483632;

/** Shared by all hit counts, which run on one thread and never interleave. */
const pieces = new Float64Array(PIECES * PIECE_LENGTH);

/** Halves one coordinate of the piece at `at` in place, and writes the second half at `to`. */
function halve(buffer: Float64Array, at: number, to: number): void {
  // These are read before the writes below replace them. The values 0, 0, 8, 8 become 0, 0, 2, 4
  // and 4, 6, 8, 8, with the middle 4 ending one half and starting the other.
  const c1 = buffer[at + 2] ?? 0;
  const c2 = buffer[at + 4] ?? 0;
  const end = buffer[at + 6] ?? 0;
  const a = ((buffer[at] ?? 0) + c1) / 2;
  const b = (c1 + c2) / 2;
  const c = (c2 + end) / 2;
  const ab = (a + b) / 2;
  const bc = (b + c) / 2;
  buffer[at + 2] = a;
  buffer[at + 4] = ab;
  buffer[at + 6] = (ab + bc) / 2;
  buffer[to] = (ab + bc) / 2;
  buffer[to + 2] = bc;
  buffer[to + 4] = c;
  buffer[to + 6] = end;
}

/**
 * Splits the cubic into sixteen pieces that lie in the buffer in curve order, each with x at even
 * and y at odd places.
 */
function fillDepth4SubCubics(cubic: CubicSegment, buffer: Float64Array): void {
  buffer[0] = cubic.x1;
  buffer[1] = cubic.y1;
  buffer[2] = cubic.c1x;
  buffer[3] = cubic.c1y;
  buffer[4] = cubic.c2x;
  buffer[5] = cubic.c2y;
  buffer[6] = cubic.x2;
  buffer[7] = cubic.y2;
  // The stride goes 128, 64, 32, 16, so each round doubles the pieces: 1, 2, 4, 8, 16. This needs
  // a buffer whose length is a power of two.
  for (let stride = buffer.length; stride > PIECE_LENGTH; stride >>= 1) {
    for (let at = 0; at < buffer.length; at += stride) {
      halve(buffer, at, at + (stride >> 1));
      halve(buffer, at + 1, at + 1 + (stride >> 1));
    }
  }
}

/**
 * Reads the box without the inflation, because raisePeak adds that itself.
 */
function boxAt(index: ObstacleIndex, position: number): LayoutRect {
  return {
    x: index.rx[position] ?? 0,
    y: index.ry[position] ?? 0,
    width: index.rw[position] ?? 0,
    height: index.rh[position] ?? 0,
  };
}

/**
 * Compares exact numbers and not identity, so another box of the same place and size counts as the
 * same one.
 */
function isBoxAt(index: ObstacleIndex, position: number, box: LayoutRect): boolean {
  return (
    index.rx[position] === box.x &&
    index.ry[position] === box.y &&
    index.rw[position] === box.width &&
    index.rh[position] === box.height
  );
}

/** Stamps and counts the boxes that one piece crosses and no earlier piece did. */
function countPieceHits(
  index: ObstacleIndex,
  offset: number,
  from: LayoutRect,
  to: LayoutRect,
  limit: number,
): number {
  const { stack, hitStamp, stampCounter, nMinX, nMinY, nMaxX, nMaxY, ix0, iy0, ix1, iy1 } = index;
  const x1 = pieces[offset] ?? 0;
  const y1 = pieces[offset + 1] ?? 0;
  const ax = pieces[offset + 2] ?? 0;
  const ay = pieces[offset + 3] ?? 0;
  const bx = pieces[offset + 4] ?? 0;
  const by = pieces[offset + 5] ?? 0;
  const x2 = pieces[offset + 6] ?? 0;
  const y2 = pieces[offset + 7] ?? 0;
  // A cubic never leaves the bounds of its four points, so whatever lies outside these bounds
  // cannot be crossed.
  const minX = Math.min(x1, ax, bx, x2);
  const minY = Math.min(y1, ay, by, y2);
  const maxX = Math.max(x1, ax, bx, x2);
  const maxY = Math.max(y1, ay, by, y2);

  let hits = 0;
  let height = 0;
  // Node 0 is the root. The stack belongs to the index and is reused by findBlockerPeakIndexed, so
  // one walk must end before another starts.
  stack[height++] = 0;
  while (height > 0) {
    const node = stack[--height] ?? 0;
    if (minY >= (nMaxY[node] ?? 0) || maxY <= (nMinY[node] ?? 0)) continue;
    if (minX >= (nMaxX[node] ?? 0) || maxX <= (nMinX[node] ?? 0)) continue;
    const first = index.leftOrStart[node] ?? 0;
    const count = index.countOrNegRight[node] ?? 0;
    // A negative count marks an inner node, with one child in `first` and the other in the negated
    // count. The loop over boxes below then runs zero times.
    if (count < 0) {
      stack[height++] = -count;
      stack[height++] = first;
    }
    for (let at = first; at < first + count; at++) {
      const top = iy0[at] ?? 0;
      const bottom = iy1[at] ?? 0;
      if (minY >= bottom || maxY <= top || hitStamp[at] === stampCounter) continue;
      const left = ix0[at] ?? 0;
      const right = ix1[at] ?? 0;
      if (minX >= right || maxX <= left) continue;
      if (isBoxAt(index, at, from) || isBoxAt(index, at, to)) {
        // An end box is stamped without being counted, which spares the later pieces the
        // comparison.
        hitStamp[at] = stampCounter;
      } else if (
        cubicIntersectsScalar(x1, y1, ax, ay, bx, by, x2, y2, left, top, right, bottom, PIECE_DEPTH)
      ) {
        hitStamp[at] = stampCounter;
        if (++hits >= limit) return hits;
      }
    }
  }
  return hits;
}

/** How many boxes other than the two end boxes the cubic crosses, up to the limit. */
export function hitCountIndexed(
  cubic: CubicSegment,
  index: ObstacleIndex,
  from: LayoutRect,
  to: LayoutRect,
  limit: number,
): number {
  // A new stamp value makes all earlier stamps stale without clearing the array. Only at the limit
  // are they wiped, and counting restarts at 1 because 0 means never stamped.
  if (++index.stampCounter >= STAMP_LIMIT) {
    index.hitStamp.fill(0);
    index.stampCounter = 1;
  }
  fillDepth4SubCubics(cubic, pieces);
  let hits = 0;
  for (let turn = 0; turn < PIECES && hits < limit; turn++) {
    // From both ends inward: that is where the boxes are, so the limit is reached sooner.
    const piece = turn % 2 === 0 ? turn >> 1 : PIECES - 1 - (turn >> 1);
    // Each piece gets only what is left of the limit, so the sum cannot pass it.
    hits += countPieceHits(index, piece * PIECE_LENGTH, from, to, limit - hits);
  }
  return hits;
}

/** Whether any box under a tree node could move the peak. */
function mayRaisePeak(
  index: ObstacleIndex,
  node: number,
  side: CurveSide,
  peak: number,
  { xLo, xHi, yLo, yHi }: BlockerRegion,
): boolean {
  // The node bounds include the inflation but the peak does not, hence the INFLATION in each case.
  // With xLo 100 and peak 120, a node matters to the right side only if its maxX is above 124. The
  // band test includes equality, as raisePeak does.
  const minX = index.nMinX[node] ?? 0;
  const minY = index.nMinY[node] ?? 0;
  const maxX = index.nMaxX[node] ?? 0;
  const maxY = index.nMaxY[node] ?? 0;
  switch (side) {
    case "right":
      return maxY >= yLo && minY <= yHi && maxX > Math.max(xLo, peak) + INFLATION;
    case "left":
      return maxY >= yLo && minY <= yHi && minX < Math.min(xHi, peak) - INFLATION;
    case "bottom":
      return maxX >= xLo && minX <= xHi && maxY > Math.max(yLo, peak) + INFLATION;
    case "top":
      return maxX >= xLo && minX <= xHi && minY < Math.min(yHi, peak) - INFLATION;
  }
}

/**
 * Gives the same peak in whatever order the boxes are met, since raisePeak only ever moves it
 * outward. The order of the walk affects just how much can be skipped.
 */
export function findBlockerPeakIndexed(
  index: ObstacleIndex,
  from: LayoutRect,
  to: LayoutRect,
  side: CurveSide,
  start: number,
  region: BlockerRegion,
): number {
  const { stack } = index;
  // The bound that tells how far a node reaches out of this side. Multiplying by `sign` lets one
  // comparison serve all four sides.
  const outer = { right: index.nMaxX, left: index.nMinX, bottom: index.nMaxY, top: index.nMinY }[
    side
  ];
  const { sign } = SIDES[side];
  let peak = start;
  let height = 0;
  stack[height++] = 0;
  while (height > 0) {
    const node = stack[--height] ?? 0;
    // Tested when a node is taken off and not when it is put on, so that a peak raised in between
    // can still rule it out.
    if (!mayRaisePeak(index, node, side, peak, region)) continue;
    const first = index.leftOrStart[node] ?? 0;
    const count = index.countOrNegRight[node] ?? 0;
    if (count < 0) {
      // The child that reaches farther out goes first, and mostly leaves nothing for the other.
      const leftLeads = sign * (outer[first] ?? 0) >= sign * (outer[-count] ?? 0);
      // The last one pushed is taken first, so the leading child goes on second.
      stack[height++] = leftLeads ? -count : first;
      stack[height++] = leftLeads ? first : -count;
    }
    for (let at = first; at < first + count; at++) {
      // Without this the relation would arch round its own ends.
      if (isBoxAt(index, at, from) || isBoxAt(index, at, to)) continue;
      peak = raisePeak(boxAt(index, at), side, peak, region);
    }
  }
  return peak;
}

/**
 * Here `topReaches` stands in for the full list, so the box of greatest reach must still be in it
 * after the two ends are taken out. If nothing remains, bendLimit falls back to its minimum of
 * 320.
 */
export function bendLimitIndexed(index: ObstacleIndex, from: LayoutRect, to: LayoutRect): number {
  return bendLimit(index.topReaches.filter((box) => !sameBox(box, from) && !sameBox(box, to)));
}

/** The boxes that come within the inflation of any of the areas. */
export function boxesMeetingIndexed(index: ObstacleIndex, areas: readonly LayoutRect[]) {
  const { nMinX, nMinY, nMaxX, nMaxY, ix0, iy0, ix1, iy1 } = index;
  // Holds positions, so a box that meets several areas is returned once.
  const found = new Set<number>();
  for (const { x, y, width, height } of areas) {
    // Boxes that merely touch an area do not meet it. The defaults stand in for array reads that
    // may be undefined by type.
    const meets = (minX = 0, minY = 0, maxX = 0, maxY = 0) =>
      minY < y + height && maxY > y && minX < x + width && maxX > x;
    // This walk has a stack of its own and leaves the one in the index alone.
    const pending = [0];
    for (let node = pending.pop(); node !== undefined; node = pending.pop()) {
      if (!meets(nMinX[node], nMinY[node], nMaxX[node], nMaxY[node])) continue;
      const first = index.leftOrStart[node] ?? 0;
      const count = index.countOrNegRight[node] ?? 0;
      if (count < 0) pending.push(-count, first);
      for (let at = first; at < first + count; at++) {
        if (meets(ix0[at], iy0[at], ix1[at], iy1[at])) found.add(at);
      }
    }
  }
  // The test used the inflated edges, but the boxes are returned at their true size. The
  // relation's end boxes are not left out here.
  return Array.from(found, (at) => boxAt(index, at));
}
