import { type ReactNode, useLayoutEffect, useRef } from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { SCENE_CHANGE, SURFACE_CHANGE } from "./timings";

interface ChangingContentProps {
  reducedMotion?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Slides a new scene in: from the right going forward, from the left going back. */
export function AnimatedStageScene({
  sceneIndex,
  reducedMotion = false,
  style,
  children,
}: ChangingContentProps & { sceneIndex: number }) {
  // 0 at rest; just after a change, 1 or -1 by its direction.
  const away = useSharedValue(0);
  const previous = useRef(sceneIndex);
  useLayoutEffect(() => {
    const direction = Math.sign(sceneIndex - previous.current);
    previous.current = sceneIndex;
    if (direction === 0) return;
    away.set(reducedMotion ? 0 : direction);
    if (!reducedMotion) away.set(withTiming(0, SCENE_CHANGE));
  }, [sceneIndex, reducedMotion, away]);

  const motion = useAnimatedStyle(() => ({
    opacity: 1 - 0.64 * Math.abs(away.get()),
    transform: [{ translateX: 10 * away.get() }],
  }));
  return <Animated.View style={[style, motion]}>{children}</Animated.View>;
}

/** Fades its content back in whenever `activeKey` changes. */
export function AnimatedSurfaceSwitch({
  activeKey,
  reducedMotion = false,
  style,
  children,
}: ChangingContentProps & { activeKey: unknown }) {
  const opacity = useSharedValue(1);
  const previous = useRef(activeKey);
  useLayoutEffect(() => {
    if (previous.current === activeKey) return;
    previous.current = activeKey;
    opacity.set(reducedMotion ? 1 : 0.42);
    if (!reducedMotion) opacity.set(withTiming(1, SURFACE_CHANGE));
  }, [activeKey, reducedMotion, opacity]);

  const motion = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return <Animated.View style={[styles.surface, style, motion]}>{children}</Animated.View>;
}

const styles = StyleSheet.create({ surface: { flex: 1 } });
