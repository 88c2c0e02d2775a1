import { isRecord } from "./guards";

/** What is longer or lies deeper is written as it is: escaping it would cost more than it saves. */
const MAX_ESCAPED_CHARS = 1000;
const MAX_ESCAPED_ITEMS = 300;
const MAX_ESCAPED_DEPTH = 6;

const escapeUnit = (unit: string) =>
  unit < "\x7f" ? unit : `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`;

// Put together anew, since what `replace` makes of a wide text stays wide in memory.
const quote = (text: string) => JSON.stringify(text).split("").map(escapeUnit).join("");

/** Needs no escapes. Tied to the start, because Hermes else tries the pattern at every character. */
const BASE64 = /^[A-Za-z0-9+/=]*$/;

// Unlike `join`, this does not copy the megabytes at every level.
const listed = (parts: string[]) =>
  parts.reduce((all, part) => (all ? `${all},${part}` : part), "");

/**
 * The JSON of plain data, with its short texts escaped to ASCII. One Chinese title beside a snapshot
 * would otherwise make its megabytes take two bytes a character, in every copy on their way to the disk.
 */
export function narrowJson(value: unknown, depth = 0): string {
  if (typeof value === "string" && value.length <= MAX_ESCAPED_CHARS) return quote(value);
  if (typeof value === "string" && BASE64.test(value)) return `"${value}"`;
  if (depth < MAX_ESCAPED_DEPTH) {
    if (Array.isArray(value) && value.length <= MAX_ESCAPED_ITEMS) {
      return `[${listed(Array.from(value, (item) => narrowJson(item ?? null, depth + 1)))}]`;
    }
    if (isRecord(value)) {
      const members = Object.entries(value).flatMap(([name, member]) =>
        member === undefined ? [] : `${quote(name)}:${narrowJson(member, depth + 1)}`,
      );
      return `{${listed(members)}}`;
    }
  }
  return JSON.stringify(value);
}
