import {
  type MapCanvas,
  resolvedCanvasOffset,
  subtreeIds,
  type TreeProjection,
} from "@velmora/geometry";
import type { DocumentViewInputs, Locate } from "../documentViewInputs";
import type { TapGate } from "../tapGate";
import { DRAG_THRESHOLD } from "../viewport/nodeDrag";
import type { NodeDragEvent, ViewportCallbacks } from "../viewport/types";
import type { DropEvaluation, NodeDragState } from "./dragState";
import { createDropJudge, NO_DROP } from "./dropJudge";

export interface DragScene {
  inputs: DocumentViewInputs;
  projection: TreeProjection;
  canvas: MapCanvas;
  beforeDrop: (nodeId: string, targetId: string) => void;
  beforeFreePlacement: () => void;
  locate: Locate;
}

/** Picking a topic up commits what was being typed, which must not take it from the finger again. */
export function canDrag(inputs: DocumentViewInputs, isDragging: boolean): boolean {
  const { editing, document, connectingFromId, multiSelectActive } = inputs;
  if (inputs.busy && !isDragging) return false;
  if (editing || document.readonly || connectingFromId || multiSelectActive) return false;
  return Boolean(inputs.onMoveNode ?? inputs.onSetNodeCanvasOffset);
}

function sameDecision(a: DropEvaluation, b: DropEvaluation): boolean {
  // A judge gives the same placement object for the same slot.
  return a.invalidTarget === b.invalidTarget && a.placement === b.placement;
}

function drop(event: NodeDragEvent, { placement, slot }: DropEvaluation, scene: DragScene): void {
  const { nodeId, dx: x, dy: y } = event;
  const { onMoveNode, onSetNodeCanvasOffset } = scene.inputs;
  const { baseRects, placedRects, parents } = scene.projection;
  if (placement && slot && onMoveNode) {
    scene.beforeDrop(nodeId, slot.targetId);
    onMoveNode(nodeId, placement.parentId, placement.index);
  } else if (onSetNodeCanvasOffset && baseRects[nodeId]) {
    const offset = resolvedCanvasOffset(baseRects, placedRects, parents, nodeId, { x, y });
    scene.beforeFreePlacement();
    onSetNodeCanvasOffset(nodeId, offset);
  }
}

/** Turns the viewport's drag reports into edits. `show` hears only of changed decisions. */
export function createDragSession(
  latest: () => DragScene,
  gate: TapGate,
  show: (state: NodeDragState | null) => void,
) {
  let state: NodeDragState | null = null;
  let judge: { canvas: MapCanvas; at: ReturnType<typeof createDropJudge> } | undefined;
  /** Settles once what was being typed has been saved, and the topic can be worked on. */
  let selected: unknown;

  function setState(next: NodeDragState | null) {
    state = next;
    if (!next) judge = undefined;
    show(next);
  }

  function evaluateDrop({ nodeId, contentX, contentY }: NodeDragEvent): DropEvaluation {
    const { inputs, projection, canvas } = latest();
    // A collaborator may change the map in mid-drag.
    if (judge?.canvas !== canvas) {
      const at = createDropJudge(nodeId, inputs.document.nodes, canvas, projection.parents);
      judge = { canvas, at };
    }
    return judge.at({ x: contentX, y: contentY });
  }

  function release(tapsWait: boolean) {
    setState(null);
    gate.dragEnded(tapsWait);
  }

  return {
    onNodeDragStart({ nodeId }) {
      gate.dragStarted();
      const { inputs, projection, canvas } = latest();
      const node = canvas.byId.get(nodeId)?.node;
      if (!node) return;
      const descendantCount = subtreeIds(projection.parents, nodeId).size - 1;
      setState({ ...NO_DROP, nodeId, moved: false, descendantCount });
      selected = inputs.onSelect(node);
    },
    onNodeDragUpdate(event) {
      if (state?.nodeId !== event.nodeId) return;
      if (!state.moved && event.distance < DRAG_THRESHOLD) return;
      const decision = evaluateDrop(event);
      if (state.moved && sameDecision(state, decision)) return;
      setState({ ...state, ...decision, moved: true });
    },
    async onNodeDragEnd(event) {
      const decision = state?.nodeId === event.nodeId ? evaluateDrop(event) : undefined;
      release(true);
      await selected;
      if (decision && !decision.invalidTarget) drop(event, decision, latest());
      // The camera has stood still for the drag, even if the topic was only half in view.
      else latest().locate({ force: false });
    },
    onNodeDragCancel: () => release(false),
    async onNodeHoldTap(nodeId) {
      release(true);
      await selected;
      const { inputs, canvas } = latest();
      const node = canvas.byId.get(nodeId)?.node;
      if (node) inputs.onMore(node);
    },
  } satisfies ViewportCallbacks;
}
