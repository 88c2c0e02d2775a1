/*
 * Translates recognised touches into camera calls, all made in worklets. The pan, pinch and node
 * drag recognisers run simultaneously, so none blocks another by itself; they give way by failing
 * themselves on what the camera's flags say. A finger first belongs to both the pan and the node
 * drag: moving early leaves it to the pan, while holding still long enough starts the drag and
 * makes the pan fail. Touch callbacks settle that contest, and the later callbacks move the camera
 * or the node.
 */
import { DesignTokens } from "@velmora/tokens";
import { useMemo } from "react";
import {
  GestureStateManager,
  type GestureTouchEvent,
  type PanGestureConfig,
  type PinchGestureActiveEvent,
  type PinchGestureConfig,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
} from "react-native-gesture-handler";
import type { Camera } from "./camera";
import {
  cancelNodeDrag,
  dropNode,
  holdNode,
  PAN_ACTIVATION,
  startNodeDrag,
  stillHolds,
  updateNodeDrag,
} from "./nodeDrag";
import { endPan, endPinch, startPan, updatePan, updatePinch } from "./panAndPinch";

/** The strip at the window's left edge that is left to back navigation. */
const NAVIGATION_EDGE: number = DesignTokens.spacing[6];
const HOLD_MS = 240;

/**
 * Undefined as soon as a second finger is down, which ends a node drag but is no back gesture.
 */
function loneTouch({ numberOfTouches, allTouches }: GestureTouchEvent) {
  "worklet";
  return numberOfTouches === 1 ? allTouches[0] : undefined;
}

/** The camera remembers the answer: in a browser, a recogniser cannot yet fail at the first touch. */
function startsBackGesture(camera: Camera, event: GestureTouchEvent): boolean {
  "worklet";
  const touch = loneTouch(event);
  if (!touch) return false;
  // Measured in window coordinates, unlike the node's hit test. Further fingers leave the first
  // one's answer standing, because the function returns before this line.
  camera.edgeTouch.set(touch.absoluteX >= 0 && touch.absoluteX < NAVIGATION_EDGE);
  return camera.edgeTouch.get();
}

function panConfig(camera: Camera, enabled: boolean): PanGestureConfig {
  return {
    testID: "jor-map-pan",
    enabled,
    minDistance: PAN_ACTIVATION,
    averageTouches: true,
    onTouchesDown: (event) => {
      "worklet";
      if (startsBackGesture(camera, event) || camera.nodeDragActive.get()) {
        GestureStateManager.fail(event.handlerTag);
      }
    },
    onTouchesMove: (event) => {
      "worklet";
      // The drag may have begun after this finger went down, so the check at touch down is not
      // enough.
      if (camera.nodeDragActive.get()) GestureStateManager.fail(event.handlerTag);
    },
    onActivate: () => {
      "worklet";
      startPan(camera);
    },
    onUpdate: ({ translationX, translationY }) => {
      "worklet";
      updatePan(camera, { x: translationX, y: translationY });
    },
    onDeactivate: ({ canceled, velocityX, velocityY }) => {
      "worklet";
      // Without a velocity the map settles where it is instead of coasting.
      endPan(camera, canceled ? undefined : { x: velocityX, y: velocityY });
    },
  };
}

function pinchConfig(camera: Camera, enabled: boolean): PinchGestureConfig {
  // Serves activation as well: the first call only records the starting pose and finger count, and
  // the next one moves the camera.
  const update = ({ focalX, focalY, scale, numberOfPointers }: PinchGestureActiveEvent) => {
    "worklet";
    updatePinch(camera, { x: focalX, y: focalY }, scale, numberOfPointers);
  };
  // Runs at each lifted finger and again at the end, which is harmless because it returns when no
  // pinch is active. If two or more fingers remain, the next update starts a new pinch from the
  // current pose.
  const end = () => {
    "worklet";
    endPinch(camera);
  };
  return {
    testID: "jor-map-pinch",
    enabled,
    onActivate: update,
    onUpdate: update,
    onTouchesUp: end,
    onFinalize: end,
  };
}

function nodeDragConfig(camera: Camera, enabled: boolean): PanGestureConfig {
  return {
    testID: "jor-map-node-drag",
    enabled,
    maxPointers: 1,
    activateAfterLongPress: HOLD_MS,
    onTouchesDown: (event) => {
      "worklet";
      const touch = loneTouch(event);
      // The order matters: a touch in the navigation strip never reaches `holdNode`, so no node is
      // noted for it.
      if (!touch || startsBackGesture(camera, event) || !holdNode(camera, touch)) {
        GestureStateManager.fail(event.handlerTag);
      }
    },
    onTouchesMove: (event) => {
      "worklet";
      const touch = loneTouch(event);
      // Before the drag starts, moving by `PAN_ACTIVATION` fails it; once it is active, any
      // distance is allowed.
      if (!touch || !stillHolds(camera, touch)) GestureStateManager.fail(event.handlerTag);
    },
    onActivate: (event) => {
      "worklet";
      startNodeDrag(camera, event);
    },
    onUpdate: (event) => {
      "worklet";
      updateNodeDrag(camera, event);
    },
    onDeactivate: (event) => {
      "worklet";
      if (!event.canceled) dropNode(camera, event);
    },
    onFinalize: () => {
      "worklet";
      // Follows a drop too, but `dropNode` has already cleared the held node, so no cancel is
      // reported then. It also forgets a node whose hold never became a drag, without a report.
      cancelNodeDrag(camera);
    },
  };
}

/** The pan, the pinch and the node drag, recognised side by side. */
export function useViewportGestures(camera: Camera, enabled: boolean, dragEnabled: boolean) {
  // Disabling the viewport turns off node dragging too, whatever `dragEnabled` says.
  const dragging = enabled && dragEnabled;
  return useSimultaneousGestures(
    usePanGesture(useMemo(() => panConfig(camera, enabled), [camera, enabled])),
    usePinchGesture(useMemo(() => pinchConfig(camera, enabled), [camera, enabled])),
    usePanGesture(useMemo(() => nodeDragConfig(camera, dragging), [camera, dragging])),
  );
}
