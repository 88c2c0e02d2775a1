import { unreadable } from "./refusal";

/** How much a file or a pasted text may hold. More would outlast the request's time-out on a phone. */
const LIMITS = {
  topics: [30_000, "个主题"],
  levels: [2_000, "层主题"],
  sheets: [500, "张图页"],
  marks: [10_000, "处关系线、外框和概要"],
  characters: [10_000_000, "个字符"],
  lines: [500_000, "行文字"],
  elements: [1_000_000, "个元素"],
} as const;

/** Called while reading, since a small file can unfold into more than memory holds. */
export function checkLimit(kind: keyof typeof LIMITS, count: number): void {
  const [most, unit] = LIMITS[kind];
  if (count > most) throw unreadable(`内容过多，超过 ${most} ${unit}的导入上限。`);
}
