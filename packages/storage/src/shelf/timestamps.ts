import { compareStrings } from "../texts";

/** The update time of something never set, which any real change beats. */
export const EPOCH_SHELF_TIMESTAMP = "1970-01-01T00:00:00.000Z";
const MAX_TIMESTAMP_CHARS = 64;

export function isIsoTimestamp(value: unknown): value is string {
  return (
    typeof value === "string" &&
    value.length <= MAX_TIMESTAMP_CHARS &&
    Number.isFinite(Date.parse(value))
  );
}

/** Undefined for a time that a date cannot hold. */
export function isoTextOf(milliseconds: number): string | undefined {
  const date = new Date(milliseconds);
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}

/** By instant, then by text, so that two spellings of one instant order alike on every device. */
export function compareTimestamps(a: string, b: string): number {
  return a === b ? 0 : Math.sign(Date.parse(a) - Date.parse(b)) || compareStrings(a, b);
}

export function laterTimestamp(a: string, b: string | undefined): string {
  return b !== undefined && compareTimestamps(b, a) > 0 ? b : a;
}

/** The time of an edit: later than the previous one, even when the clock is behind it. */
export function nextMonotonicIso(previous?: string, nowIso?: string): string {
  const candidate = isIsoTimestamp(nowIso) ? nowIso : new Date().toISOString();
  if (!isIsoTimestamp(previous) || Date.parse(candidate) > Date.parse(previous)) return candidate;
  return isoTextOf(Date.parse(previous) + 1) ?? previous;
}
