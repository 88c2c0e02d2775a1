import type { DocumentNode } from "@velmora/format";
import { stripInlineMarkdownText, summarizeNoteForBadge } from "@velmora/markdown";

export function shownTitle({ title }: DocumentNode): string {
  return title || "无标题";
}

/** What accessibility services read for a topic. */
export function spokenTitle({ title }: DocumentNode): string {
  return stripInlineMarkdownText(title) || "无标题节点";
}

/** The line that stands for a note. It is empty only when the note is blank. */
export function stripMarkdownSnippet({ note, noteFormat }: DocumentNode): string {
  return note?.trim() ? summarizeNoteForBadge(note, noteFormat) || "查看备注" : "";
}
