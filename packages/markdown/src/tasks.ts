import type { MarkdownBlock } from "./nodes";
import { parseMarkdownBlocks } from "./parse";

function hasTaskAt(blocks: MarkdownBlock[], lineIndex: number): boolean {
  return blocks.some((block) => {
    if (block.type === "blockquote") return hasTaskAt(block.blocks, lineIndex);
    if (block.type !== "list") return false;
    return block.items.some(
      (item) =>
        (item.checked !== null && item.lineIndex === lineIndex) ||
        hasTaskAt(item.subLists, lineIndex),
    );
  });
}

/** Changes the one character in the task's box; even the note's line ends stay as they are. */
export function toggleMarkdownTaskAtLine(note: string, lineIndex: number): string {
  if (!hasTaskAt(parseMarkdownBlocks(note), lineIndex)) return note;
  const flip = (line: string) =>
    line.replace(/\[[ \txX]\]/, (box) => (/x/i.test(box) ? "[ ]" : "[x]"));
  // Lines and their ends alternate.
  return note
    .split(/(\r\n?|\n)/)
    .map((part, index) => (index === lineIndex * 2 ? flip(part) : part))
    .join("");
}
