import type { Point } from "@velmora/format";
import { addPoints, ORIGIN } from "./axes";
import type { ParentsById, RectsById, TreeRow } from "./types";

export const isMovedByHand = ({ node: { canvasOffset } }: TreeRow) =>
  Boolean(canvasOffset?.x || canvasOffset?.y);

/** An offset moves a topic away from where its parent has put it, and its subtree along. */
export function movedCenter(topic: TreeRow & Point): Point {
  const { canvasOffset } = topic.node;
  return canvasOffset ? addPoints(topic, canvasOffset) : topic;
}

/** The offset that, stored for a dragged topic, leaves it where the drag ended. */
export function resolvedCanvasOffset(
  baseRects: RectsById,
  placedRects: RectsById,
  parents: ParentsById,
  nodeId: string,
  drag: Point,
): Point {
  const shiftOf = (id: string | null | undefined) => {
    const [base, placed] = id == null ? [] : [baseRects[id], placedRects[id]];
    return base && placed ? { x: placed.x - base.x, y: placed.y - base.y } : ORIGIN;
  };
  const [own, inherited] = [shiftOf(nodeId), shiftOf(parents[nodeId])];
  return { x: own.x - inherited.x + drag.x, y: own.y - inherited.y + drag.y };
}
