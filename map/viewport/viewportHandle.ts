/*
 * Wraps the camera in the handle that the viewport's owner calls from the script thread. Moving
 * commands fill in their defaults, are scheduled on the UI thread and return at once, without a
 * result. The getters read the camera's shared values directly, so a pose read right after a
 * command may still be the one from before it.
 */
import { scheduleOnUI } from "react-native-worklets";
import { type Camera, poseOf } from "./camera";
import {
  fitContent,
  focusRect,
  followContent,
  keepFitted,
  panToContentPoint,
  restoreViewport,
  revealRect,
  zoomBy,
  zoomToScale,
} from "./commands";
import type { NativeMapViewportHandle } from "./types";

/** Arguments are cut down to their own fields: whatever is scheduled is copied across threads. */
export function createViewportHandle(
  camera: Camera,
  settlements: () => number,
  probeUIThread: NativeMapViewportHandle["probeUIThread"],
): NativeMapViewportHandle {
  return {
    // `scale` has no default, so the command can tell a call that left it out.
    focusRect: ({ x, y, width, height }, { scale, animated = true } = {}) =>
      scheduleOnUI(focusRect, camera, { x, y, width, height }, scale, animated),
    revealRect: (
      { x, y, width, height },
      { leastScale = 0, force = false, animated = true } = {},
    ) => scheduleOnUI(revealRect, camera, { x, y, width, height }, { leastScale, force, animated }),
    // The pose is taken at the call and sent along, since the camera may have moved by the time
    // the command runs.
    followContent: ({ x, y }) => scheduleOnUI(followContent, camera, poseOf(camera), { x, y }),
    fitContent: ({ animated = true } = {}) => scheduleOnUI(fitContent, camera, animated),
    keepFitted: () => scheduleOnUI(keepFitted, camera),
    isFitted: () => camera.fitted.get(),
    isPlaced: () => camera.initialized.get(),
    zoomBy: (factor, { animated = true } = {}) => scheduleOnUI(zoomBy, camera, factor, animated),
    setScale: (scale, { animated = true } = {}) =>
      scheduleOnUI(zoomToScale, camera, scale, animated),
    // Jumps unless asked to animate, as does `restoreViewport`; the other commands with this
    // option animate by default.
    panToContentPoint: ({ x, y }, { animated = false } = {}) =>
      scheduleOnUI(panToContentPoint, camera, { x, y }, animated),
    restoreViewport: ({ scale, x, y }, { animated = false } = {}) =>
      scheduleOnUI(restoreViewport, camera, { scale, x, y }, animated),
    getViewport: () => poseOf(camera),
    // Settlements are counted on the script thread by the report receiver, the other values in the
    // camera, so the two can briefly disagree.
    getDiagnostics: () => ({
      panUpdates: camera.panUpdates.get(),
      pinchUpdates: camera.pinchUpdates.get(),
      workletUpdates: camera.workletUpdates.get(),
      jsSettlements: settlements(),
      interactionActive: camera.reportedInteraction.get(),
    }),
    probeUIThread,
  };
}
