import type { ViewportPose } from "@velmora/geometry";
import { hasUIThread } from "@velmora/platform/mapSurface";
import { MOTION_MS } from "@velmora/tokens";
import { useState } from "react";
import {
  cancelAnimation,
  makeMutable,
  ReduceMotion,
  type SharedValue,
  withDecay,
  withTiming,
} from "react-native-reanimated";
import { isUIRuntime, scheduleOnRN } from "react-native-worklets";
import { type CameraRuntime, seedPose } from "./camera";

/** The camera's pose as UI-thread values, which the viewport writes and others may read. */
export type CameraShared = Record<keyof ViewportPose, SharedValue<number>>;

const FOCUS_DURATION = MOTION_MS.selection;

/** Camera values for the life of a component, seeded from the pose that it starts with. */
export function useCameraShared(initialViewport: ViewportPose | undefined): CameraShared {
  const [values] = useState(() => {
    const { scale, x, y } = seedPose(initialViewport);
    return { scale: makeMutable(scale), x: makeMutable(x), y: makeMutable(y) };
  });
  return values;
}

function easeOutCubic(t: number): number {
  "worklet";
  return 1 - (1 - t) ** 3;
}

/** Animates the values with Reanimated, and schedules `deliver` on the script thread. */
export function createCameraRuntime(
  values: CameraShared,
  deliver: CameraRuntime["report"],
): CameraRuntime {
  const reduceMotion = ReduceMotion.System;
  return {
    ease: (axis, target, done) => {
      "worklet";
      const config = { duration: FOCUS_DURATION, easing: easeOutCubic, reduceMotion };
      values[axis].set(withTiming(target, config, done));
    },
    coast: (axis, velocity, clamp, done) => {
      "worklet";
      values[axis].set(withDecay({ velocity, clamp, reduceMotion }, done));
    },
    cancel: (axis) => {
      "worklet";
      cancelAnimation(values[axis]);
    },
    report: (name, report) => {
      "worklet";
      scheduleOnRN(deliver, name, report);
    },
    onUIThread: () => {
      "worklet";
      return hasUIThread && isUIRuntime();
    },
  };
}
