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

/** An underscore inside a word is no mark. An escape right after "C:" would be read as a path. */
export const SIGNS =
  /[\\`*~$[<]|(?<![A-Za-z\d])_|_(?![A-Za-z\d])|&(?=#?\w+;)|(?<=\b[A-Za-z]):(?=[`*~$[<_&])/g;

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

/** What a field shows of a title: its source, but plain text without the escapes that keep it plain. */
export function editableTitle(title: string): string {
  const text = stripInlineMarkdownText(title);
  return literalTitle(text) === title ? text : title;
}

/** What `title` becomes when its field holds `typed`. Plain text stays plain, but can be given marks. */
export function editedTitle(title: string, typed: string): string {
  const shown = editableTitle(title);
  if (shown === title) return typed;
  const addsMarks = typed.includes(shown)
    ? DELIBERATE_MARK.test(typed.replace(shown, "文"))
    : DELIBERATE_MARK.test(typed) && !DELIBERATE_MARK.test(shown);
  if (!addsMarks) return literalTitle(typed);
  // Inside code the old text needs no escapes, and would show them.
  return stripInlineMarkdownText(typed).includes(shown) ? typed : typed.replace(shown, () => title);
}
