// What the owner can ask of the camera, on the UI thread.
import type { Point } from "@velmora/format";
import {
  constrainViewport,
  fitContentViewport,
  focusRectViewport,
  type LayoutRect,
  type SafeInsets,
  sameViewport,
  scaleAroundPoint,
  showsWhole,
  usableArea,
  type ViewportGeometry,
  type ViewportPose,
  validGeometry,
} from "@velmora/geometry";
import { type Camera, gestureActive, poseOf, writePose } from "./camera";
import {
  maybeUpdateCullWindow,
  moveTo,
  notifyInteraction,
  publishPose,
  restingPose,
  stopMotion,
} from "./motion";
import { cancelNodeDrag } from "./nodeDrag";
import type { DragTarget } from "./types";

/** The least room between a revealed topic, or the minimap, and the edge of the view. */
export const VIEW_MARGIN = 12;

type Request = "fit" | "focus" | "restore";

/** The pose that answers a request; a fit where there is nothing to focus or restore. */
function poseFor(camera: Camera, request: Request): ViewportPose {
  "worklet";
  const [geometry, insets] = [camera.geometry.get(), camera.safeInsets.get()];
  const [focus, saved] = [camera.focus.get(), camera.pendingRestore.get()];
  if (request === "focus" && focus) {
    return focusRectViewport(poseOf(camera), focus.rect, geometry, focus.scale, insets);
  }
  if (request === "restore" && saved) return constrainViewport(saved, geometry);
  return fitContentViewport(geometry, insets);
}

function answer(camera: Camera, request: Request, animated: boolean): void {
  "worklet";
  if (validGeometry(camera.geometry.get())) moveTo(camera, poseFor(camera, request), animated);
  else camera.pendingMode.set(request);
  camera.fitted.set(request === "fit");
}

export function focusRect(
  camera: Camera,
  rect: LayoutRect,
  scale: number | undefined,
  animated: boolean,
): void {
  "worklet";
  const { x, y, width, height } = rect;
  const sound = Number.isFinite(x + y + width + height) && width > 0 && height > 0;
  if (!sound || gestureActive(camera)) return;
  camera.focus.set({ rect, scale });
  answer(camera, "focus", animated);
}

/** Moves nothing for a rectangle that shows whole already, unless that is forced. */
export function revealRect(
  camera: Camera,
  rect: LayoutRect,
  { leastScale, force, animated }: { leastScale: number; force: boolean; animated: boolean },
): void {
  "worklet";
  const pose = restingPose(camera);
  const [geometry, insets] = [camera.geometry.get(), camera.safeInsets.get()];
  const seen = pose.scale >= leastScale && showsWhole(rect, pose, geometry, insets, VIEW_MARGIN);
  if (seen && !force) return;
  focusRect(camera, rect, Math.max(pose.scale, leastScale), animated);
}

export function fitContent(camera: Camera, animated: boolean): void {
  "worklet";
  if (!gestureActive(camera)) answer(camera, "fit", animated);
}

export function keepFitted(camera: Camera): void {
  "worklet";
  if (camera.fitted.get()) fitContent(camera, camera.animating.get());
}

export function restoreViewport(camera: Camera, pose: ViewportPose, animated: boolean): void {
  "worklet";
  if (gestureActive(camera)) return;
  camera.pendingRestore.set(pose);
  answer(camera, "restore", animated);
}

/** Goes along with a layout that has moved what the camera shows. `seen` is the pose from before it. */
export function followContent(camera: Camera, seen: ViewportPose, shift: Point): void {
  "worklet";
  if (gestureActive(camera) || camera.coasting.get()) return;
  const [geometry, pose] = [camera.geometry.get(), restingPose(camera)];
  // Since then the new canvas may have bounded the camera, or a command have sent it elsewhere.
  const bounded = sameViewport(pose, constrainViewport(seen, geometry), camera.tolerance);
  const { scale, x, y } = bounded && !camera.animating.get() ? seen : pose;
  const followed = { scale, x: x - shift.x * scale, y: y - shift.y * scale };
  moveTo(camera, constrainViewport(followed, geometry), false);
}

/** The centre of the area that the chrome leaves free, or null when the camera may not move. */
function freeCenter(camera: Camera): Point | null {
  "worklet";
  const geometry = camera.geometry.get();
  if (gestureActive(camera) || !validGeometry(geometry)) return null;
  const { x, y, width, height } = usableArea(geometry, camera.safeInsets.get(), 0);
  return { x: x + width / 2, y: y + height / 2 };
}

export function zoomToScale(camera: Camera, scale: number, animated: boolean): void {
  "worklet";
  const center = freeCenter(camera);
  if (!center || !Number.isFinite(scale)) return;
  const zoomed = scaleAroundPoint(poseOf(camera), center, center, scale);
  moveTo(camera, constrainViewport(zoomed, camera.geometry.get()), animated);
}

export function zoomBy(camera: Camera, factor: number, animated: boolean): void {
  "worklet";
  if (factor > 0) zoomToScale(camera, camera.scale.get() * factor, animated);
}

export function panToContentPoint(camera: Camera, point: Point, animated: boolean): void {
  "worklet";
  const center = freeCenter(camera);
  if (!center || !Number.isFinite(point.x + point.y)) return;
  const { scale } = poseOf(camera);
  const centered = { scale, x: center.x - point.x * scale, y: center.y - point.y * scale };
  moveTo(camera, constrainViewport(centered, camera.geometry.get()), animated);
}

/** Places the camera on the first valid geometry, and keeps it in range on later ones. */
export function applyGeometry(camera: Camera, geometry: ViewportGeometry): void {
  "worklet";
  camera.geometry.set(geometry);
  if (!validGeometry(geometry)) return;
  if (!camera.initialized.get()) {
    writePose(camera, poseFor(camera, camera.pendingMode.get() ?? "restore"));
    camera.initialized.set(true);
    camera.pendingMode.set(null);
    publishPose(camera);
    return;
  }
  if (gestureActive(camera)) return;

  // A disabled viewport that was last focused at scale 1 is showing a node being edited.
  if (!camera.enabled.get() && camera.focus.get()?.scale === 1) {
    moveTo(camera, poseFor(camera, "focus"), false);
  } else if (!camera.animating.get()) {
    // Nodes that come into view get measured, which resizes the canvas. That must not cut short
    // the move that showed them: it is constrained when it ends.
    const fitted = camera.fitted.get();
    moveTo(camera, constrainViewport(poseOf(camera), geometry), false);
    camera.fitted.set(fitted);
  }
  maybeUpdateCullWindow(camera, false);
}

export function setSafeInsets(camera: Camera, insets: SafeInsets): void {
  "worklet";
  camera.safeInsets.set(insets);
}

export function setDragTargets(camera: Camera, targets: readonly DragTarget[]): void {
  "worklet";
  camera.dragTargetsSV.set(targets);
}

export function setCullEnabled(camera: Camera, enabled: boolean): void {
  "worklet";
  camera.cullEnabledSV.set(enabled);
  if (enabled) maybeUpdateCullWindow(camera, false);
  else camera.cullWindowSV.set(null);
}

/** Disabling ends every gesture and animation. The commands keep working. */
export function setEnabled(camera: Camera, enabled: boolean): void {
  "worklet";
  camera.enabled.set(enabled);
  if (enabled) return;
  cancelNodeDrag(camera);
  camera.panActive.set(false);
  camera.pinchActive.set(false);
  stopMotion(camera);
  notifyInteraction(camera);
}
