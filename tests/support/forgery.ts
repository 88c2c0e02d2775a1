import { base64ToBytes, bytesToBase64 } from "@velmora/format";

const [P1, P2, P3, P4, P5] = [2654435761, 2246822519, 3266489917, 668265263, 374761393];
/** A Loro blob's checksum lies just before this offset, and covers all from it on. */
const BODY = 20;
/** "LORO", read as a little-endian number. */
const SEED = 0x4f524f4c;

const rotate = (value: number, bits: number) => (value << bits) | (value >>> (32 - bits));

function xxHash32(data: DataView): number {
  let at = 0;
  const word = () => {
    at += 4;
    return data.getUint32(at - 4, true);
  };
  let hash = SEED + P5;
  if (data.byteLength >= 16) {
    let lanes = [SEED + P1 + P2, SEED + P2, SEED, SEED - P1];
    while (at + 16 <= data.byteLength) {
      lanes = lanes.map((lane) => Math.imul(rotate(lane + Math.imul(word(), P2), 13), P1));
    }
    hash = [1, 7, 12, 18].reduce((sum, bits, i) => sum + rotate(lanes[i] ?? 0, bits), 0);
  }
  hash += data.byteLength;
  while (at + 4 <= data.byteLength) hash = Math.imul(rotate(hash + Math.imul(word(), P3), 17), P4);
  for (; at < data.byteLength; at++) {
    hash = Math.imul(rotate(hash + Math.imul(data.getUint8(at), P5), 11), P1);
  }
  hash = Math.imul(hash ^ (hash >>> 15), P2);
  hash = Math.imul(hash ^ (hash >>> 13), P3);
  return hash ^ (hash >>> 16);
}

/** Every copy of a Loro blob that has one bit flipped, under a checksum that fits. */
export function* forgeriesOf(base64: string): Generator<string> {
  const original = base64ToBytes(base64);
  for (let bit = BODY * 8; bit < original.length * 8; bit++) {
    const bytes = Uint8Array.from(original);
    const view = new DataView(bytes.buffer);
    view.setUint8(bit >> 3, view.getUint8(bit >> 3) ^ (1 << (bit & 7)));
    view.setInt32(BODY - 4, xxHash32(new DataView(bytes.buffer, BODY)), true);
    yield bytesToBase64(bytes);
  }
}
