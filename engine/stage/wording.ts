import { hasMarkdownOrMathSyntax, stripMarkdownText } from "@velmora/markdown";

const SENTENCE_END = /(?<=[。！？；\n]|[.!?;]\s)/;
const CLAUSE_END = /[，、：,:\s][^，、：,:\s]*$/;

/** Markdown that shows the text as it stands. */
export function literal(text: string): string {
  if (!hasMarkdownOrMathSyntax(text)) return text;
  return text.replace(/[\\`*_~$[\]<>#|&]|^[-+]/gm, "\\$&").replace(/^(\d+)([.)]\s)/gm, "$1\\$2");
}

/** The first sentence, cut at a clause when it has more than `limit` characters. */
export function gistOf(markdown: string, limit: number): string {
  const sentence =
    stripMarkdownText(markdown)
      .split(SENTENCE_END)
      .find((text) => text.trim()) ?? "";
  const characters = [...sentence.trim()];
  if (characters.length <= limit) return literal(characters.join(""));
  const beginning = characters.slice(0, limit).join("");
  const clauses = beginning.replace(CLAUSE_END, "");
  return literal(`${clauses.length >= limit / 2 ? clauses : beginning}…`);
}
