/**
 * Turns byte counts and timestamps into short display text, with a fallback for input that cannot
 * be read.
 */
export function formatApproxSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return "0 KB";
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  // The unit is chosen before rounding, so 1048575 bytes read "1024 KB" and one more reads "1.0
  // MB".
  return kilobytes < 1024 ? `${Math.round(kilobytes)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}

const twoDigits = (value: number) => String(value).padStart(2, "0");

/** A local time such as "3/7 09:05". */
export function formatMobileSessionTime(text: string | null | undefined): string {
  if (!text) return "时间未知";
  const date = new Date(text);
  // An invalid date does not throw when formatted, so the catch below would miss it.
  if (Number.isNaN(date.getTime())) return text;
  try {
    return date.toLocaleString("zh-CN", {
      month: "numeric",
      day: "numeric",
      hour: "2-digit",
      minute: "2-digit",
    });
  } catch {
    return text;
  }
}

/** A local date such as "2025/03/07". */
export function formatTrashDate(text: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text.slice(0, 10);
  // getMonth counts from 0, so March gives 2.
  return `${date.getFullYear()}/${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}`;
}
