/*
 * Draws the still part of the minimap as one SVG: connectors, branch shapes, the root, the find
 * matches and the selected topic. Later elements paint over earlier ones, which leaves the
 * selection on top. The tree and the matches are memoized apart, so new matches or another
 * selection do not rebuild the tree's paths.
 */
import type { MapThemePaint } from "@velmora/geometry";
import type { PaletteColors } from "@velmora/tokens";
import { memo, useMemo } from "react";
import { StyleSheet } from "react-native";
import Svg, { Path, Rect } from "react-native-svg";
import { centeredBox, drawMatches, drawTree } from "./drawing";
import type { MinimapMetrics } from "./metrics";
import type { MinimapNode, MinimapStructure } from "./structure";

interface MinimapDrawingProps {
  positions: readonly MinimapNode[];
  structure: MinimapStructure;
  metrics: MinimapMetrics;
  paint: MapThemePaint;
  colors: PaletteColors;
  selectedId?: string | null;
  highlightedNodeIds?: ReadonlySet<string>;
}

/**
 * The memo compares props by identity, so the caller has to keep `positions`, `structure` and
 * `metrics` the same objects between renders.
 */
export const MinimapDrawing = memo(function MinimapDrawing(props: MinimapDrawingProps) {
  const { positions, structure, metrics, paint, colors, selectedId, highlightedNodeIds } = props;
  const { edgeD, branchPaths } = useMemo(
    () => drawTree(positions, structure, metrics),
    [positions, structure, metrics],
  );
  const highlightD = useMemo(
    () => drawMatches(positions, highlightedNodeIds, metrics),
    [positions, highlightedNodeIds, metrics],
  );
  const selected = structure.byId.get(selectedId ?? "");

  // Branch slots count from 1: slot 3 takes `branches[2]`, and a slot beyond the palette takes the
  // connector colour.
  return (
    <Svg aria-hidden width={metrics.width} height={metrics.height} style={styles.drawing}>
      <Path d={edgeD} fill="none" stroke={paint.connector} strokeWidth={0.9} opacity={0.55} />
      {branchPaths.map(({ slot, d }) => (
        <Path key={slot} d={d} fill={paint.branches[slot - 1] ?? paint.connector} opacity={0.85} />
      ))}
      {structure.rootRect && (
        <Rect
          {...centeredBox(structure.rootRect, "root", metrics)}
          rx={1.5}
          fill={paint.rootSurface}
          stroke={colors.brand}
          strokeWidth={1.5}
        />
      )}
      <Path d={highlightD} fill={colors.warning} opacity={0.92} />
      {selected && (
        <Rect
          {...centeredBox(selected, "selected", metrics)}
          rx={1}
          fill={colors.brand}
          stroke={paint.canvas}
          strokeWidth={0.9}
        />
      )}
    </Svg>
  );
});

/**
 * Leaves touches to the stage around it, which carries the gestures.
 */
const styles = StyleSheet.create({ drawing: { pointerEvents: "none" } });
