import type { Point } from "@velmora/format";
import type { LayoutRect } from "../shapes";
import { addPoints, ORIGIN } from "./axes";
import { emptyRecord, moveRect } from "./rects";
import type { ParentsById, RectsById } from "./types";

/** An offset moves a topic away from where its parent would put it, and its subtree along. */
export function applyCanvasOffsets(
  rects: RectsById,
  parents: ParentsById,
  offsets: ReadonlyMap<string, Point>,
): { rects: RectsById } {
  const shifts = new Map<string, Point>();
  const shiftOf = (id: string) => {
    const unknown: string[] = [];
    let at: string | null | undefined = id;
    for (; at != null && !shifts.has(at); at = parents[at]) {
      // Marked at once, so that a cycle of parents ends the climb.
      shifts.set(at, ORIGIN);
      unknown.push(at);
    }
    let shift = (at != null && shifts.get(at)) || ORIGIN;
    for (const below of unknown.reverse()) {
      shift = addPoints(shift, offsets.get(below) ?? ORIGIN);
      shifts.set(below, shift);
    }
    return shift;
  };
  const moved = emptyRecord<LayoutRect>();
  for (const [id, rect] of Object.entries(rects)) moved[id] = moveRect(rect, shiftOf(id));
  return { rects: moved };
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
