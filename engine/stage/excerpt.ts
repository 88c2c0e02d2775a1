// What a scene shows of a text that is too long for it. A table, a list, a formula or a piece of
// code is shown whole or not at all, and never announced without being shown.
import { findMarkdownSpans, type MarkdownSpan, stripInlineMarkdownText } from "@velmora/markdown";
import type { DraftBlock } from "./draft";
import { LINE_WIDTH, linesOf } from "./fill";
import { gistAsTitle, gistOf } from "./wording";

type Field = DraftBlock["bindingField"];

export const GIST_LENGTH = 60;
export const MAX_POINT_LINES = 4;
/** No scene holds more, and a note may be a whole book. */
const MAX_EXCERPT_LENGTH = 3000;
const SENTENCE_END = /[。！？；][”’」』）)]*|[.!?;](?=\s)|\n/g;
const CLAUSE_END = /[，、：,:\s]/g;
const ENDS_OPEN = /[：:，,][*_~]*$/;
const ANNOUNCES = /如下|以下|下[表列式面]|following|below|as follows/i;

const spansOf = (text: string, field: Field) =>
  findMarkdownSpans(text, field === "body" ? "note" : "title");

const isBetween = (spans: MarkdownSpan[]) => (at: number) =>
  !spans.some(({ start, end }) => start < at && at < end);

export const hasStructure = (note: string) =>
  spansOf(note, "body").some(({ kind }) => kind === "structure");

/** The places, before its last words, at which the text can end without being a fragment. */
export function endingsOf(text: string, field: Field): number[] {
  const spans = spansOf(text, field);
  const ends = Array.from(text.matchAll(SENTENCE_END), ({ index, 0: end }) => index + end.length);
  const endings = ends.filter(isBetween(spans));
  const last = text.trimEnd().length;
  return endings.filter((at, index) => {
    const sentence = text.slice(endings[index - 1] ?? 0, at).trim();
    if (!sentence || at >= last || ENDS_OPEN.test(sentence)) return false;
    const before = spans.find(({ start, end }) => start < at && at <= end + 2);
    if (before?.kind === "heading") return false;
    const next = spans.find(({ start }) => start >= at);
    const leadsIn = next?.kind === "structure" && !text.slice(at, next.start).trim();
    return !leadsIn || before?.kind === "structure" || !ANNOUNCES.test(sentence);
  });
}

/** The beginning of a first sentence that is itself too long, up to a clause if there is one. */
function beginningOf(text: string, limit: number, field: Field): string {
  const spans = spansOf(text, field);
  const reach = [...text.slice(0, 2 * limit)].slice(0, limit).join("").length;
  const reached = spans.filter(({ start }) => start <= reach);
  if (reached.some(({ kind }) => kind === "structure")) return "";
  // The signs of marks and formulas take no room, so one that has begun is finished.
  const last = Math.max(
    reach,
    ...reached.flatMap(({ kind, end }) => (kind === "formula" ? end : [])),
  );
  const clauses = Array.from(text.slice(0, last + 1).matchAll(CLAUSE_END), ({ index }) => index);
  const cut = [last, ...clauses.filter((at) => at >= limit / 2)].filter(isBetween(spans)).pop();
  if (cut !== undefined) return `${text.slice(0, cut).replace(/[\s\\]+$/, "")}…`;
  if (spans.some(({ kind }) => kind === "formula")) return "";
  return field === "title"
    ? gistAsTitle(stripInlineMarkdownText(text), limit)
    : gistOf(text, limit);
}

/** As much of the text's beginning as fits into the lines. Empty when no part can stand alone. */
export function excerptOf(whole: string, lines: number, field: Field): string {
  if (whole.length <= MAX_EXCERPT_LENGTH && linesOf(whole) <= lines) return whole;
  const text = whole.trimStart().slice(0, 2 * MAX_EXCERPT_LENGTH);
  let excerpt = "";
  for (const at of endingsOf(text, field)) {
    if (at > MAX_EXCERPT_LENGTH || linesOf(text.slice(0, at)) > lines) break;
    excerpt = text.slice(0, at).trimEnd();
  }
  return excerpt || beginningOf(text, Math.min(GIST_LENGTH, lines * LINE_WIDTH - 1), field);
}

/** A text too long for a scene is shown by its beginning. The notes then get all of it. */
export function within(maxLines: number, block: DraftBlock): DraftBlock {
  const text = excerptOf(block.text, maxLines, block.bindingField);
  // A title that cannot be cut must still be named.
  const isWhole = text === block.text || (!text && block.bindingField === "title");
  return isWhole ? block : { ...block, text, maxLines };
}

/** The whole text, with the author's wording in the place of its excerpt. */
export function withExcerptAs(wording: string, whole: string, lines: number, field: Field): string {
  const excerpt = excerptOf(whole, lines, field) || whole;
  if (wording === excerpt) return whole;
  if (excerpt === whole) return wording;
  const shown = excerpt.replace(/…$/, "");
  const start = whole.indexOf(shown);
  if (start < 0) return `${wording}\n${whole}`;
  return (
    (shown === excerpt ? wording : wording.replace(/…$/, "")) + whole.slice(start + shown.length)
  );
}
