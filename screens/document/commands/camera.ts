import { ownValue, withoutKey } from "@velmora/format";
import type { ViewportPose } from "@velmora/geometry";
import type { ViewStateValue } from "@velmora/storage";
import type { Editor, Reaction } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";

const ZOOM_STEP = 1.25;
const SCALE_READOUT_TOLERANCE = 0.002;
/** Time for the map to draw a new selection, whose ancestors may just have been expanded. */
const LOCATE_DELAY_MS = 50;

// Poses are written without a redraw, so they are read from the cell and not from the snapshot.
const storedView = (editor: Editor) => editor.host.view.getSnapshot().value;

/** Where the active sheet's map starts. Another sheet's pose could leave it off screen. */
export function initialPose(editor: Editor) {
  const { sheetViewports, viewport } = storedView(editor);
  return sheetViewports ? ownValue(sheetViewports, editor.now.document.activeSheetId) : viewport;
}

/** Call it with what has been drawn. What was seen of a sheet counts until another one is shown. */
export function rememberMap({ refs: { seenMap } }: Editor, drawn: EditorSnapshot): void {
  const { ready, viewState, document, focusRootId, selected, collapsedIds } = drawn;
  const { activeSheetId: sheetId, nodes } = document;
  if (ready && viewState.view === "map") {
    seenMap.current = { sheetId, focusRootId, selectedId: selected?.id, nodes, collapsedIds };
  } else if (seenMap.current?.sheetId !== sheetId) {
    seenMap.current = null;
  }
}

/** What the map is to start from. */
export function startOfMap(editor: Editor) {
  const { document, focusRootId, collapsedIds } = editor.now;
  const initialViewport = initialPose(editor);
  const seen = editor.refs.seenMap.current;
  if (seen?.sheetId !== document.activeSheetId) {
    // Only who had moved on from the selected topic goes on there. A large map that is fitted need
    // not show its centre.
    const { awayFromId = null } = initialViewport ?? { awayFromId: focusRootId };
    return { initialViewport, initialSelectedId: awayFromId };
  }
  // On the way into a focused branch or out of it, and after changes, the selection may be elsewhere.
  const isFamiliar =
    seen.focusRootId === focusRootId &&
    seen.nodes === document.nodes &&
    seen.collapsedIds === collapsedIds;
  return { initialViewport, initialSelectedId: isFamiliar ? seen.selectedId : null };
}

/** The part of a view-state update that makes the next map start from this pose, or fitted. */
export function posePatch(editor: Editor, pose: ViewportPose | undefined): Partial<ViewStateValue> {
  const sheetId = editor.now.document.activeSheetId;
  const others = withoutKey(storedView(editor).sheetViewports ?? {}, sheetId);
  return { viewport: pose, sheetViewports: pose ? { ...others, [sheetId]: pose } : others };
}

/** The sheet may no longer be the one that is shown. */
export function recordPose(
  editor: Editor,
  pose: ViewportPose,
  sheetId: string,
  awayFromId?: string,
): void {
  editor.host.view.updateViewport({ ...pose, awayFromId }, sheetId);
  const { document, scale } = editor.now;
  const isShown = sheetId === document.activeSheetId;
  if (isShown && Math.abs(pose.scale - scale) >= SCALE_READOUT_TOLERANCE) {
    editor.set({ scale: pose.scale });
  }
}

const motionOf = (editor: Editor) => ({ animated: !editor.now.reducedMotion });

export function zoomIn(editor: Editor): void {
  editor.refs.viewport.current?.zoomBy(ZOOM_STEP, motionOf(editor));
}

export function zoomOut(editor: Editor): void {
  editor.refs.viewport.current?.zoomBy(1 / ZOOM_STEP, motionOf(editor));
}

export function zoomReset(editor: Editor): void {
  editor.refs.viewport.current?.setScale(1, motionOf(editor));
}

export function fit(editor: Editor): void {
  editor.refs.viewport.current?.fitContent();
}

export function locate(editor: Editor): void {
  editor.refs.locateSelection.current?.();
}

/** For a topic that was searched for, perhaps in another map, which first has to appear. */
export function locateSoon(editor: Editor): void {
  setTimeout(() => {
    const options = { force: true, legible: true };
    if (editor.refs.locateSelection.current?.(options) === false) locateSoon(editor);
  }, LOCATE_DELAY_MS);
}

/** For a command on the selected topic, by who may have moved the map away from it. */
export function showSelection(editor: Editor): void {
  setTimeout(() => editor.refs.locateSelection.current?.({ force: false }), LOCATE_DELAY_MS);
}

export function toggleView(editor: Editor): void {
  editor.host.view.update({ view: editor.now.viewState.view === "map" ? "outline" : "map" });
}

export const resetForSheet: Reaction = {
  on: (now) => [now.document.activeSheetId, now.ready],
  run: (editor) =>
    editor.set({
      scale: initialPose(editor)?.scale ?? 1,
      selectedGroup: null,
      minimapOverride: null,
    }),
};
