// What people write over and under their lists without a heading's sign or an indentation.
import { FIRST_ITEM_RANK, type Line } from "./markdownLines";
import { BOLD_LEVEL, BOLD_LINE, findParts, leadsListAt, looksLikePart } from "./numberedParts";

const LEADING_LINE = /^[^。！？；|]{1,40}[:：]$/;
/** One of a series, as "目标2：拓展市场" or "周日：休息". In "下午3:30 集合" the colon leads nowhere. */
const SERIES =
  /^([^\s\d。！？；|:：]{1,4}?)(?:\d{1,2}|[一二三四五六七八九十]+|(?<=周|星期)[日天])[:：](?!\d)/;
const SERIAL_LINE = new RegExp(`${SERIES.source}[^。！；|]{1,40}$`);
const SHORT_LINE = /^[^,.!?;:|，。！？；：、]{1,20}$/;

/** Whether a line right above a list says by its form that it leads it. */
export const looksLikeListTitle = (line: Line) =>
  looksLikePart(line) ||
  [LEADING_LINE, SERIAL_LINE, BOLD_LINE].some((pattern) => pattern.test(line.text));

const seriesOf = (line: Line | undefined) => SERIES.exec(line?.text ?? "")?.[1];

/** A short first line over a list, as in a copied message, names it all. */
export function nameOver(lines: Line[]): Line | undefined {
  const [first, next] = lines.filter(({ text }) => text);
  return first?.kind === "text" && next?.kind === "item" && SHORT_LINE.test(first.text)
    ? first
    : undefined;
}

interface ListTitle {
  line: Line;
  /** Absent where the line only leads its list. */
  level: number | undefined;
  series: string | undefined;
  leadsList: boolean;
  /** There is a list before it, under the same heading. */
  isLater: boolean;
}

function raise(titles: ListTitle[]): void {
  const areRaised = titles.length > 1 || titles[0]?.isLater;
  if (!areRaised || !titles.some(({ leadsList }) => leadsList)) return;
  for (const { line, level } of titles) {
    // What follows its list belongs to such a heading, but not to a line that only leads the list.
    line.kind = level === undefined ? "item" : "heading";
    line.rank = FIRST_ITEM_RANK - (level === undefined ? 0.1 : 0.8 - level / 10);
  }
}

/**
 * Where one heading has several lists, the lines over them, as "**第二天**" or "工具：", tell them apart.
 * So each becomes a topic over its list.
 */
export function raiseListTitles(lines: Line[]): void {
  const parts = findParts(lines);
  let titles: ListTitle[] = [];
  let hasList = false;
  let numbered: { item: Line; titleCount: number } | undefined;
  /** What the titles before the last item are numbered with. */
  let outerSeries = new Set<string>();

  const isTitle = (line: Line, at: number, leadsList: boolean) => {
    if (parts.has(line)) return true;
    const before = lines[at - 1];
    const isBelowText = before?.kind === "text" && before.text && before.indent === 0;
    if (isBelowText && before !== titles.at(-1)?.line) return false;
    const series = seriesOf(line);
    if (BOLD_LINE.test(line.text) || (series && series === seriesOf(titles.at(-1)?.line)))
      return true;
    if (!leadsList || LEADING_LINE.test(line.text)) return leadsList;
    // Between single items, a short line may as well belong to the one before it.
    const leadsSeveral = lines[at + 1]?.kind === "item" && lines[at + 2]?.kind === "item";
    return series ? leadsSeveral || !hasList : leadsSeveral && SHORT_LINE.test(line.text);
  };

  for (const [at, line] of lines.entries()) {
    if (line.kind === "heading") {
      raise(titles);
      [titles, hasList, numbered, outerSeries] = [[], false, undefined, new Set()];
    } else if (line.kind === "item") {
      hasList = true;
      if (!line.number || (numbered && line.indent > numbered.item.indent)) continue;
      const goesOn = line.number === (numbered?.item.number ?? 0) + 1;
      const added = titles.splice(numbered?.titleCount ?? 0);
      // A line between two numbers of one list belongs to the item before it. But the questions of a
      // paper are numbered throughout, whatever part they stand in.
      const isOuter = ({ series = "" }: ListTitle) => outerSeries.has(series);
      const kept = numbered && goesOn ? added.filter(isOuter) : added;
      for (const { series } of kept) if (series) outerSeries.add(series);
      titles.push(...kept);
      numbered = { item: line, titleCount: titles.length };
    } else if (line.kind === "text" && line.text && (line.indent === 0 || parts.has(line))) {
      const leadsList = leadsListAt(lines, at);
      if (!isTitle(line, at, leadsList)) continue;
      const { series, level = BOLD_LINE.test(line.text) ? BOLD_LEVEL : undefined } =
        parts.get(line) ?? {};
      titles.push({ line, level, series, leadsList, isLater: hasList });
    }
  }
  raise(titles);
}

/** A heading that is indented under an item belongs to it, as in the notes to a release. */
export function nestHeadings(lines: Line[]): void {
  /** Where the text of the outermost open item begins, at the least. */
  let margin = Infinity;
  for (const [at, line] of lines.entries()) {
    if (line.indent >= margin) {
      if (line.kind === "heading") line.rank = FIRST_ITEM_RANK + line.indent - 1 + line.rank / 10;
    } else if (line.kind === "item") {
      margin = line.indent + "- ".length;
    } else if (line.kind === "heading" || (line.text && !lines[at - 1]?.text)) {
      margin = Infinity;
    }
  }
}

/** Unindented bullets between "1." and "2." belong to the first, and those that follow to the second. */
export function nestBullets(lines: Line[]): void {
  let last: Line | undefined;
  let bullets: Line[] = [];
  let holdBullets = false;
  const endItem = () => {
    for (const bullet of holdBullets ? bullets : []) bullet.rank += 0.5;
    bullets = [];
  };

  for (const line of lines) {
    if (line.rank < FIRST_ITEM_RANK) {
      endItem();
      [last, holdBullets] = [undefined, false];
    }
    const isItem = line.kind === "item" && line.rank >= FIRST_ITEM_RANK;
    if (!isItem || (last && line.indent > last.indent)) continue;
    if (line.number === undefined) {
      if (last?.indent === line.indent) bullets.push(line);
      continue;
    }
    const goesOn = last?.indent === line.indent && line.number === (last.number ?? 0) + 1;
    if (goesOn && bullets.length > 0) holdBullets = true;
    endItem();
    if (!goesOn) holdBullets = false;
    last = line;
  }
  endItem();
}
