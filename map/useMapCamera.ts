import { useCallback, useEffect, useRef } from "react";
import { type CameraScene, isInView } from "./cameraScene";
import { useCorrections } from "./useCorrections";
import { useLatest } from "./useLatest";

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

/** Another structure may keep the direction and yet leave the camera over nothing. */
function useRestructuring(
  { inputs, canvas: { direction } }: CameraScene,
  latest: () => CameraScene,
) {
  const { structure, direction: growth } = inputs.document.layoutSpec ?? {};
  const lastDirection = useRef<typeof direction>(undefined);
  useEffect(() => {
    if (direction === lastDirection.current) revealSelectedNode(latest(), false);
    lastDirection.current = direction;
  }, [latest, direction, structure, growth]);
}

/** Keeps the edited topic in view, and brings a newly selected one there. */
function useFollowing(
  { inputs, canvas, edited, size }: CameraScene,
  latest: () => CameraScene,
  isKeptInView: (nodeId: string) => boolean,
) {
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
    if (!isKeptInView(selectedId)) revealSelectedNode(latest(), false);
  }, [latest, selectedId, isKeptInView]);

  // A picture that is enlarged, or set beside the title, can push the title off a narrow screen.
  const { position, size: pictureSize } = canvas.byId.get(selectedId ?? "")?.node.imageLayout ?? {};
  const arrangedId = useRef<string>(undefined);
  useEffect(() => {
    if (selectedId === arrangedId.current) revealSelectedNode(latest(), false);
    arrangedId.current = selectedId;
  }, [latest, selectedId, position, pictureSize]);
}

/** The camera moves that the map makes by itself. */
export function useMapCamera(scene: CameraScene) {
  const latest = useLatest(scene);
  usePlacement(scene, latest);
  useRestructuring(scene, latest);
  const { isKeptInView, ...corrections } = useCorrections(scene, latest);
  useFollowing(scene, latest, isKeptInView);
  const locate = useCallback(() => revealSelectedNode(latest(), true), [latest]);
  useEffect(() => {
    latest().inputs.onLocateReady(locate);
    return () => latest().inputs.onLocateReady(null);
  }, [latest, locate]);
  return { locate, ...corrections };
}
