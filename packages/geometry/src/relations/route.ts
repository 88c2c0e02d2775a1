/*
 * Turns two boxes into the curve of a relation. A complete stored curve is used as it is, and
 * otherwise the automatic route round the other boxes supplies what is missing. `routeWithCurve`
 * makes that choice and takes the search as a callback, so that the search runs only when its
 * result is needed.
 */
import type { Point, RelationCurve } from "@velmora/format";
import { connectorCubicToSvg, cubicThrough, pointOnCubic } from "../cubic";
import type { CubicSegment, LayoutRect } from "../shapes";
import { type AutoRouteOptions, type RelationRoute, resolveAutoRelationCubic } from "./autoRoute";
import type { ObstacleIndex } from "./obstacleIndex";
import { indexIfWorthwhile, obstaclesOf } from "./obstacles";
import { distanceBetween, outFrom, relationSideAnchor } from "./sides";

export interface RelationRouteOptions extends AutoRouteOptions {
  /** The relation's stored curve. The parts that it lacks come from the automatic route. */
  curve?: RelationCurve;
}

const ORIGIN: Point = { x: 0, y: 0 };

function routeAlong(
  from: LayoutRect,
  to: LayoutRect,
  { fromSide, toSide, c1, c2 }: Required<RelationCurve>,
  options: RelationRouteOptions,
): RelationRoute {
  const start = relationSideAnchor(from, fromSide, options.fromSlot);
  const end = relationSideAnchor(to, toSide, options.toSlot);
  // Stored handles are offsets from their anchors, not positions on the sheet. They follow when a
  // box moves or a slot shifts its anchor.
  const first = { x: start.x + c1.x, y: start.y + c1.y };
  const second = { x: end.x + c2.x, y: end.y + c2.y };
  return { cubic: cubicThrough(start, first, second, end), fromSide, toSide };
}

function completeCurve(
  from: LayoutRect,
  to: LayoutRect,
  auto: RelationRoute,
  { curve, fromSlot, toSlot }: RelationRouteOptions,
): Required<RelationCurve> {
  const { fromSide = auto.fromSide, toSide = auto.toSide, c1, c2 } = curve ?? {};
  const span = distanceBetween(
    relationSideAnchor(from, fromSide, fromSlot),
    relationSideAnchor(to, toSide, toSlot),
  );
  // Two fifths of the distance between the anchors, held between 44 and 140: a span of 300 gives
  // 120, one of 100 gives 44 and one of 500 gives 140.
  const reach = Math.max(44, Math.min(140, 0.4 * span));
  const { x1, y1, c1x, c1y, c2x, c2y, x2, y2 } = auto.cubic;
  // The automatic handle suits only the side it was made for. When the stored side differs, a new
  // handle points straight out of that side, and measuring from `ORIGIN` makes it an offset like
  // the stored ones.
  const leaving =
    fromSide === auto.fromSide ? { x: c1x - x1, y: c1y - y1 } : outFrom(ORIGIN, fromSide, reach);
  const arriving =
    toSide === auto.toSide ? { x: c2x - x2, y: c2y - y2 } : outFrom(ORIGIN, toSide, reach);
  return { fromSide, toSide, c1: c1 ?? leaving, c2: c2 ?? arriving };
}

/** The relation's stored curve, with what it lacks from the automatic route. */
export function routeWithCurve(
  from: LayoutRect,
  to: LayoutRect,
  options: RelationRouteOptions,
  findRoute: () => RelationRoute,
): RelationRoute {
  const { fromSide, toSide, c1, c2 } = options.curve ?? {};
  // With all four parts stored the automatic route could add nothing, so it is not searched for.
  if (fromSide && toSide && c1 && c2) {
    return routeAlong(from, to, { fromSide, toSide, c1, c2 }, options);
  }
  const auto = findRoute();
  // Without a stored curve the automatic route is returned untouched, not rebuilt from anchors and
  // offsets.
  if (!options.curve) return auto;
  return routeAlong(from, to, completeCurve(from, to, auto, options), options);
}

/** Routes one relation round the other boxes. `index`, when given, must be over those boxes. */
export function resolveRelationCubic(
  from: LayoutRect,
  to: LayoutRect,
  boxes: readonly LayoutRect[],
  options: RelationRouteOptions = {},
  index?: ObstacleIndex,
): RelationRoute {
  return routeWithCurve(from, to, options, () => {
    // Inside the callback, so that a complete stored curve never costs the building of an index.
    const obstacles = obstaclesOf(from, to, boxes, index ?? indexIfWorthwhile(boxes));
    return resolveAutoRelationCubic(from, to, obstacles, options);
  });
}

export function mindmapRelationCubic(
  from: LayoutRect,
  to: LayoutRect,
  boxes: readonly LayoutRect[] = [],
  options?: RelationRouteOptions,
): CubicSegment {
  return resolveRelationCubic(from, to, boxes, options).cubic;
}

export function mindmapRelationPath(...route: Parameters<typeof mindmapRelationCubic>): string {
  return connectorCubicToSvg(mindmapRelationCubic(...route));
}

/** A single relation with its path, the place of its label and its tip. */
export function relationSvgCurve(from: LayoutRect, to: LayoutRect, boxes?: readonly LayoutRect[]) {
  const cubic = mindmapRelationCubic(from, to, boxes);
  // The middle by curve parameter, which is also where label placement starts. It need not be half
  // the curve's length.
  const { x: labelX, y: labelY } = pointOnCubic(cubic, 0.5);
  return { cubic, d: connectorCubicToSvg(cubic), labelX, labelY, endX: cubic.x2, endY: cubic.y2 };
}
