import type { Box } from "./axes";

/** Up to `end` along the flow, a shape reaches `reach` outwards from the line v = 0. */
interface Step {
  readonly end: number;
  readonly reach: number;
  farther: Step | undefined;
}

/**
 * One flank of a subtree. The steps are linked from near to far and are read through two shifts, so that
 * moving a flank, or putting a parent in front of it, takes constant time however deep it is.
 */
interface Flank {
  nearest: Step;
  /** The end of the farthest step. */
  end: number;
  shiftEnd: number;
  shiftReach: number;
}

/** The silhouette of a subtree, which lets neighbours tuck into one another. */
export interface Outline {
  before: Flank;
  after: Flank;
}

function push(flank: Flank, end: number, reach: number) {
  const farther = flank.nearest;
  flank.nearest = { end: end - flank.shiftEnd, reach: reach - flank.shiftReach, farther };
}

const depthOf = (flank: Flank) => flank.end + flank.shiftEnd;
const nearReach = (flank: Flank) => flank.nearest.reach + flank.shiftReach;

function straightFlank(end: number, reach: number): Flank {
  return { nearest: { end, reach, farther: undefined }, end, shiftEnd: 0, shiftReach: 0 };
}

export function boxOutline({ u1, v0, v1 }: Box): Outline {
  return { before: straightFlank(u1, -v0), after: straightFlank(u1, v1) };
}

/** One to move and join, while the subtree keeps its own. They share steps, which never change. */
export function copyOutline({ before, after }: Outline): Outline {
  return { before: { ...before }, after: { ...after } };
}

export const outlineDepth = (outline: Outline) => depthOf(outline.before);

export function moveOutline({ before, after }: Outline, u: number, v: number) {
  before.shiftEnd += u;
  after.shiftEnd += u;
  before.shiftReach -= v;
  after.shiftReach += v;
}

/** How far `second` must move on so as just to touch `first`. */
export function overlap({ after }: Outline, { before }: Outline): number {
  let most = Number.NEGATIVE_INFINITY;
  let a: Step | undefined = after.nearest;
  let b: Step | undefined = before.nearest;
  while (a && b) {
    most = Math.max(most, a.reach + b.reach);
    const lead: number = a.end + after.shiftEnd - (b.end + before.shiftEnd);
    if (lead <= 0) a = a.farther;
    if (lead >= 0) b = b.farther;
  }
  return most + after.shiftReach + before.shiftReach;
}

/** The flank seen when `front` hides the near part of `back`. Both are used up. */
function cover(front: Flank, back: Flank): Flank {
  const depth = depthOf(front);
  if (depth >= depthOf(back)) return front;
  let seen = back.nearest;
  while (seen.farther && seen.end + back.shiftEnd <= depth) seen = seen.farther;
  let last: Step | undefined;
  for (let step: Step | undefined = front.nearest; step; step = step.farther) {
    const end = step.end + front.shiftEnd - back.shiftEnd;
    const copy = { end, reach: step.reach + front.shiftReach - back.shiftReach, farther: seen };
    if (last) last.farther = copy;
    else back.nearest = copy;
    last = copy;
  }
  return back;
}

/** The outline of two neighbours together. Both are used up. */
export function joinOutlines(first: Outline, second: Outline): Outline {
  first.before = cover(first.before, second.before);
  first.after = cover(second.after, first.after);
  return first;
}

/** Puts a parent's box, and its lines up to `linesEnd`, in front of its children. */
export function prependParent({ before, after }: Outline, parent: Box, linesEnd: number) {
  for (const flank of [before, after]) {
    push(flank, linesEnd, Math.max(0, nearReach(flank)));
    push(flank, parent.u1, parent.v1);
  }
}
