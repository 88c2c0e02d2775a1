/** Quick capture writes into the document of this title, unless another is chosen. */
export const INBOX_TITLE = "收件箱";
export const UNTITLED_DOCUMENT = "未命名文档";
const PLACEHOLDER_TITLES = ["", "未命名脑图", UNTITLED_DOCUMENT];
const PLACEHOLDER_ROOT_TITLES = [...PLACEHOLDER_TITLES, "中心主题"];

/** The title to show: a document that was never named goes by its root topic. */
export function resolveEffectiveDocumentTitle(title: string, rootTitle = ""): string {
  const own = title.trim();
  if (!PLACEHOLDER_TITLES.includes(own)) return own;
  const root = rootTitle.trim();
  return PLACEHOLDER_ROOT_TITLES.includes(root) ? own || UNTITLED_DOCUMENT : root;
}

/** The same for an entry of the library. */
export function resolveSheetEntryTitle(entry: { title: string; rootTitle?: string | null }) {
  return resolveEffectiveDocumentTitle(entry.title, entry.rootTitle ?? undefined);
}

/** Ends a long text with an ellipsis, and never inside a character. */
export function clip(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  return `${text.slice(0, maxLength - 1).replace(/[\ud800-\udbff]$/, "")}…`;
}
