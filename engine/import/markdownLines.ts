// Tells what each line of a Markdown text or of a pasted outline is. That goes by lines and their
// indentation: pasted outlines are indented with tabs or any number of spaces, which a strict parser
// would take for code.
import { depthOfBullet } from "../documents/outline";
import { isWrapped } from "./markdownProse";

const HEADING = /^ {0,3}(#{1,6})(?:[ \t]+(.*))?$/s;
const ITEM = /^(?:[-*+•]|([o§\uF0A7])(?=\t| {2})|(\d{1,9})[.)])(?:[ \t]+(.*))?$/s;
const UNDERLINE = /^(?:={2,}|-{2,})$/;
const RULE = /^([-*_])( ?)\1(?:\2\1)+$/;
const TAB = "    ";

/** Ranks order the open topics: a line goes under the nearest one of a lower rank. */
export const FIRST_ITEM_RANK = 7;

export interface Line {
  kind: "heading" | "item" | "text" | "code";
  /** As written, without its indentation. */
  text: string;
  indent: number;
  isTabbed: boolean;
  /** Its indentation is the one of a Chinese paragraph. */
  isParagraph: boolean;
  title: string;
  rank: number;
  /** Of an item in a numbered list. */
  number?: number;
  /** It begins a block of its own, even right below a paragraph. */
  startsBlock?: boolean;
  /** It only draws a line. */
  isRule?: boolean;
}

/** What stays whole, whatever its lines look like. A fence ends with a line of at least its length. */
const WHOLE_BLOCKS = [
  { start: /^(`{3,}(?=[^`]*$)|~{3,})/, end: /^(?:`{3,}|~{3,})$/, isFence: true },
  { start: /^\$\$(?!.*\$\$)/, end: /\$\$$/ },
  { start: /^<!--(?!.*-->)/, end: /-->/ },
  {
    start: /^<(?:pre|script|style|textarea)\b(?!.*<\/)/i,
    end: /<\/(?:pre|script|style|textarea)>/i,
  },
];

interface Block {
  /** Undefined where only the line itself belongs to it. */
  end: RegExp | undefined;
  mark: string;
  indent: number;
}

function readLine(written: string): Line {
  const text = written.trim();
  const leading = written.slice(0, written.length - written.trimStart().length);
  const indent = leading.replaceAll("\t", TAB).length;
  const line = {
    text,
    indent,
    isTabbed: leading.includes("\t"),
    isParagraph: leading.startsWith("\u3000"),
    title: text,
    rank: FIRST_ITEM_RANK + indent,
  };

  const heading = HEADING.exec(written.trimEnd());
  if (heading) {
    const title = (heading[2] ?? "").replace(/ #+$/, "").replace(/ \\(#+)$/, " $1");
    return { ...line, kind: "heading", title, rank: heading[1]?.length ?? 1 };
  }
  const isRule = RULE.test(text);
  const item = isRule ? null : ITEM.exec(text);
  if (!item) return { ...line, kind: "text", isRule, startsBlock: isRule || /^[>|]/.test(text) };
  const [, bullet, number, title = ""] = item;
  return {
    ...line,
    kind: "item",
    title,
    rank: line.rank + depthOfBullet(bullet),
    number: number ? Number(number) : undefined,
  };
}

const inlineCode = (text = "") => (text && !text.includes("`") ? `\`${text}\`` : text);

/** An item may hold a block from its first line on, as in "- ```js". */
const contentOf = (item: Line): Line => ({
  ...item,
  text: item.title,
  indent: item.indent + item.text.length - item.title.length,
  isTabbed: true,
});

/** Above this, a number in the midst of a text begins no list. People do copy questions 3 and 7 alone. */
const LEAST_YEAR = 100;

/** A wrapped line may begin with a year, as in "…pages 785–794,⏎2016." */
function isWrappedNumber(line: Line, before: Line | undefined, lastNumber: number | undefined) {
  if (line.kind !== "item" || !before?.text || !["text", "item"].includes(before.kind))
    return false;
  const isNested = before.kind === "text" || line.indent > before.indent;
  if (line.number === undefined) return !line.title && before.kind === "text";
  if (line.number === 1 || line.number === (lastNumber ?? Number.NaN) + 1) return false;
  return !line.title || (isNested && (line.number >= LEAST_YEAR || isWrapped(before, line)));
}

function isUnderlined(
  line: Line,
  last: Line | undefined,
  beforeLast: Line | undefined,
  next: Line | undefined,
): boolean {
  if (!UNDERLINE.test(line.text) || last?.kind !== "text" || !last.text || last.startsBlock)
    return false;
  // In an outline, a line of dashes may divide a topic from those beneath it.
  const isNextBeneath = next?.kind === "text" && next.text && next.indent > line.indent;
  if (line.indent !== last.indent || isNextBeneath) return false;
  return !beforeLast?.text || beforeLast.kind === "heading" || beforeLast.kind === "code";
}

/** Finds the blocks that begin at a line. What nothing ends is none, but for a fence. */
function blockFinder(lines: Line[]): (line: Line, at: number) => Block | undefined {
  const lastEnds = new Map<RegExp, number>();
  for (const [at, { text }] of lines.entries()) {
    for (const { end } of WHOLE_BLOCKS) if (end.test(text)) lastEnds.set(end, at);
  }
  return ({ text, indent, isTabbed }, at) => {
    for (const { start, end, isFence } of WHOLE_BLOCKS) {
      const mark = start.exec(text);
      const isEnded = (lastEnds.get(end) ?? 0) > at;
      if (!mark || !(isEnded || isFence)) continue;
      // In a tabbed outline, a last "~~~~~~" that nothing closes must not swallow the lines after it.
      return { end: isEnded || !isTabbed ? end : undefined, mark: mark[1] ?? "", indent };
    }
    return undefined;
  };
}

export function readLines(text: string): Line[] {
  const written = text.split("\n").map(readLine);
  const blockAt = blockFinder(written);
  const lines: Line[] = [];
  /** The last number of the list at each indentation. */
  const numbers = new Map<number, number | undefined>();
  let open: Block | undefined;

  for (const [at, line] of written.entries()) {
    const [beforeLast, last] = [lines.at(-2), lines.at(-1)];
    // A block inside a branch ends with that branch.
    if (open && line.text && line.indent + TAB.length <= open.indent) open = undefined;
    if (open?.end) {
      lines.push({ ...line, kind: "code" });
      if (open.end.test(line.text) && line.text.startsWith(open.mark)) open = undefined;
      continue;
    }
    const content = line.kind === "item" ? contentOf(line) : line;
    open = blockAt(content, at);
    if (content !== line && !open?.end) open = undefined;
    if (open) {
      // Its first line names the item.
      if (content !== line) lines.push({ ...line, title: inlineCode(written[at + 1]?.text) });
      lines.push({ ...content, kind: "code", startsBlock: true });
    } else if (last && isUnderlined(line, last, beforeLast, written[at + 1])) {
      Object.assign(last, { kind: "heading", rank: line.text.startsWith("=") ? 1 : 2 });
    } else if (isWrappedNumber(line, last, numbers.get(line.indent))) {
      lines.push({ ...line, kind: "text", title: line.text });
    } else {
      if (line.kind === "heading") numbers.clear();
      if (line.kind === "item") numbers.set(line.indent, line.number);
      lines.push(line);
    }
  }
  return lines;
}
