// Loro merges characters, so what two people write at once can end as words, values or lines that
// nobody wrote. Each edit of a text is therefore noted as a wording: what its writer had before,
// and what they made of it. While a text has several latest ones, it reads as they merge.
import type { ContainerID, LoroDoc, LoroMap, LoroText, OpId, PeerID } from "loro-crdt";
import * as v from "valibot";
import { randomHex } from "../ids";
import { hashOf } from "./fields";
import { withHandle } from "./handles";
import { idOf, type Stamp, stampOf } from "./origins";
import { diffTexts, spliced } from "./textDiff";
import { isSoundMerge, mergeTexts } from "./textMerge";

// Earlier builds skip fields that hold no text, also when they compare an item with what it was.
const WordingSchema = v.object({
  /** One more than the highest among those that it followed. */
  rank: v.number(),
  /** The latest wordings that its writer knew. */
  after: v.array(v.string()),
  /** The text that it began with, unless that is the only one in `after`. */
  from: v.optional(v.string()),
  /** The size of all changes since the last wording with such a text, this one's included. */
  way: v.optional(v.number()),
  splices: v.array(v.strictTuple([v.number(), v.number(), v.string()])),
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

/** Notes an edit that has just been written to the text. */
export function noteWording(doc: LoroDoc, map: LoroMap, field: string, from: string, to: string) {
  const after = latestWordings(map.keys(), field).sort();
  const known = after.map((stamp) => parse(map.get(prefixOf(field) + stamp)));
  const rank = 1 + Math.max(0, ...known.map((wording) => wording?.rank ?? 0));
  const changes = diffTexts(from, to, () => false);
  const splices = changes.map(({ start, end, text }) => [start, end, text]);
  const size = changes.reduce((sum, { start, end, text }) => sum + end - start + text.length, STEP);
  const way = (known[0]?.way ?? 0) + size;
  const isFar = way > Math.min(LEAST_GAIN * from.length, LONGEST_WAY) && rank % MAX_STEPS === 0;
  const follows = known.length === 1 && known[0]?.hash === hashOf(from) && !isFar;
  const start = follows ? { way } : { from };
  const wording = { rank, after, ...start, splices, hash: hashOf(to) };

  for (const stamp of after) map.delete(prefixOf(field) + stamp);
  const peer = doc.peerIdStr;
  const counter = withHandle(doc.oplogVersion(), (version) => version.get(peer) ?? 0);
  map.set(prefixOf(field) + stampOf({ peer, counter }), wording);
}

/** Loro reads this many operations in little more time than one. */
const SPAN = 64;

/** Stands for the text that the first wording began with, as if it were one itself. */
const START = "start:";

const lost = (): never => {
  throw new RangeError("The wordings have no common beginning.");
};

/** Reads wordings back, also those that later ones have replaced: the history keeps them all. */
class WordingHistory {
  private readonly known = new Map<Stamp, Wording>();
  /** What several wordings read as together, by their stamps. */
  private readonly merges = new Map<string, string>();

  constructor(private readonly doc: LoroDoc) {}

  merged(latest: readonly Stamp[]): string {
    const together = [...latest].sort().join();
    const text = this.merges.get(together) ?? this.merge(latest);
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
    const { after, from } = wording;
    if (after.length > 1 && from !== undefined) this.merges.set([...after].sort().join(), from);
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
    const way: Wording[] = [];
    let at = stamp;
    while (!at.startsWith(START) && !this.merges.has(at)) {
      const wording = this.get(at);
      if (wording.rank >= (way.at(-1)?.rank ?? Number.POSITIVE_INFINITY)) return lost();
      way.push(wording);
      at = wording.from === undefined ? (wording.after[0] ?? lost()) : START + wording.from;
    }
    const text = way.reduceRight(
      (text, { splices }) =>
        spliced(
          text,
          splices.map(([start, end, text]) => ({ start, end, text })),
        ),
      this.merges.get(at) ?? at.slice(START.length),
    );
    this.merges.set(stamp, text);
    return text;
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
      const { after, from } = this.get(at);
      for (const before of after.length > 0 ? after : [START + (from ?? "")]) {
        sides.set(before, (sides.get(before) ?? 0) | side);
        waiting.add(before);
      }
    }
    return found.length > 0 ? found : lost();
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
    const versions = latest.map((stamp) => history.textOf(stamp));
    // Loro knows each character's author, which undo goes by, so its merge is left when it reads well.
    return isSoundMerge(text.toString(), merged, versions) ? undefined : merged;
  } catch {
    // The wordings come from other devices, and may be damaged.
    return undefined;
  }
}
