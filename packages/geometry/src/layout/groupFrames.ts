import type { DocumentGroup, DocumentGroups } from "@velmora/format";
import { unionRects } from "../boxes";
import type { LayoutRect } from "../shapes";
import { textAdvance } from "../textAdvance";
import { reach, readingAxes, sizeAlong, toBox, toRect } from "./axes";
import { unionOf } from "./rects";
import { curlyBrace } from "./strokes";
import type { BoundaryGeometry, Side, SummaryGeometry } from "./types";

const PADDING = 10;
const LABEL = { fontSize: 12, lineHeight: 17, inset: 12, gap: 6 };
const TITLE_HEIGHT = 24;
const SUMMARY = { minWidth: 64, maxWidth: 168, maxLines: 4, inset: 8, braceDepth: 18 };

/** A group resolved to the siblings it spans, both ends included. */
export interface Run {
  kind: "boundary" | "summary";
  group: DocumentGroup;
  first: number;
  last: number;
}

export type Frame = { run: Run; bounds: LayoutRect } & (
  | { boundary: BoundaryGeometry; summary?: undefined }
  | { summary: SummaryGeometry; boundary?: undefined }
);

/** A sibling as the groups around it see it. */
export interface Framed {
  /** Its whole subtree. */
  extent: LayoutRect;
  summarySide: Side;
  inTable?: boolean;
}

interface Seat<Parent> {
  parent: Parent;
  parentId: string | null;
  index: number;
}

/** The runs under each parent, inner ones first. A group that names no visible run is left out. */
export function resolveRuns<Parent>(
  groups: DocumentGroups,
  seatOf: (id: string) => Seat<Parent> | undefined,
): Map<Parent, Run[]> {
  const runs = new Map<Parent, Run[]>();
  const add = (kind: Run["kind"], group: DocumentGroup) => {
    const start = seatOf(group.startNodeId);
    const end = group.parentId === null ? start : seatOf(group.endNodeId);
    if (!start || !end || start.parent !== end.parent) return;
    if (group.parentId !== null && group.parentId !== start.parentId) return;
    const [first, last] = [Math.min(start.index, end.index), Math.max(start.index, end.index)];
    const siblings = runs.get(start.parent) ?? [];
    siblings.push({ kind, group, first, last });
    runs.set(start.parent, siblings);
  };
  for (const group of groups.boundaries) add("boundary", group);
  for (const group of groups.summaries) add("summary", group);
  for (const list of runs.values()) list.sort((a, b) => a.last - a.first - (b.last - b.first));
  return runs;
}

/** The size of a summary's box or of a boundary's title, which is nothing when it has none. */
export function labelSize({ kind, group }: Run) {
  const lines = (group.title ?? "").split("\n").map((line) => textAdvance(line, LABEL.fontSize));
  if (kind === "boundary") {
    if (!group.title) return { width: 0, height: 0 };
    const width = Math.ceil(textAdvance(group.title, LABEL.fontSize)) + 2 * LABEL.inset;
    return { width, height: TITLE_HEIGHT };
  }
  const widest = Math.ceil(Math.max(...lines)) + 2 * LABEL.inset;
  const width = Math.min(SUMMARY.maxWidth, Math.max(SUMMARY.minWidth, widest));
  const wrapped = (line: number) => Math.max(1, Math.ceil(line / (width - 2 * LABEL.inset)));
  const count = lines.reduce((sum, line) => sum + wrapped(line), 0);
  return {
    width,
    height: Math.min(SUMMARY.maxLines, count) * LABEL.lineHeight + 2 * SUMMARY.inset,
  };
}

/** A label that stands `distance` beyond one side of a rectangle, centred on it. */
function labelBeyond(rect: LayoutRect, side: Side, distance: number, run: Run): LayoutRect {
  const axes = readingAxes(side);
  const { u1, v0, v1 } = toBox(axes, rect);
  const size = labelSize(run);
  const half = sizeAlong(size, axes.order) / 2;
  const [start, middle] = [u1 + distance, (v0 + v1) / 2];
  const end = start + sizeAlong(size, side);
  return toRect(axes, { u0: start, u1: end, v0: middle - half, v1: middle + half });
}

function stretchTo(rect: LayoutRect, side: Side, to: number): LayoutRect {
  const axes = readingAxes(side);
  const box = toBox(axes, rect);
  return toRect(axes, { ...box, u1: Math.max(box.u1, to) });
}

function paddedBoundary(run: Run, inner: LayoutRect): BoundaryGeometry {
  const title = labelSize(run);
  const heading = title.height > 0 ? title.height + LABEL.gap : 0;
  const width = Math.max(inner.width, title.width) + 2 * PADDING;
  const rect = {
    x: inner.x + (inner.width - width) / 2,
    y: inner.y - PADDING - heading,
    width,
    height: inner.height + 2 * PADDING + heading,
  };
  if (heading === 0) return { ...run.group, rect };
  return { ...run.group, rect, titleRect: { x: rect.x + PADDING, y: rect.y + PADDING, ...title } };
}

/** Cells leave no room for padding, so the boundary shows as a tab beyond the table's edge. */
function tableBoundary(run: Run, inner: LayoutRect, side: Side): BoundaryGeometry {
  const titleRect = labelBeyond(inner, side, LABEL.gap, run);
  const rect = stretchTo(inner, side, reach(titleRect, side) + LABEL.gap);
  return run.group.title ? { ...run.group, rect, titleRect } : { ...run.group, rect };
}

function summaryOf(run: Run, inner: LayoutRect, side: Side): SummaryGeometry {
  const axes = readingAxes(side);
  const { u1, v0, v1 } = toBox(axes, inner);
  const depth = LABEL.gap + SUMMARY.braceDepth;
  return {
    ...run.group,
    braceSegments: curlyBrace(axes, u1 + depth, u1 + LABEL.gap, v0 + 2, v1 - 2),
    boxRect: labelBeyond(inner, side, depth + LABEL.gap, run),
  };
}

/** The shapes of the runs over some siblings. Making room and drawing both go by this. */
export function frameRuns(runs: readonly Run[], siblings: readonly Framed[]): Frame[] {
  const frames: Frame[] = [];
  for (const run of runs) {
    const members = siblings.slice(run.first, run.last + 1);
    if (!members[0]) continue;
    const { summarySide: side, inTable } = members[0];
    let inner = unionOf(members.map(({ extent }) => extent));
    for (const { run: other, bounds } of frames) {
      if (other.last < run.first || other.first > run.last) continue;
      const contained = other.first >= run.first && other.last <= run.last;
      // Runs that only cross stand one beyond the other, which keeps their labels apart.
      inner = contained ? unionRects(inner, bounds) : stretchTo(inner, side, reach(bounds, side));
    }
    if (run.kind === "boundary") {
      const boundary = inTable ? tableBoundary(run, inner, side) : paddedBoundary(run, inner);
      frames.push({ run, boundary, bounds: boundary.rect });
    } else {
      const summary = summaryOf(run, inner, side);
      const bounds = unionOf([inner, summary.boxRect], summary.braceSegments);
      frames.push({ run, summary, bounds });
    }
  }
  return frames;
}
