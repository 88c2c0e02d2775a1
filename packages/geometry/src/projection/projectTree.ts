import { type DocumentNode, fallbackBaseDirection } from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import { createGrower } from "./branches";
import { drawPicture } from "./drawing";
import { withLookups } from "./lookups";
import { plainPlacement, structuredPlacement } from "./placement";
import { SheetIndex } from "./SheetIndex";
import type { ProjectTreeOptions, TreeProjection } from "./types";
import { visibleTree } from "./visibleTree";

/**
 * Makes a `projectTree` for a sheet that keeps changing. It gives the same results, but sizes and
 * arranges only the branches that differ from the call before. It tells them by identity, so its
 * arguments must be replaced and never changed. Earlier results stay valid.
 */
export function createProjector(): typeof projectTree {
  const index = new SheetIndex();
  const grow = createGrower(index);

  return (nodes, rootId, options = {}) => {
    const { layoutSpec, groups, lineShape = "curve" } = options;
    const direction = layoutSpec ? fallbackBaseDirection(layoutSpec) : (options.layout ?? "right");
    index.follow(nodes, rootId);
    const { trees, maxWidthCap } = grow(rootId, direction, options);

    const hasGroups = groups?.boundaries.length || groups?.summaries.length;
    // Folded topics count too, or folding one away would rearrange the whole sheet.
    const styled = layoutSpec || hasGroups || nodes.some((node) => node.layoutOverride);
    const structured = styled && trees.length > 0;
    const sheet = { trees, rootId, direction };
    const { width, height, ...placed } = structured
      ? structuredPlacement(sheet, layoutSpec)
      : plainPlacement(sheet);

    const { slots } = index;
    const picture = { ...placed, rootId, slots, lineShape: structured ? lineShape : undefined };
    const drawing = drawPicture(picture);
    const hiddenCounts = new Map<string, number>();
    for (const id of options.collapsedIds ?? []) {
      const hidden = (index.entries.get(id)?.weight ?? 1) - 1;
      if (hidden > 0 && drawing.rowOf(id) >= 0) hiddenCounts.set(id, hidden);
    }
    const nodeWidth = maxWidthCap ?? MAP_LAYOUT.nodeWidth;
    const listRows = () => visibleTree(nodes, rootId, options.collapsedIds);
    return withLookups(listRows, picture, drawing, { width, height, nodeWidth, hiddenCounts });
  };
}

/** Turns the topics of a sheet into what the map draws: rows, rectangles, lines and groups. */
export function projectTree(
  nodes: readonly DocumentNode[],
  rootId: string,
  options: ProjectTreeOptions = {},
): TreeProjection {
  return createProjector()(nodes, rootId, options);
}
