// Two versions of a list of parts, put together: a text's lines, or a line's clauses.
import { blockStarts, type Piece, pairByWords, pairFilledIn, unmovedParts } from "./textParts";

/** A line or a clause. */
interface Part extends Piece {
  /** The part of the base that it was, or -1. */
  origin: number;
  /** The last part of the base in front of it, or -1. */
  after: number;
}

/** For each part of both versions, the one of the base that it was, or -1. */
function originsIn(base: readonly Piece[], versions: readonly (readonly Piece[])[]): number[][] {
  const textsOf = (parts: readonly Piece[]) => parts.map(({ text }) => text);
  const start = textsOf(base);
  const texts = versions.map(textsOf);
  const filledIn = texts.map((parts) => pairFilledIn(start, parts));
  const [theirs = [], ours = []] = filledIn.map((origins = [], side) =>
    origins.filter((origin, i) => origin >= 0 && texts[side]?.[i] !== start[origin]),
  );
  // Two who filled in the same entry of a form each meant one of their own, so both stay whole.
  const isShared = theirs.some((origin) => ours.includes(origin));
  return texts.map((parts, side) => {
    if (start.length === 1 && parts.length === 1) return [0];
    return (!isShared && filledIn[side]) || pairByWords(start, parts);
  });
}

function versionOf(version: readonly Piece[], origins: readonly number[]) {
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

/** What stands behind each part. Undefined stands for the beginning. */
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

/** A part that both still have is merged by `mergeWords`. */
export function mergeParts(
  base: readonly Piece[],
  earlier: readonly Piece[],
  later: readonly Piece[],
  mergeWords: (base: string, earlier: string, later: string) => string,
): Piece[] {
  const [theirOrigins = [], ourOrigins = []] = originsIn(base, [earlier, later]);
  const theirs = versionOf(earlier, theirOrigins);
  const ours = versionOf(later, ourOrigins);
  const kept = new Set([...outlasting(base, theirs, ours), ...outlasting(base, ours, theirs)]);
  /** What either of them added or moved is placed by the parts that both left in order. */
  const isAnchor = ({ origin }: Part) => theirs.unmoved.has(origin) && ours.unmoved.has(origin);

  const parts = theirs.parts.flatMap((part): Part[] => {
    const [start, our] = [base[part.origin], ours.byOrigin.get(part.origin)];
    if (!start) return [part];
    if (!our) return kept.has(part) ? [part] : [];
    const gap = our.gap === start.gap ? part.gap : our.gap;
    return [{ ...part, gap, text: mergeWords(start.text, part.text, our.text) }];
  });
  const present = new Map(parts.map((part) => [part.origin, part]));

  const theirAdditions: Followers = new Map();
  let anchor: Part | undefined;
  for (const part of parts) {
    if (part.origin < 0) follow(theirAdditions, anchor, part);
    else if (isAnchor(part)) anchor = part;
  }

  /** What we moved is placed like what we added. */
  const ourAdditions: Followers = new Map();
  const moved = new Set<number>();
  anchor = undefined;
  for (const our of ours.parts) {
    const part = our.origin < 0 ? undefined : present.get(our.origin);
    if (part && ours.unmoved.has(our.origin)) {
      if (isAnchor(our)) anchor = part;
    } else if (part || our.origin < 0 || kept.has(our)) {
      moved.add(our.origin);
      follow(ourAdditions, anchor, { ...(part ?? our), after: our.after });
    }
  }

  const placed = placeAmong(theirAdditions, ourAdditions);
  return [undefined, ...parts].flatMap((part) => [
    ...(part && (part.origin < 0 || !moved.has(part.origin)) ? [part] : []),
    ...(placed.get(part) ?? []),
  ]);
}
