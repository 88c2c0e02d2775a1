import type { MarkdownMode } from "@velmora/format";
import {
  type Definitions,
  findDefinitions,
  pastedTitle,
  readPortableTitle,
  resolveReferences,
} from "@velmora/markdown";
import { readTask } from "../documents/outline";
import { checkLimit } from "../files/limits";
import { addFrontMatter, splitFrontMatter } from "./frontMatter";
import {
  looksLikeListTitle,
  nameOver,
  nestBullets,
  nestHeadings,
  raiseListTitles,
} from "./listTitles";
import { FIRST_ITEM_RANK, type Line, readLines } from "./markdownLines";
import { addBody } from "./markdownNotes";
import {
  findNumberedSections,
  joinWrappedItems,
  markIndentedCode,
  readTightItems,
} from "./markdownProse";
import {
  type ImportContext,
  rootOver,
  type SourceSheet,
  type SourceTopic,
  sourceTopic,
} from "./source";

const SHEET_MARK = /^<!-- sheet: (.*) -->$/m;
/** As other programs copy their lists. */
const BULLET = /^[–·●○◦▪■\uF0B7]\s+(?=\S)/;
/** Where a link within the text leads to. Readers show nothing of it. */
const ANCHOR = /^(?:<a (?:name|id)="[^"<>]*"><\/a>\s*)+$/i;
/** A quotation, a table's row or a link: what Markdown sets beneath a topic. */
const NOTE_LINE = /^(?:[>|]|!?\[.*\)$)/s;

const isBare = ({ kind, text }: Line) => kind === "text" && text !== "" && !NOTE_LINE.test(text);

/** How many lines stand directly beneath a bare line, indented further. Prose has none. */
function countNested(lines: Line[]): number {
  const open: Line[] = [];
  let count = 0;
  for (const line of lines) {
    while (open.length > 0 && (!line.text || (open.at(-1)?.indent ?? 0) >= line.indent)) open.pop();
    const parent = open.at(-1);
    // An item may hold a line of text and then a list.
    const isSubList = line.kind === "item" && open.at(-2)?.kind === "item";
    if (parent && isBare(parent) && !isSubList) count += 1;
    if (line.text) open.push(line);
  }
  return count;
}

/** In a plain outline every line is a topic, though a few may look like Markdown. */
function isPlainOutline(lines: Line[], mode: MarkdownMode | undefined): boolean {
  const count = (wanted: Line["kind"]) => lines.filter(({ kind }) => kind === wanted).length;
  const [headings, items] = [count("heading"), count("item")];
  if (lines.some(({ kind, indent }) => kind === "heading" && indent === 0)) return false;
  // Indented headings are Markdown too, unless more lines are nested as in an outline than look like it.
  if (headings > 0) return mode === undefined && countNested(lines) > headings + items;
  // Markdown indents an item's own paragraphs with spaces. But one item alone makes no list.
  const firstItem = lines.findIndex(({ kind }) => kind === "item");
  const standsAlone = ({ indent, isTabbed }: Line, at: number) =>
    indent === 0 || isTabbed || at < firstItem || items === 1;
  const leadsList = (line: Line, at: number) =>
    lines[at + 1]?.kind === "item" && looksLikeListTitle(line);
  const alone = lines.filter(
    (line, at) => isBare(line) && standsAlone(line, at) && !leadsList(line, at),
  );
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
    const isNested = line.rank > FIRST_ITEM_RANK;
    return mode === "list" && hasItems && !isNested ? Math.min(line.rank, 2) : line.rank;
  };
}

/** A line of a plain outline may well be plain text, and in a text file it is. */
function plainTopic({ kind, title }: Line, isTextFile: boolean): SourceTopic {
  const { text, markers } = readTask(kind === "item" ? title : title.replace(BULLET, ""));
  return isTextFile
    ? sourceTopic(text, { markers })
    : sourceTopic(pastedTitle(text), { titleFormat: "markdown", markers });
}

function markdownTopic({ kind, title }: Line, definitions: Definitions): SourceTopic {
  const { text, markers } = kind === "item" ? readTask(title) : { text: title, markers: [] };
  const written = kind === "item" ? text.replace(/^#{1,6}[ \t]+/, "") : text;
  return sourceTopic(readPortableTitle(resolveReferences(written, definitions)), {
    titleFormat: "markdown",
    markers,
  });
}

interface Entry {
  topic: SourceTopic;
  rank: number;
  /** The item or heading that it comes from. */
  line?: Line;
  body: Line[];
}

interface Reading {
  lines: Line[];
  isPlain: boolean;
  definitions: Definitions;
}

/** The line between a table's head and its rows. */
const TABLE_RULE = /^(?=.*\|)\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?$/;

const countCells = (row: string) => row.replace(/^\||\|$/g, "").split("|").length;

/** Even where every line is a topic, a table stays whole. It belongs to the line above it. */
function markTables(lines: Line[]): void {
  for (const [at, { text }] of lines.entries()) {
    const head = lines[at - 1];
    if (
      !head ||
      head.kind === "code" ||
      !TABLE_RULE.test(text) ||
      countCells(head.text) !== countCells(text)
    )
      continue;
    const isRow = (line: Line | undefined) =>
      line?.text.includes("|") && line.indent === head.indent;
    for (let end = at - 1; isRow(lines[end]); end += 1)
      Object.assign(lines[end] ?? {}, { kind: "code", startsBlock: true });
  }
}

function readText(text: string, mode: MarkdownMode | undefined): Reading {
  const written = readLines(text);
  if (isPlainOutline(written, mode)) {
    markTables(written);
    return { lines: written, isPlain: true, definitions: new Map() };
  }
  readTightItems(written);
  markIndentedCode(written);
  const lines = joinWrappedItems(written);
  nestHeadings(lines);
  raiseListTitles(lines);
  nestBullets(lines);
  return { lines, isPlain: false, definitions: findDefinitions(text) };
}

/** The topics of a text, each with the lines that stand under it as its note. */
function readOutline(
  text: string,
  mode: MarkdownMode | undefined,
  { name, isTextFile }: ImportContext,
) {
  const { lines, isPlain, definitions } = readText(text, mode);
  const isDefinition = new Set(definitions.values());
  const sections = findNumberedSections(lines);
  const rankOf = rankingOf(lines, mode, isPlain);
  const top: Entry = { topic: sourceTopic(""), rank: 0, body: [] };
  const all = [top];
  const open = [top];
  let reader = top;

  /** Text that is not indented under an item ends the list, and belongs to what the list is under. */
  function endLists(line: Line): Entry {
    const isBeside = ({ line: over, rank }: Entry) =>
      over?.kind === "item"
        ? line.indent <= over.indent && !sections.has(over)
        : rank > FIRST_ITEM_RANK && line.indent < (over?.indent ?? 0);
    while (isBeside(open.at(-1) ?? top)) open.pop();
    const entry = open.at(-1) ?? top;
    if (entry !== reader && entry.body.at(-1)?.text) entry.body.push({ ...line, text: "" });
    return entry;
  }

  for (const [at, line] of lines.entries()) {
    const rank = rankOf(line);
    if (rank === undefined) {
      const isHidden = isDefinition.has(line.text) || ANCHOR.test(line.text);
      if (isHidden && line.kind !== "code") continue;
      const before = lines[at - 1];
      const isApart = !before?.text || before.kind === "code" || isDefinition.has(before.text);
      const startsBlock = line.startsBlock || (isApart && line.kind !== "code");
      if (!isPlain && line.text && startsBlock) reader = endLists(line);
      reader.body.push(line);
      continue;
    }
    while ((open.at(-1)?.rank ?? 0) >= rank) open.pop();
    const topic = isPlain ? plainTopic(line, isTextFile) : markdownTopic(line, definitions);
    reader = { topic, rank, line, body: [] };
    open.at(-1)?.topic.children.push(topic);
    open.push(reader);
    all.push(reader);
  }
  // A text may be no more than a table or a block of code.
  if (all.length === 1 && !top.body.some(({ text }) => text)) return undefined;

  // What stands before the first topic belongs to the root.
  const { children } = top.topic;
  const title = !name && !isPlain ? nameOver(lines) : undefined;
  // A text that has a section, or a line below a table, further down is more than that.
  const [, first] = all;
  const isSection =
    (isPlain || (first?.line?.kind === "heading" && first.rank > 1)) &&
    top.body.some(({ text }) => text);
  top.topic = title
    ? { ...markdownTopic(title, definitions), children }
    : rootOver(children, name, isSection);
  top.body = top.body.filter((line) => line !== title);
  for (const { topic, body } of all) addBody(topic, body, definitions);
  return top.topic;
}

/** Reads headings and lists, or, where there are neither, plain lines by their indentation. */
export function readMarkdown(
  text: string,
  mode: MarkdownMode | undefined,
  context: ImportContext,
): SourceSheet[] {
  checkLimit("lines", text.split("\n").length);
  const { fields, body } = splitFrontMatter(text);
  const [title] = fields.get("title") ?? [];
  const named = title ? { ...context, name: title } : context;
  // The marks that our own export sets between sheets leave title and text in turn.
  const parts = [undefined, ...body.split(SHEET_MARK)];
  const sheets: SourceSheet[] = [];
  for (let at = 0; at < parts.length; at += 2) {
    const root = readOutline(parts[at + 1] ?? "", mode, named);
    if (root) sheets.push({ title: parts[at], root });
  }
  // A file may hold its fields alone, as an address card does.
  const root = sheets[0]?.root ?? rootOver([], named.name);
  addFrontMatter(root, fields, context.warnings);
  if (!sheets[0] && root.note.length > 0) sheets.push({ root });
  return sheets;
}
