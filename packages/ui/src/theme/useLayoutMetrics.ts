/*
 * Works out the layout metrics from the window size, again only when width or height changes.
 */
import { type LayoutMetrics, resolveLayoutMetrics } from "@velmora/tokens";
import { useMemo } from "react";
import { useWindowDimensions } from "react-native";

export function useLayoutMetrics(): LayoutMetrics {
  const { width, height } = useWindowDimensions();
  return useMemo(() => resolveLayoutMetrics(width, height), [width, height]);
}
