// Two versions of a phrase, put together word by word.
import { diffTexts, diffWords, type Splice } from "./textDiff";
import { isValue, valuesIn, wouldFuse } from "./values";

/** Such as 晓 for 小 in 王小明, or 不 in front of 重要. */
const isPartOfWord = ({ start, end, text }: Splice, base: string) =>
  /^[\u4e00-\u9fff]$/.test(base.slice(start, end) || text);

const isAddition = ({ start, end }: Splice) => start === end;

/** Whether two people wrote in one place: over the same words, or side by side within one. */
function meet(one: Splice, other: Splice, base: string): boolean {
  if (!one.text && !other.text) return false;
  if (one.start < other.end && other.start < one.end) return true;
  const touch = one.end === other.start || other.end === one.start;
  if (!touch || !one.text || !other.text) return false;

  const both = [one, other];
  const isRepeated = one.text.includes(other.text) || other.text.includes(one.text);
  if (both.every(isAddition) && isRepeated) return true;
  // A value is a word by itself, and so are several characters that were added.
  const isValueChange = (splice: Splice) =>
    isValue(splice.text) || (!isAddition(splice) && isValue(base.slice(splice.start, splice.end)));
  const isPart = (splice: Splice) => isPartOfWord(splice, base);
  return both.some(isPart) && both.filter(isAddition).every(isPart) && !both.some(isValueChange);
}

/** What one person changed. Words written beside a corrected value are a change of their own. */
function changesIn(base: string, version: string): Splice[] {
  return diffWords(base, version).flatMap((splice) => {
    const { start, end, text } = splice;
    const value = end > start && isValue(base.slice(start, end)) ? valuesIn(text)[0] : undefined;
    if (!value) return [splice];
    const at = text.indexOf(value);
    return [
      { start, end: start, text: text.slice(0, at) },
      { start, end, text: value },
      { start: end, end, text: text.slice(at + value.length) },
    ].filter(({ text }) => text);
  });
}

/** What each did in one place. */
interface Place {
  theirs: Splice[];
  ours: Splice[];
}

function placesOf(theirs: readonly Splice[], ours: readonly Splice[], base: string): Place[] {
  let places: Place[] = theirs.map((their) => ({ theirs: [their], ours: [] }));
  for (const our of ours) {
    const met = places.filter((place) => place.theirs.some((their) => meet(their, our, base)));
    places = places.filter((place) => !met.includes(place));
    places.push({
      theirs: met.flatMap((place) => place.theirs),
      ours: [...met.flatMap((place) => place.ours), our],
    });
  }
  return places;
}

const typedIn = (splices: readonly Splice[]) => splices.map(({ text }) => text).join("");

/** What was typed outlasts a deletion, and a large change a small one. Else the later stands. */
function isOurs({ theirs, ours }: Place): boolean {
  if (theirs.length === 0 || ours.length === 0) return theirs.length === 0;
  if (!typedIn(theirs) || !typedIn(ours)) return typedIn(ours) !== "";
  const sizeOf = (splices: readonly Splice[]) =>
    splices.reduce((size, { start, end, text }) => size + (end - start || text.length), 0);
  return sizeOf(ours) >= sizeOf(theirs);
}

/** Whether most of the text is its writer's own, wherever its lines end. */
function isRewritten(base: string, version: string): boolean {
  const flat = (text: string) => text.replaceAll("\n", " ");
  const typed = typedIn(diffTexts(flat(base), flat(version), () => false)).length;
  return typed > version.length / 2;
}

/**
 * Of two additions in one place, words stay beside the words that are there: a tick or a bracket
 * comes in front of them at the beginning of a line, and behind them elsewhere.
 */
function byMarks(one: Splice, other: Splice, base: string): number {
  const distanceOf = ({ text }: Splice) =>
    /^\s*[\p{P}\p{S}]/u.test(text) ? 2 : Number(/^\s/.test(text));
  const order = distanceOf(one) - distanceOf(other);
  return /(^|\n)$/.test(base.slice(0, one.start)) ? -order : order;
}

const isAscii = (text: string) => /^[ -~]*$/.test(text);

const COLON = /^\s*[:：]\s*/;

/** What ends a sentence or a clause, so that both added a new one behind it. */
const STOP = /[。！？；，!?;,]\s*$/;

/** The second of two additions in one place. Behind a colon or a sentence they are listed: 负责人：小王、小李. */
function entryBehind(merged: string, first: Splice, { end, text }: Splice): string {
  // The first one may have left nothing behind the colon.
  if (/[:：]\s*$/.test(merged)) return text.replace(/^[、,]\s*/, "");
  if (first.start < end) return text;
  const front = merged.slice(0, merged.length - first.text.length);
  const entry = COLON.test(first.text) ? text.replace(COLON, "") : text;
  const isClause = STOP.test(front);
  if (entry === text && !isClause && !/[:：]\s*$/.test(front)) return text;
  if (/\p{P}\s*$/u.test(first.text) || /^\s*\p{P}/u.test(entry)) return entry;
  return (isAscii(first.text + text) ? ", " : isClause ? "，" : "、") + entry.trimStart();
}

/** Two whole wordings. */
function sideBySide(one: string, other: string): string {
  const both = one + other;
  if (both.includes("\n")) return `${one}\n${other}`;
  const mark = /\p{P}\s*$/u.test(one) ? "" : isAscii(both) ? "," : "，";
  return one + mark + (isAscii(both) ? " " : "") + other;
}

/** The changes that stand, and the versions that have lost words of their own to the other. */
function settle(base: string, earlier: string, later: string) {
  const standing: Splice[] = [];
  const losers = new Set<string>();
  for (const place of placesOf(changesIn(base, earlier), changesIn(base, later), base)) {
    const { theirs, ours } = place;
    const [kept, lost, loser] = isOurs(place) ? [ours, theirs, earlier] : [theirs, ours, later];
    standing.push(...kept);
    if (lost.length === 0 || typedIn(kept).includes(typedIn(lost))) continue;
    // Where both corrected a value, nobody misses the other correction.
    const isCorrection = isValue(base.slice(lost[0]?.start, lost.at(-1)?.end));
    if (!isCorrection) losers.add(loser);
  }
  return { standing, losers: [...losers] };
}

/** Like `spliced`, but what comes from two people is kept apart or listed. */
function written(base: string, splices: readonly Splice[]): string {
  let [merged, at] = ["", 0];
  splices.forEach((splice, i) => {
    const [kept, first] = [base.slice(at, splice.start), splices[i - 1]];
    const text = first && !kept ? entryBehind(merged, first, splice) : splice.text;
    merged += kept + (!kept && wouldFuse(merged, text) ? ` ${text}` : text);
    at = Math.max(at, splice.end);
  });
  return merged + base.slice(at);
}

/** Merges two wordings. Where both wrote in one place, one of them stands there whole. */
export function mergePhrases(base: string, earlier: string, later: string): string {
  const { standing, losers } = settle(base, earlier, later);
  // Whoever has written a text anew must find it again, so both stay.
  const isBegun = base === "" && standing.length > 1;
  if (isBegun || losers.some((loser) => isRewritten(base, loser))) {
    return sideBySide(earlier, later);
  }
  return written(
    base,
    standing.sort((a, b) => a.start - b.start || a.end - b.end || byMarks(a, b, base)),
  );
}
