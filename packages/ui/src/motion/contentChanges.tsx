import { type ReactNode, useLayoutEffect, useRef } from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { SCENE_CHANGE, SURFACE_CHANGE } from "./timings";

interface ChangingContentProps {
  reducedMotion?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Where a scene starts from, on top of the slide and fade that every scene has. */
export interface SceneEntrance {
  scale?: number;
  offsetY?: number;
}

interface StageSceneProps extends ChangingContentProps {
  sceneIndex: number;
  entrance?: SceneEntrance;
  /** Plays the entrance again when another one is chosen for the same scene. */
  previewsEntrance?: boolean;
}

/** Slides a new scene in: from the right going forward, from the left going back. */
export function AnimatedStageScene({
  sceneIndex,
  entrance,
  previewsEntrance = false,
  reducedMotion = false,
  style,
  children,
}: StageSceneProps) {
  const { scale = 1, offsetY = 0 } = entrance ?? {};
  // 0 at rest; just after a change, 1 or -1 by its direction.
  const away = useSharedValue(0);
  // Shared as well, or the first frame would still have the last scene's entrance.
  const origin = useSharedValue({ scale, offsetY });
  const previous = useRef({ sceneIndex, scale, offsetY });
  useLayoutEffect(() => {
    const before = previous.current;
    previous.current = { sceneIndex, scale, offsetY };
    const isPreview = previewsEntrance && (scale !== before.scale || offsetY !== before.offsetY);
    const direction = Math.sign(sceneIndex - before.sceneIndex) || Number(isPreview);
    if (direction === 0) return;
    origin.set({ scale, offsetY });
    away.set(reducedMotion ? 0 : direction);
    if (!reducedMotion) away.set(withTiming(0, SCENE_CHANGE));
  }, [sceneIndex, scale, offsetY, previewsEntrance, reducedMotion, away, origin]);

  const motion = useAnimatedStyle(() => {
    const distance = Math.abs(away.get());
    return {
      opacity: 1 - 0.64 * distance,
      transform: [
        { translateX: 10 * away.get() },
        { translateY: origin.get().offsetY * distance },
        { scale: 1 + (origin.get().scale - 1) * distance },
      ],
    };
  });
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
