const UNTITLED = "未命名文档";
const PLACEHOLDERS = ["", "未命名脑图", UNTITLED];

/** The title shown for a document: its own, or its root topic's while it has only a placeholder. */
export function resolveSheetEntryTitle(entry: {
  title: string;
  rootTitle?: string | null;
}): string {
  const title = entry.title.trim();
  if (!PLACEHOLDERS.includes(title)) return title;
  const rootTitle = entry.rootTitle?.trim() ?? "";
  if (!PLACEHOLDERS.includes(rootTitle) && rootTitle !== "中心主题") return rootTitle;
  return title || UNTITLED;
}
