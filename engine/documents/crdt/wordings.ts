// Loro merges characters, so what two people write at once can end as words, values or lines that
// nobody wrote. Each edit of a text is therefore noted as a wording: what its writer had before,
// and what they made of it. While a text has several latest ones, it reads as they merge.
import type { ContainerID, LoroDoc, LoroMap, LoroText, OpId, PeerID } from "loro-crdt";
import * as v from "valibot";
import { randomHex } from "../ids";
import { hashOf } from "./fields";
import { withHandle } from "./handles";
import { idOf, type Stamp, stampOf } from "./origins";
import { insertedText } from "./text";
import { diffTexts, type Splice, spliced } from "./textDiff";
import { isSoundMerge, mergeTexts } from "./textMerge";

/** A long text is not stored once more. The operations that inserted it stand for it. */
const InsertionSchema = v.object({ first: v.string(), length: v.number() });
const TextSchema = v.union([v.string(), InsertionSchema]);
type StoredText = v.InferOutput<typeof TextSchema>;
const SplicesSchema = v.array(v.strictTuple([v.number(), v.number(), TextSchema]));
type Splices = v.InferOutput<typeof SplicesSchema>;

// Earlier builds skip fields that hold no text, also when they compare an item with what it was.
const WordingSchema = v.object({
  /** One more than the highest among those that it followed. */
  rank: v.number(),
  /** The latest wordings that its writer knew. */
  after: v.array(v.string()),
  /** The text that it began with, or the splices that make it of the first in `after`. */
  from: v.optional(v.union([TextSchema, SplicesSchema]), []),
  /** The size of all changes since the last wording that began with a text, this one's included. */
  way: v.optional(v.number(), 0),
  splices: SplicesSchema,
  /** Tells whether the text is still as it left it. */
  hash: v.number(),
});
type Wording = v.InferOutput<typeof WordingSchema>;

/**
 * Every so often a wording holds its whole start, so that no long way leads to it. A long text is repeated
 * only after changes of several times its size, or when the way would take long to read.
 */
const MAX_STEPS = 32;
const LEAST_GAIN = 4;
const LONGEST_WAY = 60_000;
/** What a change takes beside its own characters, in characters. */
const STEP = 20;
/** Two wordings that parted further back stay as Loro has merged them. */
const MAX_SEARCH = 2000;
/** Up to this length, a text takes no more than naming the operations that inserted it. */
const SHORT_TEXT = 50;

const prefixOf = (field: string) => `wording:${field}:`;

/** The latest wordings of each text, among the names of an item's stored fields. */
export function latestWordings(names: readonly string[], field: string): Stamp[] {
  const prefix = prefixOf(field);
  return names.filter((name) => name.startsWith(prefix)).map((name) => name.slice(prefix.length));
}

const parse = (value: unknown): Wording | undefined => {
  const parsed = v.safeParse(WordingSchema, value);
  return parsed.success ? parsed.output : undefined;
};

/** A long text becomes the operations from the given one on, if those inserted it. */
function storedText(doc: LoroDoc, text: string, first: OpId | undefined): StoredText {
  const length = [...text].length;
  if (!first || length <= SHORT_TEXT || insertedText(doc, first, length) !== text) return text;
  return { first: stampOf(first), length };
}

/** What a text was created with was inserted right behind the operation that its id names. */
function firstInsertion(text: ContainerID): OpId | undefined {
  const stamp = /^cid:(\d+@\d+):/.exec(text)?.[1];
  if (!stamp) return undefined;
  const { peer, counter } = idOf(stamp);
  return { peer, counter: counter + 1 };
}

const sizeOf = (splices: readonly Splice[]) =>
  splices.reduce((sum, { start, end, text }) => sum + end - start + text.length, 0);

export interface Edit {
  from: string;
  to: string;
  /** What was written to the text, which may have begun otherwise. */
  splices: readonly Splice[];
}

/** Notes an edit that has just been written to the text with the given id. */
export function noteWording(
  doc: LoroDoc,
  map: LoroMap,
  field: string,
  id: ContainerID,
  { from: shown, to, splices: written }: Edit,
) {
  // A speaker note may have come with half a pair, which Loro stores as the replacement character.
  const from = shown.replace(/\p{Cs}/gu, "\ufffd");
  const after = latestWordings(map.keys(), field).sort();
  const known = after.map((stamp) => parse(map.get(prefixOf(field) + stamp)));
  const rank = 1 + Math.max(0, ...known.map((wording) => wording?.rank ?? 0));
  const changes = spliced(from, written) === to ? written : diffTexts(from, to, () => false);
  const isUnchanged = known.length === 1 && known[0]?.hash === hashOf(from);
  const first = isUnchanged ? from : readBack(doc, after[0]);
  // What others wrote at the same time, and what an earlier build has written since.
  const merging = first === undefined ? [] : diffTexts(first, from, () => false);
  const way = (known[0]?.way ?? 0) + sizeOf(merging) + sizeOf(changes) + STEP;
  const isFar = way > Math.min(LEAST_GAIN * from.length, LONGEST_WAY) && rank % MAX_STEPS === 0;

  const peer = doc.peerIdStr;
  const counter = withHandle(doc.oplogVersion(), (version) => version.get(peer) ?? 0);
  // The last insertion lies right in front of what is stored here.
  const stored = (splices: readonly Splice[]) =>
    splices.map(({ start, end, text }) => {
      const inserted = { peer, counter: counter - [...text].length };
      return [start, end, storedText(doc, text, inserted)];
    });
  const start =
    first === undefined || isFar
      ? { from: storedText(doc, from, firstInsertion(id)) }
      : { way, ...(merging.length > 0 && { from: stored(merging) }) };
  const wording = { rank, after, ...start, splices: stored(changes), hash: hashOf(to) };
  map.set(prefixOf(field) + stampOf({ peer, counter }), wording);
  for (const stamp of after) map.delete(prefixOf(field) + stamp);
}

/** Loro reads this many operations in little more time than one. */
const SPAN = 64;

/** Stands for the text that the first wording began with, as if it were one itself. */
const START = "start:";

const lost = (): never => {
  throw new RangeError("The wordings have no common beginning.");
};

/** The wordings that a document merged last. Its next edits and merges build on those. */
const lastMerged = new WeakMap<LoroDoc, ReadonlyMap<Stamp, string>>();

/** Reads wordings back, also those that later ones have replaced: the history keeps them all. */
class WordingHistory {
  private readonly known = new Map<Stamp, Wording>();
  /** What several wordings read as together, by their stamps. */
  private readonly merges: Map<string, string>;
  /** Wordings that began with what several read as together, by the stamps of those. */
  private readonly followers = new Map<string, Wording>();

  constructor(private readonly doc: LoroDoc) {
    this.merges = new Map(lastMerged.get(doc));
  }

  merged(latest: readonly Stamp[]): string {
    const together = [...latest].sort().join();
    const follower = this.followers.get(together);
    const text =
      this.merges.get(together) ?? (follower ? this.startOf(follower) : this.merge(latest));
    this.merges.set(together, text);
    return text;
  }

  private merge(latest: readonly Stamp[]): string {
    const timeOf = (stamp: Stamp) =>
      stamp.startsWith(START) ? 0 : this.doc.getChangeAt(idOf(stamp)).timestamp;
    const times = new Map(latest.map((stamp) => [stamp, timeOf(stamp)]));
    const inOrder = [...latest].sort(
      (a, b) => (times.get(a) ?? 0) - (times.get(b) ?? 0) || (a < b ? -1 : 1),
    );
    const [first = lost(), ...others] = inOrder;
    let text: string | undefined;
    for (const [i, next] of others.entries()) {
      // Read first, since the way to the others leads past it.
      const base = this.merged(this.parting(inOrder.slice(0, i + 1), next));
      text = mergeTexts(base, text ?? this.textOf(first), this.textOf(next));
    }
    return text ?? this.textOf(first);
  }

  private get(stamp: Stamp): Wording {
    if (!this.known.has(stamp)) this.readUpTo(idOf(stamp));
    const wording = this.known.get(stamp) ?? lost();
    const { after } = wording;
    if (after.length > 1) this.followers.set([...after].sort().join(), wording);
    return wording;
  }

  /** What a writer noted shortly before is likely to be asked for next. */
  private readUpTo({ peer, counter: last }: OpId): void {
    const counter = Math.max(0, last - SPAN + 1);
    const changes = this.doc.exportJsonInIdSpan({ peer, counter, length: last - counter + 1 });
    for (const { counter, content } of changes.flatMap(({ ops }) => ops)) {
      const wording = "value" in content && parse(content.value);
      if (wording) this.known.set(stampOf({ peer, counter }), wording);
    }
  }

  textOf(stamp: Stamp): string {
    const way: Splices[] = [];
    let [at, rank] = [stamp, Number.POSITIVE_INFINITY];
    while (!at.startsWith(START) && !this.merges.has(at)) {
      const { rank: next, after, from, splices } = this.get(at);
      if (next >= rank) return lost();
      rank = next;
      way.push(splices);
      if (Array.isArray(from)) way.push(from);
      at = Array.isArray(from) ? (after[0] ?? lost()) : START + this.read(from);
    }
    const text = way.reduceRight(
      (text, splices) => this.apply(splices, text),
      this.merges.get(at) ?? at.slice(START.length),
    );
    this.merges.set(stamp, text);
    return text;
  }

  /** The text that the wording began with. */
  private startOf({ after, from }: Wording): string {
    if (!Array.isArray(from)) return this.read(from);
    return this.apply(from, this.textOf(after[0] ?? lost()));
  }

  private apply(splices: Splices, text: string): string {
    return spliced(
      text,
      splices.map(([start, end, text]) => ({ start, end, text: this.read(text) })),
    );
  }

  private read(text: StoredText): string {
    return typeof text === "string" ? text : insertedText(this.doc, idOf(text.first), text.length);
  }

  /** The last wordings that both sides build on. */
  private parting(earlier: readonly Stamp[], next: Stamp): Stamp[] {
    const [EARLIER, NEXT, BOTH, PASSED] = [1, 2, 3, 4];
    const sides = new Map([...earlier.map((stamp) => [stamp, EARLIER] as const), [next, NEXT]]);
    const waiting = new Set(sides.keys());
    const rankOf = (stamp: Stamp) => (stamp.startsWith(START) ? 0 : this.get(stamp).rank);
    const found: Stamp[] = [];
    for (let steps = 0; [...waiting].some((stamp) => (sides.get(stamp) ?? 0) < PASSED); steps++) {
      if (steps > MAX_SEARCH) return lost();
      const at = [...waiting].reduce((a, b) => (rankOf(b) > rankOf(a) ? b : a));
      waiting.delete(at);
      let side = sides.get(at) ?? 0;
      if (side === BOTH) found.push(at);
      if (side >= BOTH) side = BOTH | PASSED;
      if (at.startsWith(START)) continue;
      const wording = this.get(at);
      const { after } = wording;
      for (const before of after.length > 0 ? after : [START + this.startOf(wording)]) {
        sides.set(before, (sides.get(before) ?? 0) | side);
        waiting.add(before);
      }
    }
    return found.length > 0 ? found : lost();
  }
}

/** What a writer made of the text, if that can be read back. */
function readBack(doc: LoroDoc, stamp: Stamp | undefined): string | undefined {
  try {
    return stamp && new WordingHistory(doc).textOf(stamp);
  } catch {
    return undefined;
  }
}

/** Builds that note no wordings write under shorter peer ids. */
const PEER_MARK = 1n << 56n;
export const newPeerId = () => BigInt(`0x${randomHex(7)}`) + PEER_MARK;
export const notesNone = (peer: PeerID) => BigInt(peer) < PEER_MARK;

/** Whether an earlier build has written to the text since. What it made of it then counts. */
function isWrittenSince(doc: LoroDoc, text: ContainerID, latest: readonly Stamp[]): boolean {
  const known = withHandle(doc.frontiersToVV(latest.map(idOf)), (version) => version.toJSON());
  const present = withHandle(doc.oplogVersion(), (version) => version.toJSON());
  return [...present].some(([peer, end]) => {
    const counter = known.get(peer) ?? 0;
    if (!notesNone(peer) || counter >= end) return false;
    return doc.getChangedContainersIn({ peer, counter }, end - counter).includes(text);
  });
}

/** How the latest wordings of a text merge, or undefined where Loro's own merge has to do. */
export function mergedWording(
  doc: LoroDoc,
  text: LoroText,
  latest: readonly Stamp[],
): string | undefined {
  try {
    if (isWrittenSince(doc, text.id, latest)) return undefined;
    const history = new WordingHistory(doc);
    const merged = history.merged(latest);
    const texts = new Map(latest.map((stamp) => [stamp, history.textOf(stamp)]));
    lastMerged.set(doc, texts);
    const versions = [...texts.values()];
    // Loro knows each character's author, which undo goes by, so its merge is left when it reads well.
    return isSoundMerge(text.toString(), merged, versions) ? undefined : merged;
  } catch {
    // The wordings come from other devices, and may be damaged.
    return undefined;
  }
}
