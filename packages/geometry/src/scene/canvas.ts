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
import { placeRelationLabel, relationLabelText } from "../relations/label";
import { mindmapRelationCubic } from "../relations/route";
import { computeSheetRelationGeometries } from "../relations/sheetRouting";
import type { CubicSegment, LayoutRect } from "../shapes";

/** The room kept around a relation's curve and its label. */
const RELATION_MARGIN = 16;

interface RoutedRelation {
  rel: DocumentRelation;
  cubic: CubicSegment;
  /** Empty for a relation without a label. */
  labelText: string;
  labelFrame: LayoutRect | null;
}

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

/** Leaves out the relations with an end that is not shown. */
function routeRelations(
  projection: TreeProjection,
  relations: readonly DocumentRelation[],
  direction: BaseDirection,
): RoutedRelation[] {
  if (relations.length === 0) return [];
  const { positions, placedRects: rects } = projection;
  const parents = positions.map(({ node }) => [node.id, node.parentId] as const);
  const routes = computeSheetRelationGeometries({ relations, rects, parents, direction });
  const nodes = Object.values(rects);
  const occupied: LayoutRect[] = [];
  return relations.flatMap((rel) => {
    const [from, to] = [rects[rel.from], rects[rel.to]];
    if (!from || !to) return [];
    const cubic = routes.get(rel.id)?.cubic ?? mindmapRelationCubic(from, to, nodes);
    const labelText = relationLabelText(rel.label ?? "");
    const labelFrame = placeRelationLabel(from, to, labelText, { nodes, occupied, cubic });
    if (labelFrame) occupied.push(labelFrame);
    return { rel, cubic, labelText, labelFrame };
  });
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

/** Adds the relations to a projection, and makes room for whatever reaches beyond it. */
export function buildMapCanvas(
  projection: TreeProjection,
  relations: readonly DocumentRelation[] | undefined,
  direction: BaseDirection,
): MapCanvas {
  const routed = routeRelations(projection, relations ?? [], direction);
  const { x, y, width, height } = boundsOf(projection, routed);
  const shift = { x: -x, y: -y };
  const drawing = projection.movedBy(shift);
  const byId = { get: (id: string) => drawing.positions[drawing.rowOf(id)] };
  const rendered = routed.map((relation) => renderRelation(relation, shift));
  return { ...drawing, width, height, direction, byId, relations: rendered };
}
