/*
 * Shows a card with the whole sheet in miniature, a heading for the region in view and a lens over
 * the visible part. One metrics object, computed from the content's size, goes to the drawing, the
 * lens, the heading and the gestures, so that they share one scale. The camera comes in twice: as
 * shared values for the lens and the gestures, and as a settled pose for the heading, which
 * changes only with a render.
 */
import {
  type MapThemePaint,
  type SafeInsets,
  usableArea,
  type ViewportPose,
} from "@velmora/geometry";
import { depth } from "@velmora/platform/depth";
import { DesignTokens, type PaletteColors } from "@velmora/tokens";
import {
  CENTERED,
  circle,
  FILL_ROW,
  font,
  type PresentationFrame,
  perPalette,
  ROW,
  surfaces,
  UiIcon,
} from "@velmora/ui";
import { memo, useMemo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { GestureDetector } from "react-native-gesture-handler";
import type { CameraShared } from "../viewport/cameraRuntime";
import { MinimapDrawing } from "./MinimapDrawing";
import { MinimapLens } from "./MinimapLens";
import { CARD, computeNativeMinimapMetrics, minimapCardSize, visibleContent } from "./metrics";
import { regionLabel } from "./regionLabel";
import { buildNativeMinimapStructure, type MinimapNode } from "./structure";
import { type NavigateToPoint, useMinimapGestures } from "./useMinimapGestures";

interface NativeMapMinimapProps {
  frame: PresentationFrame;
  paint: MapThemePaint;
  /** Every placed node of the sheet. */
  positions: readonly MinimapNode[];
  contentWidth: number;
  contentHeight: number;
  viewportWidth: number;
  viewportHeight: number;
  /**
   * Should keep its identity between renders. A new object defeats the memo of the card and makes
   * a new `screenArea` for the lens and the gestures.
   */
  safeInsets?: SafeInsets;
  /**
   * The memo sees only the identity of this object, so a moving camera does not by itself render
   * the card.
   */
  cameraShared: CameraShared;
  settledViewport?: ViewportPose | null;
  selectedId?: string | null;
  highlightedNodeIds?: ReadonlySet<string>;
  compact?: boolean;
  reducedMotion?: boolean;
  bottomOffset: number;
  rightOffset: number;
  onNavigatePoint: NavigateToPoint;
  onClose: () => void;
}

/**
 * `title` and `dotColor` are filled by spreading the result of `regionLabel`, so these names have
 * to match its fields.
 */
interface HeaderProps {
  title: string;
  dotColor: string;
  colors: PaletteColors;
  onClose: () => void;
}

function Header({ title, dotColor, colors, onClose }: HeaderProps) {
  const styles = stylesFor(colors);
  // The close button is 24 wide and high, and a hit slop of 10 on each side asks for a touch area
  // of 44.
  return (
    <View style={styles.header}>
      <View aria-hidden style={[styles.dot, { backgroundColor: dotColor }]} />
      <Text testID="jor-minimap-region" numberOfLines={1} style={styles.title}>
        {title}
      </Text>
      <Pressable
        testID="jor-minimap-close"
        role="button"
        aria-label="收起导航小地图"
        hitSlop={10}
        onPress={onClose}
        style={({ pressed }) => [styles.close, pressed && styles.closePressed]}
      >
        <UiIcon name="close" size={14} color={colors.textSecondary} />
      </Pressable>
    </View>
  );
}

/** A card over the map that shows the whole sheet, names what is in view and moves the camera. */
export const NativeMapMinimap = memo(function NativeMapMinimap(props: NativeMapMinimapProps) {
  const { paint, positions, contentWidth, contentHeight, compact, cameraShared } = props;
  const { viewportWidth: width, viewportHeight: height, safeInsets, settledViewport } = props;
  const { colors } = props.frame;
  // Depends on the content and the compact mode, not on the view's size, so turning the screen
  // alone does not rebuild the drawing's paths.
  const metrics = useMemo(
    () => computeNativeMinimapMetrics(contentWidth, contentHeight, compact),
    [contentWidth, contentHeight, compact],
  );
  const structure = useMemo(() => buildNativeMinimapStructure(positions), [positions]);
  // The margin is 0 because the lens marks all that the chrome leaves free, while the sheet layout
  // subtracts its padding when it works out the room for a field.
  const screenArea = useMemo(
    () => usableArea({ width, height }, safeInsets, 0),
    [width, height, safeInsets],
  );
  const gestures = useMinimapGestures(
    cameraShared,
    screenArea,
    metrics,
    props.reducedMotion ?? false,
    props.onNavigatePoint,
  );
  // Needs both a pose and a view that has a size: a view of 0 by 600 gives no visible region, and
  // the heading is made without one. The type of `settledViewport` is narrowed through this
  // constant on the next line.
  const settled = settledViewport && width > 0 && height > 0;
  const visible = settled ? visibleContent(settledViewport, screenArea) : undefined;
  const label = regionLabel(visible, metrics, structure, colors, paint.branches);

  const styles = stylesFor(colors);
  const place = {
    width: minimapCardSize(metrics).width,
    bottom: props.bottomOffset,
    right: props.rightOffset,
  };
  // The same width and height as the SVG, so a point on the stage is the same point in the
  // drawing, with no offset to subtract.
  const stage = { width: metrics.width, height: metrics.height, backgroundColor: paint.canvas };
  // `collapsable={false}` keeps the stage as a native view, which the gesture detector has to
  // attach to. The lens comes after the border and is therefore painted over it.
  return (
    <View testID="jor-minimap" aria-label="脑图导航小地图" style={[styles.card, place]}>
      <Header {...label} colors={colors} onClose={props.onClose} />
      <GestureDetector gesture={gestures}>
        <View testID="jor-minimap-stage" collapsable={false} style={[styles.stage, stage]}>
          <MinimapDrawing
            positions={positions}
            structure={structure}
            metrics={metrics}
            paint={paint}
            colors={colors}
            selectedId={props.selectedId}
            highlightedNodeIds={props.highlightedNodeIds}
          />
          <View style={styles.stageBorder} />
          <MinimapLens
            camera={cameraShared}
            screenArea={screenArea}
            metrics={metrics}
            colors={colors}
            canvasColor={paint.canvas}
          />
        </View>
      </GestureDetector>
    </View>
  );
});

/**
 * The inset, gap and header height are taken from `CARD`, beside the functions that work out the
 * card's size; change them there and not here. The stage hides its overflow, which clips a lens
 * that reaches past its rounded edge.
 */
const stylesFor = perPalette((colors) =>
  StyleSheet.create({
    card: {
      ...surfaces(colors).card,
      ...depth(6),
      position: "absolute",
      zIndex: 20,
      padding: CARD.inset,
      gap: CARD.gap,
      borderRadius: DesignTokens.radius.popover,
    },
    header: { ...ROW, minHeight: CARD.headerHeight, paddingLeft: 2, gap: 6 },
    dot: circle(7),
    title: { ...FILL_ROW, ...font(11, 15, "500"), color: colors.textSecondary },
    close: { ...CENTERED, width: 24, height: 24, borderRadius: 6 },
    closePressed: { backgroundColor: colors.surfaceHover },
    stage: { borderRadius: 8, overflow: "hidden" },
    // Laid over the stage, so that the drawing, the lens and the touches share one origin.
    stageBorder: {
      position: "absolute",
      inset: 0,
      pointerEvents: "none",
      borderRadius: 8,
      borderWidth: 1,
      borderColor: colors.border,
    },
  }),
);
