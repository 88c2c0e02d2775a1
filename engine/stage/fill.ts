import { textAdvance } from "@velmora/geometry";
import {
  hasMarkdownOrMathSyntax,
  type MarkdownBlock,
  type MarkdownInline,
  parseMarkdownBlocks,
} from "@velmora/markdown";
import { isTitle } from "./blocks";
import type { DraftBlock } from "./draft";
import { isAttached } from "./scenes";

// How full a scene is, counted in lines of a phone's screen.

export const LINE_WIDTH = 22;
const IMAGE_LINES = 5;
const MAX_LINES = 18;
const MAX_BODY_BLOCKS = 6;
/** What one card can hold when it has the scene to itself. */
export const MAX_CARD_LINES = MAX_LINES - 1;
const TABLE_ROW_LINES = 1.25;
const FORMULA_ROW_LINES = 2;

const sum = (counts: number[]) => counts.reduce((total, count) => total + count, 0);

export function wrappedLines(text: string): number {
  const lines = text.split("\n").filter((line) => line.trim());
  return sum(lines.map((line) => Math.ceil(textAdvance(line, 1) / LINE_WIDTH)));
}

/** About as wide as it is drawn: a command of a formula comes to one sign. */
function drawnText(node: MarkdownInline): string {
  if (node.type === "break") return "\n";
  if (node.type === "image") return "图\n".repeat(IMAGE_LINES);
  if (node.type === "math") return node.value.replace(/\\[a-z]+/gi, "x").replace(/[\s{}^_]/g, "");
  return "children" in node ? node.children.map(drawnText).join("") : node.value;
}

function blockLines(block: MarkdownBlock): number {
  const inline = (nodes: MarkdownInline[]) => wrappedLines(nodes.map(drawnText).join(""));
  switch (block.type) {
    case "heading":
    case "paragraph":
      return inline(block.children);
    case "blockquote":
      return sum(block.blocks.map(blockLines));
    case "list":
      return sum(
        block.items.flatMap((item) => [inline(item.children), ...item.subLists.map(blockLines)]),
      );
    case "table":
      return Math.ceil((block.rows.length + 1) * TABLE_ROW_LINES);
    case "code":
      return block.value.split("\n").length + 1;
    case "math":
      return block.value.split("\\\\").length * FORMULA_ROW_LINES;
    case "hr":
      return 1;
  }
}

export function linesOf(text: string): number {
  if (!hasMarkdownOrMathSyntax(text)) return wrappedLines(text);
  return sum(parseMarkdownBlocks(text).map(blockLines));
}

/** A card's frame takes about a line. */
export function loadOf(blocks: readonly DraftBlock[]): number {
  const heightOf = ({ role, text }: DraftBlock) =>
    1 + (role === "image" ? IMAGE_LINES + linesOf(text) : Math.max(1, linesOf(text)));
  return sum(blocks.map(heightOf));
}

export function overflows(blocks: readonly DraftBlock[]): boolean {
  const body = blocks.filter((block) => !isTitle(block));
  const points = body.filter((block) => !isAttached(block));
  return points.length > MAX_BODY_BLOCKS || loadOf(body) > MAX_LINES;
}

function fillPages(blocks: readonly DraftBlock[], maxBlocks: number): DraftBlock[][] {
  const pages: DraftBlock[][] = [];
  for (const block of blocks) {
    const page = pages.at(-1);
    if (page && page.length < maxBlocks && !overflows([...page, block])) page.push(block);
    else pages.push([block]);
  }
  return pages;
}

/** As few pages as hold the blocks, evenly filled so that no point is left alone on the last. */
export function paginate(blocks: readonly DraftBlock[]): DraftBlock[][] {
  const packed = fillPages(blocks, blocks.length);
  const even = fillPages(blocks, Math.ceil(blocks.length / packed.length));
  return even.length === packed.length ? even : packed;
}
