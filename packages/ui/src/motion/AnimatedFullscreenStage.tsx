/*
 * Covers the window with a layer that fades in while it grows to full size. The shared values and
 * `visible` reach `StageLayer` through the portal, so it goes on drawing after `visible` turns
 * false, until `usePresence` reports it unmounted. There is no backdrop to tap, so the back button
 * is the one source of close requests here.
 */
import { dialogProps } from "@velmora/platform/dialog";
import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { OverlayPortal } from "../overlay/OverlayHost";
import { useBackHandler } from "../system/useBackHandler";
import { touches } from "../theme/touches";
import { STAGE_MOTION } from "./timings";
import { type Presence, usePresence } from "./usePresence";

interface AnimatedFullscreenStageProps {
  visible: boolean;
  /** Called by the back button. */
  onRequestClose: () => void;
  backgroundColor: string;
  reducedMotion?: boolean;
  /** The name of the dialog. */
  label?: string;
  testID?: string;
  children: ReactNode;
}

/**
 * A layer 1000 wide starts at 985, which leaves 7.5 open at each side.
 */
const HIDDEN_SCALE = 0.985;

/** A modal layer that covers the whole window. */
export function AnimatedFullscreenStage(props: AnimatedFullscreenStageProps) {
  const { visible, reducedMotion = false, onRequestClose } = props;
  const presence = usePresence(STAGE_MOTION, { visible, reducedMotion });
  useBackHandler(visible, onRequestClose);
  return (
    <OverlayPortal mounted={presence.mounted} active={visible}>
      <StageLayer {...props} {...presence} />
    </OverlayPortal>
  );
}

function StageLayer({
  visible,
  backgroundColor,
  label,
  testID,
  children,
  fade,
  move,
}: AnimatedFullscreenStageProps & Presence) {
  // Halfway, the scale is 0.985 + 0.015 * 0.5 = 0.9925; at rest it is 1, so no gap remains at the
  // edges.
  const motion = useAnimatedStyle(() => ({
    opacity: fade.get(),
    transform: [{ scale: HIDDEN_SCALE + (1 - HIDDEN_SCALE) * move.get() }],
  }));
  // Touches are let through as soon as `visible` turns false, before the fade has ended.
  return (
    <Animated.View
      {...dialogProps(label, visible)}
      testID={testID}
      style={[
        StyleSheet.absoluteFill,
        { backgroundColor },
        visible ? touches.auto : touches.none,
        motion,
      ]}
    >
      {children}
    </Animated.View>
  );
}
