/*
 * Turns the visible part of the canvas into a title and a dot colour. Without a settled view the
 * root's title stands in, a view of nearly the whole canvas gets a fixed title, and otherwise the
 * region at the view's centre gives its own.
 */
import { type LayoutRect, rectCenter } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { PaletteColors } from "@velmora/tokens";
import type { MinimapMetrics } from "./metrics";
import { locateNativeMinimapRegion, type MinimapStructure } from "./structure";

const NAMELESS = "导航地图";

const plain = (title: string) => stripInlineMarkdownText(title).trim();

function showsWholeCanvas(visible: LayoutRect, { contentWidth, contentHeight }: MinimapMetrics) {
  // On a canvas of 2000 by 1000 this is 5; on small ones it stays at 4.
  const tolerance = Math.max(4, 0.005 * Math.min(contentWidth, contentHeight));
  return (
    Math.max(visible.x, visible.y) <= tolerance &&
    visible.x + visible.width >= contentWidth - tolerance &&
    visible.y + visible.height >= contentHeight - tolerance
  );
}

/** Names what is on the screen. `visible` is missing until the camera has settled once. */
export function regionLabel(
  visible: LayoutRect | undefined,
  metrics: MinimapMetrics,
  structure: MinimapStructure,
  colors: PaletteColors,
  branches: readonly string[],
): { title: string; dotColor: string } {
  if (!visible) return { title: plain(structure.rootTitle) || NAMELESS, dotColor: colors.brand };
  if (showsWholeCanvas(visible, metrics)) {
    return { title: "全局总览", dotColor: colors.textSecondary };
  }
  const location = locateNativeMinimapRegion(rectCenter(visible), structure);
  // Slots count from 1 in `branches`. The root has no slot and takes the brand colour, as does a
  // slot without an entry.
  return {
    title: location ? plain(location.title) || "未命名主题" : NAMELESS,
    dotColor: (location?.slot && branches[location.slot - 1]) || colors.brand,
  };
}
