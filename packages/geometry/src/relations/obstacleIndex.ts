import { unionOf } from "../layout/rects";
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
const STACK_SIZE = 128;
const SORT_STEPS = 2 ** 16;

function largestReaches(boxes: readonly LayoutRect[]): LayoutRect[] {
  let kept: LayoutRect[] = [];
  let least = 0;
  for (const box of boxes) {
    if (reachOf(box) <= least || kept.some((other) => sameBox(other, box))) continue;
    kept = [...kept, box].sort((a, b) => reachOf(b) - reachOf(a)).slice(0, 3);
    least = kept[2] ? reachOf(kept[2]) : 0;
  }
  return kept;
}

/**
 * A large map is a long strip, or one on either side of its root, so one order along each side does
 * for all levels of the tree. Each key ends in the box's place in the list, which lets the built-in
 * sort of numbers do the work: an index is made for most edits of a sheet with relations.
 */
function orderAlongStrip(boxes: readonly LayoutRect[]): Float64Array {
  const whole = unionOf(boxes);
  const [axis, across] =
    whole.height >= whole.width ? (["y", "x"] as const) : (["x", "y"] as const);
  const root = boxes[0] ?? whole;
  const scale = SORT_STEPS / (1 + Math.max(whole.height, whole.width));
  const keys = new Float64Array(boxes.length);
  let place = 0;
  for (const box of boxes) {
    const side = box[across] < root[across] ? 0 : SORT_STEPS;
    const step = ((box[axis] - whole[axis]) * scale) | 0;
    keys[place] = (side + step) * boxes.length + place;
    place++;
  }
  return keys.sort();
}

function storeBoxes(index: ObstacleIndex, boxes: readonly LayoutRect[]) {
  const { count, rx, ry, rw, rh, ix0, iy0, ix1, iy1 } = index;
  const keys = orderAlongStrip(boxes);
  for (let position = 0; position < count; position++) {
    const box = boxes[(keys[position] ?? 0) % count];
    if (!box) continue;
    const { x, y, width, height } = box;
    rx[position] = x;
    ry[position] = y;
    rw[position] = width;
    rh[position] = height;
    ix0[position] = x - INFLATION;
    iy0[position] = y - INFLATION;
    ix1[position] = x + width + INFLATION;
    iy1[position] = y + height + INFLATION;
  }
}

function storeLeafBounds(index: ObstacleIndex, node: number, start: number, end: number) {
  const { ix0, iy0, ix1, iy1 } = index;
  let minX = Number.POSITIVE_INFINITY;
  let minY = minX;
  let maxX = Number.NEGATIVE_INFINITY;
  let maxY = maxX;
  for (let position = start; position < end; position++) {
    minX = Math.min(minX, ix0[position] ?? 0);
    minY = Math.min(minY, iy0[position] ?? 0);
    maxX = Math.max(maxX, ix1[position] ?? 0);
    maxY = Math.max(maxY, iy1[position] ?? 0);
  }
  index.nMinX[node] = minX;
  index.nMinY[node] = minY;
  index.nMaxX[node] = maxX;
  index.nMaxY[node] = maxY;
}

/** Builds a subtree over some positions, and returns the next free node number. */
function buildNode(index: ObstacleIndex, node: number, start: number, end: number): number {
  if (end - start <= LEAF_SIZE) {
    index.leftOrStart[node] = start;
    index.countOrNegRight[node] = end - start;
    storeLeafBounds(index, node, start, end);
    return node + 1;
  }
  const { nMinX, nMinY, nMaxX, nMaxY } = index;
  const middle = (start + end) >> 1;
  const left = node + 1;
  const right = buildNode(index, left, start, middle);
  const next = buildNode(index, right, middle, end);
  index.leftOrStart[node] = left;
  index.countOrNegRight[node] = -right;
  nMinX[node] = Math.min(nMinX[left] ?? 0, nMinX[right] ?? 0);
  nMinY[node] = Math.min(nMinY[left] ?? 0, nMinY[right] ?? 0);
  nMaxX[node] = Math.max(nMaxX[left] ?? 0, nMaxX[right] ?? 0);
  nMaxY[node] = Math.max(nMaxY[left] ?? 0, nMaxY[right] ?? 0);
  return next;
}

export function buildObstacleIndex(boxes: readonly LayoutRect[]): ObstacleIndex {
  const count = boxes.length;
  // Halving leaves every leaf at least half full.
  const nodeCount = 1 + Math.ceil((4 * count) / LEAF_SIZE);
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
  storeBoxes(index, boxes);
  buildNode(index, 0, 0, count);
  return index;
}
