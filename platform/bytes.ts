// Conversions of megabytes. Hermes interprets every loop, so the work goes to its built-ins, a slice
// at a time. A "binary" text holds one byte in each character, as `atob` and `btoa` have it.
import { base64ToBytes, concatBytes, plainBase64ToBinary, utf8SlicesOf } from "@velmora/format";
import { digestOf } from "@velmora/platform/digest";
import { giveTurn } from "@velmora/platform/turn";

declare function btoa(binary: string): string;

const SLICE_CHARS = 64 * 1024;
/** Whole groups of three, and few enough to be the arguments of one call. */
const SLICE_BYTES = 3 * 2048;

function* binaryOf(bytes: Uint8Array): Generator<string> {
  for (let at = 0; at < bytes.length; at += SLICE_BYTES) {
    yield Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + SLICE_BYTES));
  }
}

/** From the first slice that is not plain base64, `decodeRest` takes over, or refuses the text. */
export function* binarySlicesOf(base64: string, decodeRest: (rest: string) => Uint8Array) {
  for (let at = 0; at < base64.length; at += SLICE_CHARS) {
    const end = at + SLICE_CHARS;
    const slice = base64.slice(at, end);
    const isPaddedEarly = end < base64.length && slice.endsWith("=");
    const binary = isPaddedEarly ? undefined : plainBase64ToBinary(slice);
    if (binary === undefined) return yield* binaryOf(decodeRest(base64.slice(at)));
    yield binary;
  }
}

/** Runs the steps to their end, and gives the thread its turns between them. */
export async function inTurns<Part, Result>(steps: Iterable<Part>, keep: (part: Part) => Result) {
  const results: Result[] = [];
  await giveTurn();
  for (const part of steps) {
    results.push(keep(part));
    await giveTurn();
  }
  return results;
}

function bytesOf(binary: string): Uint8Array {
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

/** Gives and refuses what `base64ToBytes` does. */
export async function base64ToBytesAsync(base64: string): Promise<Uint8Array<ArrayBuffer>> {
  const decodeRest = (rest: string) => (rest.trim() ? base64ToBytes(rest) : new Uint8Array());
  const parts = await inTurns(binarySlicesOf(base64, decodeRest), bytesOf);
  return parts.length > 0 ? concatBytes(parts) : base64ToBytes(base64);
}

export async function bytesToBase64Async(bytes: Uint8Array): Promise<string> {
  return (await inTurns(binaryOf(bytes), (binary) => btoa(binary))).join("");
}

/** The UTF-8 of the pieces of one text. */
export async function utf8BytesAsync(pieces: readonly string[]): Promise<Uint8Array> {
  const slices: Uint8Array[] = [];
  for (const piece of pieces)
    slices.push(...(await inTurns(utf8SlicesOf(piece), (slice) => slice)));
  const whole = new Uint8Array(slices.reduce((length, slice) => length + slice.length, 0));
  let offset = 0;
  await inTurns(slices, (slice) => {
    whole.set(slice, offset);
    offset += slice.length;
  });
  return whole;
}

/** The SHA-256 of the bytes that the text stands for. */
export async function digestOfBase64(base64: string): Promise<string> {
  return digestOf(await base64ToBytesAsync(base64));
}
