import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { strFromU8, strToU8 } from "fflate";

declare function atob(base64: string): string;

const ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
const PADDING = "=".charCodeAt(0);
const SEXTET_TO_CODE = Uint8Array.from(ALPHABET, (character) => character.charCodeAt(0));
const CODE_TO_SEXTET = Int8Array.from({ length: 128 }, (_, code) =>
  ALPHABET.indexOf(String.fromCharCode(code)),
);

const ASCII_WHITESPACE = [..." \n\r\t\f\v"];
const SLICE_UNITS = 256 * 1024;

/** Images run to many megabytes, over which Hermes is slow with a pattern and quick with a search. */
export function stripWhitespace(text: string): string {
  const mayHaveAny =
    ASCII_WHITESPACE.some((blank) => text.includes(blank)) || utf8ByteLength(text) > text.length;
  return mayHaveAny ? text.replace(/\s+/g, "") : text;
}

function paddingOf(base64: string): number {
  if (base64.endsWith("==")) return 2;
  return base64.endsWith("=") ? 1 : 0;
}

/**
 * A text with one byte in each character. Nothing unless the base64 is plain: `atob` also takes
 * blanks and missing padding.
 */
export function plainBase64ToBinary(base64: string): string | undefined {
  try {
    const binary = atob(base64);
    return binary.length === (base64.length / 4) * 3 - paddingOf(base64) ? binary : undefined;
  } catch {
    return undefined;
  }
}

/** Recent web views have this built in, and every start decodes the engine and each snapshot. */
function builtInFromBase64(base64: string): Uint8Array<ArrayBuffer> | undefined {
  if (!("fromBase64" in Uint8Array && typeof Uint8Array.fromBase64 === "function"))
    return undefined;
  try {
    const bytes = Uint8Array.fromBase64(base64, { lastChunkHandling: "strict" });
    return bytes.length > 0 ? bytes : undefined;
  } catch {
    return undefined;
  }
}

export function base64ToBytes(text: string): Uint8Array<ArrayBuffer> {
  const decoded = builtInFromBase64(text);
  if (decoded) return decoded;
  const base64 = stripWhitespace(text);
  if (base64.length === 0 || base64.length % 4 !== 0) throw new Error("无效的 Base64 字节序列。");

  const sextetAt = (index: number): number => {
    const code = base64.charCodeAt(index);
    const sextet = code === PADDING && index % 4 >= 2 ? 0 : (CODE_TO_SEXTET[code] ?? -1);
    if (sextet < 0) throw new Error("无效的 Base64 字符。");
    return sextet;
  };

  // A typed array ignores the writes that padding pushes past its end.
  const bytes = new Uint8Array((base64.length / 4) * 3 - paddingOf(base64));
  for (let from = 0, to = 0; from < base64.length; from += 4, to += 3) {
    const group =
      (sextetAt(from) << 18) |
      (sextetAt(from + 1) << 12) |
      (sextetAt(from + 2) << 6) |
      sextetAt(from + 3);
    bytes[to] = group >> 16;
    bytes[to + 1] = group >> 8;
    bytes[to + 2] = group;
  }
  return bytes;
}

export function bytesToBase64(bytes: Uint8Array): string {
  // Recent web views have this built in, and every edit encodes a whole snapshot.
  if ("toBase64" in bytes && typeof bytes.toBase64 === "function") return bytes.toBase64();
  const codes = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
  const codeOf = (sextet: number) => SEXTET_TO_CODE[sextet & 63] ?? PADDING;
  for (let from = 0, to = 0; from < bytes.length; from += 3, to += 4) {
    const group =
      ((bytes[from] ?? 0) << 16) | ((bytes[from + 1] ?? 0) << 8) | (bytes[from + 2] ?? 0);
    codes[to] = codeOf(group >> 18);
    codes[to + 1] = codeOf(group >> 12);
    codes[to + 2] = from + 1 < bytes.length ? codeOf(group >> 6) : PADDING;
    codes[to + 3] = from + 2 < bytes.length ? codeOf(group) : PADDING;
  }
  return decodeUtf8(codes);
}

/** The number of bytes that the text decodes to, without checking it. */
export function estimateBase64ByteLength(text: string): number {
  const base64 = stripWhitespace(text);
  return Math.max(0, Math.floor((base64.length * 3) / 4) - paddingOf(base64));
}

export function concatBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    whole.set(part, offset);
    offset += part.length;
  }
  return whole;
}

export function sha256Hex(bytes: Uint8Array): string {
  return bytesToHex(sha256(bytes));
}

export function utf8Bytes(text: string): Uint8Array<ArrayBuffer> {
  return strToU8(text);
}

/** For a text that may be a whole backup. No slice ends inside a character. */
export function* utf8SlicesOf(text: string): Generator<Uint8Array> {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + SLICE_UNITS;
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end++;
    yield utf8Bytes(text.slice(start, end));
  }
}

/** A lone surrogate counts 3. */
export function utf8ByteLength(text: string): number {
  let length = 0;
  for (const slice of utf8SlicesOf(text)) length += slice.length;
  return length;
}

export function decodeUtf8(bytes: Uint8Array): string {
  return strFromU8(bytes);
}

export function buildAssetDataUri(mimeType: string, bytesBase64: string): string {
  return `data:${mimeType};base64,${bytesBase64}`;
}

const IMAGE_MIME_TYPES = [
  [".jpg", "image/jpeg"],
  [".jpeg", "image/jpeg"],
  [".webp", "image/webp"],
  [".gif", "image/gif"],
  [".svg", "image/svg+xml"],
  [".avif", "image/avif"],
] as const;

export function inferAssetMimeType(fileName: string): string {
  const name = fileName.trim().toLowerCase();
  return IMAGE_MIME_TYPES.find(([ending]) => name.endsWith(ending))?.[1] ?? "image/png";
}
