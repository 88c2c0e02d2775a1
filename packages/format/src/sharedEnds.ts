/**
 * How many items two lists have in common at their start, and at their end. After an edit that is
 * nearly all of them, and only the rest needs a closer look.
 */
export function sharedEnds<T>(a: readonly T[], b: readonly T[]): { head: number; tail: number } {
  const most = Math.min(a.length, b.length);
  let head = 0;
  while (head < most && a[head] === b[head]) head++;
  let [endA, endB] = [a.length, b.length];
  while (endA > head && endB > head && a[endA - 1] === b[endB - 1]) {
    endA--;
    endB--;
  }
  return { head, tail: a.length - endA };
}
