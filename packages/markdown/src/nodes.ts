export type MarkdownInline =
  | { type: "text"; value: string }
  | { type: "break" }
  | { type: "code"; value: string }
  | { type: "math"; value: string; display: boolean }
  | { type: "strong" | "em" | "del"; children: MarkdownInline[] }
  | { type: "link"; href: string; children: MarkdownInline[] }
  | { type: "image"; src: string; alt: string };

export interface MarkdownListItem {
  /** Null for an item that is no task. */
  checked: boolean | null;
  /** The zero-based line on which the item's text, and so its task box, starts. */
  lineIndex: number;
  children: MarkdownInline[];
  /** Everything that follows the item's first paragraph. */
  subLists: MarkdownBlock[];
}

export interface MarkdownList {
  type: "list";
  ordered: boolean;
  start: number;
  items: MarkdownListItem[];
}

export interface MarkdownTable {
  type: "table";
  headers: MarkdownInline[][];
  alignments: ("left" | "center" | "right" | "")[];
  rows: MarkdownInline[][][];
}

export type MarkdownBlock =
  | { type: "heading"; level: 1 | 2 | 3 | 4 | 5 | 6; children: MarkdownInline[] }
  | { type: "paragraph"; children: MarkdownInline[] }
  | { type: "hr" }
  | { type: "code"; lang?: string; value: string }
  | { type: "math"; value: string }
  | { type: "blockquote"; blocks: MarkdownBlock[] }
  | MarkdownList
  | MarkdownTable;
