import { useCallback, useEffect, useRef } from "react";
import { type CameraScene, isOnScreen, shownPart } from "./cameraScene";
import type { Locate, Reveal } from "./documentViewInputs";
import type { TapGate } from "./tapGate";
import { useCorrections } from "./useCorrections";
import { useLatest } from "./useLatest";

/** Below this, a topic that was searched for could not be read. */
const LEGIBLE_SCALE = 0.7;

function revealSelectedNode(
  { inputs, canvas, edited, size }: CameraScene,
  { force, legible, animated }: Reveal = {},
): void {
  const { editing, selectedId, highlightedNodeIds, viewportRef } = inputs;
  const position = edited ?? canvas.byId.get(selectedId ?? "");
  const viewport = viewportRef.current;
  if (!position || !viewport || !size) return;
  const part = shownPart(position);
  const isSought = legible || highlightedNodeIds?.has(position.node.id);
  const leastScale = isSought ? LEGIBLE_SCALE : 0;
  if (editing) viewport.focusRect(part, { scale: 1, animated: false });
  else viewport.revealRect(part, { leastScale, force, animated });
}

/**
 * Restores or fits the map once, and fits it again when it grows in another direction. Returns the
 * mark that it has been placed, which comes a moment after its size.
 */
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
  return placed;
}

/** A map may open where another topic was selected, or with chrome over the selected one. */
function opensBesideSelection({ inputs, canvas, size }: CameraScene): boolean {
  const {
    selectedId,
    initialSelectedId = selectedId,
    initialViewport,
    highlightedNodeIds,
  } = inputs;
  const position = canvas.byId.get(selectedId ?? "");
  if (!position || !size) return false;
  const isPointedOut = highlightedNodeIds?.has(position.node.id) ?? false;
  const isPartlyShown = initialViewport && isOnScreen(position, initialViewport, size);
  return selectedId !== initialSelectedId || isPointedOut || Boolean(isPartlyShown);
}

/** Keeps the edited topic in view, and brings the selected one there when that, or its place, is new. */
function useFollowing(scene: CameraScene, latest: () => CameraScene, gate: TapGate) {
  const { inputs, canvas, edited, size } = scene;
  const { editing, topClearance, bottomClearance, leftClearance, rightClearance } = inputs;
  // Each of the dependencies may push the field out of view.
  useEffect(() => {
    if (edited) revealSelectedNode(latest());
  }, [latest, editing, edited, size, topClearance, bottomClearance, leftClearance, rightClearance]);

  // A topic may be selected a moment before it is placed: a new one, or one in a folded branch.
  const selected = canvas.byId.get(inputs.selectedId ?? "")?.node;
  const selectedId = selected?.id;
  const isPointedOut = selected && inputs.highlightedNodeIds?.has(selected.id);
  // Another structure may leave the camera over nothing, and a picture that is enlarged, or set
  // beside the title, can push the title off a narrow screen.
  const { structure, direction } = inputs.document.layoutSpec ?? {};
  const { position, size: pictureSize } = selected?.imageLayout ?? {};
  const sized = size !== null;
  const opened = useRef(false);
  useEffect(() => {
    if (!sized || !selectedId) return;
    const opens = !opened.current;
    opened.current = true;
    if (!opens) return gate.afterTap(() => revealSelectedNode(latest()));
    if (opensBesideSelection(latest())) revealSelectedNode(latest(), { animated: false });
  }, [latest, gate, sized, selectedId, isPointedOut, structure, direction, position, pictureSize]);
}

/** The camera moves that the map makes by itself. */
export function useMapCamera(scene: CameraScene, gate: TapGate) {
  const latest = useLatest(scene);
  const placed = usePlacement(scene, latest);
  const corrections = useCorrections(scene, latest);
  useFollowing(scene, latest, gate);
  const locate = useCallback<Locate>(
    (options = { force: true }) => {
      // Placing the map would take the topic away again.
      if (placed.current) revealSelectedNode(latest(), options);
      return placed.current;
    },
    [latest, placed],
  );
  useEffect(() => {
    latest().inputs.onLocateReady(locate);
    return () => latest().inputs.onLocateReady(null);
  }, [latest, locate]);
  return { locate, ...corrections };
}
