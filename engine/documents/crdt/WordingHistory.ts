// Reads back what was noted of each edit of a text, also after later edits have taken its place.
import type { ContainerID, JsonOp, LoroDoc, OpId } from "loro-crdt";
import * as v from "valibot";
import { idOf, type Stamp, stampOf } from "./origins";
import { insertedText, operationsIn, replayed } from "./text";
import { spliced } from "./textDiff";
import { mergeTexts } from "./textMerge";

/** A long text is not stored once more. The operations that inserted it stand for it. */
const InsertionSchema = v.object({ first: v.string(), length: v.number() });
const TextSchema = v.union([v.string(), InsertionSchema]);
export type StoredText = v.InferOutput<typeof TextSchema>;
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
  /** Roughly what all changes have added since the last wording that began with a text, this one's included. */
  way: v.optional(v.number(), 0),
  splices: SplicesSchema,
  /** Tells whether the text is still as it left it. */
  hash: v.number(),
});
type Wording = v.InferOutput<typeof WordingSchema>;

/**
 * A writer who goes on notes only how many operations ago their last wording was, and the hash. What they
 * wrote to the text since then tells the rest. The first wording in each block of operations is whole.
 */
const SequelSchema = v.strictTuple([v.pipe(v.number(), v.minValue(1)), v.number()]);
/** Part of the format. Loro reads this many operations in little more time than one. */
const BLOCK = 256;
export const blockOf = (counter: number) => Math.floor(counter / BLOCK);

function parse<S extends v.GenericSchema>(schema: S, value: unknown) {
  const parsed = v.safeParse(schema, value);
  return parsed.success ? parsed.output : undefined;
}
export const parseWording = (value: unknown) => parse(WordingSchema, value);
export const parseSequel = (value: unknown) => parse(SequelSchema, value);

/** What a change takes beside its own characters, in characters. */
export const STEP = 20;
/** Two wordings that parted further back stay as Loro has merged them. */
const MAX_SEARCH = 2000;

/** A sequel is read as the wording that it stands for. */
interface ReadWording extends Wording {
  /** All operations since the one before, also those on other texts. */
  written?: readonly JsonOp[];
}

/** Stands for the text that the first wording began with, as if it were one itself. */
const START = "start:";

const lost = (): never => {
  throw new RangeError("The wordings have no common beginning.");
};

/** The texts that a document merged last. */
const lastMerged = new WeakMap<LoroDoc, ReadonlyMap<Stamp, string>>();
/** The wordings that it read last. They never change, and one block holds those of many texts. */
const lastRead = new WeakMap<LoroDoc, Map<Stamp, ReadWording>>();
const MOST_KEPT = 1000;

export class WordingHistory {
  private readonly known: Map<Stamp, ReadWording>;
  /** The first operations of the blocks that were read. Damaged data can name many wordings that are none. */
  private readonly visited = new Set<Stamp>();
  /** What several wordings read as together, by their stamps. */
  private readonly merges: Map<string, string>;
  /** Wordings that began with what several read as together, by the stamps of those. */
  private readonly followers = new Map<string, Wording>();

  constructor(
    private readonly doc: LoroDoc,
    private readonly text: ContainerID,
  ) {
    this.merges = new Map(lastMerged.get(doc));
    const kept = lastRead.get(doc);
    this.known = kept && kept.size < MOST_KEPT ? kept : new Map();
    lastRead.set(doc, this.known);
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

  find(stamp: Stamp): Wording | undefined {
    try {
      return this.get(stamp);
    } catch {
      return undefined;
    }
  }

  /** What a writer made of the text, if that can be read back. */
  findText(stamp: Stamp | undefined): string | undefined {
    try {
      return stamp && this.textOf(stamp);
    } catch {
      return undefined;
    }
  }

  private get(stamp: Stamp): ReadWording {
    if (!this.known.has(stamp)) this.readBlock(idOf(stamp));
    const wording = this.known.get(stamp) ?? lost();
    const { after } = wording;
    if (after.length > 1) this.followers.set([...after].sort().join(), wording);
    return wording;
  }

  /** What a writer noted shortly before or after is likely to be asked for next. */
  private readBlock({ peer, counter: wanted }: OpId): void {
    const first = { peer, counter: blockOf(wanted) * BLOCK };
    if (this.visited.has(stampOf(first))) return;
    this.visited.add(stampOf(first));
    const operations = operationsIn(this.doc, { ...first, length: BLOCK });
    for (const { counter, content } of operations) {
      const value = "value" in content ? content.value : undefined;
      const id = { peer, counter };
      const wording = parseWording(value) ?? this.readSequel(id, value, operations);
      if (wording) this.known.set(stampOf(id), wording);
    }
  }

  private readSequel(
    { peer, counter }: OpId,
    inserted: unknown,
    block: readonly JsonOp[],
  ): ReadWording | undefined {
    const sequel = Array.isArray(inserted) ? parseSequel(inserted[0]) : undefined;
    if (!sequel) return undefined;
    const [distance, hash] = sequel;
    const last = counter - distance;
    const before = stampOf({ peer, counter: last });
    const [known, start] = [this.known.get(before), block.findIndex((op) => op.counter === last)];
    if (!known || start < 0) return undefined;
    const written = block.slice(start).filter((op) => op.counter < counter);
    const [rank, way] = [known.rank + 1, known.way + distance + STEP];
    return { rank, after: [before], from: [], way, splices: [], hash, written };
  }

  textOf(stamp: Stamp): string {
    const way: ReadWording[] = [];
    let [at, rank] = [stamp, Number.POSITIVE_INFINITY];
    while (!at.startsWith(START) && !this.merges.has(at)) {
      const wording = this.get(at);
      const { after, from } = wording;
      if (wording.rank >= rank) return lost();
      rank = wording.rank;
      way.push(wording);
      at = Array.isArray(from) ? (after[0] ?? lost()) : START + this.read(from);
    }
    let text = this.merges.get(at) ?? at.slice(START.length);
    let operations: JsonOp[] = [];
    for (const { from, splices, written } of way.reverse()) {
      if (written) {
        operations.push(...written.filter(({ container }) => container === this.text));
        continue;
      }
      text = replayed(text, operations);
      operations = [];
      text = this.apply(splices, Array.isArray(from) ? this.apply(from, text) : text);
    }
    text = replayed(text, operations);
    this.merges.set(stamp, text);
    return text;
  }

  /** The next edits and merges are likely to build on the texts. */
  textsOf(latest: readonly Stamp[]): string[] {
    const texts = new Map(latest.map((stamp) => [stamp, this.textOf(stamp)]));
    lastMerged.set(this.doc, texts);
    return [...texts.values()];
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
