/**
 * Defines the note toolbar's buttons and the shapes of an insert and a selection.
 */
export type MarkdownInsertMode = "line" | "wrap" | "block";

/** Character offsets into the note. */
export interface NoteSelection {
  /**
   * Equal to end for a bare caret, as in 3 to 3.
   */
  start: number;
  end: number;
}

/**
 * Shown in this order. The toolbar uses marker as React key, so no two items may share one.
 */
export const MARKDOWN_TOOLBAR_ITEMS: readonly {
  marker: string;
  label: string;
  mode: MarkdownInsertMode;
}[] = [
  { marker: "# ", label: "H1", mode: "line" },
  { marker: "## ", label: "H2", mode: "line" },
  { marker: "- ", label: "列表", mode: "line" },
  { marker: "- [ ] ", label: "待办", mode: "line" },
  { marker: "> ", label: "引用", mode: "line" },
  { marker: "**", label: "粗体", mode: "wrap" },
  { marker: "*", label: "斜体", mode: "wrap" },
  { marker: "~~", label: "删除线", mode: "wrap" },
  { marker: "`", label: "代码", mode: "wrap" },
  { marker: "$", label: "公式", mode: "wrap" },
  { marker: "$$", label: "块公式", mode: "block" },
];
