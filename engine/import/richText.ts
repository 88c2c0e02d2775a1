import { attributeOf, descendantsOf, textOf, type XmlElement } from "../files/xml";

const BLOCKS = /^(?:p|div|h[1-6]|ul|ol|table|tr|blockquote|hr)$/;
const HIDDEN = /^(?:head|style|script)$/;
// Stand for the line ends and the indentation that survive the collapsing of white space.
const BLOCK_END = "\u2029";
const LINE_END = "\u2028";
const KEPT_SPACE = "\u00a0";

function flatten(node: XmlElement | string): string {
  if (typeof node === "string") return node;
  const name = node.name.toLowerCase();
  if (HIDDEN.test(name)) return "";
  if (name === "pre") {
    const lines = textOf(node).replaceAll(" ", KEPT_SPACE).replace(/\r?\n/g, LINE_END);
    return BLOCK_END + lines + BLOCK_END;
  }

  // An unclosed <br> holds what follows it.
  const content = node.children.map(flatten).join("");
  if (name === "br") return LINE_END + content;
  if (name === "li") return `${BLOCK_END}• ${content.replace(/^\s+/, "")}${BLOCK_END}`;
  if (name === "td" || name === "th") return `${content.trim()} `;
  return BLOCKS.test(name) ? BLOCK_END + content + BLOCK_END : content;
}

/** The text of an HTML fragment, broken into lines as a browser would show it. */
export function plainTextOf(html: XmlElement): string {
  return flatten(html)
    .replace(/[ \t\r\n]+/g, " ")
    .split(BLOCK_END)
    .filter((block) => block !== "" && block !== " ")
    .flatMap((block) => block.split(LINE_END))
    .map((line) => line.replace(/^ /, "").replaceAll(KEPT_SPACE, " ").trimEnd())
    .join("\n")
    .trim();
}

/** The addresses in one attribute of all elements of a name, such as the "href" of every "a". */
export function addressesIn(html: XmlElement, element: string, attribute: string): string[] {
  return descendantsOf(html, element).flatMap((found) => attributeOf(found, attribute) ?? []);
}
