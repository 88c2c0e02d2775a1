// Two texts that were made of one, put together.
import { linesOf, pairLines, unmovedLines } from "./lines";
import { diffTexts, type Splice } from "./textDiff";
import { holdsValue } from "./values";

/** The same words, or the beginning of them, were written on both sides. */
const covers = (one: Splice, other: Splice) =>
  one.start <= other.start && one.end >= other.end && one.text.includes(other.text);

/** Both wrote over one value, or each put its own in place of the same words. */
function compete(one: Splice, other: Splice, base: string): boolean {
  const [start, end] = [Math.max(one.start, other.start), Math.min(one.end, other.end)];
  if (start >= end) return false;
  return holdsValue(base.slice(start, end)) || (holdsValue(one.text) && holdsValue(other.text));
}

/** The larger rewording stands. What changed a value outlasts what only deleted it. */
function outweighs(one: Splice, other: Splice): boolean {
  const difference = one.end - one.start - (other.end - other.start);
  return difference > 0 || (difference === 0 && one.text !== "" && other.text === "");
}

/** Whether the texts would read as one value, such as 3 and 45, when put side by side. */
const wouldFuse = (left: string, right: string) =>
  /[\dA-Za-z.,:]$/.test(left) && /^[\dA-Za-z.,:]/.test(right) && /\d/.test(left.slice(-1) + right[0]);

/** Merges two versions of a line. Where they differ over a value, the later one stands whole. */
function mergePhrases(base: string, earlier: string, later: string): string {
  const changesTo = (changed: string) => diffTexts(base, changed, () => false);
  const [ours, theirs] = [changesTo(later), changesTo(earlier)];
  const isBeaten = (splice: Splice, rivals: Splice[], wins: (rival: Splice) => boolean) =>
    rivals.some((rival) => compete(splice, rival, base) && wins(rival));
  const keptTheirs = theirs.filter(
    (their) =>
      !ours.some((our) => covers(our, their)) &&
      !isBeaten(their, ours, (our) => !outweighs(their, our)),
  );
  const keptOurs = ours.filter((our) => !isBeaten(our, theirs, (their) => outweighs(their, our)));

  let [merged, at] = ["", 0];
  for (const splice of [...keptTheirs, ...keptOurs].sort((a, b) => a.start - b.start)) {
    const [kept, { text }] = [base.slice(at, splice.start), splice];
    merged += kept + (!kept && wouldFuse(merged, text) ? ` ${text}` : text);
    at = Math.max(at, splice.end);
  }
  return merged + base.slice(at);
}

interface Line {
  text: string;
  /** The line of the base that it was, or -1. */
  origin: number;
  /** Both sides have changed it. */
  isShared?: boolean;
}

function versionOf(base: readonly string[], text: string) {
  const texts = linesOf(text);
  const origins = pairLines(base, texts);
  const lines = texts.map((text, i): Line => ({ text, origin: origins[i] ?? -1 }));
  return {
    lines,
    unmoved: unmovedLines(origins),
    byOrigin: new Map(lines.map((line) => [line.origin, line])),
  };
}

function mergeLines(baseText: string, earlier: string, later: string): Line[] {
  const base = linesOf(baseText);
  const [theirs, ours] = [versionOf(base, earlier), versionOf(base, later)];
  const isChanged = ({ text, origin }: Line) => text !== base[origin];

  const lines = theirs.lines.flatMap((line): Line[] => {
    const our = ours.byOrigin.get(line.origin);
    if (line.origin < 0) return [line];
    // What one has rewritten outlasts its deletion by the other.
    if (!our) return isChanged(line) ? [line] : [];
    const text = mergePhrases(base[line.origin] ?? "", line.text, our.text);
    return [{ ...line, text, isShared: isChanged(line) && isChanged(our) }];
  });
  const present = new Map(lines.map((line) => [line.origin, line]));
  const added = new Set(lines.flatMap(({ text, origin }) => (origin < 0 && text.trim() ? text : [])));

  /** What we added or moved, by the line that it follows. Undefined stands for the beginning. */
  const followers = new Map<Line | undefined, Line[]>();
  const moved = new Set<Line>();
  let anchor: Line | undefined;
  for (const our of ours.lines) {
    const line = our.origin < 0 ? undefined : present.get(our.origin);
    const isInPlace = line && ours.unmoved.has(our.origin);
    if (isInPlace) {
      if (theirs.unmoved.has(our.origin)) anchor = line;
      continue;
    }
    if (our.origin < 0 ? added.delete(our.text) : !line && !isChanged(our)) continue;
    if (line) moved.add(line);
    followers.set(anchor, [...(followers.get(anchor) ?? []), line ?? our]);
  }
  return [undefined, ...lines]
    .flatMap((line) => [
      ...(line && !moved.has(line) ? [line] : []),
      ...(followers.get(line) ?? []),
    ]);
}

/**
 * Merges two versions of a text. A line that only one of them touched ends as it is there, and
 * changes in different places of a line all stay. `characters` is the merge of the single ones, if
 * it is known and legible. That tells best what is new in a line, so one that both touched is read
 * from there.
 */
export function mergeTexts(
  base: string,
  earlier: string,
  later: string,
  characters?: string,
): string {
  if (earlier === base || earlier === later) return later;
  if (later === base) return earlier;
  if (![base, earlier, later].some((text) => text.includes("\n"))) {
    return characters ?? mergePhrases(base, earlier, later);
  }
  const lines = mergeLines(base, earlier, later);
  const read = linesOf(characters ?? "");
  const agrees = ({ text, isShared }: Line, i: number) => isShared || text === read[i];
  if (characters && lines.length === read.length && lines.every(agrees)) return characters;
  return lines.map(({ text }) => text).join("\n");
}

/** Takes a change back in what the text has become since. */
export function revertChange(before: string, after: string, now: string): string {
  const kept = linesOf(after);
  const newIn = (text: string) => {
    const lines = linesOf(text);
    const origins = pairLines(kept, lines);
    return lines.flatMap((line, i) => (origins[i] === -1 ? [{ line, i }] : []));
  };
  // A deleted line is there already if somebody's rewriting of it has outlasted the deletion.
  const removed = newIn(before);
  const there = pairLines(
    removed.map(({ line }) => line),
    newIn(now).map(({ line }) => line),
  );
  const isThere = new Set(there.map((i) => removed[i]?.i));
  const restored = linesOf(before).filter((_, i) => !isThere.has(i));
  return mergeTexts(after, restored.join("\n"), now);
}
