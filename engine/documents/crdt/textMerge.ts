// Two versions of a text, put together by lines, then by clauses or a table's cells, then by words.
import { sameValue } from "./fields";
import { mergeParts } from "./partMerge";
import { mergePhrases } from "./phraseMerge";
import {
  clausesOf,
  isListItem,
  isRow,
  linesOf,
  type Piece,
  pairParts,
  spacedLinesOf,
} from "./textParts";

const COMMA = /[，、,]\s*$/;

function joinClauses(clauses: readonly Piece[]): string {
  const comma = clauses.find(({ gap }) => COMMA.test(gap))?.gap ?? "，";
  // What was the last sentence has no space behind it.
  const gaps = clauses.map(({ gap }) => (gap || comma).replace(/[,.;!?]$/, "$& "));
  const last = clauses.length - 1;
  return clauses.map(({ text, gap }, i) => text + (i < last ? gaps[i] : gap)).join("");
}

const BRACKETS = ["()", "（）", "【】", "《》", "“”", "「」"];

/** Whether each bracket and quote has its other half. */
const isClosed = (text: string) =>
  BRACKETS.every(([open = "", close = ""]) => text.split(open).length === text.split(close).length);

/** Merges two versions of a table's row, cell by cell. Undefined if it has other columns now. */
function mergeCells(base: string, earlier: string, later: string): string | undefined {
  const [start, theirs, ours] = [base, earlier, later].map((line) => line.split("|"));
  if (!start || !theirs || theirs.length !== start.length || ours?.length !== start.length) {
    return undefined;
  }
  const merged = start.map((cell, i) => {
    const [their = "", our = ""] = [theirs[i], ours[i]];
    if (their === cell) return our;
    if (our === cell) return their;
    const words = mergeClauses(cell.trim(), their.trim(), our.trim());
    return our.replace(our.trim(), () => words);
  });
  return merged.join("|");
}

/** Merges two versions of a line, clause by clause. */
function mergeClauses(base: string, earlier: string, later: string): string {
  if (earlier === base || earlier === later) return later;
  if (later === base) return earlier;
  // What one has reworded outlasts its deletion by the other.
  if (!earlier || !later) return earlier || later;
  const row = isRow(base) && mergeCells(base, earlier, later);
  if (row) return row;
  const [start, theirs, ours] = [clausesOf(base), clausesOf(earlier), clausesOf(later)];
  const isOne = start.length === 1 || Math.max(theirs.length, ours.length) < 2;
  const joined = isOne ? "" : joinClauses(mergeParts(start, theirs, ours, mergePhrases));
  // A bracket around several clauses may have lost its other half with one of them.
  const isTorn = !isClosed(joined) && [base, earlier, later].every(isClosed);
  const merged = isOne || isTorn ? mergePhrases(base, earlier, later) : joined;
  const endsOpen = COMMA.test(earlier) || COMMA.test(later);
  return endsOpen ? merged : merged.replace(COMMA, "");
}

/** Whether the same words only stand in other lines, as when one was split or two were joined. */
function isRebroken(base: string, version: string): boolean {
  const wordsIn = (text: string) => text.replace(/[\s\p{P}]/gu, "");
  const countIn = (text: string) => spacedLinesOf(text).length;
  return countIn(base) !== countIn(version) && wordsIn(base) === wordsIn(version);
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
  const [start = [], theirs = [], ours = []] = versions.map(spacedLinesOf);
  const lines = mergeParts(start, theirs, ours, mergeClauses);
  // A line that was the first has no gap of its own.
  const usual = [...lines, ...ours, ...theirs].find(({ gap }) => gap)?.gap ?? "\n";
  return lines.map(({ text, gap }, i) => (i > 0 ? gap || usual : "") + text).join("");
}

const partsOf = (text: string) =>
  linesOf(text)
    .flatMap((line) => (line ? clausesOf(line).map(({ text, gap }) => text + gap) : line))
    .sort();

/** A section begins with a blank line or a heading. */
const sectionsOf = (text: string) => text.split(/\n(?=[^\S\n]*\n|#+\s)/);

/**
 * Whether Loro's merge of the characters reads as well as ours. It may have the lines of a section
 * in another order, and in a paragraph any whole clauses of the versions.
 */
export function isSoundMerge(characters: string, merged: string, versions: readonly string[]) {
  if (`${characters}${merged}`.includes("\n")) {
    return sameValue(sectionsOf(characters).map(partsOf), sectionsOf(merged).map(partsOf));
  }
  const parts = partsOf(characters);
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
