/*
 * Flattens parsed Markdown into plain text, for whole notes and for short summaries. Blocks become
 * lists of strings in reading order, inline nodes are flattened recursively within them, and the
 * strings are joined with line ends. A summary cuts the note first and strips it afterwards.
 */
import type { NoteFormat } from "@velmora/format";
import type { MarkdownBlock, MarkdownInline } from "./nodes";
import { parseMarkdownBlocks, usesBackslashes } from "./parse";
import { hasMarkdownOrMathSyntax } from "./syntax";

export function textOf(nodes: MarkdownInline[], formula = (tex: string) => tex): string {
  return nodes
    .map((node) => {
      if (node.type === "break") return "\n";
      if (node.type === "image") return node.alt;
      if (node.type === "math") return formula(node.value);
      // The same `formula` goes down into nested marks, so a formula inside bold text is converted
      // like one outside.
      return "children" in node ? textOf(node.children, formula) : node.value;
    })
    .join("");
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
      return [block.headers, ...block.rows].flat().map((cell) => textOf(cell));
    case "hr":
      return [];
  }
}

/**
 * Has no "g" flag, since `test` would then remember its position from one call to the next.
 */
const ESCAPED = /\\[!-/:-@[-`{-~]|&#?\w+;/;

/** A note without its marks: one line for each paragraph, list item and table cell. */
export function stripMarkdownText(note: string): string {
  return hasMarkdownOrMathSyntax(note) || (ESCAPED.test(note) && !usesBackslashes(note))
    ? parseMarkdownBlocks(note).flatMap(textsOf).join("\n")
    : note;
}

const SUMMARY_LENGTH = 60;
/** A badge is drawn for every topic with a note, so only the note's beginning is read. */
const SUMMARY_SOURCE_LENGTH = 600;

export function summarizeNoteForBadge(note: string, format: NoteFormat = "markdown"): string {
  const beginning = note.trim().slice(0, SUMMARY_SOURCE_LENGTH);
  const text = format === "plain" ? beginning : stripMarkdownText(beginning);
  // Spreading splits by code point, so the cut leaves no half of a surrogate pair. With 61
  // characters, 60 are kept and "…" is added; exactly 60 stay as they are.
  const characters = [...text.replace(/\s+/g, " ").trim()];
  const ellipsis = characters.length > SUMMARY_LENGTH ? "…" : "";
  return characters.slice(0, SUMMARY_LENGTH).join("") + ellipsis;
}
