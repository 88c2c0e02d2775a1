import type { Box } from "./axes";

/** Up to `end` along the flow, a shape reaches `reach` outwards from the line v = 0. */
interface Step {
  end: number;
  reach: number;
}

/**
 * One flank of a subtree. The steps run from far to near and are read through two shifts, so that
 * moving a flank, or putting a parent in front of it, takes constant time however deep it is.
 */
interface Flank {
  steps: Step[];
  shiftEnd: number;
  shiftReach: number;
}

/** The silhouette of a subtree, which lets neighbours tuck into one another. */
export interface Outline {
  before: Flank;
  after: Flank;
}

function push(flank: Flank, end: number, reach: number) {
  flank.steps.push({ end: end - flank.shiftEnd, reach: reach - flank.shiftReach });
}

const depthOf = (flank: Flank) => (flank.steps[0]?.end ?? 0) + flank.shiftEnd;
const nearReach = (flank: Flank) => (flank.steps.at(-1)?.reach ?? 0) + flank.shiftReach;

export function boxOutline({ u1, v0, v1 }: Box): Outline {
  return {
    before: { steps: [{ end: u1, reach: -v0 }], shiftEnd: 0, shiftReach: 0 },
    after: { steps: [{ end: u1, reach: v1 }], shiftEnd: 0, shiftReach: 0 },
  };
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
  let i = after.steps.length - 1;
  let j = before.steps.length - 1;
  for (;;) {
    const a = i >= 0 && after.steps[i];
    const b = j >= 0 && before.steps[j];
    if (!a || !b) return most + after.shiftReach + before.shiftReach;
    most = Math.max(most, a.reach + b.reach);
    const lead = a.end + after.shiftEnd - (b.end + before.shiftEnd);
    if (lead <= 0) i--;
    if (lead >= 0) j--;
  }
}

/** The flank seen when `front` hides the near part of `back`. Both are used up. */
function cover(front: Flank, back: Flank): Flank {
  const depth = depthOf(front);
  if (depth >= depthOf(back)) return front;
  while ((back.steps.at(-1)?.end ?? Number.POSITIVE_INFINITY) + back.shiftEnd <= depth) {
    back.steps.pop();
  }
  for (const { end, reach } of front.steps)
    push(back, end + front.shiftEnd, reach + front.shiftReach);
  return back;
}

/** The outline of two neighbours together. Both are used up. */
export function joinOutlines(first: Outline, second: Outline): Outline {
  return { before: cover(first.before, second.before), after: cover(second.after, first.after) };
}

/** Puts a parent's box, and its lines up to `linesEnd`, in front of its children. */
export function prependParent({ before, after }: Outline, parent: Box, linesEnd: number) {
  for (const flank of [before, after]) {
    push(flank, linesEnd, Math.max(0, nearReach(flank)));
    push(flank, parent.u1, parent.v1);
  }
}
