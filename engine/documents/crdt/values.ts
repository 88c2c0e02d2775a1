// Dates, times, amounts and versions. Half of one and half of another is a value that nobody wrote.

const NUMBER = "[\\d零〇一二两三四五六七八九十百千万亿半]+";
const UNIT = "[年月日号点时分]";
const JOINT = `[.,:：/-]|[年月点时]| ?[年月点时] ?(?=\\d{1,2} ?${UNIT}|半)`;
/** Such as 5月12日, 下午 3:30, 3,500.00, v1.2, 12.5% or 三月二十. */
const VALUE = new RegExp(
  `(?:(?:[上下中]午|凌晨|早上|晚上) ?)?[A-Za-z]{0,6}${NUMBER}(?:(?:${JOINT})${NUMBER})*(?: ?${UNIT})?[A-Za-z]{0,6}[%％‰°]?`,
  "g",
);
/** A value is searched for this far around. A longer one is found bit by bit. */
const REACH = 24;

export const holdsValue = (text: string) => text.search(VALUE) >= 0;

const VALUES_IN_A_ROW = new RegExp(`(?:${VALUE.source})+`, "g");

/** Whether the text has a value that none of the others has, as when two have run together. */
export function hasNewValue(text: string, others: readonly string[]): boolean {
  const runsIn = (one: string): string[] => one.match(VALUES_IN_A_ROW) ?? [];
  const known = new Set(others.flatMap(runsIn));
  return runsIn(text).some((run) => !known.has(run));
}

export const valuesIn = (text: string): string[] => text.match(VALUE) ?? [];

export const withoutValues = (text: string) => text.replace(VALUE, "");

/** The value that has the index inside it, or an empty range there. */
export function valueAround(text: string, index: number): [start: number, end: number] {
  const from = Math.max(0, index - REACH);
  for (const match of text.slice(from, index + REACH).matchAll(VALUE)) {
    const start = from + match.index;
    const end = start + match[0].length;
    if (start < index && index < end) return [start, end];
  }
  return [index, index];
}
