import type { LayoutMetrics } from "@velmora/tokens";

/** The side space that the header, the strips, the banners and the lists line up on. */
export function gutterOf({ isExpanded }: LayoutMetrics) {
  return { paddingHorizontal: isExpanded ? 28 : 20 };
}
