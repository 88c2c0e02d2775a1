import { emptyRecord } from "../layout/rects";
import type { NodeMeta, NodePosition, ParentsById, RectsById, TreeRow } from "../layout/types";
import type { LayoutRect } from "../shapes";
import type { Placement, TreeProjection, VisibleTree } from "./types";

export function parentsOf(rows: readonly TreeRow[]): ParentsById {
  const parents = emptyRecord<string | null>();
  for (const { node } of rows) parents[node.id] = null;
  for (const { node } of rows) {
    if (node.parentId && node.parentId in parents) parents[node.id] = node.parentId;
  }
  return parents;
}

export function rectsOf(positions: readonly NodePosition[]): RectsById {
  const rects = emptyRecord<LayoutRect>();
  for (const { node, x, y, width, height } of positions) rects[node.id] = { x, y, width, height };
  return rects;
}

function metaOf(positions: readonly NodePosition[]): Record<string, NodeMeta> {
  const metas = emptyRecord<NodeMeta>();
  for (const { node, meta } of positions) if (meta) metas[node.id] = meta;
  return metas;
}

/** Completes a projection with its records by id. */
export function withLookups(
  visible: VisibleTree,
  drawing: Placement & { nodeWidth: number },
): TreeProjection {
  const { rows, hiddenCounts } = visible;
  const { positions, movedFrom, layoutEdges } = drawing;
  let parents: ParentsById | undefined;
  let baseRects: RectsById | undefined;
  let placedRects: RectsById | undefined;
  let nodeMeta: Record<string, NodeMeta> | undefined;
  return {
    ...drawing,
    rows,
    hiddenCounts,
    get childCounts() {
      return visible.childCounts;
    },
    get parents() {
      parents ??= parentsOf(rows);
      return parents;
    },
    get baseRects() {
      if (!baseRects) {
        baseRects = rectsOf(positions);
        for (const [id, rect] of movedFrom) baseRects[id] = rect;
      }
      return baseRects;
    },
    get placedRects() {
      placedRects ??= rectsOf(positions);
      return placedRects;
    },
    get nodeMeta() {
      nodeMeta ??= layoutEdges && metaOf(positions);
      return nodeMeta;
    },
  };
}
