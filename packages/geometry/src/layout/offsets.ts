import type { Point } from "@velmora/format";
import { ORIGIN } from "./axes";
import type { ParentsById, RectsById } from "./types";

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
