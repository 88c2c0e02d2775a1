import { LINK_PATTERN, type MarkdownMode, type NodeLink } from "@velmora/format";
import { pastedTitle } from "@velmora/markdown";
import { checkLimit } from "../files/limits";
import {
  type ImportContext,
  rootOver,
  type SourceSheet,
  type SourceTopic,
  sourceTopic,
} from "./source";

// Outlines are read by their lines and indentation rather than as CommonMark: pasted ones are
// indented with tabs or any number of spaces, which a strict parser would take for code.
const HEADING = /^ {0,3}(#{1,6})(?:[ \t]+(.*))?$/s;
const ITEM = /^(?:[-*+•]|\d{1,9}[.)])(?:[ \t]+(.*))?$/s;
const FENCE = /^(`{3,}(?=[^`]*$)|~{3,})/;
const UNDERLINE = /^(?:={3,}|-{3,})$/;
const RULE = /^([-*_])( ?)\1(?:\2\1)+$/;
const LINK_LINE = /^\[(.*)\]\(<?([^\s<>]+)>?\)$/s;
const SHEET_MARK = /^<!-- sheet: (.*) -->$/m;
const FRONT_MATTER = /^---\n(?=[\w-]+:)[\s\S]*?\n---\n/;
/** A quotation, a table's row or a link: what Markdown sets beneath a topic. */
const NOTE_LINE = /^(?:[>|]|!?\[.*\)$)/s;
const TAB = "    ";

/** Ranks order the open topics: a line goes under the nearest one of a lower rank. */
const FIRST_ITEM_RANK = 7;

interface Line {
  kind: "heading" | "item" | "text" | "code";
  /** As written, without its indentation. */
  text: string;
  indent: number;
  isTabbed: boolean;
  title: string;
  rank: number;
}

function readLine(written: string): Line {
  const text = written.trim();
  const leading = written.slice(0, written.length - written.trimStart().length);
  const indent = leading.replaceAll("\t", TAB).length;
  const line = {
    text,
    indent,
    isTabbed: leading.includes("\t"),
    title: text,
    rank: FIRST_ITEM_RANK + indent,
  };

  const heading = HEADING.exec(written.trimEnd());
  if (heading) {
    const title = (heading[2] ?? "").replace(/ #+$/, "").replace(/ \\(#+)$/, " $1");
    return { ...line, kind: "heading", title, rank: heading[1]?.length ?? 1 };
  }
  const item = RULE.test(text) ? null : ITEM.exec(text);
  return item ? { ...line, kind: "item", title: item[1] ?? "" } : { ...line, kind: "text" };
}

function readLines(text: string): Line[] {
  const lines: Line[] = [];
  let fence: { mark: string; indent: number } | undefined;
  const written = text.split("\n").map(readLine);
  // In a tabbed outline, a last "~~~~~~" that nothing closes must not swallow the lines after it.
  const lastMark = written.filter((line) => FENCE.test(line.text)).at(-1);
  for (const line of written) {
    const [beforeLast, last] = [lines.at(-2), lines.at(-1)];
    const mark = FENCE.exec(line.text)?.[1];
    // A fence inside a branch ends with that branch.
    if (fence && line.text && line.indent + TAB.length <= fence.indent) fence = undefined;
    if (fence) {
      lines.push({ ...line, kind: "code" });
      if (line.text.startsWith(fence.mark)) fence = undefined;
    } else if (mark) {
      lines.push({ ...line, kind: "code" });
      if (line !== lastMark || !line.isTabbed) fence = { mark, indent: line.indent };
    } else if (
      UNDERLINE.test(line.text) &&
      last?.kind === "text" &&
      last.text &&
      !beforeLast?.text
    ) {
      Object.assign(last, { kind: "heading", rank: line.text.startsWith("=") ? 1 : 2 });
    } else {
      lines.push(line);
    }
  }
  return lines;
}

const isBare = ({ kind, text }: Line) => kind === "text" && text !== "" && !NOTE_LINE.test(text);

/** How many lines stand directly beneath a bare line, indented further. Prose has none. */
function countNested(lines: Line[]): number {
  const open: Line[] = [];
  let count = 0;
  for (const line of lines) {
    while (open.length > 0 && (!line.text || (open.at(-1)?.indent ?? 0) >= line.indent)) open.pop();
    const parent = open.at(-1);
    if (parent && isBare(parent)) count += 1;
    if (line.text) open.push(line);
  }
  return count;
}

/** In a plain outline every line is a topic, though a few may look like Markdown. */
function isPlainOutline(lines: Line[], mode: MarkdownMode | undefined): boolean {
  const count = (wanted: Line["kind"]) => lines.filter(({ kind }) => kind === wanted).length;
  const [headings, items] = [count("heading"), count("item")];
  if (headings > 0) return mode === undefined && countNested(lines) > headings + items;
  // Markdown indents an item's own paragraphs with spaces. But one item alone makes no list.
  const firstItem = lines.findIndex(({ kind }) => kind === "item");
  const standsAlone = ({ indent, isTabbed }: Line, at: number) =>
    indent === 0 || isTabbed || at < firstItem || items === 1;
  const alone = lines.filter((line, at) => isBare(line) && standsAlone(line, at));
  return items === 0 || alone.length > items || countNested(lines) > 0;
}

/** The rank of a line that starts a topic, or undefined for one that belongs to a note. */
function rankingOf(lines: Line[], mode: MarkdownMode | undefined, isPlain: boolean) {
  const hasHeadings = lines.some(({ kind }) => kind === "heading");
  const hasItems = lines.some(({ kind }) => kind === "item");
  return (line: Line): number | undefined => {
    if (isPlain) {
      if (line.kind === "code" || !line.text) return undefined;
      return line.indent > 0 ? FIRST_ITEM_RANK + line.indent : line.rank;
    }
    if (line.kind === "item") {
      return mode === "headings" && hasHeadings ? undefined : line.rank;
    }
    if (line.kind !== "heading") return undefined;
    // By the lists alone, headings below the title only gather the items that follow them.
    return mode === "list" && hasItems ? Math.min(line.rank, 2) : line.rank;
  };
}

/** The link that is all of a line. A sentence with several stays a sentence. */
function linkOf({ kind, text }: Line): NodeLink | undefined {
  if (kind !== "text" || text.indexOf("](") !== text.lastIndexOf("](")) return undefined;
  const [, label, href = ""] = LINK_LINE.exec(text) ?? [];
  if (!LINK_PATTERN.test(href)) return undefined;
  return label && label !== href ? { href, label } : { href };
}

/** A note that is quoted from its first line to its last was quoted only to set it apart. */
function addBody(topic: SourceTopic, body: Line[]): void {
  topic.links = topic.links.concat(body.flatMap((line) => linkOf(line) ?? []));
  const lines = body.filter((line) => !linkOf(line));
  const filled = lines.filter(({ text }) => text);
  if (filled.length === 0) return;

  const quoted = filled.every(({ text }) => text.startsWith(">"));
  const margin = filled.reduce((least, { indent }) => Math.min(least, indent), Infinity);
  const written = lines.map(({ text, indent }) =>
    quoted ? text.replace(/^> ?/, "") : " ".repeat(Math.max(0, indent - margin)) + text,
  );
  topic.note.push(written.join("\n"));
  topic.noteFormat = "markdown";
}

/** A line of a plain outline may well be plain text, and in a text file it is. */
function topicOf({ title }: Line, isPlain: boolean, isTextFile: boolean): SourceTopic {
  if (isPlain && isTextFile) return sourceTopic(title);
  const written = isPlain
    ? pastedTitle(title)
    : title.replace(/<br ?\/?>/gi, "\n").replace(/&lt;(?=br ?\/?>)/gi, "<");
  return sourceTopic(written, { titleFormat: "markdown" });
}

function readOutline(
  text: string,
  mode: MarkdownMode | undefined,
  { name, isTextFile }: ImportContext,
) {
  const lines = readLines(text);
  const isPlain = isPlainOutline(lines, mode);
  const rankOf = rankingOf(lines, mode, isPlain);
  const top = { topic: sourceTopic(""), rank: 0, body: [] as Line[] };
  const all = [top];
  const open = [top];

  for (const line of lines) {
    const rank = rankOf(line);
    if (rank === undefined) {
      all.at(-1)?.body.push(line);
      continue;
    }
    while ((open.at(-1)?.rank ?? 0) >= rank) open.pop();
    const entry = { topic: topicOf(line, isPlain, isTextFile), rank, body: [] };
    open.at(-1)?.topic.children.push(entry.topic);
    open.push(entry);
    all.push(entry);
  }
  if (top.topic.children.length === 0) return undefined;

  // What stands before the first topic belongs to the root.
  top.topic = rootOver(top.topic.children, name);
  for (const { topic, body } of all) addBody(topic, body);
  return top.topic;
}

/** Reads headings and lists, or, where there are neither, plain lines by their indentation. */
export function readMarkdown(
  text: string,
  mode: MarkdownMode | undefined,
  context: ImportContext,
): SourceSheet[] {
  checkLimit("lines", text.split("\n").length);
  const frontMatter = FRONT_MATTER.exec(text)?.[0] ?? "";
  // The marks that our own export sets between sheets leave title and text in turn.
  const parts = [undefined, ...text.slice(frontMatter.length).split(SHEET_MARK)];
  const sheets: SourceSheet[] = [];
  for (let at = 0; at < parts.length; at += 2) {
    const root = readOutline(parts[at + 1] ?? "", mode, context);
    if (root) sheets.push({ title: parts[at], root });
  }
  if (frontMatter) sheets[0]?.root.note.push(frontMatter.slice(4, -5));
  return sheets;
}
