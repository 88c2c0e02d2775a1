// Dates, times, amounts and versions. Half of one and half of another is a value that nobody wrote.

const HAN_NUMBER = "[零〇一二两三四五六七八九十百千万亿半]";
/** The day in 周五14:00 is no part of the time. */
const NUMBER = `(?:\\d(?:\\d|${HAN_NUMBER})*|${HAN_NUMBER}+)`;
const UNIT = "[年月日号点时分]";
const JOINT = `[.,:：/-]|[年月点时]| ?[年月点时] ?(?=\\d{1,2} ?${UNIT}|半)`;
/** Such as 5月12日, 下午 3:30, 3,500.00, v1.2, 12.5% or 三月二十. */
const VALUE = new RegExp(
  `(?:(?:[上下中]午|凌晨|早上|晚上) ?)?[A-Za-z]{0,6}${NUMBER}(?:(?:${JOINT})${NUMBER})*(?: ?${UNIT})?[A-Za-z]{0,6}[%％‰°]?`,
  "g",
);
/** A value is searched for this far around. A longer one is found bit by bit. */
const REACH = 24;

const RUN_ON = new RegExp(
  `${HAN_NUMBER}\\n${HAN_NUMBER}|[\\dA-Za-z][.,:]?\\n(?:[.,:]?\\d|[A-Za-z])`,
);

/** Whether the texts would read as one word or value, such as 3 and 45, when put side by side. */
export const wouldFuse = (left: string, right: string) =>
  RUN_ON.test(`${left.slice(-2)}\n${right.slice(0, 2)}`);

export const isValue = (text: string) => text.replace(VALUE, "").trim() === "";

const VALUES_IN_A_ROW = new RegExp(`(?:${VALUE.source})+`, "g");

/** Whether the text has a value that none of the others has, as when two have run together. */
export function hasNewValue(text: string, others: readonly string[]): boolean {
  const runsIn = (one: string): string[] => one.match(VALUES_IN_A_ROW) ?? [];
  const known = new Set(others.flatMap(runsIn));
  return runsIn(text).some((run) => !known.has(run));
}

export const valuesIn = (text: string): string[] => text.match(VALUE) ?? [];

export const withoutValues = (text: string) => text.replace(VALUE, "");

/** Such as report, a link or a mail address, without the full stop behind it. */
const LATIN_WORD = /[\w@:/.?=&%#~+'’-]*[\w/]/g;

type Range = [start: number, end: number];

/** The value that has the index inside it, or an empty range there. */
export const valueAround = (text: string, index: number): Range => findAround(text, index, VALUE);

/** The same for a value or a word in Latin letters. */
export function wordAround(text: string, index: number): Range {
  const [value, word] = [valueAround(text, index), findAround(text, index, LATIN_WORD)];
  return [Math.min(value[0], word[0]), Math.max(value[1], word[1])];
}

function findAround(text: string, index: number, pattern: RegExp): Range {
  const from = Math.max(0, index - REACH);
  for (const match of text.slice(from, index + REACH).matchAll(pattern)) {
    const start = from + match.index;
    const end = start + match[0].length;
    if (start < index && index < end) return [start, end];
  }
  return [index, index];
}
