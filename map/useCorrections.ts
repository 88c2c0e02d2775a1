// How the camera makes up for layouts that move the map under it.
import { type NodePosition, rectCenter, rectIntersectsCull } from "@velmora/geometry";
import { useLayoutEffect, useState } from "react";
import { type CameraScene, isInView } from "./cameraScene";
import type { BatchTiming } from "./canvas/measurementQueue";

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

type Correction = (scene: CameraScene) => void;

const fitAgain: Correction = ({ inputs }) =>
  inputs.viewportRef.current?.fitContent({ animated: false });

/** Moves the camera as far as the topic will have moved. */
function holdingStill(before: NodePosition | undefined): Correction {
  return ({ inputs, canvas }) => {
    const viewport = inputs.viewportRef.current;
    const after = before && canvas.byId.get(before.node.id);
    if (!viewport || !before || !after) return;
    const { scale, x, y } = viewport.getViewport();
    const [dx, dy] = [(after.x - before.x) * scale, (after.y - before.y) * scale];
    viewport.restoreViewport({ scale, x: x - dx, y: y - dy });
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

function isOnScreen(position: NodePosition, { inputs, size }: CameraScene): boolean {
  const pose = inputs.viewportRef.current?.getViewport();
  if (!pose || !size) return false;
  const [minX, minY] = [-pose.x / pose.scale, -pose.y / pose.scale];
  const [maxX, maxY] = [minX + size.width / pose.scale, minY + size.height / pose.scale];
  return rectIntersectsCull(position, { minX, minY, maxX, maxY }, 0);
}

/** A toggled topic, while the layouts that follow from the toggle come in. */
interface Toggled {
  id: string;
  held: boolean;
}

/** Holds the topic still from the first layout on that would take it out of view. */
function keepInView(toggled: Toggled, before: CameraScene, scene: CameraScene): void {
  const { inputs, size } = scene;
  const [from, to] = [before.canvas.byId.get(toggled.id), scene.canvas.byId.get(toggled.id)];
  const viewport = inputs.viewportRef.current;
  if (!from || !to || !viewport || !size) return;
  toggled.held ||= !isInView(to, viewport.getViewport(), size, inputs);
  if (toggled.held) holdingStill(from)(scene);
}

/** Turned to another width, the view goes on showing the whole map, or the selected topic. */
function followTurn(before: CameraScene, { inputs, canvas, size }: CameraScene): void {
  const { editing, selectedId, viewportRef } = inputs;
  const viewport = viewportRef.current;
  if (!viewport || !before.size || !size || before.size.width === size.width || editing) return;
  if (viewport.isFitted()) {
    viewport.keepFitted();
    return;
  }
  const pose = viewport.getViewport();
  const [from, to] = [before.canvas, canvas].map(({ byId }) => byId.get(selectedId ?? ""));
  const wasInView = from && isInView(from, pose, before.size, before.inputs);
  if (wasInView && to && !isInView(to, pose, size, inputs)) {
    viewport.focusRect(to, { animated: false });
  }
}

const showSameTopics = ({ inputs: a }: CameraScene, { inputs: b }: CameraScene) =>
  a.document.nodes === b.document.nodes && a.collapsedIds === b.collapsedIds;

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
  let toggled: Toggled | undefined;

  function followToggle(before: CameraScene, scene: CameraScene) {
    const id = toggledBetween(before, scene);
    const { selectedId, editing, viewportRef } = scene.inputs;
    // A topic that was held while it folded should not jump when it unfolds.
    const held = toggled?.id === id && toggled?.held === true;
    if (editing || selectedId !== before.inputs.selectedId || !showSameTopics(before, scene)) {
      toggled = undefined;
    }
    if (id === undefined) return;
    const [from, to] = [before.canvas.byId.get(id), scene.canvas.byId.get(id)];
    if (!from || !to) return;
    if (isOnScreen(from, before)) toggled = { id, held };
    // From the menu, the selected topic can be toggled while it is out of sight.
    else viewportRef.current?.focusRect(to, { animated: false });
  }

  return {
    afterDraw() {
      const [before, scene] = [drawn, latest()];
      drawn = scene;
      followToggle(before, scene);
      followTurn(before, scene);
      if (scene.canvas === before.canvas) return;
      if (announced) announced(scene);
      else if (toggled) keepInView(toggled, before, scene);
      else if (onlyRelationsDiffer(before, scene)) followRelations(before, scene);
      // Pictures load, and topics find their heights, long after the map was first fitted.
      else if (showSameTopics(opened, scene)) scene.inputs.viewportRef.current?.keepFitted();
      announced = undefined;
    },
    isKeptInView: (nodeId: string) => toggled?.id === nodeId,
    beforeMeasuredLayout({ first, waited }: BatchTiming) {
      const { initialViewport, editing } = latest().inputs;
      // Topics that grow out of sight would push away what the camera has just come to rest on.
      if (waited) announced = holdingStill(nearestToCenter(latest()));
      // The first fit went by estimated heights.
      else if (first && !initialViewport && !editing) announced = fitAgain;
      if (waited) toggled = undefined;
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
