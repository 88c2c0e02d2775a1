import type { DocumentNode } from "@velmora/format";
import type { TreeRow } from "@velmora/geometry";

/** From this many rows on, only those around the visible part are drawn. */
export const WINDOWING_THRESHOLD = 200;
const OVERSCAN = 24;
const EDGE = 8;
const MAX_SURPLUS = 96;
const MIN_ROW_HEIGHT = 52;

/** The indices of the first and the last drawn row. */
export interface RowWindow {
  start: number;
  end: number;
}

export const FIRST_WINDOW: RowWindow = { start: 0, end: 64 };

function estimateRowHeight(node: DocumentNode, hasRelations: boolean): number {
  const { title, note, links, markers, hasAiData, stageVisibility } = node;
  const hasBadges = stageVisibility === "private" || hasAiData || markers?.length || hasRelations;
  const lines = (note?.trim() ? 18 : 0) + (links?.length ? 18 : 0) + (hasBadges ? 28 : 0);
  return Math.max(MIN_ROW_HEIGHT, (title.length > 28 ? 64 : 48) + lines);
}

/** Entry i is the top of row i, and the last entry the height of all rows. */
export function prefixOffsets(
  rows: readonly TreeRow[],
  measured: ReadonlyMap<string, number>,
  related: { has(nodeId: string): boolean },
): Float64Array {
  const offsets = new Float64Array(rows.length + 1);
  let top = 0;
  rows.forEach(({ node }, index) => {
    top += measured.get(node.id) ?? estimateRowHeight(node, related.has(node.id));
    offsets[index + 1] = top;
  });
  return offsets;
}

function findIndexAtOffset(offsets: Float64Array, offset: number): number {
  let low = 0;
  let high = offsets.length - 2;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((offsets[middle + 1] ?? 0) <= offset) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** The window for a scroll position: the held one itself while the view is well inside it. */
export function nextRowWindow(
  held: RowWindow,
  offsets: Float64Array,
  listTop: number,
  viewHeight: number,
): RowWindow {
  const lastRow = offsets.length - 2;
  const first = findIndexAtOffset(offsets, listTop);
  const last = findIndexAtOffset(offsets, Math.max(0, listTop) + viewHeight);
  const end = Math.min(held.end, lastRow);
  const nearTop = held.start > 0 && first - held.start < EDGE;
  const nearBottom = end < lastRow && end - last < EDGE;
  const tooWide = end - held.start > last - first + 1 + MAX_SURPLUS;
  if (!nearTop && !nearBottom && !tooWide) return held;
  return { start: Math.max(0, first - OVERSCAN), end: Math.min(lastRow, last + OVERSCAN) };
}

/** The indices to draw, in order: the window's and the pinned ones, or all of a short list. */
export function drawnRows(count: number, window: RowWindow, pinned: readonly number[]): number[] {
  const { start, end } = count < WINDOWING_THRESHOLD ? { start: 0, end: count } : window;
  const indices = new Set(pinned.filter((index) => index >= 0));
  for (let index = start; index <= Math.min(end, count - 1); index++) indices.add(index);
  return [...indices].sort((a, b) => a - b);
}
