import type { Point } from "@velmora/format";
import type { SafeInsets, ViewportPose } from "@velmora/geometry";
import { subscribeReduceMotionPreference } from "@velmora/ui";
import { useEffect, useLayoutEffect, useState } from "react";
import { PixelRatio } from "react-native";
import { makeMutable, type SharedValue, useAnimatedReaction } from "react-native-reanimated";
import { scheduleOnUI } from "react-native-worklets";
import { type Camera, createCamera } from "./camera";
import { type CameraShared, createCameraRuntime, useCameraShared } from "./cameraRuntime";
import { setCullEnabled, setDragTargets, setEnabled, setSafeInsets } from "./commands";
import { maybeUpdateCullWindow, restingPose } from "./motion";
import { cancelNodeDrag } from "./nodeDrag";
import { createReportReceiver } from "./reportReceiver";
import type { DragTarget, ViewportCallbacks } from "./types";

export interface CameraInputs extends ViewportCallbacks {
  /** Read once, at mount, like `cameraShared` and `dragTranslation`. */
  initialViewport?: ViewportPose;
  /** The caller's values to hold the camera in, so that it can read them on the UI thread. */
  cameraShared?: CameraShared;
  /** Receives the dragged node's offset, in content units. */
  dragTranslation?: Record<keyof Point, SharedValue<number>>;
  /** Turns the gestures and inertia off. */
  disabled?: boolean;
  safeInsets?: SafeInsets;
  cullEnabled?: boolean;
  dragEnabled?: boolean;
  /** Copied to the UI thread whenever the list is replaced: pass plain boxes, and memoise it. */
  dragTargets?: readonly DragTarget[];
}

/** Carries the inputs to the UI thread, ahead of any command that the owner's effects issue. */
function useCameraInputs(camera: Camera, inputs: CameraInputs): void {
  const { disabled = false, cullEnabled = false, dragEnabled = false, dragTargets } = inputs;
  const { top = 0, bottom = 0, left = 0, right = 0 } = inputs.safeInsets ?? {};
  const { cornerWidth = 0, cornerHeight = 0 } = inputs.safeInsets ?? {};

  useLayoutEffect(() => {
    const insets = { top, bottom, left, right, cornerWidth, cornerHeight };
    scheduleOnUI(setSafeInsets, camera, insets);
  }, [camera, top, bottom, left, right, cornerWidth, cornerHeight]);
  useLayoutEffect(() => scheduleOnUI(setCullEnabled, camera, cullEnabled), [camera, cullEnabled]);
  useLayoutEffect(() => {
    scheduleOnUI(setDragTargets, camera, dragTargets ?? []);
  }, [camera, dragTargets]);
  useLayoutEffect(() => scheduleOnUI(setEnabled, camera, !disabled), [camera, disabled]);
  useLayoutEffect(() => {
    if (!dragEnabled) scheduleOnUI(cancelNodeDrag, camera);
  }, [camera, dragEnabled]);
  useLayoutEffect(() => () => scheduleOnUI(setEnabled, camera, false), [camera]);
  useEffect(
    () => subscribeReduceMotionPreference((reduced) => camera.reducedMotion.set(reduced)),
    [camera],
  );
}

/** A fling travels farther than the culling window reaches, so the window has to keep up. */
function useCullingWhileCoasting(camera: Camera): void {
  const { coasting, x, y } = camera;
  useAnimatedReaction(
    () => (coasting.get() ? [x.get(), y.get()] : null),
    (position) => {
      if (position) maybeUpdateCullWindow(camera, false);
    },
  );
}

export function useCamera(inputs: CameraInputs) {
  const { initialViewport, cameraShared, dragTranslation } = inputs;
  const ownValues = useCameraShared(initialViewport);
  const [{ camera, receiver }] = useState(() => {
    const tolerance = 1 / PixelRatio.get();
    const values = cameraShared ?? ownValues;
    const receiver = createReportReceiver(tolerance);
    const runtime = createCameraRuntime(values, receiver.deliver);
    const setup = { ...values, runtime, tolerance, initialViewport, dragTranslation };
    return { camera: createCamera(setup, makeMutable), receiver };
  });

  // Who leaves while the map still coasts comes back to where it was then. The owner is connected
  // until the next effect ends.
  useLayoutEffect(
    () => () => {
      if (camera.initialized.get()) receiver.deliver("onViewportChange", restingPose(camera));
    },
    [camera, receiver],
  );
  useLayoutEffect(() => {
    receiver.connect(inputs);
    return () => receiver.connect(null);
  });
  useCameraInputs(camera, inputs);
  useCullingWhileCoasting(camera);
  return { camera, settlements: receiver.settlements };
}
