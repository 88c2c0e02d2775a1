import type { GroupRef } from "@velmora/format";
import { unionRects } from "../boxes";
import { mindmapConnectorPath } from "../connector";
import { segmentsToSvg } from "../cubic";
import type {
  BoundaryGeometry,
  LayoutDecoration,
  LayoutEdge,
  SummaryGeometry,
} from "../layout/types";
import type { LayoutRect } from "../shapes";
import type { MapThemePaint } from "../themePaint";
import { branchColorOf } from "./branchColors";
import type { MapCanvas, RenderedRelation } from "./canvas";
import { type CullWindow, rectIntersectsCull, segmentsIntersectCull } from "./culling";

/**
 * One path of a vector layer, named as SVG names it. The text holds the absolute
 * commands M, L, H, V, C and Z. Caps and joins are round. An absent fill or stroke is none.
 */
export interface VectorPath {
  d: string;
  fill?: string;
  fillOpacity?: number;
  stroke?: string;
  strokeWidth?: number;
  strokeDasharray?: string;
}

/** What an editor adds to the plain picture. */
export interface VectorView {
  selectedGroup?: GroupRef | null;
  /** A connector between two of these is emphasised. */
  selectedIds?: ReadonlySet<string>;
  /** Decorations and connectors outside it are left out. */
  window?: CullWindow | null;
}

const BOUNDARY_RADIUS = 12;
const BRACKET_ARM = 12;
const SELECTED_GROUP_WIDTH = 2.5;
const MAX_ORDERED_CONNECTORS = 100;
/** How far along a corner's edges the control points of a quarter circle lie. */
const KAPPA = 0.5523;

export function roundedRectPath({ x, y, width, height }: LayoutRect, radius: number): string {
  const [right, bottom] = [x + width, y + height];
  const r = Math.min(radius, width / 2, height / 2);
  if (r <= 0) return `M ${x} ${y} H ${right} V ${bottom} H ${x} Z`;
  const k = r * (1 - KAPPA);
  return [
    `M ${x + r} ${y} H ${right - r} C ${right - k} ${y} ${right} ${y + k} ${right} ${y + r}`,
    `V ${bottom - r} C ${right} ${bottom - k} ${right - k} ${bottom} ${right - r} ${bottom}`,
    `H ${x + r} C ${x + k} ${bottom} ${x} ${bottom - k} ${x} ${bottom - r}`,
    `V ${y + r} C ${x} ${y + k} ${x + k} ${y} ${x + r} ${y} Z`,
  ].join(" ");
}

function bracketsPath({ x, y, width, height }: LayoutRect): string {
  const arm = Math.min(BRACKET_ARM, 0.2 * width);
  const bracket = (back: number, tip: number) => `M ${tip} ${y} H ${back} V ${y + height} H ${tip}`;
  return `${bracket(x, x + arm)} ${bracket(x + width, x + width - arm)}`;
}

export function isSelectedGroup(
  selected: GroupRef | null | undefined,
  kind: GroupRef["kind"],
  id: string,
): boolean {
  return selected?.kind === kind && selected.id === id;
}

/** The colour of a group's outline, and of the border of its title. */
export function groupColor(own: string | undefined, selected: boolean, paint: MapThemePaint) {
  return selected ? paint.nodeSelectedBorder : (own ?? paint.connector);
}

function boundaryPath(boundary: BoundaryGeometry, paint: MapThemePaint, view: VectorView) {
  const { id, shape, rect } = boundary;
  const selected = isSelectedGroup(view.selectedGroup, "boundary", id);
  const color = groupColor(boundary.color, selected, paint);
  const look =
    shape === "brackets"
      ? { d: bracketsPath(rect), width: 1.75, wash: selected ? 0.12 : 0.05 }
      : { d: roundedRectPath(rect, BOUNDARY_RADIUS), width: 1.5, wash: selected ? 0.14 : 0.08 };
  return {
    d: look.d,
    fill: color,
    fillOpacity: look.wash,
    stroke: color,
    strokeWidth: selected ? SELECTED_GROUP_WIDTH : look.width,
    strokeDasharray: shape === "dashed" ? "6 4" : undefined,
  };
}

function bracePath(summary: SummaryGeometry, paint: MapThemePaint, view: VectorView): VectorPath {
  const selected = isSelectedGroup(view.selectedGroup, "summary", summary.id);
  return {
    d: segmentsToSvg(summary.braceSegments),
    stroke: groupColor(summary.color, selected, paint),
    strokeWidth: selected ? SELECTED_GROUP_WIDTH : 1.75,
  };
}

function decorationPath(
  { kind, rect, segments, branchRootId }: LayoutDecoration,
  canvas: MapCanvas,
  paint: MapThemePaint,
): VectorPath {
  const branch = branchRootId && branchColorOf(canvas, branchRootId, paint.branches);
  const stroke = kind === "table-frame" ? paint.leafBorder : branch || paint.connector;
  if (rect) return { d: roundedRectPath(rect, 0), stroke, strokeWidth: 1.25 };

  const [first] = segments;
  if (kind === "fishbone-tail" && first && segments.length >= 4) {
    const d = `M ${first.x1} ${first.y1} ${segments.map(({ x2, y2 }) => `L ${x2} ${y2}`).join(" ")} Z`;
    return { d, fill: stroke, fillOpacity: 0.14, stroke, strokeWidth: 2 };
  }
  const extra = kind === "fishbone-spine" || kind === "timeline-axis" ? 0.75 : 0.25;
  return { d: segmentsToSvg(segments), stroke, strokeWidth: paint.lineWidth + extra };
}

function decorationPaths(
  decorations: readonly LayoutDecoration[],
  canvas: MapCanvas,
  paint: MapThemePaint,
  { window }: VectorView,
) {
  const inView = ({ rect, segments }: LayoutDecoration) =>
    !window ||
    (rect ? rectIntersectsCull(rect, window, 16) : segmentsIntersectCull(segments, window));
  return decorations.filter(inView).map((one) => decorationPath(one, canvas, paint));
}

/** Connectors of one colour and width share a path, so that a large map needs only a few. */
function connectorPaths(
  edges: readonly LayoutEdge[] | undefined,
  canvas: MapCanvas,
  paint: MapThemePaint,
  view: VectorView,
): VectorPath[] {
  const { selectedIds, window } = view;
  const byLook = new Map<string, VectorPath>();
  const add = (d: string, parentId: string, childId: string, primary: boolean) => {
    const emphasised = selectedIds?.has(parentId) && selectedIds.has(childId);
    const stroke = branchColorOf(canvas, childId, paint.branches) ?? paint.connector;
    const strokeWidth = paint.lineWidth + (emphasised ? 1 : primary ? 0.5 : 0);
    // First-level connectors may run along one trunk, where their order decides its colours.
    const apart = primary && byLook.size < MAX_ORDERED_CONNECTORS;
    const look = apart ? `to ${childId}` : `${stroke} ${strokeWidth}`;
    const path = byLook.get(look);
    if (path) path.d += ` ${d}`;
    else byLook.set(look, { d, stroke, strokeWidth, strokeDasharray: paint.lineDash });
  };

  if (edges) {
    for (const { segments, parentId, childId, kind, level } of edges) {
      if (segments.length === 0 || (window && !segmentsIntersectCull(segments, window))) continue;
      add(segmentsToSvg(segments), parentId, childId, kind === "spine" || level === 1);
    }
  } else {
    for (const child of canvas.positions) {
      const parent = child.depth > 0 && canvas.byId.get(child.node.parentId ?? "");
      if (!parent || (window && !rectIntersectsCull(unionRects(parent, child), window))) continue;
      const d = mindmapConnectorPath(parent, child, canvas.direction, paint.lineShape);
      add(d, parent.node.id, child.node.id, child.depth === 1);
    }
  }
  return [...byLook.values()];
}

/** A table leaves no gaps between its cells, so a line beneath them might not show at all. */
function isRaised({ rel }: RenderedRelation, { byId }: MapCanvas): boolean {
  return [rel.from, rel.to].some((id) => byId.get(id)?.meta?.tableCell);
}

/** The relations that are drawn over the topics, and left out of the layer beneath them. */
export function raisedRelations(canvas: MapCanvas): RenderedRelation[] {
  return canvas.relations.filter((relation) => isRaised(relation, canvas));
}

/** The lines, then the arrowheads. */
export function relationPaths(
  relations: readonly RenderedRelation[],
  paint: MapThemePaint,
): VectorPath[] {
  const line = {
    stroke: paint.relationColor,
    strokeWidth: paint.relationLineWidth,
    strokeDasharray: paint.relationLineDash,
  };
  return [
    ...relations.map(({ d }) => ({ d, ...line })),
    ...relations.flatMap(({ arrowD }) => (arrowD ? { d: arrowD, fill: paint.relationColor } : [])),
  ];
}

/** The layer beneath the topics, from the bottom up. */
export function vectorPaths(
  canvas: MapCanvas,
  paint: MapThemePaint,
  view: VectorView = {},
): VectorPath[] {
  const relations = canvas.relations.filter((relation) => !isRaised(relation, canvas));
  const lines = canvas.linesNear?.(view.window);
  const paths: VectorPath[] = [
    ...canvas.boundaries.map((boundary) => boundaryPath(boundary, paint, view)),
    ...decorationPaths(lines?.decorations ?? [], canvas, paint, view),
    ...connectorPaths(lines?.edges, canvas, paint, view),
    ...canvas.summaries.map((summary) => bracePath(summary, paint, view)),
    ...relationPaths(relations, paint),
  ];
  return paths.filter(({ d, stroke }) => d !== "" && stroke !== "transparent");
}
