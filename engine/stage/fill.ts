import { textAdvance } from "@velmora/geometry";
import { isTitle } from "./blocks";
import type { DraftBlock } from "./draft";
import { isAttached } from "./scenes";

// How full a scene is, counted in lines of a phone's screen.

const LINE_WIDTH = 22;
const IMAGE_LINES = 5;
const MAX_LINES = 18;
const MAX_BODY_BLOCKS = 6;

export function linesOf(text: string): number {
  const lines = text.split("\n").filter((line) => line.trim());
  return lines.reduce((sum, line) => sum + Math.ceil(textAdvance(line, 1) / LINE_WIDTH), 0);
}

/** A card's frame takes about a line. */
export function loadOf(blocks: readonly DraftBlock[]): number {
  const heightOf = ({ role, text }: DraftBlock) =>
    1 + (role === "image" ? IMAGE_LINES + linesOf(text) : Math.max(1, linesOf(text)));
  return blocks.reduce((sum, block) => sum + heightOf(block), 0);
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
