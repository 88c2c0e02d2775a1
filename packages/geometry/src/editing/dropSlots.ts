import type { BaseDirection, Point } from "@velmora/format";
import { rectCenter } from "../boxes";
import { along, isHorizontal, OPPOSITE, reach, readingAxes, toBox, toRect } from "../layout/axes";
import { nearestPoint } from "../layout/rects";
import type { NodeMeta, NodePosition, ParentsById, Side } from "../layout/types";
import { distanceBetween } from "../relations/sides";
import type { LayoutRect } from "../shapes";
import type { DropZone } from "./treeEditing";

/** Farther than this from every topic, a drop is a free placement. */
const SNAP_DISTANCE = 40;
/** The share of a topic, at either end, that means "beside it" and not "inside it". */
const END_SHARE = 0.25;
const GUIDE = { thickness: 3, distance: 6, insideLength: 24 };

export interface PlaceNode {
  id: string;
  parentId: string | null;
  rect: LayoutRect;
  /** How its structure flows around it. A sheet that has only a direction has none. */
  meta: NodeMeta | undefined;
}

export interface DropSlot {
  targetId: string;
  zone: DropZone;
  /** Where the insertion mark is drawn. */
  guide: LayoutRect;
}

export function placeNodesOf(
  positions: readonly NodePosition[],
  parents: ParentsById,
): PlaceNode[] {
  return positions.map(({ node: { id }, x, y, width, height, meta }) => ({
    id,
    parentId: parents[id] ?? null,
    rect: { x, y, width, height },
    meta,
  }));
}

/** The nearest topic outside the dragged subtree. Over the dragged topic itself there is none. */
function nearestTarget(nodes: readonly PlaceNode[], draggedId: string, point: Point) {
  const carried = new Set<string | null>([draggedId]);
  let nearest: PlaceNode | undefined;
  let least = SNAP_DISTANCE;
  for (const node of nodes) {
    if (carried.has(node.parentId)) {
      carried.add(node.id);
      continue;
    }
    const distance = distanceBetween(nearestPoint(node.rect, point), point);
    if (distance >= least || (node.id === draggedId && distance > 0)) continue;
    nearest = node;
    least = distance;
  }
  return nearest?.id === draggedId ? undefined : nearest;
}

function flowsAround(target: PlaceNode, nodes: readonly PlaceNode[], layout: BaseDirection) {
  if (target.meta) return { flow: target.meta.collapseFlow, order: target.meta.siblingFlow };
  if (layout !== "both") return readingAxes(layout);
  const parent = nodes.find(({ id }) => id === target.parentId);
  const onLeft = parent && rectCenter(target.rect).x < rectCenter(parent.rect).x;
  return readingAxes(onLeft ? "left" : "right");
}

function zoneAt(rect: LayoutRect, point: Point, flow: Side, order: Side): DropZone {
  const crosswise = isHorizontal(flow) !== isHorizontal(order);
  if (crosswise && along(point, flow) > reach(rect, flow)) return "inside";
  const [start, end] = [-reach(rect, OPPOSITE[order]), reach(rect, order)];
  const share = (along(point, order) - start) / (end - start);
  if (share < END_SHARE) return "before";
  return share > 1 - END_SHARE ? "after" : "inside";
}

/** A bar along one side of a topic, or a stub that points away from it. */
function guideAt(rect: LayoutRect, side: Side, shape: "bar" | "stub"): LayoutRect {
  const axes = readingAxes(side);
  const { u1, v0, v1 } = toBox(axes, rect);
  const { thickness, distance, insideLength } = GUIDE;
  if (shape === "bar")
    return toRect(axes, { u0: u1 + distance, u1: u1 + distance + thickness, v0, v1 });
  const edge = (v0 + v1 - thickness) / 2;
  return toRect(axes, { u0: u1, u1: u1 + insideLength, v0: edge, v1: edge + thickness });
}

/** Where a topic dragged to a point would go. `nodes` lists every parent before its children. */
export function nearestPlaceSlot(
  nodes: readonly PlaceNode[],
  draggedId: string,
  point: Point,
  layout: BaseDirection,
): DropSlot | null {
  const target = nearestTarget(nodes, draggedId, point);
  if (!target) return null;
  const { id: targetId, rect } = target;
  const { flow, order } = flowsAround(target, nodes, layout);
  const zone = target.parentId === null ? "inside" : zoneAt(rect, point, flow, order);
  if (zone === "inside") return { targetId, zone, guide: guideAt(rect, flow, "stub") };
  if (zone === "before") return { targetId, zone, guide: guideAt(rect, OPPOSITE[order], "bar") };

  // In an indented list, what follows a topic is its first child and not its next sibling.
  const child = flow === order && nodes.find((n) => n.parentId === targetId && n.id !== draggedId);
  if (child && child.meta?.siblingFlow === order) {
    return {
      targetId: child.id,
      zone: "before",
      guide: guideAt(child.rect, OPPOSITE[order], "bar"),
    };
  }
  return { targetId, zone, guide: guideAt(rect, order, "bar") };
}
