/*
 * Pins the text that the sheet formatters give for sizes and dates, including unusable input.
 */
import { expect, test } from "vitest";
import { formatApproxSize, formatMobileSessionTime, formatTrashDate } from "./formatters";

test.each([
  [-5, "0 KB"],
  [Number.NaN, "0 KB"],
  [1023, "1023 B"],
  [1536, "2 KB"],
  [1048575, "1024 KB"],
  [1048576, "1.0 MB"],
  [5000000, "4.8 MB"],
])("%d bytes read as %s", (bytes, text) => {
  expect(formatApproxSize(bytes)).toBe(text);
});

// The sample is built in local time and month index 2 is March, so the expected texts hold in any
// time zone.
test("times are local, and a text that is no date is shown as it came", () => {
  const morning = new Date(2025, 2, 7, 9, 5).toISOString();
  expect(formatMobileSessionTime(morning)).toBe("3/7 09:05");
  expect(formatMobileSessionTime(undefined)).toBe("时间未知");
  expect(formatMobileSessionTime("昨天")).toBe("昨天");
  expect(formatTrashDate(morning)).toBe("2025/03/07");
  expect(formatTrashDate("not a date at all")).toBe("not a date");
});
