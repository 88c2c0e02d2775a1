import type { BaseDirection, CurveSide, DocumentRelation } from "@velmora/format";
import { rectCenter } from "../boxes";
import type { LayoutRect } from "../shapes";
import type { AutoRouteOptions, RelationRoute } from "./autoRoute";
import { indexIfWorthwhile } from "./obstacles";
import { resolveRelationCubic, routeWithCurve } from "./route";
import { distanceBetween, SIDES, sideToward } from "./sides";
import {
  type Arch,
  archOf,
  assignLanes,
  assignSlots,
  compareLoosely,
  nestingBound,
  type SheetRoute,
} from "./spreading";

export interface SheetRelationInput {
  relations: readonly DocumentRelation[];
  /** The box of every visible node, by id. */
  rects: Readonly<Record<string, LayoutRect>>;
  /** Pairs of child id and parent id, such as a map or the entries of a projection's `parents`. */
  parents?: Iterable<readonly [string, string | null | undefined]>;
  direction?: BaseDirection;
}

export interface RelationGeometry extends RelationRoute {
  id: string;
  fromSlot: number;
  toSlot: number;
  /** The relation carries a stored curve, whole or in part. */
  isCustom: boolean;
}

export type Link = Pick<SheetRoute, "relation" | "from" | "to">;

const OUTER_SIDES: Partial<Record<BaseDirection, CurveSide>> = {
  right: "right",
  left: "left",
  down: "bottom",
};

/** For each end of a link, the sides where its tree connectors attach. */
function occupiedSidesOf(links: readonly Link[], { rects, parents = [] }: SheetRelationInput) {
  const ends = links.flatMap(({ relation }) => [relation.from, relation.to]);
  const occupied = new Map(ends.map((id): [string, CurveSide[]] => [id, []]));
  const occupy = (id: string, side: CurveSide) => {
    const sides = occupied.get(id);
    if (sides && !sides.includes(side)) sides.push(side);
  };
  for (const [childId, parentId] of parents) {
    if (!parentId) continue;
    const [child, parent] = [rects[childId], rects[parentId]];
    if (!child || !parent) continue;
    const [a, b] = [rectCenter(parent), rectCenter(child)];
    const side = sideToward(b.x - a.x, b.y - a.y);
    occupy(parentId, side);
    occupy(childId, SIDES[side].opposite);
  }
  return occupied;
}

/** Finds the automatic route of a link. */
type RouteFinder = (link: Link, options: AutoRouteOptions) => RelationRoute;

function finderAmong(boxes: readonly LayoutRect[]): RouteFinder {
  const index = indexIfWorthwhile(boxes);
  return ({ from, to }, options) => resolveRelationCubic(from, to, boxes, options, index);
}

function createRouter(links: readonly Link[], input: SheetRelationInput, find: RouteFinder) {
  const occupied = occupiedSidesOf(links, input);
  const preferredOuterSide = input.direction && OUTER_SIDES[input.direction];
  return (link: Link, spread?: AutoRouteOptions) => {
    const { relation, from, to } = link;
    const occupiedSides = {
      from: occupied.get(relation.from) ?? [],
      to: occupied.get(relation.to) ?? [],
    };
    const options = { occupiedSides, preferredOuterSide, ...spread };
    const { curve } = relation;
    return routeWithCurve(from, to, { ...options, curve }, () => find(link, options));
  };
}

function shortestFirst(a: Link, b: Link): number {
  const length = ({ from, to }: Link) => distanceBetween(rectCenter(from), rectCenter(to));
  return compareLoosely(length(a) - length(b), 0.5, a.relation.id, b.relation.id);
}

function innermostFirst(a: SheetRoute, b: SheetRoute): number {
  return compareLoosely(a.laneIndex - b.laneIndex, 0, a.relation.id, b.relation.id);
}

/**
 * Routes all relations of a sheet: each on its own first, then again those that have to make room
 * for one another. Self-links and relations with an end that has no box are left out.
 * With a `find` that knows the other boxes, the input needs only the ends and their next of kin.
 */
export function computeSheetRelationGeometries(
  input: SheetRelationInput,
  find?: RouteFinder,
): Map<string, RelationGeometry> {
  const links = input.relations.flatMap((relation) => {
    const [from, to] = [input.rects[relation.from], input.rects[relation.to]];
    return from && to && relation.from !== relation.to ? { relation, from, to } : [];
  });
  if (links.length === 0) return new Map();

  const route = createRouter(links, input, find ?? finderAmong(Object.values(input.rects)));
  const routes = links.map(
    (link): SheetRoute => ({ ...link, route: route(link), fromSlot: 0, toSlot: 0, laneIndex: 0 }),
  );
  const ordered = [...routes].sort(shortestFirst);
  assignSlots(ordered);
  assignLanes(ordered);

  const finished: Arch[] = [];
  for (const entry of ordered.sort(innermostFirst)) {
    const { fromSlot, toSlot, laneIndex } = entry;
    if (fromSlot || toSlot || laneIndex) {
      const minArchApex = nestingBound(entry, finished);
      entry.route = route(entry, { fromSlot, toSlot, laneIndex, minArchApex });
    }
    const arch = archOf(entry);
    if (arch) finished.push(arch);
  }

  return new Map(
    routes.map(({ relation: { id, curve }, route, fromSlot, toSlot }) => [
      id,
      { id, ...route, fromSlot, toSlot, isCustom: curve !== undefined },
    ]),
  );
}
