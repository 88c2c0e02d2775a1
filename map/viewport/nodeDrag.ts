// Picking a node up with a held finger. Points are screen points within the viewport.
import type { Point } from "@velmora/format";
import { DesignTokens } from "@velmora/tokens";
import { type Camera, gestureActive, type HeldNode, poseOf } from "./camera";
import { notifyInteraction, settleGesture, startUserInteraction } from "./motion";
import type { DragTarget, NodeDragEvent } from "./types";

/** A finger that moves this far pans the map, and gives up the node it was holding. */
export const PAN_ACTIVATION: number = DesignTokens.spacing[2];
/** A release that never got this far from the start is a hold tap. */
export const DRAG_THRESHOLD = 10;
/** The script thread hears of a drag at most once for this much movement. */
const UPDATE_STEP = 1.5;

function distance(a: Point, b: Point): number {
  "worklet";
  return Math.hypot(b.x - a.x, b.y - a.y);
}

function toContent(camera: Camera, point: Point): Point {
  "worklet";
  const { scale, x, y } = poseOf(camera);
  return { x: (point.x - x) / scale, y: (point.y - y) / scale };
}

function hitTargetAt(targets: readonly DragTarget[], { x, y }: Point): DragTarget | null {
  "worklet";
  for (let place = targets.length - 1; place >= 0; place--) {
    const target = targets[place];
    if (!target || x < target.x || x > target.x + target.width) continue;
    if (y >= target.y && y <= target.y + target.height) return target;
  }
  return null;
}

function dragEvent(camera: Camera, held: HeldNode, point: Point): NodeDragEvent {
  "worklet";
  const { scale } = poseOf(camera);
  const content = toContent(camera, point);
  return {
    nodeId: held.targetId,
    contentX: content.x,
    contentY: content.y,
    dx: (point.x - held.start.x) / scale,
    dy: (point.y - held.start.y) / scale,
    distance: Math.max(held.maxDist, distance(held.start, point)),
  };
}

function moveGhost(camera: Camera, dx: number, dy: number): void {
  "worklet";
  camera.dragTranslation?.x.set(dx);
  camera.dragTranslation?.y.set(dy);
}

/** Notes the draggable node under a finger that went down, and tells whether there is one. */
export function holdNode(camera: Camera, point: Point): boolean {
  "worklet";
  if (gestureActive(camera)) return false;
  const target = hitTargetAt(camera.dragTargetsSV.get(), toContent(camera, point));
  const start = { x: point.x, y: point.y };
  camera.dragMeta.set(
    target?.draggable ? { targetId: target.id, start, maxDist: 0, lastPublished: start } : null,
  );
  return target?.draggable ?? false;
}

/** Whether a finger that has moved to this point still holds its node. */
export function stillHolds(camera: Camera, point: Point): boolean {
  "worklet";
  if (camera.nodeDragActive.get()) return true;
  const held = camera.dragMeta.get();
  return held !== null && !gestureActive(camera) && distance(held.start, point) < PAN_ACTIVATION;
}

export function startNodeDrag(camera: Camera, point: Point): void {
  "worklet";
  if (!camera.enabled.get() || camera.edgeTouch.get() || gestureActive(camera)) return;
  if (!camera.dragMeta.get()) holdNode(camera, point);
  const held = camera.dragMeta.get();
  if (!held) return;
  moveGhost(camera, 0, 0);
  startUserInteraction(camera, camera.nodeDragActive);
  camera.runtime.report("onNodeDragStart", dragEvent(camera, held, held.start));
}

export function updateNodeDrag(camera: Camera, point: Point): void {
  "worklet";
  const held = camera.dragMeta.get();
  if (!held || !camera.nodeDragActive.get() || !Number.isFinite(point.x + point.y)) return;
  const event = dragEvent(camera, held, point);
  moveGhost(camera, event.dx, event.dy);
  const crossed = held.maxDist < DRAG_THRESHOLD && event.distance >= DRAG_THRESHOLD;
  const publish = crossed || distance(held.lastPublished, point) >= UPDATE_STEP;
  const lastPublished = publish ? { x: point.x, y: point.y } : held.lastPublished;
  camera.dragMeta.set({ ...held, maxDist: event.distance, lastPublished });
  if (publish) camera.runtime.report("onNodeDragUpdate", event);
}

/** Lets go of the held node, and returns it when it was being dragged. */
function release(camera: Camera): HeldNode | null {
  "worklet";
  const held = camera.dragMeta.get();
  camera.dragMeta.set(null);
  if (!camera.nodeDragActive.get()) return null;
  camera.nodeDragActive.set(false);
  moveGhost(camera, 0, 0);
  notifyInteraction(camera);
  return held;
}

/** Ends a drag without a drop: the document must not change on a gesture that was taken away. */
export function cancelNodeDrag(camera: Camera): void {
  "worklet";
  const held = release(camera);
  if (!held) return;
  camera.runtime.report("onNodeDragCancel", held.targetId);
  settleGesture(camera);
}

export function dropNode(camera: Camera, point: Point): void {
  "worklet";
  const held = release(camera);
  if (!held) return;
  const known = Number.isFinite(point.x + point.y) ? point : held.lastPublished;
  const event = dragEvent(camera, held, known);
  if (event.distance < DRAG_THRESHOLD) camera.runtime.report("onNodeHoldTap", held.targetId);
  else camera.runtime.report("onNodeDragEnd", event);
  // The drag may have stopped a move half way, or outlasted a change of the canvas.
  settleGesture(camera);
}
