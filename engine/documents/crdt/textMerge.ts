// Two texts that were made of one, put together.
import { sameValue } from "./fields";
import { diffTexts, diffWords, type Splice } from "./textDiff";
import {
  blockStarts,
  clausesOf,
  isListItem,
  isRow,
  linesOf,
  type Piece,
  pairParts,
  spacedLinesOf,
  unmovedParts,
} from "./textParts";
import { isValue, valuesIn, wouldFuse } from "./values";

/** Such as 晓 for 小 in 王小明, or 不 in front of 重要. */
const isPartOfWord = ({ start, end, text }: Splice, base: string) =>
  /^[\u4e00-\u9fff]$/.test(base.slice(start, end) || text);

/** Whether two people wrote in one place: over the same words, or side by side within one. */
function meet(one: Splice, other: Splice, base: string): boolean {
  const both = [one, other];
  if (!one.text && !other.text) return false;
  if (one.start < other.end && other.start < one.end) return true;
  if (!one.text || !other.text || (one.end !== other.start && other.end !== one.start))
    return false;

  const added = both.filter(({ start, end }) => start === end);
  if (added.length === 2 && (one.text.includes(other.text) || other.text.includes(one.text))) {
    return true;
  }
  // A value is a word by itself, and so are several characters that were added.
  const isValueChange = ({ start, end, text }: Splice) =>
    isValue(text) || (end > start && isValue(base.slice(start, end)));
  const parts = both.filter((splice) => isPartOfWord(splice, base));
  return (
    parts.length > 0 && added.every((splice) => parts.includes(splice)) && !both.some(isValueChange)
  );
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

/** What both filled in behind one colon is listed: 负责人：小王、小李. So is what both added behind a sentence. */
function entryBehind(merged: string, first: Splice, { end, text }: Splice): string {
  // The first one may be gone again.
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

/** Merges two wordings. Where both wrote in one place, one of them stands there whole. */
function mergePhrases(base: string, earlier: string, later: string): string {
  const splices: Splice[] = [];
  const losers = new Set<string>();
  for (const place of placesOf(changesIn(base, earlier), changesIn(base, later), base)) {
    const { theirs, ours } = place;
    const [kept, lost, loser] = isOurs(place) ? [ours, theirs, earlier] : [theirs, ours, later];
    splices.push(...kept);
    const isValueChange = () => isValue(base.slice(lost[0]?.start, lost.at(-1)?.end));
    if (lost.length > 0 && !isValueChange() && !typedIn(kept).includes(typedIn(lost)))
      losers.add(loser);
  }
  // Who wrote it anew must find it again, so both stay.
  const isBegun = base === "" && splices.length > 1;
  if (isBegun || [...losers].some((loser) => isRewritten(base, loser))) {
    return sideBySide(earlier, later);
  }

  const inOrder = splices.sort((a, b) => a.start - b.start || a.end - b.end || byMarks(a, b, base));
  let [merged, at] = ["", 0];
  inOrder.forEach((splice, i) => {
    const [kept, first] = [base.slice(at, splice.start), inOrder[i - 1]];
    const text = first && !kept ? entryBehind(merged, first, splice) : splice.text;
    merged += kept + (!kept && wouldFuse(merged, text) ? ` ${text}` : text);
    at = Math.max(at, splice.end);
  });
  return merged + base.slice(at);
}

/** A line or a clause. */
interface Part extends Piece {
  /** The part of the base that it was, or -1. */
  origin: number;
  /** The last part of the base in front of it, or -1. */
  after: number;
}

function versionOf(base: readonly Piece[], version: readonly Piece[]) {
  const textsOf = (parts: readonly Piece[]) => parts.map(({ text }) => text);
  const isReworded = base.length === 1 && version.length === 1;
  const origins = isReworded ? [0] : pairParts(textsOf(base), textsOf(version));
  const unmoved = unmovedParts(origins);
  let last = -1;
  const parts = version.map((part, i): Part => {
    const [origin, after] = [origins[i] ?? -1, last];
    if (unmoved.has(origin)) last = origin;
    return { ...part, origin, after };
  });
  return {
    parts,
    unmoved,
    byOrigin: new Map(parts.map((part) => [part.origin, part])),
  };
}

type Version = ReturnType<typeof versionOf>;

/**
 * What one has reworded outlasts its deletion by the other. A code block or table that one deleted
 * whole stays whole if the other wrote in it.
 */
function outlasting(base: readonly Piece[], { parts }: Version, other: Version): Set<Part> {
  const isDeleted = ({ origin }: Part) => origin >= 0 && !other.byOrigin.has(origin);
  const isWritten = ({ text, origin }: Part) => text !== base[origin]?.text;
  const starts = blockStarts(parts.map(({ text }) => text));
  const blocksWith = (isMeant: (part: Part) => boolean) =>
    new Set(parts.flatMap((part, i) => (isMeant(part) ? (starts[i] ?? []) : [])));
  const written = blocksWith(isWritten);
  const standing = blocksWith((part) => part.origin >= 0 && !isDeleted(part));
  const isKept = (start = -1) => written.has(start) && !standing.has(start);
  return new Set(
    parts.filter((part, i) => isDeleted(part) && (isWritten(part) || isKept(starts[i]))),
  );
}

/** What else was added in the place of a new paragraph or heading belongs in front of it. */
const beginsSection = (part?: Part) =>
  part !== undefined && (/\n\s*\n/.test(part.gap) || /^#+\s/.test(part.text));

/** Such as the end of a code block, or the line below the head of a table. */
const MARKS_ALONE = /^\s*[\p{P}\p{S}][\s\p{P}\p{S}]*$/u;

/** Parts by the one that they stand behind. Undefined stands for the beginning. */
type Followers = Map<Part | undefined, Part[]>;

function follow(followers: Followers, anchor: Part | undefined, part: Part) {
  if (!followers.get(anchor)?.push(part)) followers.set(anchor, [part]);
}

/**
 * Puts what we added or moved among what they added in the same places. What both added there
 * stands once, but a block stays whole.
 */
function placeAmong(theirs: Followers, ours: Followers): Followers {
  const placed: Followers = new Map();
  for (const [anchor, parts] of ours) {
    const there = theirs.get(anchor) ?? [];
    if (parts.every(({ text, origin }, i) => origin < 0 && text === there[i]?.text)) continue;
    const hasBlock = [...parts, ...there].some(({ text }) => MARKS_ALONE.test(text));
    const twins = new Map(hasBlock ? [] : there.map(({ text }, i) => [text, i]));
    let inFront = beginsSection(parts[0]) && !beginsSection(there[0]) ? there.length : 0;
    for (const part of parts) {
      const twin = part.origin < 0 ? twins.get(part.text) : undefined;
      if (twin !== undefined) {
        twins.delete(part.text);
        inFront = Math.max(inFront, twin + 1);
        continue;
      }
      while ((there[inFront]?.after ?? part.after) < part.after) inFront++;
      follow(placed, there[inFront - 1] ?? anchor, part);
    }
  }
  return placed;
}

function mergeParts(
  base: readonly Piece[],
  earlier: readonly Piece[],
  later: readonly Piece[],
  mergePart: typeof mergeTexts,
): Part[] {
  const [theirs, ours] = [versionOf(base, earlier), versionOf(base, later)];
  const kept = new Set([...outlasting(base, theirs, ours), ...outlasting(base, ours, theirs)]);
  const isAnchor = ({ origin }: Part) => theirs.unmoved.has(origin) && ours.unmoved.has(origin);

  const parts = theirs.parts.flatMap((part): Part[] => {
    const [start, our] = [base[part.origin], ours.byOrigin.get(part.origin)];
    if (!start) return [part];
    if (!our) return kept.has(part) ? [part] : [];
    const gap = our.gap === start.gap ? part.gap : our.gap;
    return [{ ...part, gap, text: mergePart(start.text, part.text, our.text) }];
  });
  const present = new Map(parts.map((part) => [part.origin, part]));

  const added: Followers = new Map();
  let anchor: Part | undefined;
  for (const part of parts) {
    if (part.origin < 0) follow(added, anchor, part);
    else if (isAnchor(part)) anchor = part;
  }

  /** What we added or moved. */
  const followers: Followers = new Map();
  const moved = new Set<number>();
  anchor = undefined;
  for (const our of ours.parts) {
    const part = our.origin < 0 ? undefined : present.get(our.origin);
    if (part && ours.unmoved.has(our.origin)) {
      if (isAnchor(our)) anchor = part;
    } else if (part || our.origin < 0 || kept.has(our)) {
      moved.add(our.origin);
      follow(followers, anchor, { ...(part ?? our), after: our.after });
    }
  }

  const placed = placeAmong(added, followers);
  return [undefined, ...parts].flatMap((part) => [
    ...(part && (part.origin < 0 || !moved.has(part.origin)) ? [part] : []),
    ...(placed.get(part) ?? []),
  ]);
}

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
