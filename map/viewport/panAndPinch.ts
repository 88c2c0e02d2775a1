// The gestures that move the camera. They run together, and defer to one another by its flags.
import type { Point } from "@velmora/format";
import { constrainViewport, rubberViewport, scaleAroundPoint } from "@velmora/geometry";
import type { WheelStep } from "@velmora/platform/wheelListener";
import { type Camera, type Cell, increment, poseOf, writePose } from "./camera";
import { maybeUpdateCullWindow, settleGesture, startUserInteraction } from "./motion";

/** A pointer that rested this long was put down, not thrown, whatever its last speed was. */
const REST_MS = 150;

function mayMove(camera: Camera): boolean {
  "worklet";
  return camera.enabled.get() && !camera.nodeDragActive.get();
}

function countUpdate(camera: Camera, counter: Cell<number>): void {
  "worklet";
  increment(counter);
  if (camera.runtime.onUIThread()) increment(camera.workletUpdates);
  maybeUpdateCullWindow(camera, false);
}

function resyncPan(camera: Camera): void {
  "worklet";
  camera.panRaw.set({ x: camera.x.get(), y: camera.y.get() });
}

export function startPan(camera: Camera): void {
  "worklet";
  if (!mayMove(camera) || camera.edgeTouch.get()) return;
  startUserInteraction(camera, camera.panActive);
  camera.panLast.set({ x: 0, y: 0, at: Date.now() });
  resyncPan(camera);
}

export function updatePan(camera: Camera, translation: Point): void {
  "worklet";
  const last = camera.panLast.get();
  camera.panLast.set({ x: translation.x, y: translation.y, at: Date.now() });
  // During a pinch, the pinch moves the camera.
  if (!camera.panActive.get() || camera.pinchActive.get()) return;
  const before = camera.panRaw.get();
  const raw = { x: before.x + translation.x - last.x, y: before.y + translation.y - last.y };
  camera.panRaw.set(raw);
  const shown = rubberViewport({ scale: camera.scale.get(), ...raw }, camera.geometry.get());
  camera.x.set(shown.x);
  camera.y.set(shown.y);
  countUpdate(camera, camera.panUpdates);
}

/** A pan that was cancelled has no velocity. */
export function endPan(camera: Camera, velocity?: Point): void {
  "worklet";
  if (!camera.panActive.get()) return;
  camera.panActive.set(false);
  const thrown = velocity && Date.now() - camera.panLast.get().at < REST_MS;
  if (thrown) settleGesture(camera, velocity.x, velocity.y);
  else settleGesture(camera);
}

/** A pan that goes on with the remaining finger continues from where the pinch left the map. */
export function endPinch(camera: Camera): void {
  "worklet";
  if (!camera.pinchActive.get()) return;
  camera.pinchActive.set(false);
  camera.pinchStart.set(null);
  resyncPan(camera);
  settleGesture(camera);
}

/**
 * The recogniser stays active until the last finger lifts, and its focal point jumps whenever one
 * lands or lifts. So each number of fingers makes a pinch of its own, and one finger makes none.
 */
export function updatePinch(camera: Camera, focal: Point, factor: number, fingers: number): void {
  "worklet";
  if (!mayMove(camera)) return;
  if (fingers < 2) {
    endPinch(camera);
    return;
  }
  const start = camera.pinchActive.get() ? camera.pinchStart.get() : null;
  if (start?.fingers !== fingers) {
    startUserInteraction(camera, camera.pinchActive);
    camera.pinchStart.set({ pose: poseOf(camera), focal, factor, fingers });
    return;
  }
  const scale = (start.pose.scale * factor) / start.factor;
  const pose = scaleAroundPoint(start.pose, start.focal, focal, scale);
  writePose(camera, rubberViewport(pose, camera.geometry.get()));
  countUpdate(camera, camera.pinchUpdates);
}

/** A wheel stands in for two fingers, so `endPinch` ends it. It has nothing to stretch a band with. */
export function turnWheel(camera: Camera, { x, y, dx, dy, zoom }: WheelStep): void {
  "worklet";
  if (!mayMove(camera)) return;
  if (!camera.pinchActive.get()) startUserInteraction(camera, camera.pinchActive);
  const start = poseOf(camera);
  const pose = scaleAroundPoint(start, { x, y }, { x: x + dx, y: y + dy }, start.scale * zoom);
  writePose(camera, constrainViewport(pose, camera.geometry.get()));
  countUpdate(camera, zoom === 1 ? camera.panUpdates : camera.pinchUpdates);
}
