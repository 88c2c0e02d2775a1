/*
 * Writes the document as OPML, with one outline element for each topic. The outline arrives as
 * flat rows, and the nesting is rebuilt by comparing each row's depth with that of the next.
 */
import type { FormatNode, PortableDocument, PortableSheet } from "@velmora/format";
import { literalTitle, stripInlineMarkdownText } from "@velmora/markdown";
import { escapeXml } from "../files/xml";
import { outlineOf } from "./scope";

/** `_note` is what other outliners use; the other names with an underscore are our own. */
function attributesOf({ title, note, links = [] }: FormatNode, sheetTitle: string | undefined) {
  const [url, ...moreUrls] = links.map(({ href }) => href);
  const text = stripInlineMarkdownText(title);
  // _markdown is written only when the plain text, turned back into a title, would not give the
  // same title. An undefined value drops its attribute, while an empty text is kept.
  const attributes = {
    text,
    _markdown: literalTitle(text) === title ? undefined : title,
    _sheet: sheetTitle,
    _note: note?.text || undefined,
    _noteFormat: note?.text && note.format === "markdown" ? note.format : undefined,
    type: url && "link",
    url,
    _moreUrls: moreUrls.join(" ") || undefined,
  };
  return Object.entries(attributes)
    .flatMap(([name, value]) => (value === undefined ? [] : `${name}="${escapeXml(value)}"`))
    .join(" ");
}

function linesOf(sheet: PortableSheet, named: boolean): string[] {
  const margin = (depth: number) => "  ".repeat(depth + 2);
  return outlineOf(sheet).flatMap(({ node, depth }, index, rows) => {
    const attributes = attributesOf(node, named && depth === 0 ? sheet.title : undefined);
    // After the last row the depth counts as 0, so that all elements still open get closed.
    const nextDepth = rows[index + 1]?.depth ?? 0;
    const lines = [`${margin(depth)}<outline ${attributes}${nextDepth > depth ? "" : "/"}>`];
    // A row at depth 2 followed by one at depth 1 closes itself and then its parent at depth 1,
    // which leaves depth 0 open.
    for (let open = depth - 1; open >= nextDepth; open -= 1)
      lines.push(`${margin(open)}</outline>`);
    return lines;
  });
}

export function writeOpml({ title, sheets }: PortableDocument): string {
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<opml version="2.0">',
    `  <head><title>${escapeXml(title)}</title></head>`,
    "  <body>",
    ...sheets.flatMap((sheet) => linesOf(sheet, sheets.length > 1)),
    "  </body>",
    "</opml>\n",
  ].join("\n");
}
