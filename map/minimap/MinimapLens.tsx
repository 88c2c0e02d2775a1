import type { LayoutRect } from "@velmora/geometry";
import { isDarkColors, type PaletteColors } from "@velmora/tokens";
import { CENTERED, circle, perPalette } from "@velmora/ui";
import { StyleSheet } from "react-native";
import Animated, { useAnimatedStyle, useDerivedValue } from "react-native-reanimated";
import { poseOf } from "../viewport/camera";
import type { CameraShared } from "../viewport/cameraRuntime";
import { lensOver, type MinimapMetrics, visibleContent } from "./metrics";

interface MinimapLensProps {
  camera: CameraShared;
  /** The part of the map view that the chrome leaves free. */
  screenArea: LayoutRect;
  metrics: MinimapMetrics;
  colors: PaletteColors;
  canvasColor: string;
}

/** Marks what is on the screen, following the camera on the UI thread. */
export function MinimapLens({
  camera,
  screenArea,
  metrics,
  colors,
  canvasColor,
}: MinimapLensProps) {
  const lens = useDerivedValue(() => lensOver(visibleContent(poseOf(camera), screenArea), metrics));
  const place = useAnimatedStyle(() => {
    const { x, y, width, height } = lens.get();
    return { width, height, transform: [{ translateX: x }, { translateY: y }] };
  });
  // An enlarged lens overstates the view; the dot shows where that really is.
  const dotLook = useAnimatedStyle(() => ({ opacity: lens.get().enlarged ? 1 : 0 }));
  const styles = stylesFor(colors);
  return (
    <Animated.View testID="jor-minimap-lens" style={[styles.lens, place]}>
      <Animated.View style={[styles.dot, { borderColor: canvasColor }, dotLook]} />
    </Animated.View>
  );
}

const stylesFor = perPalette((colors) =>
  StyleSheet.create({
    lens: {
      ...CENTERED,
      position: "absolute",
      left: 0,
      top: 0,
      pointerEvents: "none",
      borderRadius: 4,
      borderWidth: 1.5,
      borderColor: colors.brand,
      backgroundColor: isDarkColors(colors)
        ? "rgba(168, 191, 100, 0.18)"
        : "rgba(83, 109, 50, 0.13)",
    },
    dot: { ...circle(5), borderWidth: 1, backgroundColor: colors.brand },
  }),
);
