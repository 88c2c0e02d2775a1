import type { ListItem, Nodes, PhrasingContent, RootContent, TableRow } from "mdast";
import { readNote, readTitle } from "./dialect";
import type { MarkdownBlock, MarkdownInline, MarkdownListItem } from "./nodes";
import { hasInlineSyntax } from "./syntax";

/** Deeper nesting is shown as typed: views that deep would overflow Android's drawing stack. */
const MAX_DEPTH = 12;

interface Scope {
  source: string;
  /** The addresses that "[name]: address" lines give. */
  definitions: ReadonlyMap<string, string>;
  depth: number;
  linksBareAddresses: boolean;
  isTitle?: boolean;
}

const BREAK: MarkdownInline = { type: "break" };
const MARKS = { strong: "strong", emphasis: "em", delete: "del" } as const;

// Only ASCII, since Chinese text follows an address without a space.
const BARE_ADDRESS = /(https?:\/\/[\w\-.~:/?#@!$&*+,;=%]*[\w/#=&%-])/;

const deeper = (scope: Scope): Scope => ({ ...scope, depth: scope.depth + 1 });

function sourceOf({ position }: Nodes, { source }: Scope): string {
  return source.slice(position?.start.offset, position?.end.offset);
}

/** Every line end is a break: people press return to get a new line. */
function textRun(text: string): MarkdownInline[] {
  return text
    .split(/(\n)/)
    .filter(Boolean)
    .map((value) => (value === "\n" ? BREAK : { type: "text", value }));
}

const ESCAPE = /\\([!-/:-@[-`{-~])/g;

const DRIVE = /\b[A-Za-z]:\\(?!\\)/;

/** Where one backslash escapes nothing, or starts a path as in "C:\*.txt", they all are text. */
export const usesBackslashes = (written: string) =>
  DRIVE.test(written) || written.replace(ESCAPE, "").includes("\\");

function withBareLinks(text: string): MarkdownInline[] {
  return text
    .split(BARE_ADDRESS)
    .flatMap((part, index) =>
      index % 2 === 1 ? { type: "link", href: part, children: textRun(part) } : textRun(part),
    );
}

function toInline(node: PhrasingContent, scope: Scope): MarkdownInline | MarkdownInline[] {
  if (scope.depth > MAX_DEPTH) return textRun(sourceOf(node, scope));
  const address = (target: { url: string } | { identifier: string }) =>
    "url" in target ? target.url : (scope.definitions.get(target.identifier) ?? "");
  switch (node.type) {
    case "text":
      if (scope.isTitle && usesBackslashes(sourceOf(node, scope)))
        return textRun(sourceOf(node, scope));
      return scope.linksBareAddresses ? withBareLinks(node.value) : textRun(node.value);
    case "break":
      return BREAK;
    case "html":
      return /^<br\s*\/?>$/i.test(node.value) ? BREAK : textRun(node.value);
    case "inlineCode":
      return { type: "code", value: node.value };
    case "inlineMath":
      return { type: "math", value: node.value, display: sourceOf(node, scope).startsWith("$$") };
    case "strong":
    case "emphasis":
    case "delete":
      return { type: MARKS[node.type], children: toInlines(node.children, deeper(scope)) };
    case "link":
    case "linkReference": {
      const children = toInlines(node.children, { ...deeper(scope), linksBareAddresses: false });
      return { type: "link", href: address(node), children };
    }
    case "image":
    case "imageReference":
      return { type: "image", src: address(node), alt: node.alt ?? "" };
    default:
      return textRun(sourceOf(node, scope));
  }
}

function toInlines(nodes: PhrasingContent[], scope: Scope): MarkdownInline[] {
  return nodes.flatMap((node) => toInline(node, scope));
}

function toItem(item: ListItem, scope: Scope): MarkdownListItem {
  const [first] = item.children;
  const lead = first?.type === "paragraph" ? first : undefined;
  // To the parser a box with nothing after it is text; to the user it is a task yet to be named.
  const bareBox = lead && item.checked === null && /^\[([ xX])\]\s*$/.exec(sourceOf(lead, scope));
  return {
    checked: bareBox ? bareBox[1] !== " " : (item.checked ?? null),
    lineIndex: ((lead ?? item).position?.start.line ?? 1) - 1,
    children: lead && !bareBox ? toInlines(lead.children, scope) : [],
    subLists: toBlocks(item.children.slice(lead ? 1 : 0), deeper(scope)),
  };
}

function toParagraph(children: MarkdownInline[]): MarkdownBlock {
  const [only] = children;
  return children.length === 1 && only?.type === "math" && only.display
    ? { type: "math", value: only.value }
    : { type: "paragraph", children };
}

function toBlock(node: RootContent, scope: Scope): MarkdownBlock | [] {
  if (scope.depth > MAX_DEPTH) return toParagraph(textRun(sourceOf(node, scope)));
  switch (node.type) {
    case "heading":
      return { type: "heading", level: node.depth, children: toInlines(node.children, scope) };
    case "paragraph":
      return toParagraph(toInlines(node.children, scope));
    case "thematicBreak":
      return { type: "hr" };
    case "code":
      return { type: "code", lang: node.lang ?? undefined, value: node.value };
    case "math":
      // The parser sets aside what stands on the line of the opening "$$".
      return {
        type: "math",
        value: `${node.meta ?? ""}\n${node.value}`.trim().replace(/\$\$$/, ""),
      };
    case "blockquote":
      return { type: "blockquote", blocks: toBlocks(node.children, deeper(scope)) };
    case "list": {
      const items = node.children.map((item) => toItem(item, scope));
      return { type: "list", ordered: node.ordered ?? false, start: node.start ?? 1, items };
    }
    case "table": {
      const cellsOf = (row: TableRow) =>
        row.children.map((cell) => toInlines(cell.children, scope));
      const [headers = [], ...rows] = node.children.map(cellsOf);
      const alignments = (node.align ?? []).map((alignment) => alignment ?? "");
      return { type: "table", headers, alignments, rows };
    }
    case "definition":
      return [];
    default:
      return toParagraph(textRun(sourceOf(node, scope)));
  }
}

function toBlocks(nodes: RootContent[], scope: Scope): MarkdownBlock[] {
  return nodes.flatMap((node) => toBlock(node, scope));
}

function definitionsIn(node: Nodes): [name: string, address: string][] {
  if (node.type === "definition") return [[node.identifier, node.url]];
  return "children" in node ? node.children.flatMap(definitionsIn) : [];
}

export function normalizeLineEnds(text: string): string {
  return text.replace(/\r\n?/g, "\n");
}

// The parser skips a byte-order mark without counting it in its positions.
const toSource = (text: string) => normalizeLineEnds(text).replace(/^\uFEFF/, "");

export function parseMarkdownBlocks(text: string): MarkdownBlock[] {
  const source = toSource(text);
  try {
    const root = readNote(source);
    const definitions = new Map(definitionsIn(root).reverse());
    return toBlocks(root.children, { source, definitions, depth: 0, linksBareAddresses: true });
  } catch {
    // Thousands of nested marks overflow the parser's stack.
    return [toParagraph(textRun(source))];
  }
}

function readInlines(source: string): MarkdownInline[] {
  const scope: Scope = {
    source,
    definitions: new Map(),
    depth: 0,
    linksBareAddresses: false,
    isTitle: true,
  };
  try {
    return readTitle(source).children.flatMap((paragraph, index) => [
      ...(index > 0 ? [BREAK, BREAK] : []),
      ...(paragraph.type === "paragraph" ? toInlines(paragraph.children, scope) : []),
    ]);
  } catch {
    return textRun(source);
  }
}

/** The parser's time can grow with the square of a text. What is longer is no title, but an article. */
export const LONGEST_MARKED_TITLE = 4000;

/** The one reading of a title, for whatever draws or exports it. */
export function parseMarkdownInline(text: string): MarkdownInline[] {
  const source = toSource(text);
  if (!hasInlineSyntax(source)) return textRun(source);
  const nodes = source.length > LONGEST_MARKED_TITLE ? [] : readInlines(source);
  if (nodes.some(({ type }) => type !== "text" && type !== "break")) return nodes;
  // Without a mark it is plain text, whose indentation and blank lines the parser would drop.
  return textRun(usesBackslashes(source) ? source : source.replace(ESCAPE, "$1"));
}
