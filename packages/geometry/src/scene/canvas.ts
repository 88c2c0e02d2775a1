import {
  type BaseDirection,
  type DocumentRelation,
  type EngineDocument,
  fallbackBaseDirection,
  type Point,
} from "@velmora/format";
import { inflateRect } from "../boxes";
import { connectorCubicToSvg, pointOnCubic } from "../cubic";
import { moveRect, moveSegments, segmentBox, unionOf } from "../layout/rects";
import type { NodePosition } from "../layout/types";
import type { Drawing, TreeProjection } from "../projection/types";
import { relationArrowheadPath } from "../relations/arrowhead";
import type { LayoutRect } from "../shapes";
import { createRelationRouter, type RoutedRelation } from "./sheetRelations";

/** The room kept around a relation's curve and its label. */
const RELATION_MARGIN = 16;

export interface RenderedRelation extends RoutedRelation {
  /** The path texts of the curve and of its arrowhead. */
  d: string;
  arrowD: string | null;
  /** The middle of the curve. */
  labelX: number;
  labelY: number;
}

/** Everything that a sheet draws, moved so that none of it lies at negative coordinates. */
export interface MapCanvas extends Drawing {
  width: number;
  height: number;
  direction: BaseDirection;
  byId: Pick<ReadonlyMap<string, NodePosition>, "get">;
  relations: readonly RenderedRelation[];
}

export function sheetDirection({
  layout,
  layoutSpec,
}: Pick<EngineDocument, "layout" | "layoutSpec">): BaseDirection {
  return layoutSpec ? fallbackBaseDirection(layoutSpec) : (layout ?? "right");
}

function boundsOf(projection: TreeProjection, relations: readonly RoutedRelation[]): LayoutRect {
  const { width, height, boundaries, summaries } = projection;
  const aroundRelations = relations
    .flatMap(({ cubic, labelFrame }) => [segmentBox(cubic), labelFrame ?? []].flat())
    .map((box) => inflateRect(box, RELATION_MARGIN));
  return unionOf([
    { x: 0, y: 0, width, height },
    ...aroundRelations,
    ...boundaries.flatMap(({ rect, titleRect }) => (titleRect ? [rect, titleRect] : rect)),
    ...summaries.map(({ boxRect }) => boxRect),
  ]);
}

function renderRelation(routed: RoutedRelation, by: Point): RenderedRelation {
  const [cubic = routed.cubic] = moveSegments([routed.cubic], by);
  const middle = pointOnCubic(cubic, 0.5);
  return {
    ...routed,
    cubic,
    labelFrame: routed.labelFrame && moveRect(routed.labelFrame, by),
    d: connectorCubicToSvg(cubic),
    arrowD: relationArrowheadPath(cubic),
    labelX: middle.x,
    labelY: middle.y,
  };
}

/** Makes a `buildMapCanvas` for a sheet that keeps changing, which keeps the routes that still hold. */
export function createCanvasBuilder(): typeof buildMapCanvas {
  const routeRelations = createRelationRouter();
  return (projection, relations, direction) => {
    const routed = routeRelations(projection, relations ?? [], direction);
    const { x, y, width, height } = boundsOf(projection, routed);
    const shift = { x: -x, y: -y };
    const drawing = projection.movedBy(shift);
    const byId = { get: (id: string) => drawing.positions[drawing.rowOf(id)] };
    const rendered = routed.map((relation) => renderRelation(relation, shift));
    return { ...drawing, width, height, direction, byId, relations: rendered };
  };
}

/** Adds the relations to a projection, and makes room for whatever reaches beyond it. */
export function buildMapCanvas(
  projection: TreeProjection,
  relations: readonly DocumentRelation[] | undefined,
  direction: BaseDirection,
): MapCanvas {
  return createCanvasBuilder()(projection, relations, direction);
}
