// A route follows from its ends and from what it was told about the other boxes. While the answers
// stay the same, so does the route.
import type { CurveSide, Point } from "@velmora/format";
import { moveSegments } from "../layout/rects";
import type { CubicSegment, LayoutRect } from "../shapes";
import { type BlockerRegion, hitCount } from "./hitTests";
import type { Obstacles } from "./obstacles";
import { SIDES } from "./sides";

export interface Answers {
  hits: { cubic: CubicSegment; limit: number; count: number }[];
  peaks: { side: CurveSide; start: number; region: BlockerRegion; peak: number }[];
  bendLimit: number;
}

/** The same obstacles, which note down all that they are asked. */
export function noting(obstacles: Obstacles): Obstacles & { answers: Answers } {
  const { bendLimit } = obstacles;
  const answers: Answers = { hits: [], peaks: [], bendLimit };
  return {
    answers,
    bendLimit,
    hitCount(cubic, limit) {
      const count = obstacles.hitCount(cubic, limit);
      answers.hits.push({ cubic, limit, count });
      return count;
    },
    blockerPeak(side, start, region) {
      const peak = obstacles.blockerPeak(side, start, region);
      answers.peaks.push({ side, start, region, peak });
      return peak;
    },
  };
}

interface Since {
  /** How far the relation has moved since it got the answers. */
  moved: Point;
  /** Where boxes have changed around it, seen from its place of then. */
  disturbed: readonly LayoutRect[];
  /** The score of its route. */
  score: number;
}

export function answersHold(answers: Answers, now: Obstacles, since: Since): boolean {
  const { moved, disturbed, score } = since;
  const { x, y } = moved;
  const peakHolds = ({ side, start, region, peak }: Answers["peaks"][number]) => {
    const { xLo, xHi, yLo, yHi } = region;
    const from = start + moved[SIDES[side].axis];
    const band = { xLo: xLo + x, xHi: xHi + x, yLo: yLo + y, yHi: yHi + y };
    const height = Math.abs(now.blockerPeak(side, from, band) - from);
    const former = Math.abs(peak - start);
    // The far end of the map moves at most edits, but an arch round it is too long to win.
    return Math.abs(height - former) < 1e-6 || 2 * Math.min(height, former) > score;
  };
  const hitsHold = ({ cubic, limit, count }: Answers["hits"][number]) =>
    hitCount(cubic, disturbed, 1) === 0 ||
    moveSegments([cubic], moved).every((curve) => now.hitCount(curve, limit) === count);
  return (
    answers.bendLimit === now.bendLimit &&
    answers.peaks.every(peakHolds) &&
    answers.hits.every(hitsHold)
  );
}
