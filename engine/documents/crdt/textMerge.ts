// Two texts that were made of one, put together.
import { sameValue } from "./fields";
import { diffWords, type Splice } from "./textDiff";
import { type Clause, clausesOf, isListItem, linesOf, pairParts, unmovedParts } from "./textParts";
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
  /[\dA-Za-z.,:]$/.test(left) &&
  /^[\dA-Za-z.,:]/.test(right) &&
  /\d/.test(left.slice(-1) + right[0]);

/** Merges two wordings. Where they differ over a value, the later one stands whole. */
function mergePhrases(base: string, earlier: string, later: string): string {
  const [ours, theirs] = [diffWords(base, later), diffWords(base, earlier)];
  const isBeaten = (splice: Splice, rivals: Splice[], wins: (rival: Splice) => boolean) =>
    rivals.some((rival) => compete(splice, rival, base) && wins(rival));
  const keptTheirs = theirs.filter(
    (their) =>
      !ours.some((our) => covers(our, their)) &&
      !isBeaten(their, ours, (our) => !outweighs(their, our)),
  );
  const keptOurs = ours.filter(
    (our) =>
      !theirs.some(
        (their) => their.start === our.start && covers(their, our) && !covers(our, their),
      ) && !isBeaten(our, theirs, (their) => outweighs(their, our)),
  );

  let [merged, at] = ["", 0];
  for (const splice of [...keptTheirs, ...keptOurs].sort((a, b) => a.start - b.start)) {
    const [kept, { text }] = [base.slice(at, splice.start), splice];
    merged += kept + (!kept && wouldFuse(merged, text) ? ` ${text}` : text);
    at = Math.max(at, splice.end);
  }
  return merged + base.slice(at);
}

/** A line or a clause. */
interface Part extends Clause {
  /** The part of the base that it was, or -1. */
  origin: number;
}

function versionOf(base: readonly Clause[], version: readonly Clause[]) {
  const textsOf = (parts: readonly Clause[]) => parts.map(({ text }) => text);
  const isReworded = base.length === 1 && version.length === 1;
  const origins = isReworded ? [0] : pairParts(textsOf(base), textsOf(version));
  const parts = version.map((part, i): Part => ({ ...part, origin: origins[i] ?? -1 }));
  return {
    parts,
    unmoved: unmovedParts(origins),
    byOrigin: new Map(parts.map((part) => [part.origin, part])),
  };
}

function mergeParts(
  base: readonly Clause[],
  earlier: readonly Clause[],
  later: readonly Clause[],
  mergePart: typeof mergeTexts,
): Part[] {
  const [theirs, ours] = [versionOf(base, earlier), versionOf(base, later)];
  const isChanged = ({ text, origin }: Part) => text !== base[origin]?.text;

  const parts = theirs.parts.flatMap((part): Part[] => {
    const [start, our] = [base[part.origin], ours.byOrigin.get(part.origin)];
    if (!start) return [part];
    // What one has rewritten outlasts its deletion by the other.
    if (!our) return isChanged(part) ? [part] : [];
    const end = our.end === start.end ? part.end : our.end;
    return [{ ...part, end, text: mergePart(start.text, part.text, our.text) }];
  });
  const present = new Map(parts.map((part) => [part.origin, part]));
  const added = new Set(
    parts.flatMap(({ text, origin }) => (origin < 0 && text.trim() ? text : [])),
  );

  /** What we added or moved, by the part that it follows. Undefined stands for the beginning. */
  const followers = new Map<Part | undefined, Part[]>();
  const moved = new Set<Part>();
  let anchor: Part | undefined;
  for (const our of ours.parts) {
    const part = our.origin < 0 ? undefined : present.get(our.origin);
    if (part && ours.unmoved.has(our.origin)) {
      if (theirs.unmoved.has(our.origin)) anchor = part;
      continue;
    }
    // Both may have added the same, and what they deleted stays so unless we have rewritten it.
    if (our.origin < 0 ? added.delete(our.text) : !part && !isChanged(our)) continue;
    if (part) moved.add(part);
    const behind = followers.get(anchor) ?? [];
    behind.push(part ?? our);
    followers.set(anchor, behind);
  }
  return [undefined, ...parts].flatMap((part) => [
    ...(part && !moved.has(part) ? [part] : []),
    ...(followers.get(part) ?? []),
  ]);
}

const COMMA = /[，、,]\s*$/;

/** Merges two versions of a line, clause by clause. */
function mergeClauses(base: string, earlier: string, later: string): string {
  if (earlier === base || earlier === later) return later;
  if (later === base) return earlier;
  const [start, theirs, ours] = [clausesOf(base), clausesOf(earlier), clausesOf(later)];
  if (Math.max(start.length, theirs.length, ours.length) < 2) {
    return mergePhrases(base, earlier, later);
  }
  const clauses = mergeParts(start, theirs, ours, mergePhrases);
  const comma = clauses.find(({ end }) => COMMA.test(end))?.end ?? "，";
  const merged = clauses
    .map(({ text, end }, i) => text + (i < clauses.length - 1 ? end || comma : end))
    .join("");
  const endsOpen = COMMA.test(earlier) || COMMA.test(later);
  return endsOpen ? merged : merged.replace(COMMA, "");
}

/** Whether the same words only stand in other lines, as when one was split or two were joined. */
function isRebroken(base: string, version: string): boolean {
  const wordsIn = (text: string) => text.replace(/[\s\p{P}]/gu, "");
  return linesOf(base).length !== linesOf(version).length && wordsIn(base) === wordsIn(version);
}

/**
 * Merges two versions of a text. A line or a clause that only one of them touched ends as it is
 * there, and changes in different places of one all stay.
 */
export function mergeTexts(base: string, earlier: string, later: string): string {
  const versions = [base, earlier, later];
  const beginsList = base === "" && isListItem(earlier) && isListItem(later);
  if (!beginsList && !versions.some((text) => text.includes("\n"))) {
    return mergeClauses(base, earlier, later);
  }
  if (earlier === base || earlier === later) return later;
  if (later === base) return earlier;
  if (isRebroken(base, earlier) || isRebroken(base, later)) {
    return mergePhrases(base, earlier, later);
  }
  const [start, theirs, ours] = versions.map((text) =>
    linesOf(text).map((line) => ({ text: line, end: "" })),
  );
  return mergeParts(start ?? [], theirs ?? [], ours ?? [], mergeClauses)
    .map(({ text }) => text)
    .join("\n");
}

const partsOf = (text: string) =>
  linesOf(text)
    .flatMap((line) => (line ? clausesOf(line).map(({ text, end }) => text + end) : line))
    .sort();

/**
 * Whether Loro's merge of the characters reads as well as ours. It may have lines in another order,
 * and in a paragraph any whole clauses of the versions.
 */
export function isSoundMerge(characters: string, merged: string, versions: readonly string[]) {
  const parts = partsOf(characters);
  if (`${characters}${merged}`.includes("\n")) return sameValue(parts, partsOf(merged));
  const countIn = (all: readonly string[], part: string) =>
    all.filter((one) => one === part).length;
  const known = [merged, ...versions].map(partsOf);
  return parts.every((part) => known.some((all) => countIn(all, part) >= countIn(parts, part)));
}

/** Takes a change back in what the text has become since. */
export function revertChange(before: string, after: string, now: string): string {
  const kept = linesOf(after);
  const newIn = (text: string) => {
    const lines = linesOf(text);
    const origins = pairParts(kept, lines);
    return lines.flatMap((line, i) => (origins[i] === -1 ? [{ line, i }] : []));
  };
  // A deleted line is there already if somebody's rewriting of it has outlasted the deletion.
  const removed = newIn(before);
  const there = pairParts(
    removed.map(({ line }) => line),
    newIn(now).map(({ line }) => line),
  );
  const isThere = new Set(there.map((i) => removed[i]?.i));
  const restored = linesOf(before).filter((_, i) => !isThere.has(i));
  return mergeTexts(after, restored.join("\n"), now);
}
