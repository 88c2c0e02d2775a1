import {
  type BaseDirection,
  type DocumentNode,
  fallbackBaseDirection,
  legacyDirectionToSpec,
  type Point,
} from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import type { SizedRow, TreeRow } from "../layout/types";
import { withLookups } from "./lookups";
import { estimateNodeSize } from "./nodeSize";
import { plainPlacement } from "./plainPlacement";
import { structuredPlacement } from "./structuredPlacement";
import type { ProjectTreeOptions, TreeProjection } from "./types";
import { visibleTree } from "./visibleTree";

const { nodeWidth, nodeHeight, rootNodeHeight, padding, parentGap } = MAP_LAYOUT;

/** A map of at most two levels that grows to one side narrows its topics to fit the view. */
function widthCap(rows: readonly TreeRow[], direction: BaseDirection, viewportWidth?: number) {
  if (!viewportWidth || direction === "both" || direction === "down") return undefined;
  const levels = rows.reduce((most, { depth }) => Math.max(most, depth + 1), 1);
  if (levels > 2) return undefined;
  return Math.floor((viewportWidth - 2 * padding - (levels - 1) * parentGap) / levels);
}

function sizeTrees(
  rows: readonly TreeRow[],
  rootId: string,
  maxWidthCap: number | undefined,
  options: ProjectTreeOptions,
): SizedRow[][] {
  const { assets, assetDataUris, editingId, editingHeight, leastWidthOf, normalHeights } = options;
  const assetsById = new Map(assets?.map((asset) => [asset.id, asset]));
  const sizing = { assetsById, assetDataUris, maxWidthCap };
  const trees: SizedRow[][] = [];
  for (const row of rows) {
    const { node, depth } = row;
    const estimate = estimateNodeSize(node, depth, sizing);
    const wanted = leastWidthOf?.(row) ?? 0;
    const room = Math.min(wanted, maxWidthCap ?? wanted);
    const known =
      node.id === editingId ? (editingHeight ?? nodeHeight) : normalHeights?.get(node.id);
    const least = node.id === rootId ? rootNodeHeight : nodeHeight;
    const height = Math.max(least, known ?? estimate.height);
    if (depth === 0) trees.push([]);
    trees.at(-1)?.push({ node, depth, width: Math.max(room, estimate.width), height });
  }
  return trees;
}

/** Turns the topics of a sheet into what the map draws: rows, rectangles, lines and groups. */
export function projectTree(
  nodes: readonly DocumentNode[],
  rootId: string,
  options: ProjectTreeOptions = {},
): TreeProjection {
  const { layoutSpec, lineShape = "curve" } = options;
  const visible = visibleTree(nodes, rootId, options.collapsedIds);
  const direction = layoutSpec ? fallbackBaseDirection(layoutSpec) : (options.layout ?? "right");
  const cap = widthCap(visible.rows, direction, options.viewportWidth);
  const trees = sizeTrees(visible.rows, rootId, cap, options);

  const offsets = new Map<string, Point>();
  for (const { node } of visible.rows) {
    if (node.canvasOffset?.x || node.canvasOffset?.y) offsets.set(node.id, node.canvasOffset);
  }
  const hasGroups = options.groups?.boundaries.length || options.groups?.summaries.length;
  const groups = hasGroups ? options.groups : undefined;
  // Folded topics count too, or folding one away would rearrange the whole sheet.
  const structured = layoutSpec || groups || nodes.some((node) => node.layoutOverride);

  const sheet = { rootId, trees, direction, offsets, hiddenCounts: visible.hiddenCounts };
  const spec = layoutSpec ?? legacyDirectionToSpec(direction);
  const placement =
    structured && trees.length > 0
      ? structuredPlacement(sheet, { spec, lineShape, groups })
      : plainPlacement(sheet);
  return withLookups(visible, { ...placement, nodeWidth: cap ?? nodeWidth });
}
