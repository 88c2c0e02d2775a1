import { LINK_PATTERN } from "@velmora/format";
import type { MarkdownBlock, MarkdownInline } from "@velmora/markdown";
import { escapeXml } from "../../files/xml";
import type { FormulaWriter } from "./formulas";

type Attributes = Record<string, string | number | null | undefined>;

/** `content` is markup: text must pass through `escapeXml` first. Attributes are escaped here. */
export function tag(name: string, attributes: Attributes, ...content: string[]): string {
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined || value === null ? "" : ` ${key}="${escapeXml(String(value))}"`,
  );
  const opening = `<${name}${written.join("")}>`;
  return name === "img" ? opening : `${opening}${content.join("")}</${name}>`;
}

export function markdownHtml(blocks: MarkdownBlock[], writeFormula: FormulaWriter): string {
  const formula = (tex: string, display: boolean) =>
    writeFormula(tex, display) ?? tag("code", {}, escapeXml(tex));
  const inlines = (nodes: MarkdownInline[]) => nodes.map(inline).join("");

  function inline(node: MarkdownInline): string {
    switch (node.type) {
      case "text":
        return escapeXml(node.value);
      case "break":
        return "<br>";
      case "code":
        return tag("code", {}, escapeXml(node.value));
      case "math":
        return formula(node.value, node.display);
      // The file loads nothing from the network.
      case "image":
        return escapeXml(node.alt);
      case "link":
        return tag(
          "a",
          LINK_PATTERN.test(node.href)
            ? { href: node.href, target: "_blank", rel: "noreferrer" }
            : {},
          inlines(node.children),
        );
      default:
        return tag(node.type, {}, inlines(node.children));
    }
  }

  function block(node: MarkdownBlock): string {
    switch (node.type) {
      case "heading":
        return tag("h3", {}, inlines(node.children));
      case "paragraph":
        return tag("p", {}, inlines(node.children));
      case "hr":
        return "<hr>";
      case "code":
        return tag("pre", {}, escapeXml(node.value));
      case "math":
        return formula(node.value, true);
      case "blockquote":
        return tag("blockquote", {}, ...node.blocks.map(block));
      case "list": {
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
        const row = (cell: string, cells: MarkdownInline[][]) =>
          tag("tr", {}, ...cells.map((content) => tag(cell, {}, inlines(content))));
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
