import { FIRST_ITEM_RANK, type Line } from "./markdownLines";

/** A heading in all but its sign. */
const BOLD_LINE = /^(\*\*|__)[^*_]+(?<![。！!.])\1[:：]?$/;
const LEADING_LINE = /^[^。！？；|]{1,40}[:：]$/;

interface ListTitle {
  line: Line;
  leadsList: boolean;
  /** There is a list before it, under the same heading. */
  isLater: boolean;
}

function raise(titles: ListTitle[]): void {
  const areRaised = titles.length > 1 || titles[0]?.isLater;
  if (!areRaised || !titles.some(({ leadsList }) => leadsList)) return;
  for (const { line } of titles) {
    // What follows its list belongs to a bold line, but not to one that only leads the list.
    line.kind = BOLD_LINE.test(line.text) ? "heading" : "item";
    line.rank = FIRST_ITEM_RANK - 0.5;
  }
}

/**
 * Where one heading has several lists, the lines over them, as "**第二天**" or "工具：", tell them apart.
 * So each becomes a topic over its list.
 */
export function raiseListTitles(lines: Line[]): void {
  let titles: ListTitle[] = [];
  let hasList = false;
  let numbered: { item: Line; titleCount: number } | undefined;

  for (const [at, line] of lines.entries()) {
    const before = lines[at - 1];
    if (line.kind === "heading") {
      raise(titles);
      [titles, hasList, numbered] = [[], false, undefined];
    } else if (line.kind === "item") {
      hasList = true;
      if (!line.number || (numbered && line.indent > numbered.item.indent)) continue;
      // A line between two numbers of one list belongs to the item before it.
      const goesOn = line.number === (numbered?.item.number ?? 0) + 1;
      if (numbered && goesOn) titles.length = Math.min(titles.length, numbered.titleCount);
      numbered = { item: line, titleCount: titles.length };
    } else if (line.kind === "text" && line.text && line.indent === 0) {
      const next = lines[lines[at + 1]?.text === "" ? at + 2 : at + 1];
      const leadsList = next?.kind === "item" && (next.number ?? 1) === 1;
      const isAlone = before?.kind !== "text" || !before.text || before.indent > 0;
      const isTitle = BOLD_LINE.test(line.text) || (leadsList && LEADING_LINE.test(line.text));
      if (isAlone && isTitle) titles.push({ line, leadsList, isLater: hasList });
    }
  }
  raise(titles);
}
