import type { MarkdownBlock, MarkdownInline } from "./nodes";
import { parseMarkdownBlocks, parseMarkdownInline } from "./parse";

// Asked of every title on a map, so it only looks for the shapes and leaves the rest to the parser.
const SYNTAX = [
  /\*[^\s*][^*]*\*/,
  /(?:^|\W)_{1,3}[^\s_][^_]*_(?![A-Za-z\d])/,
  /~~[^\s~][^~]*~~/,
  /`[^`]+`/,
  /\$\$[^$]+\$\$|\$[^\s$](?:[^$]*[^\s$])?\$(?!\d)/,
  /\[[^[\]]*\]\([^()]*[()]/,
  /<(?:https?:\/\/|mailto:)[^\s<>]+>/,
  /^[ \t]*(?:#{1,6}[ \t]|>|[-*+][ \t]|\d{1,9}[.)][ \t]|```|~~~|(?:-{3,}|\*{3,}|_{3,})[ \t]*$)/m,
  /^[ \t]*(?:\|[ \t]*)?:?-+:?[ \t]*\|/m,
];

export function hasMarkdownOrMathSyntax(text: string): boolean {
  return SYNTAX.some((pattern) => pattern.test(text));
}

function textOf(nodes: MarkdownInline[]): string {
  return nodes
    .map((node) => {
      if (node.type === "break") return "\n";
      if (node.type === "image") return node.alt;
      return "children" in node ? textOf(node.children) : node.value;
    })
    .join("");
}

export function stripInlineMarkdownText(title: string): string {
  return hasMarkdownOrMathSyntax(title) ? textOf(parseMarkdownInline(title)) : title;
}

function textsOf(block: MarkdownBlock): string[] {
  switch (block.type) {
    case "heading":
    case "paragraph":
      return [textOf(block.children)];
    case "code":
    case "math":
      return [block.value];
    case "blockquote":
      return block.blocks.flatMap(textsOf);
    case "list":
      return block.items.flatMap((item) => [
        textOf(item.children),
        ...item.subLists.flatMap(textsOf),
      ]);
    case "table":
      return [block.headers, ...block.rows].flat().map(textOf);
    case "hr":
      return [];
  }
}

/** A note without its marks: one line for each paragraph, list item and table cell. */
export function stripMarkdownText(note: string): string {
  return hasMarkdownOrMathSyntax(note)
    ? parseMarkdownBlocks(note).flatMap(textsOf).join("\n")
    : note;
}

const SUMMARY_LENGTH = 60;
/** A badge is drawn for every topic with a note, so only the note's beginning is read. */
const SUMMARY_SOURCE_LENGTH = 600;

export function summarizeNoteForBadge(note: string): string {
  const text = stripMarkdownText(note.trim().slice(0, SUMMARY_SOURCE_LENGTH));
  const characters = [...text.replace(/\s+/g, " ").trim()];
  const ellipsis = characters.length > SUMMARY_LENGTH ? "…" : "";
  return characters.slice(0, SUMMARY_LENGTH).join("") + ellipsis;
}
