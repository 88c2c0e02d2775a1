import { decodeHTMLStrict } from "entities";
import { Parser } from "htmlparser2";
import { checkLimit } from "./limits";
import { unreadable } from "./refusal";
import { cleanText } from "./text";

const MAX_NESTING = 1600;

export interface XmlElement {
  /** Without its namespace prefix. */
  name: string;
  /** Under the names as written, prefixes included. */
  attributes: Record<string, string>;
  children: (XmlElement | string)[];
}

const localName = (name: string) => name.slice(name.indexOf(":") + 1);

// Only HTML's fixed entities are known, so a document type cannot make the text grow.
const decode = (text: string) =>
  text.includes("&") ? decodeHTMLStrict(text.replace(/&#x?0+;/gi, "")) : text;

/**
 * Reads XML as tolerantly as the programs that write it: unknown entities, bare ampersands and
 * unclosed inner tags pass. A file that ends before its root element does is refused.
 */
export function parseXml(text: string): XmlElement {
  const top: XmlElement = { name: "", attributes: {}, children: [] };
  const open = [top];
  let elementCount = 0;
  let inCdata = false;
  let rootClosed = false;

  const parser = new Parser(
    {
      onopentag(name, written) {
        checkLimit("elements", ++elementCount);
        const attributes = Object.fromEntries(
          Object.entries(written).map(([key, value]) => [key, decode(value)]),
        );
        const element = { name: localName(name), attributes, children: [] };
        open.at(-1)?.children.push(element);
        if (open.push(element) > MAX_NESTING) throw unreadable("文件的层级过深，无法导入。");
      },
      onclosetag() {
        open.pop();
        rootClosed ||= open.length === 1;
      },
      ontext: (data) => open.at(-1)?.children.push(inCdata ? data : decode(data)),
      oncdatastart: () => {
        inCdata = true;
      },
      oncdataend: () => {
        inCdata = false;
      },
    },
    { xmlMode: true, decodeEntities: false },
  );
  // The parser is not told of the end, at which it would close whatever is still open.
  parser.write(text);

  const [root] = elementsOf(top);
  if (!root || !rootClosed) throw unreadable("文件内容不完整或已损坏，无法导入。");
  return root;
}

/** The child elements, or those of one name. */
export function elementsOf(parent: XmlElement | undefined, name?: string): XmlElement[] {
  return (parent?.children ?? []).filter(
    (child): child is XmlElement => typeof child !== "string" && (!name || child.name === name),
  );
}

/** Follows the first child element of each name. */
export function elementAt(parent: XmlElement | undefined, ...path: string[]) {
  return path.reduce((element, name) => elementsOf(element, name)[0], parent);
}

/** The outermost elements of that name at any depth, in document order. */
export function descendantsOf(parent: XmlElement | undefined, name: string): XmlElement[] {
  return elementsOf(parent).flatMap((child) =>
    child.name === name ? [child] : descendantsOf(child, name),
  );
}

/** An attribute by its name, whatever prefix the file gave it. */
export function attributeOf(element: XmlElement | undefined, name: string): string | undefined {
  const attributes = Object.entries(element?.attributes ?? {});
  return attributes.find(([key]) => localName(key) === name)?.[1];
}

export function textOf(element: XmlElement | undefined): string {
  return (element?.children ?? [])
    .map((child) => (typeof child === "string" ? child : textOf(child)))
    .join("");
}

const XML_ESCAPES: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "\n": "&#10;",
  "\t": "&#9;",
};

/** Safe as content and inside a double-quoted attribute. */
export function escapeXml(text: string): string {
  return cleanText(text).replace(/[&<>"\n\t]/g, (character) => XML_ESCAPES[character] ?? "");
}
