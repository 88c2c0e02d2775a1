import { base64ToBytes, bytesToBase64 } from "@velmora/format";
import { decodeImportBlobMeta, type LoroDoc, type PeerID, VersionVector } from "loro-crdt";
import { refuse, refuseDamaged } from "../refuse";

export function decodeBlob(base64: string): Uint8Array {
  try {
    return base64ToBytes(base64);
  } catch (failure) {
    return refuseDamaged(failure);
  }
}

function varint(value: bigint): number[] {
  const bytes: number[] = [];
  let rest = value;
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128);
  return [...bytes, Number(rest)];
}

/**
 * Loro's own encoding (a count, then each peer and its zigzag counter, as varints), but sorted by
 * peer: Loro writes in hash order, so equal versions can differ, and callers compare the texts.
 */
export function encodeVersion(doc: LoroDoc): string {
  const entries = [...doc.oplogVersion().toJSON()]
    .map(([peer, counter]) => [BigInt(peer), BigInt(counter) * 2n] as const)
    .sort(([a], [b]) => (a < b ? -1 : 1));
  return bytesToBase64(
    Uint8Array.from([BigInt(entries.length), ...entries.flat()].flatMap(varint)),
  );
}

function decodeVersion(base64: string): VersionVector {
  try {
    return VersionVector.decode(base64ToBytes(base64));
  } catch {
    return refuse("UPDATE_INVALID", "云端的版本信息无法读取，请稍后重试。");
  }
}

/** The update that brings the remote version up to this one; empty when it lacks nothing. */
export function deltaSince(doc: LoroDoc, remoteVersionBase64: string): string {
  const from = decodeVersion(remoteVersionBase64);
  const order = doc.oplogVersion().compare(from);
  if (order !== undefined && order <= 0) return "";
  return bytesToBase64(doc.export({ mode: "update", from }));
}

/** Whether a document holds changes that the other lacks. */
export function hasMoreThan(doc: LoroDoc, other: LoroDoc): boolean {
  const order = doc.oplogVersion().compare(other.oplogVersion());
  return order === undefined || order > 0;
}

/** Whether the blob builds on something that the version lacks. */
export function comesTooEarly(blob: Uint8Array, version: VersionVector): boolean {
  const { startFrontiers, partialStartVersionVector: start } = decodeImportBlobMeta(blob, true);
  const held = (peer: PeerID) => version.get(peer) ?? 0;
  return (
    startFrontiers.some(({ peer, counter }) => held(peer) <= counter) ||
    [...start.toJSON()].some(([peer, counter]) => held(peer) < counter)
  );
}

/** A time, in milliseconds, at or after which the document was last changed. */
export function changedNoEarlierThan(doc: LoroDoc): number {
  return Math.max(0, ...doc.frontiers().map((id) => doc.getChangeAt(id).timestamp)) * 1000;
}
