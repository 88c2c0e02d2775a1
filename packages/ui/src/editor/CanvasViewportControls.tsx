/*
 * Draws the toolbar pill for zooming, locating the current node, fitting the map and toggling the
 * minimap. It holds no state: the scale and the minimap flag come in as props, and each press goes
 * out through a callback. The zoom group and the minimap group are optional, and each brings its
 * own divider, so none is left dangling when a group is absent. `busy` disables all the buttons at
 * once.
 */
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { HeaderToolButton } from "../controls/buttons";
import { Tappable } from "../controls/Tappable";
import type { PresentationFrame } from "../theme/frame";

interface CanvasViewportControlsProps {
  frame: PresentationFrame;
  busy?: boolean;
  scale: number;
  showZoomButtons: boolean;
  minimapOpen?: boolean;
  /**
   * Leaving this out removes the minimap button together with its divider. It receives the wanted
   * state, not the current one: with `minimapOpen` undefined or false, a press sends `true`.
   */
  onToggleMinimap?: (open: boolean) => void;
  onZoomOut: () => void;
  onZoomReset: () => void;
  onZoomIn: () => void;
  onLocate: () => void;
  onFit: () => void;
}

/** The floating zoom and view pill of the map on wide screens. */
export const CanvasViewportControls = memo(function CanvasViewportControls(
  props: CanvasViewportControlsProps,
) {
  const { frame, busy, scale, showZoomButtons, minimapOpen, onToggleMinimap } = props;
  const { styles } = frame;
  // Spread first on each button, so a prop written after it would win over the shared value.
  const tool = { frame, disabled: busy };
  // A scale of NaN or infinity shows as 100% instead of leaking into the text and the spoken
  // label. A finite one is rounded to a whole percent: 0.667 gives 67.
  const percent = Math.round((Number.isFinite(scale) ? scale : 1) * 100);
  return (
    <View role="toolbar" aria-label="画布缩放与视图控制" style={styles.viewportControlPill}>
      {showZoomButtons && (
        <>
          <HeaderToolButton
            {...tool}
            testID="jor-zoom-out"
            icon="zoom-out"
            accessibilityLabel="缩小画布"
            onPress={props.onZoomOut}
          />
          <Tappable
            {...tool}
            testID="jor-zoom-reset"
            label={`当前缩放 ${percent}%，轻点重置为 100%`}
            onPress={props.onZoomReset}
            style={[styles.headerToolBtn, own.reset]}
          >
            <Text style={[styles.headerToolLabel, own.percent]}>{`${percent}%`}</Text>
          </Tappable>
          <HeaderToolButton
            {...tool}
            testID="jor-zoom-in"
            icon="zoom-in"
            accessibilityLabel="放大画布"
            onPress={props.onZoomIn}
          />
          <View style={styles.toolbarDivider} />
        </>
      )}
      <HeaderToolButton
        {...tool}
        testID="jor-locate-node"
        icon="locate"
        accessibilityLabel="定位当前节点"
        onPress={props.onLocate}
      />
      <HeaderToolButton
        {...tool}
        testID="jor-fit-map"
        icon="fit"
        label={showZoomButtons ? "适配" : undefined}
        accessibilityLabel="适配整图"
        onPress={props.onFit}
      />
      {onToggleMinimap && (
        <>
          <View style={styles.toolbarDivider} />
          <HeaderToolButton
            {...tool}
            testID="jor-minimap-toggle"
            icon="minimap"
            accessibilityLabel={minimapOpen ? "收起导航小地图" : "显示导航小地图"}
            active={minimapOpen}
            onPress={() => onToggleMinimap(!minimapOpen)}
          />
        </>
      )}
    </View>
  );
});

/**
 * The minimum width and the equal-width digits keep the buttons beside the percentage from
 * shifting as it changes, say from 98% to 99%.
 */
const own = StyleSheet.create({
  reset: { minWidth: 46, paddingHorizontal: 4 },
  percent: { fontVariant: ["tabular-nums"] },
});
