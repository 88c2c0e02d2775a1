// Which line of a text became which of a later one. It may have been moved, ticked or reworded.
import { valuesIn, withoutValues } from "./values";

/** Between more lines than this, reworded ones are not looked for. */
const MAX_COMPARISONS = 10_000;

/** The least likeness of two rows that share most of their cells. */
const SAME_ROW = 0.85;

/** Too small to outweigh a single character. */
const TIE_BREAK = 1e-6;

export const linesOf = (text: string): string[] => (text ? text.split("\n") : []);

/** A clause with the mark and the space that end it, or a line with the line ends in front of it. */
export interface Piece {
  text: string;
  gap: string;
}

/** The lines that hold anything. Blank ones belong to the gaps. */
export function spacedLinesOf(text: string): Piece[] {
  const lines: Piece[] = [];
  let gap = "";
  for (const line of linesOf(text)) {
    if (line.trim()) lines.push({ text: line, gap });
    gap = line.trim() ? "\n" : `${gap}${line}\n`;
  }
  return lines;
}

/** A comma or a full stop inside a value ends nothing, and a closing quote belongs to what it closes. */
const CLAUSE =
  /((?:[^，。！？；、,;.!?]|,(?=\d)|[.!?](?!\s|$))*)((?:[，。！？；、;”’」』）]|,(?!\d)|[.!?](?=\s|$))*\s*)/g;

export const clausesOf = (text: string): Piece[] =>
  [...text.matchAll(CLAUSE)]
    .map(([, words = "", gap = ""]) => ({ text: words, gap }))
    .filter(({ text, gap }) => text || gap);

/** A list item without its indentation, number and tick, or a code fence without the language. */
const itemOf = (line: string) =>
  line
    .replace(/^\s*(?:(?:[-*+•]|\d+[.)、])\s*)?(?:\[[ xX]\]\s*)?/, "")
    .replace(/^(```|~~~)\w+$/, "$1");

/** For each line, the one that begins its code block, formula or table. Others stand for themselves. */
export function blockStarts(lines: readonly string[]): number[] {
  let [start, mark] = [0, ""];
  return lines.map((line, i) => {
    const found = /^\s*(```|~~~|\$\$|\|)/.exec(line)?.[1] ?? "";
    const isOpen = mark === "|" ? found === "|" : mark !== "";
    if (!isOpen) [start, mark] = [i, found];
    else if (found === mark && mark !== "|") mark = "";
    return start;
  });
}

export const isListItem = (line: string) => /^\s*(?:[-*+•]|\d+[.)、])\s/.test(line);

/** What one knows a line by. Its amounts are what gets corrected. */
function wordsOf(line: string): string {
  const item = itemOf(line);
  const words = withoutValues(item).replace(/\[[ xX]\]|[\s\p{P}\p{Sm}\p{Sc}\p{Sk}]/gu, "");
  return words || (valuesIn(item)[0] ?? "");
}

export const isRow = (line: string) => /^\s*\|/.test(line);

/** Whether the rows agree in their first cell, and in at least half of the others. */
function isSameRow(one: string, other: string): boolean {
  const [cells = [], others = []] = [one, other].map((line) =>
    line
      .trim()
      .replace(/^\||\|$/g, "")
      .split("|")
      .map((cell) => cell.trim()),
  );
  const kept = cells.filter((cell, i) => cell === others[i]).length - 1;
  const rest = Math.max(cells.length, others.length) - 1;
  return cells[0] === others[0] && kept > 0 && kept >= rest / 2;
}

/** Whether the line is the head of a table, with dashes below it. */
const isHead = (lines: readonly string[], i: number) =>
  isRow(lines[i] ?? "") && /^\s*\|[\s|:-]*-[\s|:-]*$/.test(lines[i + 1] ?? "");

/** The first word of a line: 周一 in 周一 语文 数学. */
const labelOf = (line: string) => /^(?:[^\s:：]|:(?=\d))+/.exec(itemOf(line))?.[0] ?? "";

interface Traits {
  words: string;
  label: string;
}

/** Those of the lines that were compared last: a long note is mostly edited many times in a row. */
let lastTraits: ReadonlyMap<string, Traits> = new Map();

function traitsOf(lines: readonly string[]): Traits[] {
  const traits = lines.map(
    (line) => lastTraits.get(line) ?? { words: wordsOf(line), label: labelOf(line) },
  );
  lastTraits = new Map(traits.map((trait, i) => [lines[i] ?? "", trait]));
  return traits;
}

/**
 * From 0 for unlike words to 1 for the same. Words that were only added to stay alike. What comes to
 * less than `least` may count as 0.
 */
function likeness(one: string, other: string, least = 0): number {
  const [short, long] = one.length < other.length ? [one, other] : [other, one];
  if (!short) return 0;
  if (short.length > 1 ? long.includes(short) : long.startsWith(short)) {
    return 0.9 + (0.1 * short.length) / long.length;
  }
  let spare = short.length - least * long.length;
  for (const character of short) if (!long.includes(character) && --spare < 0) return 0;
  const rest = new Map<string, number>();
  for (const character of long) rest.set(character, (rest.get(character) ?? 0) + 1);
  let shared = 0;
  for (const character of short) {
    const left = rest.get(character) ?? 0;
    if (left > 0) shared++;
    rest.set(character, left - 1);
  }
  return shared / long.length;
}

/** For each later line in `fresh`, the earlier one that it is most like. The likeliest pairs come first. */
function likeliestPairs(
  before: readonly string[],
  after: readonly string[],
  fresh: readonly number[],
  taken: ReadonlySet<number>,
) {
  const traits = traitsOf(before);
  const words = traits.map(({ words }) => words);
  const open = words.filter((_, from) => !taken.has(from));
  const pairs = fresh.map((to) => {
    const line = after[to] ?? "";
    const [wording, label] = [wordsOf(line), labelOf(line)];
    // A long text has hundreds of lines, and few that come near.
    const least = Math.max(...open.map((word) => likeness(word, wording))) - 2 * TIE_BREAK;
    const scores = words.map((word, from) => {
      const old = before[from] ?? "";
      const isRowOf = isRow(line) && isRow(old) && isSameRow(line, old);
      const leastOfRow = isRowOf || (isHead(after, to) && isHead(before, from)) ? SAME_ROW : 0;
      // 周一 语文 and 周二 语文 differ only in their values, so the beginning breaks a tie.
      const beginsAlike =
        word && (line.startsWith(old) || (label && label === traits[from]?.label));
      return Math.max(likeness(word, wording, least), leastOfRow) + (beginsAlike ? TIE_BREAK : 0);
    });
    const score = Math.max(...scores);
    const from = scores.indexOf(score);
    // What is as much like another line of the list does not tell which one it was.
    return { from, to, score: scores.lastIndexOf(score) === from ? score : 0 };
  });
  return pairs.sort((a, b) => b.score - a.score);
}

/**
 * Pairs the lines of a form that was only filled in. It has some of them several times, so their places
 * tell them apart: each was left or continued, and at most one run of lines came between them.
 */
export function pairFilledIn(
  before: readonly string[],
  after: readonly string[],
): number[] | undefined {
  const added = after.length - before.length;
  if (added < 0) return undefined;
  const isKept = (from: number, to: number) => {
    const [old = "", line = ""] = [before[from], after[to]];
    return line === old || (old.trim() !== "" && line.startsWith(old));
  };
  const isSame = (from: number, to: number) => Number(before[from] === after[to]);
  let first = before.length;
  while (first > 0 && isKept(first - 1, first - 1 + added)) first--;

  // Of the places where the run can have come, the last one that leaves the most lines unchanged.
  let [start, gain, most] = [-1, 0, Number.NEGATIVE_INFINITY];
  for (let at = 0; at <= before.length; at++) {
    if (at >= first && gain >= most) [start, most] = [at, gain];
    if (!isKept(at, at)) break;
    gain += isSame(at, at) - isSame(at, at + added);
  }
  if (start < 0) return undefined;

  const origins = after.map((_, i) => (i < start ? i : i < start + added ? -1 : i - added));
  const run = new Set(after.slice(start, start + added));
  const continued = before.filter((_, i) => !isSame(i, i < start ? i : i + added));
  const isRepeated = continued.some((line) => before.indexOf(line) !== before.lastIndexOf(line));
  // A line that still stands there unchanged is no other one's beginning.
  return isRepeated && !continued.some((line) => run.has(line)) ? origins : undefined;
}

/** For each later line, the index of the one that it was, or -1 for a new line. */
export const pairParts = (before: readonly string[], after: readonly string[]): number[] =>
  pairFilledIn(before, after) ?? pairByWords(before, after);

export function pairByWords(before: readonly string[], after: readonly string[]): number[] {
  const origins = after.map(() => -1);
  const taken = new Set<number>();
  const isFree = (from: number, to: number) => !taken.has(from) && origins[to] === -1;

  function pair(from: number, to: number) {
    origins[to] = from;
    taken.add(from);
  }

  /** Equal lines beside a pair belong together, which tells repeated ones apart. */
  function spread(from: number, to: number, step: 1 | -1) {
    let [i, j] = [from + step, to + step];
    while (before[i] !== undefined && before[i] === after[j] && isFree(i, j)) {
      pair(i, j);
      [i, j] = [i + step, j + step];
    }
  }

  function pairAround(from: number, to: number) {
    pair(from, to);
    spread(from, to, 1);
    spread(from, to, -1);
  }

  /** Pairs lines that agree in `name`, first those that only one line has on either side. */
  function pairBy(name: (line: string) => string) {
    const groups = new Map<string, { from: number[]; to: number[] }>();
    const groupOf = (line: string) => {
      const key = name(line);
      const group = groups.get(key) ?? { from: [], to: [] };
      if (key) groups.set(key, group);
      return group;
    };
    before.forEach((line, i) => void (taken.has(i) || groupOf(line).from.push(i)));
    after.forEach((line, i) => void (origins[i] !== -1 || groupOf(line).to.push(i)));
    for (const { from, to } of groups.values()) {
      const [one = -1, other = -1] = [from[0], to[0]];
      const areOnly = from.length === 1 && to.length === 1;
      if (areOnly && isFree(one, other)) pairAround(one, other);
    }
    for (const { from, to } of groups.values()) {
      const open = from.filter((i) => !taken.has(i));
      for (const i of to.filter((i) => origins[i] === -1)) {
        const next = open.shift();
        if (next !== undefined) pair(next, i);
      }
    }
  }

  // Of two blocks that begin alike, the one in front may be the new one.
  const longer = after.length > before.length ? after : before;
  const head = before.findIndex((line, i) => line !== after[i]);
  const isInBlock = head > 0 && (blockStarts(longer)[head] ?? head) < head;
  if (isInBlock) spread(before.length, after.length, -1);
  spread(-1, -1, 1);
  spread(before.length, after.length, -1);
  pairBy((line) => line.trim() && line);
  pairBy(itemOf);

  const fresh = after.flatMap((_, i) => (origins[i] === -1 ? [i] : []));
  if (taken.size === before.length || fresh.length * before.length > MAX_COMPARISONS)
    return origins;
  for (const { from, to, score } of likeliestPairs(before, after, fresh, taken)) {
    if (score > 0.5 + TIE_BREAK && isFree(from, to)) pairAround(from, to);
  }
  return origins;
}

/** Of paired lines, those that kept their order: the longest rising run. */
export function unmovedParts(origins: readonly number[]): Set<number> {
  const ends: number[] = [];
  const previous = new Map<number, number | undefined>();
  for (const origin of origins) {
    if (origin < 0) continue;
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((ends[middle] ?? 0) < origin) low = middle + 1;
      else high = middle;
    }
    previous.set(origin, ends[low - 1]);
    ends[low] = origin;
  }
  const unmoved = new Set<number>();
  for (let at = ends.at(-1); at !== undefined; at = previous.get(at)) unmoved.add(at);
  return unmoved;
}
