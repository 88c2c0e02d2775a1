/*
 * Turns a drawing into the full projection by adding records by id, the visible rows and the lists
 * of all lines. These extras are made when first read and then kept, so a caller that needs just
 * the boxes doesn't pay for them. The records are built from the drawing's positions, except the
 * base rectangles, for which the picture is drawn a second time.
 */
import { ORIGIN } from "../layout/axes";
import { emptyRecord } from "../layout/rects";
import type { NodeMeta, NodePosition, ParentsById, RectsById, TreeRow } from "../layout/types";
import type { LayoutRect } from "../shapes";
import { drawPicture, type Picture } from "./drawing";
import type { Drawing, TreeProjection, VisibleTree } from "./types";

/**
 * A topic whose parent is not among the rows keeps null, like a root.
 */
function parentsOf(rows: readonly TreeRow[]): ParentsById {
  const parents = emptyRecord<string | null>();
  for (const { node } of rows) parents[node.id] = null;
  for (const { node } of rows) {
    if (node.parentId && node.parentId in parents) parents[node.id] = node.parentId;
  }
  return parents;
}

function rectsOf(positions: readonly NodePosition[]): RectsById {
  const rects = emptyRecord<LayoutRect>();
  for (const { node, x, y, width, height } of positions) rects[node.id] = { x, y, width, height };
  return rects;
}

function metaOf(positions: readonly NodePosition[]): Record<string, NodeMeta> {
  const metas = emptyRecord<NodeMeta>();
  for (const { node, meta } of positions) if (meta) metas[node.id] = meta;
  return metas;
}

/**
 * The wrapping object lets undefined count as a made value, as for the lines of a drawing without
 * linesNear.
 */
function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined;
  return () => {
    made ??= { value: make() };
    return made.value;
  };
}

/** Completes a projection with its records by id and its lists of all lines. */
export function withLookups(
  listRows: () => VisibleTree,
  picture: Picture,
  drawing: Drawing,
  measures: Pick<TreeProjection, "width" | "height" | "nodeWidth" | "hiddenCounts">,
): TreeProjection {
  const { positions, linesNear } = drawing;
  const visible = once(listRows);
  const parents = once(() => parentsOf(positions));
  // Drawn without the topics' offsets, so these differ from the placed rectangles where something
  // has one.
  const baseRects = once(() => rectsOf(drawPicture(picture, ORIGIN, false).positions));
  const placedRects = once(() => rectsOf(positions));
  const nodeMeta = once(() => linesNear && metaOf(positions));
  const lines = once(() => linesNear?.());
  return {
    ...drawing,
    ...measures,
    // The shift counts from the picture's own origin, so shifts don't add up over several calls.
    movedBy: (shift) => (shift.x || shift.y ? drawPicture(picture, shift) : drawing),
    get rows() {
      return visible().rows;
    },
    get childCounts() {
      return visible().childCounts;
    },
    get parents() {
      return parents();
    },
    get baseRects() {
      return baseRects();
    },
    get placedRects() {
      return placedRects();
    },
    get nodeMeta() {
      return nodeMeta();
    },
    get layoutEdges() {
      return lines()?.edges;
    },
    get decorations() {
      return lines()?.decorations;
    },
  };
}
