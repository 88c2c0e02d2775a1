import { SLIDE, type StageScene, type StageThemePalette } from "@velmora/format";
import { touches } from "@velmora/ui";
import { type ReactNode, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import Svg, { Path } from "react-native-svg";
import { fitSlide } from "./slideFit";
import { useStageWindow } from "./useStageWindow";

/** What the bars above and below take of the window's height. */
const BARS_HEIGHT = 190;

interface SlideProps {
  scene: StageScene;
  /** Shown below the scene at its width, but not enlarged. */
  footer?: ReactNode;
  children: ReactNode;
}

/** Sizes and places a played scene, so that it reads as a slide. It brings its own side margins. */
export function Slide({ scene, footer, children }: SlideProps) {
  const window = useStageWindow();
  const { left, right } = useSafeAreaInsets();
  const [naturalHeight, setNaturalHeight] = useState(0);
  const wideMargin = window.compactLandscape ? 28 : 40;
  const margins = left + right + 2 * (window.isNarrowPortrait ? 16 : wideMargin);
  const { zoom, width, top } = fitSlide(scene, {
    width: window.width - margins,
    height: window.height - BARS_HEIGHT,
  });
  return (
    <>
      <View
        onLayout={({ nativeEvent }) => setNaturalHeight(nativeEvent.layout.height)}
        style={[
          styles.slide,
          {
            width,
            marginTop: top,
            marginBottom: naturalHeight * (zoom - 1),
            transform: [{ scale: zoom }],
          },
        ]}
      >
        {children}
      </View>
      <View style={[styles.slide, { width: width * zoom }]}>{footer}</View>
    </>
  );
}

/** Quiet waves along the bottom edge, to lay behind a slide. */
export function SlideBackdrop({ theme }: { theme: StageThemePalette }) {
  const { width, height } = useStageWindow();
  const { waves } = SLIDE;
  return (
    <View
      aria-hidden
      style={[styles.waves, { height: Math.min(width * 0.3, height * 0.22) }, touches.none]}
    >
      <Svg
        width="100%"
        height="100%"
        viewBox={`0 0 ${waves.width} ${waves.height}`}
        preserveAspectRatio="none"
      >
        {waves.paths.map((d) => (
          <Path key={d} d={d} fill={theme.accent} opacity={waves.opacity} />
        ))}
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  slide: { alignSelf: "center", transformOrigin: "top" },
  waves: { position: "absolute", left: 0, right: 0, bottom: 0 },
});
