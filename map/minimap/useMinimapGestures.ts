/*
 * Turns touches on the stage into calls of `navigate` with the content point that the view should
 * centre on. When a drag activates, `grab` stores the way from the finger to the view's centre,
 * and later moves add it, so the lens does not jump under the finger. The handlers run as worklets
 * and pass `navigate` over to the React Native thread.
 */
import type { Point } from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { useCompetingGestures, usePanGesture, useTapGesture } from "react-native-gesture-handler";
import { useSharedValue } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { poseOf } from "../viewport/camera";
import type { CameraShared } from "../viewport/cameraRuntime";
import { grabOffset, type MinimapMetrics, toContentPoint, visibleContent } from "./metrics";

export type NavigateToPoint = (point: Point, options: { animated: boolean }) => void;

const DRAG_ACTIVATION = 2;

/** A tap centres the view on a point. A drag takes the lens where it is touched, or fetches it. */
export function useMinimapGestures(
  camera: CameraShared,
  screenArea: LayoutRect,
  metrics: MinimapMetrics,
  reducedMotion: boolean,
  navigate: NavigateToPoint,
) {
  const grab = useSharedValue<Point>({ x: 0, y: 0 });
  const follow = (touch: Point) => {
    "worklet";
    const { x, y } = toContentPoint(touch, metrics);
    // With an offset of (400, 250), a finger over content point (200, 0) centres the view on (600,
    // 250).
    scheduleOnRN(navigate, { x: x + grab.get().x, y: y + grab.get().y }, { animated: false });
  };
  const drag = usePanGesture({
    minDistance: DRAG_ACTIVATION,
    onActivate: (touch) => {
      "worklet";
      const offset = grabOffset(touch, visibleContent(poseOf(camera), screenArea), metrics);
      grab.set(offset ?? { x: 0, y: 0 });
      // Beside the lens the offset is zero, so the view centres on the finger at once.
      if (!offset) follow(touch);
    },
    onUpdate: follow,
  });
  const tap = useTapGesture({
    onDeactivate: (touch) => {
      "worklet";
      if (touch.canceled) return;
      scheduleOnRN(navigate, toContentPoint(touch, metrics), { animated: !reducedMotion });
    },
  });
  return useCompetingGestures(drag, tap);
}
