// Editing a Loro text, and taking an edit back by the identity of its characters.
import {
  Cursor,
  type IdSpan,
  type JsonOp,
  type LoroDoc,
  type LoroText,
  type OpId,
} from "loro-crdt";
import { withHandle } from "./handles";
import { type Origins, type Stamp, stampOf } from "./origins";
import { diffTexts, type Splice, spliced } from "./textDiff";
import { revertChange } from "./textMerge";
import { hasNewValue } from "./values";

/** What one splice did. Stamps count UTF-16 units, so both halves of a pair have the same. */
export interface TextEdit {
  added: Stamp[];
  removed: Stamp[];
  removedText: string;
  /** The characters that stood on either side. */
  left: Stamp | undefined;
  right: Stamp | undefined;
  /** An encoded cursor at the first removed character, whose place Loro never forgets. */
  grave: Uint8Array | undefined;
}

/** Longer stretches are first tried as one insertion: Loro is slow to name a character in those. */
const SHORT_STRETCH = 64;

function stampsFrom({ peer, counter }: OpId, text: string): Stamp[] {
  return [...text].flatMap((character, i) =>
    Array<Stamp>(character.length).fill(stampOf({ peer, counter: counter + i })),
  );
}

export const operationsIn = (doc: LoroDoc, span: IdSpan): JsonOp[] =>
  doc.exportJsonInIdSpan(span).flatMap((change) => change.ops);

/** The characters that the first operation and those behind it have inserted. */
export function insertedText(doc: LoroDoc, first: OpId, length: number): string {
  const written = operationsIn(doc, { ...first, length });
  return written.map(({ content }) => ("text" in content ? content.text : "")).join("");
}

/** Carries operations out that were written to a text one after another. */
export function replayed(text: string, written: readonly JsonOp[]): string {
  const insertedBy = ({ content }: JsonOp) => ("text" in content ? content.text : "");
  // Loro counts a surrogate pair as one character. Taking a long text apart is slow, and seldom needed.
  const hasPairs = /[\ud800-\udbff]/.test(text + written.map(insertedBy).join(""));
  const characters = hasPairs ? [...text] : undefined;
  let changed = text;
  for (const operation of written) {
    const { content } = operation;
    if (!("pos" in content)) continue;
    // Deleting backwards gives a negative length, behind the last character's place.
    const length = "len" in content ? content.len : 0;
    const start = length < 0 ? content.pos + length + 1 : content.pos;
    const [count, inserted] = [Math.abs(length), insertedBy(operation)];
    if (characters) characters.splice(start, count, ...inserted);
    else changed = changed.slice(0, start) + inserted + changed.slice(start + count);
  }
  return characters?.join("") ?? changed;
}

/** Finds what the edits removed in what was written, so that earlier steps know it again. */
function noteRestored(
  written: string,
  stamps: readonly Stamp[],
  edits: readonly TextEdit[],
  origins: Origins,
): void {
  let start = 0;
  for (const line of written.split("\n")) {
    for (const { removed, removedText } of line ? edits : []) {
      const from = removedText.indexOf(line);
      if (from < 0) continue;
      for (let i = 0; i < line.length; i++) {
        const [stamp, earlier] = [stamps[start + i], removed[from + i]];
        if (stamp && earlier) origins.noteRestored(stamp, earlier);
      }
      break;
    }
    start += line.length + 1;
  }
}

/** Writes to one text, once. */
export class TextWriter {
  private readonly value: string;
  /** What was written, as changes of the text that was there. */
  splices: readonly Splice[] = [];

  constructor(
    private readonly doc: LoroDoc,
    private readonly text: LoroText,
    /** It was just rewritten to read as its wordings merge, so its characters have new authors. */
    private readonly isRepaired = false,
  ) {
    this.value = text.toString();
  }

  /** Writes the value as an edit of what is there, so that edits elsewhere in it merge. */
  write(value: string): TextEdit[] {
    // Loro stores half a pair as the replacement character.
    return this.apply(this.spliceTo(value.replace(/\p{Cs}/gu, "\ufffd")));
  }

  private spliceTo(value: string): Splice[] {
    const isSeam = (index: number) => {
      const { peer, counter } = this.idAt(index - 1);
      return stampOf({ peer, counter: counter + 1 }) !== stampOf(this.idAt(index));
    };
    return diffTexts(this.value, value, isSeam);
  }

  /** Takes the edits back that turned `before` into `after`, and leaves what others made of them. */
  revert(edits: readonly TextEdit[], origins: Origins, before: string, after: string): TextEdit[] {
    const stamps = this.stampsIn(0, this.value.length).map((stamp) => origins.of(stamp));
    const present = new Set(stamps);
    // Whoever has replaced all that an edit put in place of something else meant their own text.
    const standing = edits.filter(
      ({ added }) =>
        this.isRepaired ||
        added.length === 0 ||
        added.some((stamp) => present.has(origins.of(stamp))),
    );
    if (standing.length === 0) return [];
    const hasLines = [before, after, this.value].some((text) => text.includes("\n"));
    if (!this.isRepaired && (this.value === after || !hasLines)) {
      const done = this.revertCharacters(standing, origins, stamps, before, after);
      if (done) return done;
    }
    // Lines may have been moved or deleted since, so a place between characters means little.
    const splices = this.spliceTo(revertChange(before, after, this.value));
    const done = this.apply(splices);
    splices.forEach(({ text }, i) => {
      noteRestored(text, done[i]?.added ?? [], standing, origins);
    });
    return done;
  }

  /**
   * Removes what is left of the characters that the edits added, and restores those they removed.
   * Does nothing if that would join two values into one, or leave part of the latest edit.
   */
  private revertCharacters(
    edits: readonly TextEdit[],
    origins: Origins,
    stamps: Stamp[],
    before: string,
    after: string,
  ): TextEdit[] | undefined {
    const added = new Set(edits.flatMap((edit) => edit.added.map((stamp) => origins.of(stamp))));
    const restoredAt = this.placesOf(edits, stamps, origins);
    const isAdded = (index: number) => added.has(stamps[index] ?? "");

    const splices: (Splice & { restores: Stamp[] })[] = [];
    for (let index = 0; index <= stamps.length; index++) {
      if (!isAdded(index) && !restoredAt.has(index)) continue;
      let splice = splices.at(-1);
      if (splice?.end !== index) {
        splice = { start: index, end: index, text: "", restores: [] };
        splices.push(splice);
      }
      for (const { removed, removedText } of restoredAt.get(index) ?? []) {
        splice.text += removedText;
        splice.restores = splice.restores.concat(removed);
      }
      if (isAdded(index)) splice.end++;
    }

    const reverted = spliced(this.value, splices);
    if (this.value === after && reverted !== before) return undefined;
    if (hasNewValue(reverted, [before, this.value])) return undefined;
    const done = this.apply(splices);
    splices.forEach(({ restores }, i) => {
      done[i]?.added.forEach((stamp, unit) => {
        origins.noteRestored(stamp, restores[unit] ?? stamp);
      });
    });
    return done;
  }

  /** The edits that removed something, by the index where that belongs now. */
  private placesOf(edits: readonly TextEdit[], stamps: Stamp[], origins: Origins) {
    const starts = new Map<Stamp, number>();
    stamps.forEach((stamp, index) => {
      if (!starts.has(stamp)) starts.set(stamp, index);
    });
    const before = (stamp?: Stamp) => (stamp ? starts.get(origins.of(stamp)) : undefined);
    const behind = (stamp?: Stamp) => {
      const index = before(stamp);
      return index === undefined ? index : index + (stamps[index + 1] === stamps[index] ? 2 : 1);
    };

    const places = new Map<number, TextEdit[]>();
    for (const edit of edits) {
      const { added, left, right, grave } = edit;
      if (!grave) continue;
      const place = before(added[0]) ?? behind(left) ?? before(right) ?? this.indexOf(grave);
      places.set(place, [...(places.get(place) ?? []), edit]);
    }
    return places;
  }

  private indexOf(grave: Uint8Array): number {
    const found = withHandle(Cursor.decode(grave), (cursor) => this.doc.getCursorPos(cursor));
    found?.update?.free();
    return Math.min(found?.offset ?? 0, this.value.length);
  }

  private apply(splices: readonly Splice[]): TextEdit[] {
    const { text, value } = this;
    this.splices = splices;
    const stampAt = (index: number) => (value[index] ? stampOf(this.idAt(index)) : undefined);
    const edits = splices.map(({ start, end }) => ({
      removed: this.stampsIn(start, end),
      removedText: value.slice(start, end),
      left: stampAt(start - 1),
      right: stampAt(end),
      grave: end > start ? withHandle(this.cursorAt(start), (at) => at.encode()) : undefined,
    }));
    let shift = 0;
    const added = splices.map(({ start, end, text: inserted }) => {
      const index = start + shift;
      shift += inserted.length - (end - start);
      if (end > start) text.delete(index, end - start);
      if (!inserted) return [];
      text.insert(index, inserted);
      return stampsFrom(this.idAt(index), inserted);
    });
    return edits.map((edit, i) => ({ ...edit, added: added[i] ?? [] }));
  }

  private stampsIn(start: number, end: number): Stamp[] {
    if (end - start <= SHORT_STRETCH) {
      return Array.from({ length: end - start }, (_, i) => stampOf(this.idAt(start + i)));
    }
    const [first, stretch] = [this.idAt(start), this.value.slice(start, end)];
    if (this.isOneInsertion(first, this.idAt(end - 1), stretch)) return stampsFrom(first, stretch);
    const middle = (start + end) >> 1;
    return this.stampsIn(start, middle).concat(this.stampsIn(middle, end));
  }

  private isOneInsertion(first: OpId, last: OpId, stretch: string): boolean {
    const length = last.counter - first.counter + 1;
    if (first.peer !== last.peer || length !== [...stretch].length) return false;
    return insertedText(this.doc, first, length) === stretch;
  }

  private idAt(index: number): OpId {
    const id = withHandle(this.cursorAt(index), (cursor) => cursor.pos());
    if (!id) throw new RangeError(`No character at ${index}.`);
    return id;
  }

  /** Loro has no cursor inside a surrogate pair. */
  private cursorAt(index: number): Cursor {
    const cursor = this.text.getCursor(index) ?? this.text.getCursor(index - 1);
    if (!cursor) throw new RangeError(`No character at ${index}.`);
    return cursor;
  }
}
