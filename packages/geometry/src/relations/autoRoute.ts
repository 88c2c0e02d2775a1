import { CURVE_SIDES, type CurveSide } from "@velmora/format";
import { rectCenter } from "../boxes";
import { mindmapConnectorCubic } from "../connector";
import { bendAt, cubicArcLength } from "../cubic";
import type { CubicSegment, LayoutRect } from "../shapes";
import { type ArchOptions, buildCandidatesForPair, type Port } from "./candidates";
import { curveHitsSelf } from "./hitTests";
import { curveHitsAny, type Obstacles } from "./obstacles";
import { distanceBetween, relationSideAnchor, SIDES, sideFacingPoint } from "./sides";

export interface RelationRoute {
  cubic: CubicSegment;
  fromSide: CurveSide;
  toSide: CurveSide;
  /** What it won by, where it was chosen among candidates. No score is below the curve's length. */
  score?: number;
}

export interface AutoRouteOptions extends ArchOptions {
  /** The sides of the two end boxes where tree connectors attach. */
  occupiedSides?: { from: readonly CurveSide[]; to: readonly CurveSide[] };
  fromSlot?: number;
  toSlot?: number;
  /** The side that faces the map's growth direction. */
  preferredOuterSide?: CurveSide;
}

const RIGHT_ARCH_REACH = 28;
const STACKED_OVERLAP = 8;
const LEVEL_GAP = 12;
const OCCUPIED_PENALTY = 140;
const INWARD_PENALTY = 40;
const HIT_WEIGHT = 100000;
const HIT_CEILINGS = [4, 16, Number.POSITIVE_INFINITY];
const DETOUR_ALLOWANCE = 2.4;
const DETOUR_CHARGE = 0.65;

/** An S-curve squeezed into a gap narrower than this, across a long rise, looks kinked. */
const CROWDING = [
  { gap: { x: 40, y: 36 }, steepness: 1.5, penalty: 260 },
  { gap: { x: 80, y: 60 }, steepness: 1.4, penalty: 160 },
];

/** The arch to the right of two boxes that stand one above the other. */
function stackedArch(from: LayoutRect, to: LayoutRect): CubicSegment | undefined {
  const [a, b] = [rectCenter(from), rectCenter(to)];
  const [start, end] = [relationSideAnchor(from, "right"), relationSideAnchor(to, "right")];
  const overlap = Math.min(start.x, end.x) - Math.max(from.x, to.x);
  if (Math.abs(b.y - a.y) < Math.abs(b.x - a.x) || overlap <= STACKED_OVERLAP) return undefined;
  return bendAt(start, end, "x", Math.max(start.x, end.x) + RIGHT_ARCH_REACH);
}

function stackedRoute(
  from: LayoutRect,
  to: LayoutRect,
  { occupiedSides }: AutoRouteOptions,
): RelationRoute | undefined {
  if (occupiedSides?.from.includes("right") || occupiedSides?.to.includes("right"))
    return undefined;
  const cubic = stackedArch(from, to);
  return cubic && { cubic, fromSide: "right", toSide: "right" };
}

function levelRoute(from: LayoutRect, to: LayoutRect): RelationRoute | undefined {
  const [a, b] = [rectCenter(from), rectCenter(to)];
  if (Math.abs(b.y - a.y) > 0.5 * Math.min(from.height, to.height)) return undefined;
  const fromSide = b.x >= a.x ? "right" : "left";
  const gap = fromSide === "right" ? to.x - (from.x + from.width) : from.x - (to.x + to.width);
  if (gap <= LEVEL_GAP) return undefined;
  const cubic = mindmapConnectorCubic(from, to, "facing");
  return { cubic, fromSide, toSide: SIDES[fromSide].opposite };
}

function crowdingPenalty(from: Port, to: Port): number {
  const { axis, along, opposite } = SIDES[from.side];
  if (to.side !== opposite) return 0;
  const gap = Math.abs(to.anchor[axis] - from.anchor[axis]);
  const rise = Math.abs(to.anchor[along] - from.anchor[along]);
  return CROWDING.find((rule) => gap < rule.gap[axis] && rise > rule.steepness * gap)?.penalty ?? 0;
}

/** The four ways in or out of one end box, each with what it costs to use. */
function portsOf(box: LayoutRect, end: "from" | "to", options: AutoRouteOptions) {
  return CURVE_SIDES.map((side) => ({
    side,
    anchor: relationSideAnchor(box, side, end === "from" ? options.fromSlot : options.toSlot),
    penalty:
      (options.occupiedSides?.[end].includes(side) ? OCCUPIED_PENALTY : 0) +
      (SIDES[side].opposite === options.preferredOuterSide ? INWARD_PENALTY : 0),
  }));
}

interface Candidate {
  route: RelationRoute;
  /** Its score before any box that it crosses: length, detour and penalties. */
  base: number;
}

function listCandidates(
  from: LayoutRect,
  to: LayoutRect,
  obstacles: Obstacles,
  options: AutoRouteOptions,
): Candidate[] {
  const distance = Math.max(1, distanceBetween(rectCenter(from), rectCenter(to)));
  const toPorts = portsOf(to, "to", options);
  const candidates: Candidate[] = [];
  for (const start of portsOf(from, "from", options)) {
    for (const end of toPorts) {
      const penalty = start.penalty + end.penalty + crowdingPenalty(start, end);
      for (const cubic of buildCandidatesForPair(start, end, obstacles, options)) {
        const length = cubicArcLength(cubic);
        const detour = Math.max(0, length - DETOUR_ALLOWANCE * distance);
        // Rounded, so that mirror images are equal wherever on the canvas they lie.
        const base = Math.round((length + DETOUR_CHARGE * detour + penalty) * 1024) / 1024;
        candidates.push({ route: { cubic, fromSide: start.side, toSide: end.side }, base });
      }
    }
  }
  return candidates;
}

/** The candidate of the lowest score below the ceiling, and of equals the first. */
function bestBelow(
  ceiling: number,
  candidates: readonly Candidate[],
  ends: readonly LayoutRect[],
  obstacles: Obstacles,
): RelationRoute | undefined {
  let best: RelationRoute | undefined;
  let bestScore = ceiling;
  for (const { route, base } of candidates) {
    if (base >= bestScore) continue;
    const losingHits = Math.floor((bestScore - base) / HIT_WEIGHT) + 1;
    const score = HIT_WEIGHT * obstacles.hitCount(route.cubic, losingHits) + base;
    if (score >= bestScore || ends.some((box) => curveHitsSelf(route.cubic, box))) continue;
    best = route;
    bestScore = score;
  }
  return best && { ...best, score: bestScore };
}

/**
 * The best candidate of all sixteen pairs of sides. It seldom crosses more than a few boxes where
 * others cross hundreds, so a low ceiling is tried first: the winner is the same, found sooner.
 */
function scoreRelationCandidates(
  from: LayoutRect,
  to: LayoutRect,
  obstacles: Obstacles,
  options: AutoRouteOptions,
): RelationRoute | undefined {
  // Cheapest first: a later one then wins only by crossing fewer boxes, which is soon ruled out.
  const candidates = listCandidates(from, to, obstacles, options).sort((a, b) => a.base - b.base);
  const cheapest = candidates[0]?.base ?? 0;
  for (const hits of HIT_CEILINGS) {
    const best = bestBelow(cheapest + hits * HIT_WEIGHT, candidates, [from, to], obstacles);
    if (best) return best;
  }
  return undefined;
}

/** For boxes that overlap so far that every candidate runs through one of them. */
function baseRelationCubic(from: LayoutRect, to: LayoutRect): RelationRoute {
  const cubic = stackedArch(from, to) ?? mindmapConnectorCubic(from, to, "facing");
  return {
    cubic,
    fromSide: sideFacingPoint(from, { x: cubic.c1x, y: cubic.c1y }),
    toSide: sideFacingPoint(to, { x: cubic.c2x, y: cubic.c2y }),
  };
}

export function resolveAutoRelationCubic(
  from: LayoutRect,
  to: LayoutRect,
  obstacles: Obstacles,
  options: AutoRouteOptions,
): RelationRoute {
  if (!options.fromSlot && !options.toSlot && !options.laneIndex) {
    for (const route of [stackedRoute(from, to, options), levelRoute(from, to)]) {
      if (route && !curveHitsAny(route.cubic, obstacles)) return route;
    }
  }
  return scoreRelationCandidates(from, to, obstacles, options) ?? baseRelationCubic(from, to);
}
