/*
 * Turns parsed Markdown into a string of HTML. Blocks are walked first, and each hands its inline
 * nodes on, with both levels calling themselves for nested content. Elements with attributes or
 * content are built by one helper that escapes attribute values but takes content as finished
 * markup, so text is escaped where a node's value is read. The text colour travels down through
 * the calls because formulas are drawn as SVG shapes with a fixed colour.
 */
import { LINK_PATTERN } from "@velmora/format";
import { linearFormula, type MarkdownBlock, type MarkdownInline } from "@velmora/markdown";
import { formulaDrawing, frameOfFormula, typesetFormula } from "../../drawing/formula";
import { writeShape } from "../../drawing/svg";
import { escapeXml } from "../../files/xml";

type Attributes = Record<string, string | number | null | undefined>;

/** `content` is markup: text must pass through `escapeXml` first. Attributes are escaped here. */
export function tag(name: string, attributes: Attributes, ...content: string[]): string {
  // Null and undefined drop the attribute, while an empty string or 0 is kept: hidden set to "" is
  // written as a bare-valued attribute, and a list start of 0 survives.
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined || value === null ? "" : ` ${key}="${escapeXml(String(value))}"`,
  );
  const opening = `<${name}${written.join("")}>`;
  // An img has no closing tag, so content passed with it is dropped. The other void elements, br
  // and hr, are written as literals by the callers.
  return name === "img" ? opening : `${opening}${content.join("")}</${name}>`;
}

const FORMULA_SIZE = 100;
/**
 * Em units let a formula grow with the font size of the text around it.
 */
const inEm = (length: number) => `${length.toFixed(3)}em`;

/** The player's own drawing. As MathML, some browsers would lose a bar or a stroke. */
function formulaHtml(tex: string, display: boolean, color: string): string {
  const formula = typesetFormula(tex, display);
  // A formula that can't be typeset shows its escaped TeX source instead.
  if (!formula) return tag("code", {}, escapeXml(tex));
  const frame = frameOfFormula(formula);
  const { width, height, shapes } = formulaDrawing(formula, FORMULA_SIZE, color);
  // The viewBox holds the drawing's own size, and the style holds the size on the page. The
  // vertical shift puts the baseline in line with the text: a frame with y -0.8 and height 1 gives
  // 0.8 - 1 = -0.200em, so the SVG hangs a fifth of an em below the baseline.
  const attributes = {
    role: "math",
    "aria-label": linearFormula(tex) ?? tex,
    class: display ? "display" : null,
    viewBox: `0 0 ${width.toFixed(1)} ${height.toFixed(1)}`,
    style: `width:${inEm(frame.width)};vertical-align:${inEm(-frame.y - frame.height)}`,
  };
  return tag("svg", attributes, ...shapes.map(writeShape));
}

/** `color` is that of the text around, which formulas take. */
export function inlineHtml(nodes: MarkdownInline[], color: string): string {
  const inlines = (children: MarkdownInline[]) => inlineHtml(children, color);

  function inline(node: MarkdownInline): string {
    switch (node.type) {
      case "text":
        return escapeXml(node.value);
      case "break":
        return "<br>";
      case "code":
        return tag("code", {}, escapeXml(node.value));
      case "math":
        return formulaHtml(node.value, false, color);
      // The file loads nothing from the network.
      case "image":
        return escapeXml(node.alt);
      case "link":
        // An address that fails the pattern leaves an anchor without href: its text still shows,
        // but it can't be followed.
        return tag(
          "a",
          LINK_PATTERN.test(node.href)
            ? { href: node.href, target: "_blank", rel: "noreferrer" }
            : {},
          inlines(node.children),
        );
      default:
        // The remaining node types double as element names, as with strong, em and del.
        return tag(node.type, {}, inlines(node.children));
    }
  }

  return nodes.map(inline).join("");
}

export function markdownHtml(blocks: MarkdownBlock[], color: string): string {
  const inlines = (nodes: MarkdownInline[]) => inlineHtml(nodes, color);

  function block(node: MarkdownBlock): string {
    switch (node.type) {
      case "heading":
        // Every level becomes h3, because h2 is taken by the scene's own heading.
        return tag("h3", {}, inlines(node.children));
      case "paragraph":
        return tag("p", {}, inlines(node.children));
      case "hr":
        return "<hr>";
      case "code":
        return tag("pre", {}, escapeXml(node.value));
      case "math":
        return formulaHtml(node.value, true, color);
      case "blockquote":
        return tag("blockquote", {}, ...node.blocks.map(block));
      case "list": {
        // A null check state writes no class; true and false become the classes that the player's
        // stylesheet marks with a tick or a box. Sublists go inside the li, after its text.
        const items = node.items.map(({ checked, children, subLists }) =>
          tag(
            "li",
            { class: checked === null ? null : checked ? "done" : "open" },
            inlines(children),
            ...subLists.map(block),
          ),
        );
        return node.ordered ? tag("ol", { start: node.start }, ...items) : tag("ul", {}, ...items);
      }
      case "table": {
        // A column with no alignment of its own falls back to left.
        const row = (cell: string, cells: MarkdownInline[][]) =>
          tag(
            "tr",
            {},
            ...cells.map((content, column) =>
              tag(
                cell,
                { style: `text-align:${node.alignments[column] || "left"}` },
                inlines(content),
              ),
            ),
          );
        return tag(
          "table",
          {},
          row("th", node.headers),
          ...node.rows.map((cells) => row("td", cells)),
        );
      }
    }
  }

  return blocks.map(block).join("");
}
