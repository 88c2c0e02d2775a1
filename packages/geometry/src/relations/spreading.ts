// Keeps the relations of a sheet apart: ends that share a side get ports, arches get lanes.
import type { CurveSide, DocumentRelation } from "@velmora/format";
import { rectCenter } from "../boxes";
import { pointOnCubic } from "../cubic";
import type { LayoutRect } from "../shapes";
import type { RelationRoute } from "./autoRoute";
import { fartherOut, SIDES } from "./sides";

/** A relation on its way through the two passes of sheet routing. */
export interface SheetRoute {
  relation: DocumentRelation;
  from: LayoutRect;
  to: LayoutRect;
  route: RelationRoute;
  fromSlot: number;
  toSlot: number;
  laneIndex: number;
}

/** A route that leaves and enters on the same side. */
export interface Arch {
  owner: SheetRoute;
  side: CurveSide;
  /** The stretch between its two ends, along the side. */
  pMin: number;
  pMax: number;
  /** Where its boxes stand across the side. */
  perp: number;
  apex: number;
}

const PAIR_SLOT = 0.65;
const LANE_SLACK = 8;
const LANE_BREADTH = 140;
const NESTING_GAP = 22;

/** By a measure where the two differ by more than the tolerance, else by id in code-unit order. */
export function compareLoosely(difference: number, tolerance: number, aId: string, bId: string) {
  if (Math.abs(difference) > tolerance) return difference;
  return aId < bId ? -1 : Number(aId > bId);
}

function groupBy<T>(items: readonly T[], keyOf: (item: T) => string): Iterable<T[]> {
  const groups = new Map<string, T[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups.values();
}

function endOf(owner: SheetRoute, end: "from" | "to") {
  const side = owner.route[`${end}Side`];
  return {
    owner,
    end,
    id: `${owner.relation.id}:${end}`,
    port: `${side}:${owner.relation[end]}`,
    peer: rectCenter(end === "from" ? owner.to : owner.from)[SIDES[side].along],
  };
}

/** Spreads the ends on one side of a node in the order of their other ends, so that none cross. */
export function assignSlots(routes: readonly SheetRoute[]): void {
  const ends = routes.flatMap((route) => [endOf(route, "from"), endOf(route, "to")]);
  for (const sharing of groupBy(ends, ({ port }) => port)) {
    sharing.sort((a, b) => compareLoosely(a.peer - b.peer, 0.5, a.id, b.id));
    const spacing = sharing.length === 2 ? 2 * PAIR_SLOT : 1;
    for (const [place, { owner, end }] of sharing.entries()) {
      owner[`${end}Slot`] = (place - (sharing.length - 1) / 2) * spacing;
    }
  }
}

/** The arch of the present route, unless it is none or is drawn by hand. */
export function archOf(owner: SheetRoute): Arch | undefined {
  const { relation, from, to, route } = owner;
  if (relation.curve || route.fromSide !== route.toSide) return undefined;
  const { axis, along } = SIDES[route.fromSide];
  const [start, end] = [rectCenter(from)[along], rectCenter(to)[along]];
  const extent = axis === "x" ? "width" : "height";
  return {
    owner,
    side: route.fromSide,
    pMin: Math.min(start, end),
    pMax: Math.max(start, end),
    perp: Math.max(from[axis] + from[extent], to[axis] + to[extent]),
    apex: pointOnCubic(route.cubic, 0.5)[axis],
  };
}

function runAlongside(a: Arch, b: Arch): boolean {
  return a.pMin <= b.pMax + LANE_SLACK && b.pMin <= a.pMax + LANE_SLACK;
}

/** Gives each arch, shortest first, the lowest lane in which it meets no other. */
export function assignLanes(routes: readonly SheetRoute[]): void {
  const span = (arch: Arch) => arch.pMax - arch.pMin;
  const arches = routes.flatMap((route) => archOf(route) ?? []);
  for (const group of groupBy(arches, ({ side }) => side)) {
    group.sort((a, b) =>
      compareLoosely(span(a) - span(b), 1, a.owner.relation.id, b.owner.relation.id),
    );
    const lanes: Arch[][] = [];
    for (const arch of group) {
      const conflicts = (other: Arch) =>
        runAlongside(arch, other) && Math.abs(arch.perp - other.perp) < LANE_BREADTH;
      const free = lanes.findIndex((lane) => !lane.some(conflicts));
      arch.owner.laneIndex = free >= 0 ? free : lanes.push([]) - 1;
      lanes[arch.owner.laneIndex]?.push(arch);
    }
  }
}

/** How far out an arch's middle must lie to clear the finished arches of the lanes inside it. */
export function nestingBound(route: SheetRoute, finished: readonly Arch[]): number | undefined {
  const arch = route.laneIndex > 0 && archOf(route);
  if (!arch) return undefined;
  let bound: number | undefined;
  for (const inner of finished) {
    if (inner.side !== arch.side || inner.owner.laneIndex >= route.laneIndex) continue;
    if (!runAlongside(arch, inner)) continue;
    const clear = inner.apex + SIDES[arch.side].sign * NESTING_GAP;
    bound = fartherOut(arch.side, clear, bound ?? clear);
  }
  return bound;
}
