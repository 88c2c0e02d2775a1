// A title is stored as Markdown. These lead from there to plain text, and back.
import { linearFormula } from "./linearFormula";
import { parseMarkdownInline } from "./parse";
import { textOf } from "./plainText";
import { hasInlineSyntax } from "./syntax";

/** A search reads every title again for each key that is pressed. */
const MAX_REMEMBERED = 20_000;
const remembered = new Map<string, string>();

/** What a title reads as wherever no marks are drawn: in lists, labels, names and searches. */
export function stripInlineMarkdownText(title: string): string {
  if (!hasInlineSyntax(title)) return title;
  const text = remembered.get(title) ?? textOf(parseMarkdownInline(title));
  if (remembered.size === MAX_REMEMBERED) remembered.clear();
  remembered.set(title, text);
  return text;
}

/** The same for an audience, which reads "E = mc²" and not its source. */
export function titleInOneLine(title: string): string {
  if (!hasInlineSyntax(title)) return title;
  return textOf(parseMarkdownInline(title), (tex) => linearFormula(tex) ?? tex);
}

/** An underscore inside a word is no mark, so "snake_case" stays easy to edit. */
const SIGNS = /[\\`*~$[<]|(?<![A-Za-z\d])_|_(?![A-Za-z\d])|&(?=#?\w+;)/g;

/** The title that shows `text` as it stands, and then the formulas. Escapes only where it must. */
export function literalTitle(text: string, formulas: readonly string[] = []): string {
  const join = (...parts: string[]) => parts.filter(Boolean).join(" ");
  const sources = formulas.map((tex) => tex.trim().replace(/\s*\n\s*/g, " ")).filter(Boolean);
  // A formula that holds a dollar sign needs a longer fence.
  const fenced = sources.map((tex) => (tex.includes("$") ? `$$ ${tex} $$` : `$${tex}$`));
  const title = join(text, ...fenced);
  return stripInlineMarkdownText(title) === join(text, ...sources)
    ? title
    : join(text.replace(SIGNS, "\\$&"), ...fenced);
}

/** Underscores and single asterisks are left out: `__init__` and `*.tar.*` have those too. */
const DELIBERATE_MARK = /(?<![A-Za-z\d])\*\*[^\s*][^*]*\*\*|~~|`|\$|\]\(/;

/** The title for a pasted line that nothing around it shows to be Markdown, or to be plain text. */
export function pastedTitle(line: string): string {
  return DELIBERATE_MARK.test(line) ? line : literalTitle(line);
}
