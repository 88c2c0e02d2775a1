import type { LayoutRect } from "../shapes";
import { INFLATION, reachOf } from "./hitTests";
import { sameBox } from "./sides";

/**
 * A bounding-volume hierarchy over the node boxes of a sheet, in flat arrays so that a query
 * allocates nothing. Boxes are stored by position, each leaf covering a run of positions; tree nodes
 * are numbered in pre-order.
 */
export interface ObstacleIndex {
  count: number;
  /** The box at each position. */
  rx: Float64Array;
  ry: Float64Array;
  rw: Float64Array;
  rh: Float64Array;
  /** The same box, inflated. */
  ix0: Float64Array;
  iy0: Float64Array;
  ix1: Float64Array;
  iy1: Float64Array;
  /** The bounds of each tree node. */
  nMinX: Float64Array;
  nMinY: Float64Array;
  nMaxX: Float64Array;
  nMaxY: Float64Array;
  /** A leaf's first position, or an inner node's left child. */
  leftOrStart: Int32Array;
  /** A leaf's number of boxes, or the negated number of an inner node's right child. */
  countOrNegRight: Int32Array;
  /** The last hit count that settled each position: stands in for a visited set. */
  hitStamp: Int32Array;
  stampCounter: number;
  stack: Int32Array;
  /** The three distinct boxes of the largest reach, so that one is left beside any two end boxes. */
  topReaches: LayoutRect[];
}

const LEAF_SIZE = 8;
const SORTED_SLICE = 32;
const STACK_SIZE = 128;

interface Entry {
  box: LayoutRect;
  /** The box's centre. */
  x: number;
  y: number;
}

function largestReaches(boxes: readonly LayoutRect[]): LayoutRect[] {
  let kept: LayoutRect[] = [];
  for (const box of boxes) {
    const smallest = kept[2];
    if (smallest && reachOf(box) <= reachOf(smallest)) continue;
    if (kept.some((other) => sameBox(other, box))) continue;
    kept = [...kept, { ...box }].sort((a, b) => reachOf(b) - reachOf(a)).slice(0, 3);
  }
  return kept;
}

/** Orders the entries just enough that none before the middle lies beyond one after it. */
function sortOrderSlice(entries: Entry[], axis: "x" | "y"): void {
  if (entries.length <= SORTED_SLICE) {
    entries.sort((a, b) => a[axis] - b[axis]);
    return;
  }
  const key = (at: number) => entries[at]?.[axis] ?? Number.NaN;
  const middle = entries.length >> 1;
  let low = 0;
  let high = entries.length - 1;
  // Hoare's selection.
  while (low < high) {
    const pivot = key((low + high) >> 1);
    let up = low;
    let down = high;
    while (up <= down) {
      while (key(up) < pivot) up++;
      while (key(down) > pivot) down--;
      const [first, second] = [entries[up], entries[down]];
      if (up > down || !first || !second) break;
      entries[up++] = second;
      entries[down--] = first;
    }
    if (middle <= down) high = down;
    else if (middle >= up) low = up;
    else return;
  }
}

function spread(entries: readonly Entry[], axis: "x" | "y"): number {
  let least = Number.POSITIVE_INFINITY;
  let most = Number.NEGATIVE_INFINITY;
  for (const entry of entries) {
    least = Math.min(least, entry[axis]);
    most = Math.max(most, entry[axis]);
  }
  return most - least;
}

function storeBox(index: ObstacleIndex, position: number, { x, y, width, height }: LayoutRect) {
  index.rx[position] = x;
  index.ry[position] = y;
  index.rw[position] = width;
  index.rh[position] = height;
  index.ix0[position] = x - INFLATION;
  index.iy0[position] = y - INFLATION;
  index.ix1[position] = x + width + INFLATION;
  index.iy1[position] = y + height + INFLATION;
}

function storeBounds(index: ObstacleIndex, node: number, start: number, end: number) {
  let [minX, minY] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  let [maxX, maxY] = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let position = start; position < end; position++) {
    minX = Math.min(minX, index.ix0[position] ?? 0);
    minY = Math.min(minY, index.iy0[position] ?? 0);
    maxX = Math.max(maxX, index.ix1[position] ?? 0);
    maxY = Math.max(maxY, index.iy1[position] ?? 0);
  }
  index.nMinX[node] = minX;
  index.nMinY[node] = minY;
  index.nMaxX[node] = maxX;
  index.nMaxY[node] = maxY;
}

/** Builds a subtree over the positions from `start` on, and returns the next free node number. */
function buildNode(index: ObstacleIndex, node: number, entries: Entry[], start: number): number {
  let next = node + 1;
  if (entries.length <= LEAF_SIZE) {
    index.leftOrStart[node] = start;
    index.countOrNegRight[node] = entries.length;
    for (const [offset, { box }] of entries.entries()) storeBox(index, start + offset, box);
  } else {
    sortOrderSlice(entries, spread(entries, "x") >= spread(entries, "y") ? "x" : "y");
    const middle = entries.length >> 1;
    index.leftOrStart[node] = next;
    next = buildNode(index, next, entries.slice(0, middle), start);
    index.countOrNegRight[node] = -next;
    next = buildNode(index, next, entries.slice(middle), start + middle);
  }
  storeBounds(index, node, start, start + entries.length);
  return next;
}

export function buildObstacleIndex(boxes: readonly LayoutRect[]): ObstacleIndex {
  const count = boxes.length;
  const nodeCount = Math.max(1, 2 * count);
  const perBox = () => new Float64Array(count);
  const perNode = () => new Float64Array(nodeCount);
  const index: ObstacleIndex = {
    count,
    rx: perBox(),
    ry: perBox(),
    rw: perBox(),
    rh: perBox(),
    ix0: perBox(),
    iy0: perBox(),
    ix1: perBox(),
    iy1: perBox(),
    nMinX: perNode(),
    nMinY: perNode(),
    nMaxX: perNode(),
    nMaxY: perNode(),
    leftOrStart: new Int32Array(nodeCount),
    countOrNegRight: new Int32Array(nodeCount),
    hitStamp: new Int32Array(count),
    stampCounter: 0,
    stack: new Int32Array(STACK_SIZE),
    topReaches: largestReaches(boxes),
  };
  const entries = boxes.map((box) => ({
    box,
    x: box.x + box.width / 2,
    y: box.y + box.height / 2,
  }));
  buildNode(index, 0, entries, 0);
  return index;
}
