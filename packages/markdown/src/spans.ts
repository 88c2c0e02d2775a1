import type { RootContent } from "mdast";
import { readNote, readTitle } from "./dialect";
import { hasMarkdownOrMathSyntax } from "./syntax";

/** A stretch of a text that means something else, or nothing, once it is cut in two. */
export interface MarkdownSpan {
  /** A "structure" is a table, a list, a code block or a formula on its own. */
  kind: "structure" | "heading" | "formula" | "mark";
  start: number;
  end: number;
}

const KINDS: Partial<Record<RootContent["type"], MarkdownSpan["kind"]>> = {
  table: "structure",
  list: "structure",
  code: "structure",
  math: "structure",
  heading: "heading",
  thematicBreak: "heading",
  inlineMath: "formula",
};

function spansIn(node: RootContent, source: string): MarkdownSpan[] {
  if (node.type === "text") return [];
  const [start = 0, end = 0] = [node.position?.start.offset, node.position?.end.offset];
  const isDisplayed = node.type === "inlineMath" && source.startsWith("$$", start);
  const kind = isDisplayed ? "structure" : (KINDS[node.type] ?? "mark");
  const children: RootContent[] = kind === "mark" && "children" in node ? node.children : [];
  const inner = children.flatMap((child) => spansIn(child, source));
  const isProse = node.type === "paragraph" || node.type === "blockquote";
  return isProse ? inner : [{ kind, start, end }, ...inner];
}

/** In the order of their beginnings. */
export function findMarkdownSpans(text: string, dialect: "note" | "title"): MarkdownSpan[] {
  if (!hasMarkdownOrMathSyntax(text)) return [];
  // The parser skips a byte-order mark without counting it in its positions.
  const source = text.replace(/^\uFEFF/, " ");
  try {
    const { children } = dialect === "note" ? readNote(source) : readTitle(source);
    return children.flatMap((node) => spansIn(node, source));
  } catch {
    // Thousands of nested marks overflow the parser's stack, and are shown as typed.
    return [];
  }
}
