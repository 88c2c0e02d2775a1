/*
 * Answers what routing asks about the boxes that are not a relation's ends, from a plain list or
 * from an index. `obstaclesOf` takes the index whenever it is given one, and the caller sees the
 * same interface either way.
 */
import type { CurveSide } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";
import { type BlockerRegion, bendLimit, findBlockerPeakList, hitCount } from "./hitTests";
import { bendLimitIndexed, findBlockerPeakIndexed, hitCountIndexed } from "./indexQueries";
import { buildObstacleIndex, type ObstacleIndex } from "./obstacleIndex";
import { sameBox } from "./sides";

/** The node boxes other than a relation's two ends, as routing asks about them. */
export interface Obstacles {
  /**
   * Never needs to tell more than `limit`: five boxes hit with a limit of 3 give 3.
   */
  hitCount(cubic: CubicSegment, limit: number): number;
  blockerPeak(side: CurveSide, start: number, region: BlockerRegion): number;
  bendLimit: number;
}

/** Fewer boxes than this are scanned faster than they are indexed. */
const INDEX_THRESHOLD = 32;

/**
 * 31 boxes give undefined, and 32 give an index.
 */
export function indexIfWorthwhile(boxes: readonly LayoutRect[]): ObstacleIndex | undefined {
  return boxes.length >= INDEX_THRESHOLD ? buildObstacleIndex(boxes) : undefined;
}

export function obstaclesOf(
  from: LayoutRect,
  to: LayoutRect,
  boxes: readonly LayoutRect[],
  index: ObstacleIndex | undefined,
): Obstacles {
  // The index may hold the ends too. Each query is told which to skip, so one index can serve many
  // relations.
  if (index) {
    return {
      hitCount: (cubic, limit) => hitCountIndexed(cubic, index, from, to, limit),
      blockerPeak: (side, start, region) =>
        findBlockerPeakIndexed(index, from, to, side, start, region),
      bendLimit: bendLimitIndexed(index, from, to),
    };
  }
  // Ends are matched by geometry, so another box that coincides with an end is dropped as well.
  const others = boxes.filter((box) => !sameBox(box, from) && !sameBox(box, to));
  return {
    hitCount: (cubic, limit) => hitCount(cubic, others, limit),
    blockerPeak: (side, start, region) => findBlockerPeakList(others, side, start, region),
    bendLimit: bendLimit(others),
  };
}

export function curveHitsAny(cubic: CubicSegment, obstacles: Obstacles): boolean {
  return obstacles.hitCount(cubic, 1) > 0;
}
