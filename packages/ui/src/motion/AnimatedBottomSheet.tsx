/*
 * Shows a modal panel over a scrim, drawn by the overlay host. `usePresence` turns `visible` into
 * two shared values and a `mounted` flag that keeps the layer in the portal until its exit is
 * over. `SheetLayer` takes its arrangement, size and hidden pose from `resolveSheetGeometry`;
 * `move` carries the panel between that pose and rest, while `fade` drives the scrim alone. A tap
 * or the back button only asks to close: nothing leaves until the owner turns `visible` false.
 */
import { dialogProps } from "@velmora/platform/dialog";
import { Pressable } from "@velmora/platform/Pressable";
import { DesignTokens } from "@velmora/tokens";
import type { ReactNode } from "react";
import {
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { OverlayPortal } from "../overlay/OverlayHost";
import { useKeyboardInset } from "../system/keyboard";
import { useBackHandler } from "../system/useBackHandler";
import { touches } from "../theme/touches";
import { resolveSheetGeometry, type SheetPlacement } from "./sheetGeometry";
import { SHEET_MOTION } from "./timings";
import { type Presence, usePresence } from "./usePresence";

interface AnimatedBottomSheetProps extends SheetPlacement {
  visible: boolean;
  /** Called by the back button and by a tap outside the panel. */
  onRequestClose: () => void;
  /** Chooses the darker scrim. */
  dark?: boolean;
  reducedMotion?: boolean;
  panelStyle?: StyleProp<ViewStyle>;
  /** The name of the dialog. */
  label?: string;
  testID?: string;
  children: ReactNode;
}

/** The modal container of every sheet, dialog, popover and side sheet. */
export function AnimatedBottomSheet(props: AnimatedBottomSheetProps) {
  const { visible, reducedMotion = false, onRequestClose } = props;
  const presence = usePresence(SHEET_MOTION, { visible, reducedMotion });
  // Follows `visible`, not `mounted`, which stays true all through the exit.
  useBackHandler(visible, onRequestClose);
  return (
    <OverlayPortal mounted={presence.mounted} active={visible}>
      <SheetLayer {...props} {...presence} />
    </OverlayPortal>
  );
}

function SheetLayer(props: AnimatedBottomSheetProps & Presence) {
  const { visible, onRequestClose, dark, panelStyle, testID, children, fade, move } = props;
  const keyboardInset = useKeyboardInset();
  const { arrangement, paddingTop, size, hidden } = resolveSheetGeometry(
    useWindowDimensions(),
    keyboardInset,
    props,
  );
  const { opacity, x, y } = hidden;

  const scrimMotion = useAnimatedStyle(() => ({ opacity: fade.get() }));
  // Blends from the hidden pose at 0 to rest at 1. A dialog hidden at opacity 0 and y 16 stands at
  // opacity 0.5 and y 8 when `move` is 0.5. Bottom and side sheets have a hidden opacity of 1, so
  // they slide without fading.
  const panelMotion = useAnimatedStyle(() => {
    const away = 1 - move.get();
    return {
      opacity: 1 - away * (1 - opacity),
      transform: [{ translateX: away * x }, { translateY: away * y }],
    };
  });

  // A leaving sheet lets every touch through.
  const touch = visible ? touches.auto : touches.none;
  // Kept from assistive technology and the tab order, as it is only a surface for taps outside the
  // panel.
  const backdrop = (style: StyleProp<ViewStyle>, id?: string) => (
    <Pressable
      aria-hidden
      accessible={false}
      tabIndex={-1}
      onPress={onRequestClose}
      style={[style, styles.backdrop, touch]}
      testID={id}
    />
  );

  // The flexible space takes the free room and so pushes the panel to the bottom of a column or
  // the far end of a row; a centered panel gets a second space below to balance it. The
  // full-window backdrop catches taps that the spaces miss, on the padding and beside a dialog.
  return (
    <View
      style={[
        StyleSheet.absoluteFill,
        frames[arrangement],
        { paddingTop, paddingBottom: keyboardInset },
        touch,
      ]}
    >
      <Animated.View
        style={[
          StyleSheet.absoluteFill,
          dark ? styles.darkScrim : styles.scrim,
          touches.none,
          scrimMotion,
        ]}
      />
      {backdrop(StyleSheet.absoluteFill)}
      {backdrop(styles.space, testID && `${testID}-backdrop`)}
      <Animated.View
        {...dialogProps(props.label, visible)}
        testID={testID}
        style={[styles.panel, panelStyle, panels[arrangement], size, touch, panelMotion]}
      >
        {children}
      </Animated.View>
      {arrangement === "centered" && backdrop([styles.space, styles.spaceBelow])}
    </View>
  );
}

const frames = StyleSheet.create({
  bottom: {},
  centered: { alignItems: "center", paddingHorizontal: 24 },
  side: { flexDirection: "row" },
});

/**
 * Applied after the caller's `panelStyle`, so the values here win over it.
 */
const panels = StyleSheet.create({
  bottom: {},
  centered: { width: "100%", borderRadius: DesignTokens.radius.panel, overflow: "hidden" },
  side: { height: "100%", flexGrow: 0 },
});

/**
 * The panel must be able to shrink: a window 400 high with 300 of keyboard and 24 on top leaves
 * 76, less than the 156 that the geometry allows as its greatest height.
 */
const styles = StyleSheet.create({
  scrim: { backgroundColor: "rgba(21, 26, 24, 0.28)" },
  darkScrim: { backgroundColor: "rgba(8, 12, 10, 0.54)" },
  backdrop: { cursor: "auto" },
  space: { flex: 1, alignSelf: "stretch" },
  // Keeps a tall dialog off the bottom edge.
  spaceBelow: { minHeight: 16 },
  panel: { flexShrink: 1, minHeight: 0 },
});
