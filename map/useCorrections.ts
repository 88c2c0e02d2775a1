// How the camera makes up for layouts that move the map under it.
import { type NodePosition, rectCenter, usableArea } from "@velmora/geometry";
import { useLayoutEffect, useState } from "react";
import { type CameraScene, coveredBy, isInView, isOnScreen, shownPart } from "./cameraScene";
import type { BatchTiming } from "./canvas/measurementQueue";
import { VIEW_MARGIN } from "./viewport/commands";

function nearestToCenter({ inputs, canvas: { positions }, size }: CameraScene) {
  const pose = inputs.viewportRef.current?.getViewport();
  if (!pose || !size) return undefined;
  const x = (size.width / 2 - pose.x) / pose.scale;
  const y = (size.height / 2 - pose.y) / pose.scale;
  let nearest: NodePosition | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const position of positions) {
    const center = rectCenter(position);
    const distance = Math.abs(center.x - x) + Math.abs(center.y - y);
    if (distance < least) [nearest, least] = [position, distance];
  }
  return nearest;
}

/** What the eye rests on: the topic last worked on, or the selected one, while that is in view. */
function lookedAt(scene: CameraScene, keptId: string | null) {
  const { inputs, canvas } = scene;
  const pose = inputs.viewportRef.current?.getViewport();
  const seen = [keptId, inputs.selectedId]
    .map((id) => canvas.byId.get(id ?? ""))
    .find((position) => position && pose && isInView(position, pose, scene));
  return seen ?? nearestToCenter(scene);
}

function isSelectionOnScreen({ inputs, canvas, size }: CameraScene): boolean {
  const selected = canvas.byId.get(inputs.selectedId ?? "");
  const pose = inputs.viewportRef.current?.getViewport();
  return Boolean(selected && pose && size && isOnScreen(selected, pose, size));
}

type Correction = (scene: CameraScene) => void;

const fitAgain: Correction = ({ inputs }) => inputs.viewportRef.current?.keepFitted();

/** Moves the camera as far as the topic has moved. */
function holdingStill(before: NodePosition | undefined): Correction {
  return ({ inputs, canvas }) => {
    const after = before && canvas.byId.get(before.node.id);
    if (!after) return;
    inputs.viewportRef.current?.followContent({ x: after.x - before.x, y: after.y - before.y });
  };
}

/** The one topic that was folded or unfolded, unless that only served to select another. */
function toggledBetween({ inputs: before }: CameraScene, { inputs: after }: CameraScene) {
  if (before.collapsedIds === after.collapsedIds) return undefined;
  const [id, ...others] = [...before.collapsedIds, ...after.collapsedIds].filter(
    (id) => before.collapsedIds.has(id) !== after.collapsedIds.has(id),
  );
  const forItself = after.selectedId === id || after.selectedId === before.selectedId;
  return others.length === 0 && forItself ? id : undefined;
}

/** The topic that is worked on, while the layouts that follow from one change come in. */
interface Kept {
  id: string | null;
  held: boolean;
}

interface Drop {
  nodeId: string;
  /** The topic under the finger. */
  targetId: string;
}

/** How far to move so that the span from `start` lies between `low` and `high`, or at least begins there. */
function wayInto(start: number, length: number, low: number, high: number): number {
  return start < low || length > high - low ? start - low : Math.max(0, start + length - high);
}

/** Who drops a topic looks at the one under the finger. That stays, but for what it takes to show both. */
function followDrop({ nodeId, targetId }: Drop, before: CameraScene, scene: CameraScene): void {
  const { inputs, canvas, size } = scene;
  const [from, to] = [before, scene].map(({ canvas }) => canvas.byId.get(targetId));
  const dropped = canvas.byId.get(nodeId);
  const viewport = inputs.viewportRef.current;
  if (!from || !to || !dropped || !viewport || !size) return;
  const { scale, ...pose } = viewport.getViewport();
  const part = shownPart(dropped);
  const area = usableArea(size, coveredBy(scene), VIEW_MARGIN);
  const shiftOn = (axis: "x" | "y", side: "width" | "height") => {
    const shift = to[axis] - from[axis];
    const start = (part[axis] - shift) * scale + pose[axis];
    // Not quite at the edge, for the topic's height may yet prove to be another.
    const [low, high] = [area[axis] + VIEW_MARGIN, area[axis] + area[side] - VIEW_MARGIN];
    return shift + wayInto(start, part[side] * scale, low, high) / scale;
  };
  viewport.followContent({ x: shiftOn("x", "width"), y: shiftOn("y", "height") });
}

/** Holds the topic still from the first layout on that would take it out of view. */
function keepInView(kept: Kept, before: CameraScene, scene: CameraScene, drop?: Drop): void {
  const { inputs, canvas, size } = scene;
  const [from, to] = [before.canvas, canvas].map(({ byId }) => byId.get(kept.id ?? ""));
  const viewport = inputs.viewportRef.current;
  if (!from || !to || !viewport || !size) return;
  const pose = viewport.getViewport();
  kept.held = isOnScreen(from, pose, size) && (kept.held || !isInView(to, pose, scene));
  if (kept.held && drop) followDrop(drop, before, scene);
  else if (kept.held) holdingStill(from)(scene);
  // In another place a topic may also be larger, or lie under chrome that has come with the change.
  if (isInView(from, pose, before)) viewport.revealRect(shownPart(to));
}

const freeAreaOf = (scene: CameraScene) => [
  scene.size?.width,
  scene.size?.height,
  ...Object.values(coveredBy(scene)),
];

const isTurned = ({ size: before }: CameraScene, { size }: CameraScene) =>
  before !== null && before.width !== size?.width;

/** On a turned device, or beside new chrome, the selected topic is still in view. */
function followFreeArea(before: CameraScene, scene: CameraScene): void {
  const { editing, selectedId, viewportRef } = scene.inputs;
  const viewport = viewportRef.current;
  const [areaBefore, area] = [before, scene].map(freeAreaOf);
  const changed = area?.some((edge, index) => edge !== areaBefore?.[index]);
  if (!viewport || !before.size || !changed || editing) return;
  const turned = isTurned(before, scene);
  if (turned && viewport.isFitted()) {
    viewport.keepFitted();
    return;
  }
  const [from, to] = [before, scene].map(({ canvas }) => canvas.byId.get(selectedId ?? ""));
  if (!from || !to) return;
  const pose = viewport.getViewport();
  // The chrome turns a moment before the view, and may leave the topic no room meanwhile.
  const wasSeen = turned ? isOnScreen(from, pose, before.size) : isInView(from, pose, before);
  if (wasSeen) viewport.revealRect(shownPart(to), { animated: !turned });
}

const showSameTopics = ({ inputs: a }: CameraScene, { inputs: b }: CameraScene) =>
  a.document.nodes === b.document.nodes && a.collapsedIds === b.collapsedIds;

/** The centre without its branches would stay at the edge that they had pushed it to. */
function isLeftAlone({ inputs: before }: CameraScene, { inputs: after }: CameraScene): boolean {
  const isSameMap = before.document.rootId === after.document.rootId;
  return isSameMap && before.document.nodes.length > 1 && after.document.nodes.length === 1;
}

const onlyRelationsDiffer = (before: CameraScene, after: CameraScene) =>
  showSameTopics(before, after) &&
  before.inputs.document.relations !== after.inputs.document.relations;

/** A relation drawn beyond the top or the left edge moves the canvas's origin, and all on it. */
function followRelations({ canvas: { positions } }: CameraScene, scene: CameraScene): void {
  if (positions[0] !== scene.canvas.positions[0]) holdingStill(positions[0])(scene);
}

function createCorrector(opened: CameraScene, latest: () => CameraScene) {
  let drawn = opened;
  let announced: Correction | undefined;
  let kept: Kept = { id: opened.inputs.selectedId, held: false };
  let placed = false;
  let dropped: Drop | undefined;

  function keepFrom(before: CameraScene, scene: CameraScene, toggledId: string | undefined) {
    const { selectedId } = scene.inputs;
    if (toggledId !== undefined) {
      // A topic that was held while it folded should not jump when it unfolds.
      kept = { id: toggledId, held: kept.id === toggledId && kept.held };
    } else if (selectedId !== before.inputs.selectedId) {
      kept = { id: selectedId, held: false };
    } else if (!showSameTopics(before, scene)) {
      // Who has left the selection behind goes on reading, whatever others add elsewhere.
      const readId = isSelectionOnScreen(before) ? selectedId : nearestToCenter(before)?.node.id;
      kept = { id: readId ?? null, held: readId !== selectedId };
    }
  }

  /** The drop that this scene is the first to show. */
  function landedDrop(before: CameraScene, scene: CameraScene): Drop | undefined {
    const drop = dropped;
    const [from, to] = [before, scene].map(({ canvas }) => canvas.byId.get(drop?.nodeId ?? ""));
    if (from?.node === to?.node) return undefined;
    dropped = undefined;
    return drop?.nodeId === kept.id ? drop : undefined;
  }

  /** Makes up for a new layout. Of the rules, the first that applies decides. */
  function makeUpFor(before: CameraScene, scene: CameraScene) {
    const viewport = scene.inputs.viewportRef.current;
    if (isTurned(before, scene)) return followFreeArea(before, scene);
    if (announced) return announced(scene);
    if (onlyRelationsDiffer(before, scene)) return followRelations(before, scene);
    // Pictures load, and topics find their heights, long after the map was first fitted.
    if (showSameTopics(opened, scene) && viewport?.isFitted()) return viewport.keepFitted();
    // The camera goes with the field of an edited title by itself.
    if (scene.inputs.editing) return;
    if (isLeftAlone(before, scene)) viewport?.fitContent();
    else keepInView(kept, before, scene, landedDrop(before, scene));
  }

  return {
    afterDraw() {
      const [before, scene] = [drawn, latest()];
      drawn = scene;
      const viewport = scene.inputs.viewportRef.current;
      placed ||= viewport?.isPlaced() ?? false;
      if (!placed) {
        // The first fit is on its way, and may know only the layout before this one.
        viewport?.keepFitted();
        announced = undefined;
        return;
      }
      const toggledId = toggledBetween(before, scene);
      keepFrom(before, scene, toggledId);
      if (scene.canvas === before.canvas) return followFreeArea(before, scene);
      makeUpFor(before, scene);
      announced = undefined;
      // From the menu, the selected topic can be toggled while it is out of sight.
      const toggled = toggledId && scene.canvas.byId.get(toggledId);
      if (toggled) viewport?.revealRect(shownPart(toggled));
    },
    beforeMeasuredLayout({ first, waited, moved }: BatchTiming) {
      const { initialViewport, editing } = latest().inputs;
      // Topics that grow out of sight would push away what the camera has just come to rest on.
      if (waited) announced = holdingStill(lookedAt(latest(), kept.id));
      // The first fit went by estimated heights.
      else if (first && !initialViewport && !editing) announced = fitAgain;
      if (waited) kept = { ...kept, held: false };
      // Topics that come into view are measured only once the camera rests.
      else if (moved) kept = { id: lookedAt(latest(), kept.id)?.node.id ?? null, held: true };
    },
    beforeDrop(nodeId: string, targetId: string) {
      dropped = { nodeId, targetId };
    },
    /** A topic put beyond the top or the left edge moves the canvas's origin, and all on it. */
    beforeFreePlacement() {
      announced = holdingStill(latest().canvas.positions[0]);
    },
  };
}

/** The functions named "before" announce a layout that the camera has to make up for. */
export function useCorrections(scene: CameraScene, latest: () => CameraScene) {
  const [{ afterDraw, ...corrections }] = useState(() => createCorrector(scene, latest));
  useLayoutEffect(afterDraw);
  return corrections;
}
