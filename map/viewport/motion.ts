// The steps that move the camera, stop it, and tell the owner.
import {
  constrainViewport,
  sameViewport,
  type ViewportPose,
  validGeometry,
  viewportBounds,
} from "@velmora/geometry";
import { type Camera, type Cell, gestureActive, increment, poseOf, writePose } from "./camera";
import { nextCullWindow } from "./cullWindow";

const AXES = ["scale", "x", "y"] as const;
/** In screen units per second. */
const MIN_COAST_SPEED = 40;
const MAX_COAST_SPEED = 6000;

export function notifyInteraction(camera: Camera): void {
  "worklet";
  const active = gestureActive(camera) || camera.animating.get();
  if (active === camera.reportedInteraction.get()) return;
  camera.reportedInteraction.set(active);
  camera.runtime.report("onInteractionChange", active);
}

export function maybeUpdateCullWindow(camera: Camera, allowShrink: boolean): void {
  "worklet";
  const geometry = camera.geometry.get();
  if (!camera.cullEnabledSV.get() || !validGeometry(geometry)) return;
  const next = nextCullWindow(camera.cullWindowSV.get(), poseOf(camera), geometry, allowShrink);
  if (!next) return;
  camera.cullWindowSV.set(next);
  camera.runtime.report("onCullWindowChange", next);
}

export function publishPose(camera: Camera): void {
  "worklet";
  maybeUpdateCullWindow(camera, true);
  camera.runtime.report("onViewportChange", poseOf(camera));
}

/** Leaves the camera where it has got to. The callers report. */
export function stopMotion(camera: Camera): void {
  "worklet";
  increment(camera.motionGeneration);
  for (const axis of AXES) camera.runtime.cancel(axis);
  camera.pendingAxes.set(0);
  camera.fitted.set(false);
  camera.animating.set(false);
  camera.coasting.set(false);
}

/** Sets a gesture's flag, taking the camera over from any animation. */
export function startUserInteraction(camera: Camera, flag: Cell<boolean>): void {
  "worklet";
  if (!gestureActive(camera)) camera.runtime.report("onUserInteractionStart", undefined);
  stopMotion(camera);
  flag.set(true);
  notifyInteraction(camera);
}

function comeToRest(camera: Camera): void {
  "worklet";
  notifyInteraction(camera);
  publishPose(camera);
}

function completeAxis(camera: Camera, generation: number): void {
  "worklet";
  if (generation !== camera.motionGeneration.get()) return;
  camera.pendingAxes.set(camera.pendingAxes.get() - 1);
  if (camera.pendingAxes.get() > 0) return;
  camera.animating.set(false);
  camera.coasting.set(false);
  // The canvas may have changed its size on the way.
  const [pose, geometry] = [poseOf(camera), camera.geometry.get()];
  const bounded = validGeometry(geometry) ? constrainViewport(pose, geometry) : pose;
  if (!sameViewport(pose, bounded, camera.tolerance)) writePose(camera, bounded);
  comeToRest(camera);
}

/** Marks the start of an animation of some values, and returns the completion for each. */
function beginAnimation(camera: Camera, axes: number): () => void {
  "worklet";
  const generation = camera.motionGeneration.get();
  camera.pendingAxes.set(axes);
  camera.animating.set(true);
  notifyInteraction(camera);
  return () => {
    "worklet";
    completeAxis(camera, generation);
  };
}

/** Where the camera is, or will be at the end of the move that it is making by itself. */
export function restingPose(camera: Camera): ViewportPose {
  "worklet";
  const isOnItsWay = camera.animating.get() && !camera.coasting.get();
  return (isOnItsWay && camera.destination.get()) || poseOf(camera);
}

/** The caller constrains the target. */
export function moveTo(camera: Camera, target: ViewportPose, animated: boolean): void {
  "worklet";
  if (!camera.animating.get() && sameViewport(poseOf(camera), target, camera.tolerance)) return;
  stopMotion(camera);
  if (!animated || camera.reducedMotion.get()) {
    writePose(camera, target);
    comeToRest(camera);
    return;
  }
  camera.destination.set(target);
  const done = beginAnimation(camera, AXES.length);
  for (const axis of AXES) camera.runtime.ease(axis, target[axis], done);
}

/** After the last gesture has let go: snaps back into range, coasts on, or rests. */
export function settleGesture(camera: Camera, velocityX = 0, velocityY = 0): void {
  "worklet";
  const geometry = camera.geometry.get();
  if (gestureActive(camera) || !validGeometry(geometry)) return;
  const pose = poseOf(camera);
  const bounded = constrainViewport(pose, geometry);
  if (!sameViewport(pose, bounded, camera.tolerance)) {
    moveTo(camera, bounded, true);
    return;
  }

  stopMotion(camera);
  const { minX, maxX, minY, maxY } = viewportBounds(pose.scale, geometry);
  const coasts = [
    { axis: "x" as const, velocity: velocityX, low: minX, high: maxX },
    { axis: "y" as const, velocity: velocityY, low: minY, high: maxY },
  ].filter(({ velocity }) => Math.abs(velocity) > MIN_COAST_SPEED);
  if (coasts.length === 0 || !camera.enabled.get() || camera.reducedMotion.get()) {
    comeToRest(camera);
    return;
  }

  camera.coasting.set(true);
  const done = beginAnimation(camera, coasts.length);
  for (const { axis, velocity, low, high } of coasts) {
    const speed = Math.max(-MAX_COAST_SPEED, Math.min(MAX_COAST_SPEED, velocity));
    camera.runtime.coast(axis, speed, [low, high], done);
  }
}
