import {
  hasMarkdownOrMathSyntax,
  literalTitle,
  parseMarkdownInline,
  pastedTitle,
  stripInlineMarkdownText,
  stripMarkdownText,
} from "@velmora/markdown";

const SENTENCE_END = /(?<=[。！？；\n]|[.!?;]\s)/;
const CLAUSE_END = /[，、：,:\s][^，、：,:\s]*$/;
/** What a block's Markdown changes although it is no mark: escapes, entities and line breaks. */
const RESOLVED = /\\[!-/:-@[-`{-~\n]|&#?\w+;|<br/i;
const FENCE = /```|~~~|\$\$|\\[[(]/;

/** Markdown that shows the text as it stands. */
export function literal(text: string): string {
  if (!hasMarkdownOrMathSyntax(text) && !RESOLVED.test(text)) return text;
  return text.replace(/[\\`*_~$[\]<>#|&]|^[-+]/gm, "\\$&").replace(/^(\d+)([.)]\s)/gm, "$1\\$2");
}

/** A block's Markdown that reads as the title does, in which "# 注释" is no heading. */
export function titleAsMarkdown(title: string): string {
  const isPlain = parseMarkdownInline(title).every(
    ({ type }) => type === "text" || type === "break",
  );
  return isPlain ? literal(stripInlineMarkdownText(title)) : title;
}

/** The first sentence, cut at a clause when it has more than `limit` characters. */
function firstWordsOf(plain: string, limit: number): string {
  const sentence = plain.split(SENTENCE_END).find((text) => text.trim()) ?? "";
  const characters = [...sentence.trim()];
  if (characters.length <= limit) return characters.join("");
  const beginning = characters.slice(0, limit).join("");
  const clauses = beginning.replace(CLAUSE_END, "");
  return `${clauses.length >= limit / 2 ? clauses : beginning}…`;
}

export function gistOf(markdown: string, limit: number): string {
  return literal(firstWordsOf(stripMarkdownText(markdown), limit));
}

export function gistAsTitle(plain: string, limit: number): string {
  return literalTitle(firstWordsOf(plain, limit));
}

/** Each line's words, behind its indentation and its bullet. */
const mapLines = (text: string, change: (words: string) => string) =>
  text.replace(/^([ \t]*(?:[-+*] )?)(.+)$/gm, (_, lead, words) => lead + change(words));

const ESCAPE = /\\([!-/:-@[-`{-~])/g;

/** Unlike a title, a block also drops the backslash of a path such as "C:\*.txt". */
function escapeLine(words: string): string {
  const losesBackslash = words.search(ESCAPE) >= 0 && !/[$`]/.test(words);
  return losesBackslash ? words.replace(/[\\*_~[<&]/g, "\\$&") : pastedTitle(words);
}

/** Keeps the signs of `__init__` and `2*3*4`. What was plainly typed as Markdown is still read so. */
export function plainNoteAsMarkdown(note: string): string {
  return FENCE.test(note) ? note : mapLines(note, escapeLine);
}

/** For a place that shows no Markdown: a quoted title or plain note loses its escapes. */
export function withoutEscapes(text: string): string {
  return mapLines(text, (words) => {
    const plain = words.replace(ESCAPE, "$1");
    return [literalTitle(plain), escapeLine(plain)].includes(words) ? plain : words;
  });
}
