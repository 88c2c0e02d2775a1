import type { GroupRef } from "@velmora/format";
import {
  type CullWindow,
  type MapCanvas,
  type MapThemePaint,
  vectorPaths,
} from "@velmora/geometry";
import { memo } from "react";
import { PixelRatio, StyleSheet, View } from "react-native";
import Svg, { Path } from "react-native-svg";
import { needsCulling } from "./cullCanvas";
import { vectorSurface } from "./vectorSurface";

interface MapCanvasEdgesProps {
  canvas: MapCanvas;
  paint: MapThemePaint;
  cullWindow: CullWindow | null;
  selectedIds: ReadonlySet<string> | undefined;
  selectedGroup: GroupRef | null | undefined;
}

/** The layer beneath the topics: boundaries, connectors, braces and relation lines. */
export const MapCanvasEdges = memo(function MapCanvasEdges(props: MapCanvasEdgesProps) {
  const { canvas, paint, cullWindow, selectedIds, selectedGroup } = props;
  const pixelRatio = PixelRatio.get();
  // A map of few topics can still be too large to be painted sharply in one piece.
  const whole = !needsCulling(canvas) && vectorSurface(canvas, null, pixelRatio).resolution === 1;
  if (!whole && !cullWindow) return null;

  const window = whole ? null : cullWindow;
  const { x, y, width, height, resolution } = vectorSurface(canvas, window, pixelRatio);
  // Whole units: the surface would drop a fraction, and the lines would drift from their topics.
  const painted = {
    width: Math.max(1, Math.floor(width * resolution)),
    height: Math.max(1, Math.floor(height * resolution)),
  };
  const transform = [{ scaleX: width / painted.width }, { scaleY: height / painted.height }];
  return (
    <View aria-hidden style={[styles.surface, { left: x, top: y, ...painted, transform }]}>
      <Svg {...painted} viewBox={`${x} ${y} ${width} ${height}`} preserveAspectRatio="none">
        {vectorPaths(canvas, paint, { window, selectedIds, selectedGroup }).map((path, index) => (
          <Path key={index} fill="none" strokeLinecap="round" strokeLinejoin="round" {...path} />
        ))}
      </Svg>
    </View>
  );
});

const styles = StyleSheet.create({
  surface: { position: "absolute", pointerEvents: "none", transformOrigin: "top left" },
});
