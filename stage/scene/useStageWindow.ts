import { useLayoutMetrics } from "@velmora/ui";

/** The classes of window that scenes and stage screens adapt to. */
export function useStageWindow() {
  const { width, height, isExpanded } = useLayoutMetrics();
  return {
    width,
    height,
    isExpanded,
    isNarrowPortrait: width < 480,
    compactLandscape: width > height && height < 520,
  };
}
