import { base64ToBytes, utf8ByteLength } from "@velmora/format";
import { binarySlicesOf, inTurns } from "@velmora/platform/bytes";
import { giveTurn } from "@velmora/platform/turn";

const CHUNK_UNITS = 8192;

function decodeWithoutStrays(text: string): Uint8Array {
  const base64 = text.replace(/[^A-Za-z0-9+/=]/g, "");
  return base64 ? base64ToBytes(base64) : new Uint8Array();
}

/** Decodes the sequences that begin before `end`, and answers them with the bytes that are left. */
function decodeSequences(binary: string, end: number): [text: string, rest: string] {
  let cursor = 0;
  const withContinuations = (lead: number, count: number) => {
    let value = lead;
    for (let taken = 0; taken < count; taken++)
      value = (value << 6) | (binary.charCodeAt(cursor++) & 0x3f);
    return value;
  };

  let result = "";
  const units: number[] = [];
  while (cursor < end) {
    const lead = binary.charCodeAt(cursor++);
    if (lead < 0x80) units.push(lead);
    else if ((lead & 0xe0) === 0xc0) units.push(withContinuations(lead & 0x1f, 1));
    else if ((lead & 0xf0) === 0xe0) units.push(withContinuations(lead & 0x0f, 2));
    else {
      const point = withContinuations(lead & 0x07, 3) - 0x10000;
      units.push(0xd800 + ((point >> 10) & 0x3ff), 0xdc00 + (point & 0x3ff));
    }
    if (units.length >= CHUNK_UNITS) result += String.fromCharCode(...units.splice(0));
  }
  return [result + String.fromCharCode(...units), binary.slice(cursor)];
}

/** The text of a file piece by piece, so that a reader may stop after the first. */
export function* textPiecesOf(base64: string): Generator<string> {
  let rest = "";
  for (const slice of binarySlicesOf(base64, decodeWithoutStrays)) {
    const binary = rest + slice;
    // Most of a backup is ASCII, which is its own text. Other sequences may go on in the next slice.
    const isAscii = utf8ByteLength(binary) === binary.length;
    const [text, left] = isAscii ? [binary, ""] : decodeSequences(binary, binary.length - 3);
    rest = left;
    yield text;
  }
  yield decodeSequences(rest, rest.length)[0];
}

/**
 * Reads a file's text without judging it: malformed sequences give some character, never an error,
 * and a byte-order mark stays. Raises only when the base64 itself is broken.
 */
export function decodeUtf8FromBase64(base64: string): string {
  return [...textPiecesOf(base64)].join("");
}

/** The same for a file that may be large. The caller gets a fresh turn in which to parse it. */
export async function decodeUtf8FromBase64Async(base64: string): Promise<string> {
  const text = (await inTurns(textPiecesOf(base64), (piece) => piece)).join("");
  await giveTurn();
  return text;
}
