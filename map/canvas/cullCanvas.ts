import type { GroupRef } from "@velmora/format";
import {
  type CullWindow,
  isSelectedGroup,
  type LayoutRect,
  type MapCanvas,
  type NodePosition,
  rectIntersectsCull,
  segmentsIntersectCull,
} from "@velmora/geometry";

const CULL_THRESHOLD = 120;
const GROUP_MARGIN = 16;
const RELATION_MARGIN = 32;

/** Whether a map has too many topics to draw them all. */
export function needsCulling({ positions }: MapCanvas): boolean {
  return positions.length > CULL_THRESHOLD;
}

/** The topics to draw. Until a large map's first window is known, these are the pinned ones alone. */
export function drawnTopics(
  canvas: MapCanvas,
  window: CullWindow | null,
  pinnedIds: Iterable<string | null | undefined>,
): readonly NodePosition[] {
  if (!needsCulling(canvas)) return canvas.positions;
  const ids = (window ? canvas.topicsNear(window) : []).map(({ node }) => node.id);
  for (const id of pinnedIds) if (id) ids.push(id);
  const rows = [...new Set(ids.map(canvas.rowOf))].sort((a, b) => a - b);
  return rows.flatMap((row) => canvas.positions[row] ?? []);
}

/** The canvas with only those groups and relations that are near the window, or selected. */
export function cullCanvas(
  canvas: MapCanvas,
  window: CullWindow | null,
  selectedGroup: GroupRef | null | undefined,
): MapCanvas {
  if (!needsCulling(canvas)) return canvas;
  if (!window) return { ...canvas, boundaries: [], summaries: [], relations: [] };
  const near = (rect: LayoutRect | null | undefined, margin = GROUP_MARGIN) =>
    rect && rectIntersectsCull(rect, window, margin);
  return {
    ...canvas,
    boundaries: canvas.boundaries.filter(
      ({ id, rect, titleRect }) =>
        isSelectedGroup(selectedGroup, "boundary", id) || near(rect) || near(titleRect),
    ),
    summaries: canvas.summaries.filter(
      ({ id, boxRect, braceSegments }) =>
        isSelectedGroup(selectedGroup, "summary", id) ||
        near(boxRect) ||
        segmentsIntersectCull(braceSegments, window, GROUP_MARGIN),
    ),
    relations: canvas.relations.filter(
      ({ cubic, labelFrame }) =>
        near(labelFrame, RELATION_MARGIN) ||
        segmentsIntersectCull([cubic], window, RELATION_MARGIN),
    ),
  };
}
