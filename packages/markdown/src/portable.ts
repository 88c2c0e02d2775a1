// Titles and notes as every other Markdown program reads them, and back. Those hide what looks like a
// tag, as in "List<Object>", and take an item that is called "1. 背景" for a list of its own.
import type { Nodes, Root } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { decodeString } from "micromark-util-decode-string";
import { readNote, readTitle } from "./dialect";
import { LONGEST_MARKED_TITLE, parseMarkdownInline, usesBackslashes } from "./parse";
import { literalTitle, SIGNS, stripInlineMarkdownText } from "./titles";

/** Every program reads "<br>" as a line end. */
const TAG = /(?<!\\)<(?=[A-Za-z/!?])(?!br ?\/?>)/gi;
const ESCAPED_TAG = /\\<(?=[A-Za-z/!?])(?!br ?\/?>)/gi;
/** Others hide "[张三]: 好" as the address of a link. */
const SPEAKER = /(?<=^[ \t>]*)\[(?=[^[\]]+\]:)/gm;
const ESCAPED_SPEAKER = /(?<=^[ \t>]*)\\\[(?=[^[\]]+\]:)/gm;
/** A line without any of these means the same to every program. */
const SUSPICIOUS = /[\\`*_~$[<&]|^(?:[-+=>#|]|\d+[.)])/;
const BLOCK_START = /^(?:[-+](?=\s|$)|[>=]|-{2,}$|#{1,6}(?=\s|$)|\[(?=[ xX]\]\s|[^[\]]+\]:))/;

const hasMarks = (title: string) =>
  parseMarkdownInline(title).some(({ type }) => type !== "text" && type !== "break");

/** The title that a heading or an item of a Markdown text gives. */
export function readPortableTitle(source: string): string {
  const title = source
    .replace(/\\`|`[^`]*`|<br ?\/?>/gi, (found) => (found.startsWith("<") ? "\n" : found))
    .replace(/&lt;(?=br ?\/?>)/gi, "<");
  if (!/\\[!-/:-@[-`{-~]|&#?\w+;/.test(title) || usesBackslashes(title)) return title;
  if (!hasMarks(title)) return literalTitle(decodeString(title));
  const plainer = title.replace(ESCAPED_TAG, "<");
  return stripInlineMarkdownText(plainer) === stripInlineMarkdownText(title) ? plainer : title;
}

/** What another program shows of a title; undefined when it takes any of it for a mark. */
function readElsewhere(source: string): string | undefined {
  let nodes: Nodes[] = fromMarkdown(source).children;
  for (let [node] = nodes; node?.type === "list" || node?.type === "listItem"; [node] = nodes) {
    if (nodes.length > 1) return undefined;
    nodes = node.children;
  }
  const [only, ...others] = nodes;
  if (others.length > 0 || (only?.type !== "heading" && only?.type !== "paragraph"))
    return undefined;
  const texts = only.children.map((node) => {
    if (node.type === "html" && node.value === "<br>") return "\n";
    return node.type === "text" ? node.value : "\0";
  });
  return texts.join("");
}

/** A title stands behind the sign of a heading or of an item. There it could be a list, a task or a rule. */
type Lead = "# " | "- ";

const escapeStart = (line: string, lead: Lead) =>
  lead === "# "
    ? line
    : line.replace(BLOCK_START, "\\$&").replace(/^(\d+)(?=[.)](?:\s|$))/, "$1\\");

/** Read together, since a sign in one line may pair with one in the next. */
function writePlain(lines: string[], lead: Lead): string {
  if (!lines.some((line) => SUSPICIOUS.test(line))) return lines.join("<br>");
  const write = (signs: RegExp) =>
    lines
      .map((line, index) => escapeStart(line.replace(signs, "\\$&"), index > 0 ? "# " : lead))
      .map((line) => line.replace(/\\?<(?=br ?\/?>)/gi, "&lt;"))
      .join("<br>");
  const written = write(/&(?=#?\w+;)|<(?=[A-Za-z/!?])/g);
  const text = lines.join("\n");
  const isUnderstood =
    text.length <= LONGEST_MARKED_TITLE &&
    readElsewhere(lead + written) === text &&
    stripInlineMarkdownText(readPortableTitle(written)) === text;
  return isUnderstood ? written : write(SIGNS);
}

/** Changes what is text, and no mark, code or formula. */
function mapText({ children }: Root, source: string, change: (text: string) => string): string {
  const open: Nodes[] = [...children];
  const places: [start: number, end: number][] = [];
  for (let node = open.pop(); node; node = open.pop()) {
    const [start = 0, end = 0] = [node.position?.start.offset, node.position?.end.offset];
    if (node.type === "text" || node.type === "html") places.push([start, end]);
    // The address in "<https://a.example>" is its own text.
    else if ("children" in node && !(node.type === "link" && source[start] === "<"))
      open.push(...node.children);
  }
  let written = "";
  let from = 0;
  let text = "";
  for (const [start, end] of places.sort(([a], [b]) => a - b)) {
    // A tag that is escaped and the text beside it are read back as one.
    if (start > from) {
      written += change(text) + source.slice(from, start);
      text = "";
    }
    text += source.slice(start, end);
    from = end;
  }
  return written + change(text) + source.slice(from);
}

function writeMarked(line: string, lead: Lead): string {
  const escaped = (text: string) =>
    usesBackslashes(text)
      ? text.replace(SIGNS, "\\$&")
      : text.replace(TAG, "\\<").replace(/(?<=[\w)])\*(?=[\w(])/g, "\\*");
  return escapeStart(mapText(readTitle(line), line, escaped), lead);
}

export function writePortableTitle(title: string, lead: Lead): string {
  const isPlain = !hasMarks(title);
  const lines = (isPlain ? stripInlineMarkdownText(title) : title)
    .split("\n")
    .flatMap((line) => line.trim() || []);
  const written = isPlain
    ? writePlain(lines, lead)
    : lines.map((line, index) => writeMarked(line, index > 0 ? "# " : lead)).join("<br>");
  // Unescaped, hashes at its end would be read as closing a heading.
  return written.replace(/(?<=^| )#+$/, lead === "# " ? "\\$&" : "$&");
}

export function writePortableNote(note: string): string {
  return /<|\]:/.test(note)
    ? mapText(readNote(note), note, (text) => text.replace(TAG, "\\<").replace(SPEAKER, "\\["))
    : note;
}

export function readPortableNote(note: string): string {
  return /\\[<[]/.test(note)
    ? mapText(readNote(note), note, (text) =>
        text.replace(ESCAPED_TAG, "<").replace(ESCAPED_SPEAKER, "["),
      )
    : note;
}
