import { isFiniteNumber } from "@velmora/format";

/** The calendar date in UTC, or the text itself when it is no date. */
export function formatUpdatePubDate(value: string | undefined): string | null {
  const text = value?.trim();
  if (!text) return null;
  const time = Date.parse(text);
  return Number.isNaN(time) ? text : new Date(time).toISOString().slice(0, 10);
}

export function formatUpdateSize(bytes: number | undefined): string | null {
  if (!isFiniteNumber(bytes) || bytes <= 0) return null;
  const kilobytes = bytes / 1024;
  if (kilobytes < 1024) return `${Math.max(1, Math.round(kilobytes))} KB`;
  return `${(kilobytes / 1024).toFixed(1)} MB`;
}
