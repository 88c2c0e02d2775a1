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

/**
 * The connectors, and the boxes of each colour slot. On a large map many nodes fall on the same
 * tenth of a unit; the sets keep each shape once.
 */
export function drawTree(
  positions: readonly MinimapNode[],
  { levels, branchSlotById }: MinimapStructure,
  metrics: MinimapMetrics,
) {
  const centers = new Map(
    positions.map((position) => [
      position.node.id,
      pointText(toMinimapPoint(rectCenter(position), metrics)),
    ]),
  );
  const edges = new Set<string>();
  const slots = Array.from({ length: 7 }, () => new Set<string>());
  for (const position of positions) {
    const { id, parentId = "" } = position.node;
    if (centers.has(parentId)) edges.add(`M${centers.get(parentId)}L${centers.get(id)}`);
    const level = levels.get(id);
    if (level === 0) continue;
    const size = sizeOf(position, level === 1 ? "head" : "leaf", metrics);
    const box = boxPath({ ...toMinimapPoint(position, metrics), ...size });
    slots[branchSlotById.get(id) ?? 0]?.add(box);
  }
  return {
    edgeD: [...edges].join(""),
    branchPaths: slots
      .map((boxes, slot) => ({ slot, d: [...boxes].join("") }))
      .filter(({ d }) => d),
  };
}

export function drawMatches(
  positions: readonly MinimapNode[],
  matchIds: ReadonlySet<string> | undefined,
  metrics: MinimapMetrics,
): string {
  const matches = matchIds?.size ? positions.filter(({ node }) => matchIds.has(node.id)) : [];
  return matches.map((position) => boxPath(centeredBox(position, "match", metrics))).join("");
}
