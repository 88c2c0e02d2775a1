import type { DocumentNode, Point } from "@velmora/format";
import {
  type DropPlacement,
  dropNodesOf,
  isDescendantOrSelf,
  type MapCanvas,
  nearestPlaceSlot,
  placementForDrop,
  placeNodesOf,
  rectIntersectsCull,
  type TreeProjection,
} from "@velmora/geometry";
import type { DropEvaluation } from "./dragState";

export const NO_DROP: DropEvaluation = { invalidTarget: false, slot: null, placement: null };

/** Makes the function that tells, for one topic on one canvas, what a drop at a point would do. */
export function createDropJudge(
  draggedId: string,
  nodes: readonly DocumentNode[],
  canvas: MapCanvas,
  parents: TreeProjection["parents"],
): (point: Point) => DropEvaluation {
  const placeNodes = placeNodesOf(canvas.positions, parents);
  const dropNodes = dropNodesOf(nodes);
  // A placement walks the whole tree, and the finger stays near one slot for many updates.
  const placements = new Map<string, DropPlacement | null>();

  return (point) => {
    const spot = { minX: point.x, maxX: point.x, minY: point.y, maxY: point.y };
    const hit = placeNodes.find(({ rect }) => rectIntersectsCull(rect, spot));
    if (hit && hit.id !== draggedId && isDescendantOrSelf(parents, draggedId, hit.id)) {
      return { ...NO_DROP, invalidTarget: true };
    }
    const slot = nearestPlaceSlot(placeNodes, draggedId, point, canvas.direction);
    if (!slot) return NO_DROP;
    const key = `${slot.zone} ${slot.targetId}`;
    if (!placements.has(key)) {
      placements.set(key, placementForDrop(dropNodes, draggedId, slot.targetId, slot.zone));
    }
    const placement = placements.get(key);
    return placement ? { invalidTarget: false, slot, placement } : NO_DROP;
  };
}
