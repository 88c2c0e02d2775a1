/*
 * Flattens Markdown into lines of styled text runs and measures how those lines wrap. Inline nodes
 * become runs, runs are split at line breaks into paragraphs, and lists and quotes survive only as
 * text put in front of their lines. Formulas are turned into text by a function that the caller
 * supplies. Wrapping works on the joined text of a cell and then deals the result back to the
 * runs, so styles and links last across line ends.
 */
import {
  isInlineBlock,
  LINK_PATTERN,
  type StageBlock,
  sanitizeStageBlockText,
} from "@velmora/format";
import { textAdvance } from "@velmora/geometry";
import {
  type MarkdownBlock,
  type MarkdownInline,
  type MarkdownList,
  parseMarkdownBlocks,
  parseMarkdownInline,
} from "@velmora/markdown";
import { wrapText } from "../../drawing/wrap";
import { cleanText } from "../../files/text";

export interface Run {
  text: string;
  bold?: boolean;
  italic?: boolean;
  struck?: boolean;
  href?: string;
}

/** A line of rich text before wrapping. A table's row has several cells; anything else has one. */
export type Paragraph = Run[][];

type Linearise = (tex: string) => string;

const INDENT = "\u3000";
const STYLES = { strong: { bold: true }, em: { italic: true }, del: { struck: true } };

/**
 * Any whitespace, line breaks included, becomes a space, so the result is one line in one cell.
 */
export const plain = (text: string): Paragraph => [[{ text: cleanText(text).replace(/\s/g, " ") }]];

export function markdownOf(block: StageBlock): MarkdownBlock[] {
  // The sanitised text is used only when markdown is null or undefined; an empty markdown string
  // stays empty.
  const text = cleanText(block.markdown ?? sanitizeStageBlockText(block)).trim();
  // Text of an inline block is kept as one paragraph, even if it begins like a list or a heading.
  return isInlineBlock(block) && text
    ? [{ type: "paragraph", children: parseMarkdownInline(text) }]
    : parseMarkdownBlocks(text);
}

/**
 * The style gathers up on the way down, so bold text inside a link carries both bold and href.
 */
function runsOf(nodes: MarkdownInline[], math: Linearise, style: Partial<Run> = {}): Run[] {
  return nodes.flatMap((node) => {
    switch (node.type) {
      case "text":
      case "code":
        return { ...style, text: cleanText(node.value) };
      case "math":
        return { ...style, text: cleanText(math(node.value)) };
      case "break":
        // The newline is never shown: it marks where the runs are split into lines.
        return { text: "\n" };
      case "image":
        return { ...style, text: cleanText(node.alt) };
      case "link":
        return runsOf(
          node.children,
          math,
          LINK_PATTERN.test(node.href) ? { ...style, href: node.href } : style,
        );
      default:
        return runsOf(node.children, math, { ...style, ...STYLES[node.type] });
    }
  });
}

/** One paragraph for each line of the runs. */
function linesOf(runs: Run[]): Paragraph[] {
  // A run of "a\nb" ends one line with a and opens the next with b, both in the run's style. Empty
  // pieces add no run, and lines left without runs are dropped, so blank lines disappear.
  const lines: Run[][] = [[]];
  for (const run of runs) {
    run.text.split("\n").forEach((text, index) => {
      if (index > 0) lines.push([]);
      if (text) lines.at(-1)?.push({ ...run, text });
    });
  }
  return lines.filter((line) => line.length > 0).map((line) => [line]);
}

/**
 * The prefix is a run of its own, without the style of the text after it, and goes into the first
 * cell only.
 */
export const prefixed = (text: string, [first = [], ...cells]: Paragraph): Paragraph => [
  [{ text }, ...first],
  ...cells,
];

function listParagraphs({ items, ordered, start }: MarkdownList, math: Linearise): Paragraph[] {
  return items.flatMap(({ checked, children, subLists }, index) => {
    // A check mark takes precedence over a number. In a list that starts at 3, the second item is
    // "4.".
    const marker = checked === null ? (ordered ? `${start + index}.` : "•") : checked ? "✓" : "□";
    const lines = [...linesOf(runsOf(children, math)), ...paragraphsOf(subLists, math)];
    // Only the first line gets the marker. Lines from sublists already have theirs and gain one
    // indent for each level they pass through. If the item has no text, its marker goes before the
    // first sublist line.
    return lines.map((line, at) => prefixed(at === 0 ? `${marker} ` : INDENT, line));
  });
}

export function paragraphsOf(blocks: MarkdownBlock[], math: Linearise): Paragraph[] {
  return blocks.flatMap((block): Paragraph[] => {
    switch (block.type) {
      case "heading":
      case "paragraph":
        return linesOf(
          runsOf(block.children, math, { bold: block.type === "heading" || undefined }),
        );
      case "code":
        return linesOf([{ text: block.value }]);
      case "math":
        return [plain(math(block.value))];
      case "blockquote":
        return paragraphsOf(block.blocks, math).map((line) => prefixed("｜", line));
      case "list":
        return listParagraphs(block, math);
      case "table":
        // A table row stays one paragraph with a cell for each column; the first row is the header
        // and is set bold.
        return [block.headers, ...block.rows].map((row, index) =>
          row.map((cell) => runsOf(cell, math, { bold: index === 0 || undefined })),
        );
      default:
        return [];
    }
  });
}

/** The runs of each line that a cell takes at this width. */
export function wrapRuns(runs: Run[], size: number, width: number): Run[][] {
  const whole = runs.map(({ text }) => text).join("");
  let position = 0;
  // The width is raised to at least that of one full-width character, so a very narrow cell still
  // has room for one.
  return wrapText(whole, size, Math.max(width, textAdvance("宽", size))).map((line) => {
    // Wrapping may drop spaces at line ends, so each line is looked up in the whole text, from
    // where the last one ended. For "ab ab" split into two lines, the second is found at 3 and not
    // again at 0. If it isn't found, the current position is used.
    const start = Math.max(position, whole.indexOf(line, position));
    position = start + line.length;
    let runEnd = 0;
    return runs.flatMap((run) => {
      const runStart = runEnd;
      runEnd += run.text.length;
      // Takes the overlap of this run and this line; with no overlap the slice is empty and the
      // run is left out.
      const text = whole.slice(Math.max(start, runStart), Math.min(position, runEnd));
      return text ? [{ ...run, text }] : [];
    });
  });
}

/**
 * The tallest cell decides, with the width shared equally among the cells. An empty paragraph
 * still counts as one line.
 */
export function lineCountOf(paragraph: Paragraph, size: number, width: number): number {
  return Math.max(
    1,
    ...paragraph.map((cell) => wrapRuns(cell, size, width / paragraph.length).length),
  );
}
