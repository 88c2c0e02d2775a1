import { base64ToBytes } from "@velmora/format";

const CHUNK_UNITS = 8192;

/**
 * Reads a file's text without judging it: malformed sequences give some character, never an error,
 * and a byte-order mark stays. Raises only when the base64 itself is broken.
 */
export function decodeUtf8FromBase64(text: string): string {
  const base64 = text.replace(/[^A-Za-z0-9+/=]/g, "");
  if (!base64) return "";
  const bytes = base64ToBytes(base64);
  let cursor = 0;
  const withContinuations = (lead: number, count: number) => {
    let value = lead;
    for (let taken = 0; taken < count; taken++)
      value = (value << 6) | ((bytes[cursor++] ?? 0) & 0x3f);
    return value;
  };

  let result = "";
  const units: number[] = [];
  while (cursor < bytes.length) {
    const lead = bytes[cursor++] ?? 0;
    if (lead < 0x80) units.push(lead);
    else if ((lead & 0xe0) === 0xc0) units.push(withContinuations(lead & 0x1f, 1));
    else if ((lead & 0xf0) === 0xe0) units.push(withContinuations(lead & 0x0f, 2));
    else {
      const point = withContinuations(lead & 0x07, 3) - 0x10000;
      units.push(0xd800 + ((point >> 10) & 0x3ff), 0xdc00 + (point & 0x3ff));
    }
    if (units.length >= CHUNK_UNITS) result += String.fromCharCode(...units.splice(0));
  }
  return result + String.fromCharCode(...units);
}
