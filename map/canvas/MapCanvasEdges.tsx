import type { GroupRef } from "@velmora/format";
import {
  type CullWindow,
  inflateRect,
  type MapCanvas,
  type MapThemePaint,
  raisedRelations,
  relationPaths,
  unionOf,
  type VectorPath,
  vectorPaths,
} from "@velmora/geometry";
import { memo } from "react";
import { PixelRatio, StyleSheet, View } from "react-native";
import Svg, { Path } from "react-native-svg";
import { needsCulling } from "./cullCanvas";
import { vectorSurface } from "./vectorSurface";

const ARROWHEAD_ROOM = 16;

interface SurfaceProps {
  canvas: MapCanvas;
  /** Null for the whole canvas. */
  window: CullWindow | null;
  paths: readonly VectorPath[];
}

function Surface({ canvas, window, paths }: SurfaceProps) {
  const { x, y, width, height, resolution } = vectorSurface(canvas, window, PixelRatio.get());
  // Whole units: the surface would drop a fraction, and the lines would drift from their topics.
  const painted = {
    width: Math.max(1, Math.floor(width * resolution)),
    height: Math.max(1, Math.floor(height * resolution)),
  };
  const transform = [{ scaleX: width / painted.width }, { scaleY: height / painted.height }];
  return (
    <View aria-hidden style={[styles.surface, { left: x, top: y, ...painted, transform }]}>
      <Svg {...painted} viewBox={`${x} ${y} ${width} ${height}`} preserveAspectRatio="none">
        {paths.map((path, index) => (
          <Path key={index} fill="none" strokeLinecap="round" strokeLinejoin="round" {...path} />
        ))}
      </Svg>
    </View>
  );
}

interface LayerProps {
  canvas: MapCanvas;
  paint: MapThemePaint;
  cullWindow: CullWindow | null;
}

interface MapCanvasEdgesProps extends LayerProps {
  selectedIds: ReadonlySet<string> | undefined;
  selectedGroup: GroupRef | null | undefined;
}

/** The layer beneath the topics: boundaries, connectors, braces and relation lines. */
export const MapCanvasEdges = memo(function MapCanvasEdges(props: MapCanvasEdgesProps) {
  const { canvas, paint, cullWindow, selectedIds, selectedGroup } = props;
  // A map of few topics can still be too large to be painted sharply in one piece.
  const whole =
    !needsCulling(canvas) && vectorSurface(canvas, null, PixelRatio.get()).resolution === 1;
  if (!whole && !cullWindow) return null;

  const window = whole ? null : cullWindow;
  const paths = vectorPaths(canvas, paint, { window, selectedIds, selectedGroup });
  return <Surface canvas={canvas} window={window} paths={paths} />;
});

/** The relation lines that run over the topics, on a surface no larger than they need. */
export const RaisedRelations = memo(function RaisedRelations(props: LayerProps) {
  const { canvas, paint, cullWindow } = props;
  const relations = raisedRelations(canvas);
  if (relations.length === 0 || !cullWindow) return null;

  const curves = relations.map(({ cubic }) => cubic);
  const { x, y, width, height } = inflateRect(unionOf([], curves), ARROWHEAD_ROOM);
  const window = {
    minX: Math.max(cullWindow.minX, x),
    minY: Math.max(cullWindow.minY, y),
    maxX: Math.min(cullWindow.maxX, x + width),
    maxY: Math.min(cullWindow.maxY, y + height),
  };
  return <Surface canvas={canvas} window={window} paths={relationPaths(relations, paint)} />;
});

const styles = StyleSheet.create({
  surface: { position: "absolute", pointerEvents: "none", transformOrigin: "top left" },
});
