// The application sends whole texts, so the edit is worked out here. What counts as kept remains
// its first author's, and goes when they undo. The aim is thus the likeliest edit, not the smallest:
// lines are compared first, then what is inside them, and a value is replaced as a whole.
import { pairParts, unmovedParts } from "./textParts";
import { valueAround, wordAround } from "./values";

/** Replaces the old text from `start` up to `end`. Neither lies inside a surrogate pair. */
export interface Splice {
  start: number;
  end: number;
  text: string;
}

/** Carries the splices out. */
export function spliced(text: string, splices: readonly Splice[]): string {
  let [changed, at] = ["", 0];
  for (const splice of splices) {
    changed += text.slice(at, splice.start) + splice.text;
    at = splice.end;
  }
  return changed + text.slice(at);
}

/** A stretch that both texts hold: at `from` in the old one, at `to` in the new. */
interface Match {
  from: number;
  to: number;
  length: number;
}

type Range = [start: number, end: number];

/** Whether the old text's characters on either side of the index were written apart. */
type SeamTest = (index: number) => boolean;

/** How far the search reaches into the common start and end, which may agree by chance. */
const MARGIN = 16;
/** A match of this length is no accident. */
const SURE_LENGTH = 8;
/** Between longer stretches, only sure matches are looked for. */
const MAX_FINE_AREA = 250_000;
/** Beyond this many steps, whatever is still unmatched counts as replaced. */
const MAX_WORK = 4_000_000;

const splitsPair = (text: string, index: number) => (text.charCodeAt(index) & 0xfc00) === 0xdc00;

const isEdge = (text: string, index: number) => index === 0 || index === text.length;

function commonEnds(before: string, after: string) {
  const shorter = Math.min(before.length, after.length);
  let [head, tail] = [0, 0];
  while (head < shorter && before[head] === after[head]) head++;
  while (tail < shorter && before[before.length - 1 - tail] === after[after.length - 1 - tail]) {
    tail++;
  }
  return { head, tail, shorter };
}

/** One insertion or deletion often fits several places. Best is where it cuts no phrase. */
function placeSplice(
  before: string,
  after: string,
  [first, last]: Range,
  isSeam: SeamTest,
): Splice {
  const removed = Math.max(0, before.length - after.length);
  const added = Math.max(0, after.length - before.length);
  const longer = added > 0 ? after : before;
  const phraseScore = (index: number) =>
    isEdge(longer, index) || /[\s\p{P}]/u.test(longer.charAt(index - 1)) ? 3 : 0;
  const seamScore = (index: number) => (isEdge(before, index) || isSeam(index) ? 1 : 0);
  const score = (at: number) =>
    phraseScore(at) + phraseScore(at + added + removed) + seamScore(at) + seamScore(at + removed);
  const nearby = Array.from({ length: Math.min(last - first, 4 * MARGIN) }, (_, i) => last - i);
  const places = [...nearby, first].filter((place) => !splitsPair(before, place));
  const scores = places.length > 1 ? places.map(score) : [0];
  const start = places[scores.indexOf(Math.max(...scores))] ?? first;
  return { start, end: start + removed, text: after.slice(start, start + added) };
}

/** The longest match first, then the same on either side of it. In the order of the texts. */
function findMatches(before: string, after: string, old: Range, next: Range): Match[] {
  let work = 0;

  function longestIn([oldStart, oldEnd]: Range, [start, end]: Range): Match {
    const seed = (oldEnd - oldStart) * (end - start) > MAX_FINE_AREA ? SURE_LENGTH : 1;
    const places = new Map<string, number[]>();
    for (let from = oldStart; from + seed <= oldEnd; from++, work++) {
      if (splitsPair(before, from)) continue;
      const key = before.slice(from, from + seed);
      if (!places.get(key)?.push(from)) places.set(key, [from]);
    }
    let best: Match = { from: oldStart, to: start, length: 0 };
    for (let to = start; to + Math.max(seed, best.length) <= end; to++, work++) {
      for (const from of places.get(after.slice(to, to + seed)) ?? []) {
        if (work++ > MAX_WORK) return best;
        if (from > oldStart && to > start && before[from - 1] === after[to - 1]) continue;
        const most = Math.min(oldEnd - from, end - to);
        let length = 0;
        while (length < most && before[from + length] === after[to + length]) length++;
        work += length;
        if (splitsPair(before, from + length)) length--;
        if (length > best.length) best = { from, to, length };
      }
    }
    return best;
  }

  const matches: Match[] = [];
  const waiting = [{ old, next }];
  for (let part = waiting.pop(); part && work <= MAX_WORK; part = waiting.pop()) {
    const match = longestIn(part.old, part.next);
    if (match.length === 0) continue;
    const { from, to, length } = match;
    matches.push(match);
    waiting.push(
      { old: [part.old[0], from], next: [part.next[0], to] },
      { old: [from + length, part.old[1]], next: [to + length, part.next[1]] },
    );
  }
  return matches.sort((a, b) => a.from - b.from);
}

const sizeOf = ({ start, end, text }: Splice) => Math.max(end - start, text.length);

/** A few characters in the midst of a rewording were typed anew: 周 in 周五发布 → 改为下周一. */
function isAccident(length: number, left: Splice, right: Splice): boolean {
  const sides = [left, right].filter((side) => sizeOf(side) > 0);
  return (
    length < SURE_LENGTH &&
    sides.every((side) => sizeOf(side) > length) &&
    sides.some(({ start, end }) => end > start) &&
    sides.some(({ text }) => text)
  );
}

/** What lies between the matches. */
function splicesAround(matches: readonly Match[], before: string, after: string): Splice[] {
  const splices: Splice[] = [];
  let [start, to] = [0, 0];
  for (const match of [...matches, { from: before.length, to: after.length, length: 0 }]) {
    const isLast = match.from === before.length;
    let splice = { start, end: match.from, text: after.slice(to, match.to) };
    [start, to] = [match.from + match.length, match.to + match.length];
    if (sizeOf(splice) === 0 && splices.length > 0 && !isLast) continue;
    for (let left = splices.at(-1); left; left = splices.at(-1)) {
      const kept = before.slice(left.end, splice.start);
      if (!isAccident(kept.length, left, splice)) break;
      splice = { start: left.start, end: splice.end, text: left.text + kept + splice.text };
      splices.pop();
    }
    splices.push(splice);
  }
  return splices.filter((splice) => sizeOf(splice) > 0);
}

/** The splices inside a line, or in a text that has no line in common with the other. */
function diffPhrases(before: string, after: string, isSeam: SeamTest): Splice[] {
  if (before === after) return [];
  const { head, tail, shorter } = commonEnds(before, after);
  const earliest = shorter - tail + (splitsPair(before, before.length - tail) ? 1 : 0);
  const latest = head - (splitsPair(before, head) ? 1 : 0);
  if (earliest <= latest) return [placeSplice(before, after, [earliest, latest], isSeam)];

  let [start, rest] = [Math.max(0, head - MARGIN), Math.max(0, tail - MARGIN)];
  if (splitsPair(before, start)) start--;
  if (splitsPair(before, before.length - rest)) rest++;
  const [oldEnd, end] = [before.length - rest, after.length - rest];
  const matches = [
    { from: 0, to: 0, length: start },
    ...findMatches(before, after, [start, oldEnd], [start, end]),
    { from: oldEnd, to: end, length: rest },
  ];
  return splicesAround(
    matches.filter(({ length }) => length > 0),
    before,
    after,
  );
}

/** Widened so that no splice begins or ends inside a unit of either text. Those that touch are joined. */
function widen(
  splices: readonly Splice[],
  before: string,
  after: string,
  unitAround: typeof valueAround,
): Splice[] {
  const widened: Splice[] = [];
  /** How much further on a place stands in `after`: in front of the splice, and behind it. */
  let [shift, shiftBehind] = [0, 0];
  for (let i = 0; i < splices.length; i++) {
    let { start, end } = splices[i] as Splice;
    const take = (splice?: Splice) => {
      if (splice) shiftBehind += splice.text.length - (splice.end - splice.start);
    };
    take(splices[i]);
    for (let isDone = false; !isDone; ) {
      const left = Math.min(
        unitAround(before, start)[0],
        unitAround(after, start + shift)[0] - shift,
      );
      const right = Math.max(
        unitAround(before, end)[1],
        unitAround(after, end + shiftBehind)[1] - shiftBehind,
      );
      const next = splices[i + 1];
      const holdsNext = next !== undefined && right >= next.start;
      isDone = left === start && right === end && !holdsNext;
      [start, end] = [left, holdsNext ? next.end : right];
      if (holdsNext) take(splices[++i]);
    }
    widened.push({ start, end, text: after.slice(start + shift, end + shiftBehind) });
    shift = shiftBehind;
  }
  return widened;
}

function diffLines(before: string, after: string, isSeam: SeamTest): Splice[] {
  const [old, next] = [before.split("\n"), after.split("\n")];
  const origins = pairParts(old, next);
  const unmoved = unmovedParts(origins);
  if (unmoved.size === 0) return diffPhrases(before, after, isSeam);

  const splices: Splice[] = [];
  /** Lines that only `after` has, and where the old ones that they replace begin. */
  let [added, lostAt]: [string[], number] = [[], 0];
  /** Old lines go, and new ones come, with the line end behind them. */
  function replaceUpTo(end: number) {
    const text = added.map((line) => `${line}\n`).join("");
    if (end > lostAt || text) splices.push({ start: lostAt, end, text });
  }
  let [index, at] = [0, 0];
  next.forEach((line, i) => {
    const origin = origins[i] ?? -1;
    if (!unmoved.has(origin)) {
      added.push(line);
      return;
    }
    for (; index < origin; index++) at += (old[index]?.length ?? 0) + 1;
    replaceUpTo(at);
    const [start, kept] = [at, old[index++] ?? ""];
    const inside = diffPhrases(kept, line, (place) => isSeam(start + place));
    splices.push(...inside.map((s) => ({ ...s, start: s.start + start, end: s.end + start })));
    at += kept.length + 1;
    [lostAt, added] = [at, []];
  });
  // The last line has no end of its own, so the one in front of it goes or comes with it.
  const text = added.map((line) => `\n${line}`).join("");
  if (index < old.length || text) splices.push({ start: lostAt - 1, end: before.length, text });
  return splices;
}

/** The splices that turn one text into the other, in order. */
export function diffTexts(before: string, after: string, isSeam: SeamTest): Splice[] {
  if (before === after) return [];
  const hasLines = before.includes("\n") || after.includes("\n");
  const splices = (hasLines ? diffLines : diffPhrases)(before, after, isSeam);
  return widen(splices, before, after, valueAround);
}

/**
 * The same for merging. A line end counts like any other character, a word in Latin letters is
 * replaced as a whole, and what both texts begin and end with counts as untouched.
 */
export function diffWords(before: string, after: string): Splice[] {
  const { head, tail, shorter } = commonEnds(before, after);
  const isOneStretch = head + tail >= shorter;
  // From May to July the whole word changes, though both end in y.
  const [wordStart, wordEnd] = [before, after].reduce(
    ([start, end], text) => [
      Math.min(start, wordAround(text, head)[0]),
      Math.min(end, text.length - wordAround(text, text.length - tail)[1]),
    ],
    [head, tail],
  );
  const start = isOneStretch ? 0 : wordStart - (splitsPair(before, wordStart) ? 1 : 0);
  const rest = isOneStretch ? 0 : wordEnd - (splitsPair(before, before.length - wordEnd) ? 1 : 0);
  const middle = (text: string) => text.slice(start, text.length - rest);
  const splices = diffPhrases(middle(before), middle(after), () => false).map((splice) => ({
    ...splice,
    start: splice.start + start,
    end: splice.end + start,
  }));
  return widen(splices, before, after, wordAround);
}
