/*
 * Turns the tree of inline nodes into a flat list of segments, then cuts that list into lines.
 * Marks travel down the recursion as a fresh object at each level, so siblings never see each
 * other's, and a leaf takes whatever has gathered above it.
 */
import { LINK_PATTERN } from "@velmora/format";
import type { MarkdownInline } from "./nodes";

interface Marks {
  bold?: boolean;
  italic?: boolean;
  strike?: boolean;
  href?: string;
}

export interface TextSegment {
  kind: "text";
  value: string;
  marks: Marks;
  code?: boolean;
  /** Stands in for an image. */
  placeholder?: boolean;
}

export type InlineSegment =
  TextSegment | { kind: "math"; tex: string; strike?: boolean } | { kind: "break" };

const MARK_OF = { strong: "bold", em: "italic", del: "strike" } as const;

/** A run as a flat list, each piece with all the marks that lie around it. */
export function flattenInlineSegments(nodes: MarkdownInline[], marks: Marks = {}): InlineSegment[] {
  return nodes.flatMap((node) => segmentsOf(node, marks));
}

function segmentsOf(node: MarkdownInline, marks: Marks): InlineSegment[] {
  switch (node.type) {
    case "text":
      return node.value ? [{ kind: "text", value: node.value, marks }] : [];
    case "code":
      return [{ kind: "text", value: ` ${node.value} `, marks, code: true }];
    case "image": {
      const value = node.alt ? `[图片: ${node.alt}]` : "[图片]";
      return [{ kind: "text", value, marks, placeholder: true }];
    }
    case "break":
      return [{ kind: "break" }];
    case "math":
      // Of the marks around it a formula keeps only the strike; bold, italic and link are dropped.
      return [{ kind: "math", tex: node.value, strike: marks.strike }];
    case "link": {
      const { children, href } = node;
      // An address that fails the pattern loses its link but keeps its text, under the marks from
      // outside.
      return flattenInlineSegments(children, LINK_PATTERN.test(href) ? { ...marks, href } : marks);
    }
    default:
      return flattenInlineSegments(node.children, { ...marks, [MARK_OF[node.type]]: true });
  }
}

export function splitIntoLines(segments: InlineSegment[]) {
  // Starts with one empty line, so no segments still give one line, and a break at the end adds an
  // empty one.
  const lines: Exclude<InlineSegment, { kind: "break" }>[][] = [[]];
  for (const segment of segments) {
    if (segment.kind === "break") lines.push([]);
    else lines.at(-1)?.push(segment);
  }
  return lines;
}
