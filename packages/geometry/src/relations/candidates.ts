import type { CurveSide, Point } from "@velmora/format";
import { bendAt, cubicThrough, sCurve } from "../cubic";
import type { CubicSegment } from "../shapes";
import type { Obstacles } from "./obstacles";
import { fartherOut, outFrom, SIDES } from "./sides";

/** One end of a relation: a side of its box and the anchor on it. */
export interface Port {
  side: CurveSide;
  anchor: Point;
}

export interface ArchOptions {
  /** Arches on one side nest in lanes, 0 being the innermost. */
  laneIndex?: number;
  /** The arch's middle must lie at or beyond this coordinate. */
  minArchApex?: number;
}

const OPPOSITE_ADVANCE = 16;
const CORNER_TOLERANCE = 8;
const CORNER_EXTRAS = [0, 28, 64];
const ARCH_STEPS = [0, 16, 32, 56, 84, 128, 192];
const ARCH_BAND_MARGIN = 16;
const ANCHOR_CLEARANCE = 28;
const BLOCKER_CLEARANCE = 24;
const LANE_STEP = 20;

/** How far the other end lies in front of this end's side. */
function advance(port: Port, other: Port): number {
  const { axis, sign } = SIDES[port.side];
  return (other.anchor[axis] - port.anchor[axis]) * sign;
}

function cornerCandidates(from: Port, to: Port): CubicSegment[] {
  if (Math.min(advance(from, to), advance(to, from)) < -CORNER_TOLERANCE) return [];
  const control = (port: Port, other: Port, extra: number) =>
    outFrom(port.anchor, port.side, Math.max(36, 0.62 * Math.abs(advance(port, other))) + extra);
  return CORNER_EXTRAS.map((extra) =>
    cubicThrough(from.anchor, control(from, to, extra), control(to, from, extra), to.anchor),
  );
}

function blockerRegion(side: CurveSide, a: Point, b: Point) {
  const marginX = SIDES[side].along === "x" ? ARCH_BAND_MARGIN : 0;
  const marginY = ARCH_BAND_MARGIN - marginX;
  return {
    xLo: Math.min(a.x, b.x) - marginX,
    xHi: Math.max(a.x, b.x) + marginX,
    yLo: Math.min(a.y, b.y) - marginY,
    yHi: Math.max(a.y, b.y) + marginY,
  };
}

function archCandidates(
  side: CurveSide,
  start: Point,
  end: Point,
  obstacles: Obstacles,
  { laneIndex = 0, minArchApex }: ArchOptions,
): CubicSegment[] {
  const { axis, sign } = SIDES[side];
  const laneOffset = LANE_STEP * laneIndex;
  const edge = fartherOut(side, start[axis], end[axis]);
  const peak = obstacles.blockerPeak(side, edge, blockerRegion(side, start, end));
  const leastControl = edge + sign * (ANCHOR_CLEARANCE + laneOffset);

  // An arch that was tried cannot beat itself, so each control line is kept once.
  const controls = new Set<number>();
  const aimAt = (target: number) => {
    const apex = fartherOut(side, target, minArchApex ?? target);
    // The control line that puts the curve's middle on the apex.
    const control = (apex - 0.125 * (start[axis] + end[axis])) / 0.75;
    controls.add(fartherOut(side, control, leastControl));
  };
  for (const step of ARCH_STEPS) {
    aimAt(edge + sign * Math.min(obstacles.bendLimit, ANCHOR_CLEARANCE + step + laneOffset));
    if (peak !== edge) aimAt(peak + sign * (BLOCKER_CLEARANCE + step + laneOffset));
    if (minArchApex !== undefined) aimAt(minArchApex + sign * step);
  }
  return [...controls].map((control) => bendAt(start, end, axis, control));
}

/** The curves worth scoring between two sides: arches, one S-curve, or turns round a corner. */
export function buildCandidatesForPair(
  from: Port,
  to: Port,
  obstacles: Obstacles,
  options: ArchOptions,
): CubicSegment[] {
  const { axis, opposite } = SIDES[from.side];
  if (to.side === from.side) {
    return archCandidates(from.side, from.anchor, to.anchor, obstacles, options);
  }
  if (to.side !== opposite) return cornerCandidates(from, to);
  return advance(from, to) < OPPOSITE_ADVANCE ? [] : [sCurve(from.anchor, to.anchor, axis)];
}
