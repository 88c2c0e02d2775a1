/*
 * Chooses what gets drawn from a laid-out canvas and prepares it for the viewport. The two windows
 * from `useCullWindow` are cut separately: topics by the topic window, which may lag behind, and
 * shapes by the full one. Drag targets derive from the drawn topics, so a topic that is not drawn
 * cannot be picked up. Each step is memoised on its own inputs.
 */
import type { MapCanvas } from "@velmora/geometry";
import { useMemo } from "react";
import { cullCanvas, drawnTopics } from "./canvas/cullCanvas";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { NodeDragState } from "./drag/dragState";
import { useCullWindow } from "./useCullWindow";
import type { ViewSize } from "./useViewSize";
import type { DragTarget } from "./viewport/types";

/** The part of the canvas that is drawn: what lies in the viewport's window, and what is in use. */
export function useDrawnMap(
  inputs: DocumentViewInputs,
  canvas: MapCanvas,
  drag: NodeDragState | null,
  size: ViewSize | null,
) {
  const { selectedId, connectingFromId, multiSelectIds, selectedGroup } = inputs;
  const { rootId } = inputs.document;
  const editingId = inputs.editing?.id;
  const { cullWindow, topicWindow, onCullWindowChange } = useCullWindow(inputs, size);

  const topics = useMemo(() => {
    const dragged = [drag?.nodeId, drag?.slot?.targetId];
    const inUse = [rootId, selectedId, editingId, connectingFromId, ...(multiSelectIds ?? [])];
    return drawnTopics(canvas, topicWindow, [...inUse, ...dragged]);
  }, [canvas, topicWindow, rootId, selectedId, editingId, connectingFromId, multiSelectIds, drag]);
  const dragTargets = useMemo(
    () =>
      topics.map(({ node: { id }, x, y, width, height }): DragTarget => {
        // The root is still listed, as a target that cannot be dragged.
        return { id, x, y, width, height, draggable: id !== rootId };
      }),
    [topics, rootId],
  );
  const shapes = useMemo(
    () => cullCanvas(canvas, cullWindow, selectedGroup),
    [canvas, cullWindow, selectedGroup],
  );
  // One selected topic emphasises no connector, so selecting need not repaint the lines.
  const selectedIds = multiSelectIds?.size ? multiSelectIds : undefined;
  // An empty set counts as none. With a and b in the set and c selected, the copy below holds all
  // three and the caller's set stays unchanged.
  const alsoSelectedId = selectedIds && selectedId;
  const emphasisedIds = useMemo(
    () => (alsoSelectedId ? new Set(selectedIds).add(alsoSelectedId) : selectedIds),
    [selectedIds, alsoSelectedId],
  );
  return { cullWindow, onCullWindowChange, topics, dragTargets, shapes, emphasisedIds };
}
