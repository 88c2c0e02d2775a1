import {
  type LayoutRect,
  type MapCanvas,
  type NodePosition,
  rectCenter,
  type ViewportPose,
} from "@velmora/geometry";
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { BatchTiming } from "./canvas/measurementQueue";
import type { DocumentViewInputs } from "./documentViewInputs";
import { useLatest } from "./useLatest";
import type { ViewSize } from "./useViewSize";

/** The least room between a revealed topic, or the minimap, and the edge of the view. */
export const VIEW_MARGIN = 12;

interface CameraScene {
  inputs: DocumentViewInputs;
  canvas: MapCanvas;
  edited: NodePosition | undefined;
  size: ViewSize | null;
}

function isInView(
  rect: LayoutRect,
  pose: ViewportPose,
  size: ViewSize,
  inputs: DocumentViewInputs,
) {
  const margin = (clearance = 0) => Math.max(VIEW_MARGIN, clearance);
  const [left, top] = [rect.x * pose.scale + pose.x, rect.y * pose.scale + pose.y];
  return (
    left >= margin(inputs.leftClearance) &&
    top >= margin(inputs.topClearance) &&
    left + rect.width * pose.scale <= size.width - margin(inputs.rightClearance) &&
    top + rect.height * pose.scale <= size.height - margin(inputs.bottomClearance)
  );
}

function revealSelectedNode({ inputs, canvas, edited, size }: CameraScene, force: boolean): void {
  const { editing, selectedId, viewportRef } = inputs;
  const position = edited ?? canvas.byId.get(selectedId ?? "");
  const viewport = viewportRef.current;
  if (!position || !viewport || !size) return;
  if (!force && isInView(position, viewport.getViewport(), size, inputs)) return;
  viewport.focusRect(position, editing ? { scale: 1, animated: false } : { animated: true });
}

/** Restores or fits the map once, and fits it again when it grows in another direction. */
function usePlacement({ canvas: { direction }, size }: CameraScene, latest: () => CameraScene) {
  const placed = useRef(false);
  const sized = size !== null;

  useEffect(() => {
    const { viewportRef, initialViewport } = latest().inputs;
    if (!sized) return;
    if (!placed.current && initialViewport) viewportRef.current?.restoreViewport(initialViewport);
    else viewportRef.current?.fitContent({ animated: placed.current });
    placed.current = true;
  }, [latest, sized, direction]);
}

/** Keeps the edited topic in view, and brings a newly selected one there. */
function useFollowing({ inputs, canvas, edited, size }: CameraScene, latest: () => CameraScene) {
  const { editing, topClearance, bottomClearance, leftClearance, rightClearance } = inputs;
  // Each of the dependencies may push the field out of view.
  useEffect(() => {
    if (edited) revealSelectedNode(latest(), true);
  }, [latest, editing, edited, size, topClearance, bottomClearance, leftClearance, rightClearance]);

  // A topic may be selected a moment before it is placed: a new one, or one in a folded branch.
  const selectedId = canvas.byId.get(inputs.selectedId ?? "")?.node.id;
  const followedId = useRef(inputs.selectedId);
  useEffect(() => {
    if (!selectedId || selectedId === followedId.current) return;
    followedId.current = selectedId;
    revealSelectedNode(latest(), false);
  }, [latest, selectedId]);
}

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

/** Each of the returned functions announces a layout that the camera has to make up for. */
function useCorrections({ canvas }: CameraScene, latest: () => CameraScene) {
  const correction = useRef<Correction>(undefined);
  useLayoutEffect(() => {
    correction.current?.(latest());
    correction.current = undefined;
  }, [canvas, latest]);

  const [announcers] = useState(() => ({
    beforeMeasuredLayout({ first, waited }: BatchTiming) {
      const { initialViewport, editing } = latest().inputs;
      // Topics that grow out of sight would push away what the camera has just come to rest on.
      if (waited) correction.current = holdingStill(nearestToCenter(latest()));
      // The first fit went by estimated heights.
      else if (first && !initialViewport && !editing) correction.current = fitAgain;
    },
    /** A topic put beyond the top or the left edge moves the canvas's origin, and all on it. */
    beforeFreePlacement() {
      correction.current = holdingStill(latest().canvas.positions[0]);
    },
  }));
  return announcers;
}

/** The camera moves that the map makes by itself. */
export function useMapCamera(scene: CameraScene) {
  const latest = useLatest(scene);
  usePlacement(scene, latest);
  useFollowing(scene, latest);
  const corrections = useCorrections(scene, latest);
  const locate = useCallback(() => revealSelectedNode(latest(), true), [latest]);
  useEffect(() => {
    latest().inputs.onLocateReady(locate);
    return () => latest().inputs.onLocateReady(null);
  }, [latest, locate]);
  return { locate, ...corrections };
}
