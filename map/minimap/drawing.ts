// The minimap's vector content: a fixed handful of paths, however many nodes the map has.
import type { Point } from "@velmora/format";
import { type LayoutRect, rectCenter } from "@velmora/geometry";
import { type MinimapMetrics, toMinimapPoint } from "./metrics";
import type { MinimapNode, MinimapStructure } from "./structure";

/** The least width and height at which each kind of box stays visible. */
const LEAST_SIZE = {
  root: [10, 5],
  head: [4.5, 2.5],
  leaf: [2.5, 1.5],
  match: [5, 3],
  selected: [6, 3.5],
} as const;

/** More than the largest stage has. */
const CELLS_PER_SIDE = 1024;

type BoxKind = keyof typeof LEAST_SIZE;

function sizeOf(rect: LayoutRect, kind: BoxKind, { scale }: MinimapMetrics) {
  const [width, height] = LEAST_SIZE[kind];
  return {
    width: Math.max(width, rect.width * scale),
    height: Math.max(height, rect.height * scale),
  };
}

export function centeredBox(rect: LayoutRect, kind: BoxKind, metrics: MinimapMetrics): LayoutRect {
  const { x, y } = toMinimapPoint(rectCenter(rect), metrics);
  const { width, height } = sizeOf(rect, kind, metrics);
  return { x: x - width / 2, y: y - height / 2, width, height };
}

function pointText({ x, y }: Point): string {
  return `${x.toFixed(1)} ${y.toFixed(1)}`;
}

function boxPath(box: LayoutRect): string {
  const width = box.width.toFixed(1);
  return `M${pointText(box)}h${width}v${box.height.toFixed(1)}h-${width}Z`;
}

/** Numbers the squares of half a unit into which the stage is cut. */
function cellOf({ x, y }: Point): number {
  return Math.round(2 * x) * CELLS_PER_SIDE + Math.round(2 * y);
}

/**
 * The connectors, and the boxes of each colour slot. On a large map many nodes fall into one cell,
 * where nobody could tell them apart, so only the first of them is drawn, with its connector.
 */
export function drawTree(
  positions: readonly MinimapNode[],
  { byId, levels, branchSlotById }: MinimapStructure,
  metrics: MinimapMetrics,
) {
  const centerOf = (rect: LayoutRect) => toMinimapPoint(rectCenter(rect), metrics);
  const taken = new Set<number>();
  const slots = Array.from({ length: 7 }, () => "");
  let edgeD = "";
  for (const position of positions) {
    const { id, parentId = "" } = position.node;
    const level = levels.get(id);
    const center = centerOf(position);
    const cell = cellOf(center);
    // The root and the heads have larger boxes, which no other stands in for.
    if (level !== 0 && level !== 1 && taken.has(cell)) continue;
    taken.add(cell);

    const parent = byId.get(parentId);
    if (parent) edgeD += `M${pointText(centerOf(parent))}L${pointText(center)}`;
    if (level === 0) continue;
    const size = sizeOf(position, level === 1 ? "head" : "leaf", metrics);
    slots[branchSlotById.get(id) ?? 0] += boxPath({
      ...toMinimapPoint(position, metrics),
      ...size,
    });
  }
  return { edgeD, branchPaths: slots.map((d, slot) => ({ slot, d })).filter(({ d }) => d) };
}

export function drawMatches(
  positions: readonly MinimapNode[],
  matchIds: ReadonlySet<string> | undefined,
  metrics: MinimapMetrics,
): string {
  const matches = matchIds?.size ? positions.filter(({ node }) => matchIds.has(node.id)) : [];
  return matches.map((position) => boxPath(centeredBox(position, "match", metrics))).join("");
}
