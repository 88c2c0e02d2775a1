// Loro merges characters, so what two people write at once can end as words, values or lines that
// nobody wrote. Each edit of a text is therefore noted as a wording: what its writer had before,
// and what they made of it. While a text has several latest ones, it reads as they merge.
import {
  type ContainerID,
  type LoroDoc,
  LoroList,
  type LoroMap,
  type LoroText,
  type OpId,
  type PeerID,
} from "loro-crdt";
import { randomHex } from "../ids";
import { hashOf } from "./fields";
import { withHandle } from "./handles";
import { idOf, type Stamp, stampOf } from "./origins";
import { insertedText } from "./text";
import { diffTexts, type Splice, spliced } from "./textDiff";
import { isSoundMerge } from "./textMerge";
import {
  blockOf,
  parseSequel,
  parseWording,
  STEP,
  type StoredText,
  WordingHistory,
} from "./WordingHistory";

/**
 * Now and then a wording holds its whole start, so that no long way leads to it: once the changes on the
 * way have come to this many times the size of the text.
 */
const LEAST_GAIN = 8;
/** Up to this length, a text takes no more than naming the operations that inserted it. */
const SHORT_TEXT = 50;

const prefixOf = (field: string) => `wording:${field}:`;
const sequelsOf = (field: string) => `wordings:${field}`;

/** Whether an item's stored fields hold several latest wordings of a text. */
export function hasSeveralWordings(stored: Record<string, unknown>, field: string): boolean {
  const sequels = stored[sequelsOf(field)];
  const [prefix, least] = [prefixOf(field), Array.isArray(sequels) ? 2 - sequels.length : 2];
  return Object.keys(stored).filter((name) => name.startsWith(prefix)).length >= least;
}

function withSequels<T>(map: LoroMap, field: string, use: (sequels: LoroList) => T): T | undefined {
  const sequels = map.get(sequelsOf(field));
  return sequels instanceof LoroList ? withHandle(sequels, use) : undefined;
}

/** The latest wordings of a text. */
export function latestWordings(map: LoroMap, field: string): Stamp[] {
  const prefix = prefixOf(field);
  const full = map.keys().filter((name) => name.startsWith(prefix));
  const sequels = withSequels(map, field, (list) =>
    Array.from({ length: list.length }, (_, i) => list.getIdAt(i)),
  );
  return [
    ...full.map((name) => name.slice(prefix.length)),
    ...(sequels ?? []).flatMap((id) => (id ? [stampOf(id)] : [])),
  ].sort();
}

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
  splices.reduce((sum, { text }) => sum + text.length, 0);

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
  const after = latestWordings(map, field);
  const isAsWritten = spliced(from, written) === to;
  const [last, other] = after;
  if (isAsWritten && last && !other && noteSequel(doc, map, field, last, from, to)) return;

  const history = new WordingHistory(doc, id);
  const known = after.map((stamp) => history.find(stamp));
  const rank = 1 + Math.max(0, ...known.map((wording) => wording?.rank ?? 0));
  const changes = isAsWritten ? written : diffTexts(from, to, () => false);
  const isUnchanged = known.length === 1 && known[0]?.hash === hashOf(from);
  const first = isUnchanged ? from : history.findText(after[0]);
  // What others wrote at the same time, and what an earlier build has written since.
  const merging = first === undefined ? [] : diffTexts(first, from, () => false);
  const way = (known[0]?.way ?? 0) + sizeOf(merging) + sizeOf(changes) + STEP;
  const isFar = way > LEAST_GAIN * from.length;

  const [peer, counter] = [doc.peerIdStr, nextCounter(doc)];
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
  withSequels(map, field, (sequels) => sequels.clear());
}

const nextCounter = (doc: LoroDoc) =>
  withHandle(doc.oplogVersion(), (version) => version.get(doc.peerIdStr) ?? 0);

/** Undefined if another device has stored anything else in their place. */
function ensureSequels(map: LoroMap, field: string): LoroList | undefined {
  try {
    return map.ensureMergeableList(sequelsOf(field));
  } catch {
    return undefined;
  }
}

/** Notes an edit by whoever made the last one, if the text was still as they had left it. */
function noteSequel(
  doc: LoroDoc,
  map: LoroMap,
  field: string,
  last: Stamp,
  from: string,
  to: string,
): boolean {
  const { peer, counter } = idOf(last);
  if (peer !== doc.peerIdStr || blockOf(counter) !== blockOf(nextCounter(doc) + 1)) return false;
  const whole = parseWording(map.get(prefixOf(field) + last));
  const [, hash] = withSequels(map, field, (sequels) => parseSequel(sequels.get(0))) ?? [];
  if ((whole?.hash ?? hash) !== hashOf(from)) return false;

  const sequels = ensureSequels(map, field);
  if (!sequels) return false;
  return withHandle(sequels, () => {
    sequels.insert(0, [nextCounter(doc) - counter, hashOf(to)]);
    if (whole) map.delete(prefixOf(field) + last);
    else sequels.delete(1, 1);
    return true;
  });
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
    const history = new WordingHistory(doc, text.id);
    const merged = history.merged(latest);
    const versions = history.textsOf(latest);
    // Loro knows each character's author, which undo goes by, so its merge is left when it reads well.
    return isSoundMerge(text.toString(), merged, versions) ? undefined : merged;
  } catch {
    // The wordings come from other devices, and may be damaged.
    return undefined;
  }
}
