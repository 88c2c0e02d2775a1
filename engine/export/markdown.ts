/*
 * Writes each sheet as Markdown by walking its outline in reading order. Topics on the first six
 * levels become headings and deeper ones nested list items, while list mode makes all of them list
 * items. Notes and links follow their topic as paragraphs.
 */
import type { ExportRequest, FormatNode, PortableDocument, PortableSheet } from "@velmora/format";
import { writePortableNote, writePortableTitle } from "@velmora/markdown";
import { outlineOf } from "./scope";

type Options = Pick<ExportRequest, "markdownMode" | "includeNotes">;

const HEADING_LEVELS = 6;

/** The paragraphs under a topic. A note is quoted, so that its own lists stay apart from the map's. */
function paragraphsOf({ note, links = [] }: FormatNode, includeNotes: boolean): string[][] {
  const quoted =
    note &&
    writePortableNote(note.text)
      .split("\n")
      .map((line) => `> ${line}`.trimEnd());
  return [
    ...(includeNotes && quoted && note?.text.trim() ? [quoted] : []),
    ...links.map(({ href, label }) => {
      // A parenthesis in the address could end the link too early, so such an address goes in
      // angle brackets.
      const address = /[()]/.test(href) ? `<${href}>` : href;
      return [`[${(label || href).replace(/\s*\n\s*/g, " ")}](${address})`];
    }),
  ];
}

function writeSheet(sheet: PortableSheet, { markdownMode, includeNotes = true }: Options): string {
  const headingLevels = markdownMode === "list" ? 0 : HEADING_LEVELS;
  const lines: string[] = [];
  // Does nothing at the start or after a blank line, so callers can ask for a gap on both sides
  // without doubling it.
  const separate = () => lines.length > 0 && lines.at(-1) !== "" && lines.push("");

  for (const { node, depth } of outlineOf(sheet)) {
    const isHeading = depth < headingLevels;
    const title = writePortableTitle(node.title, isHeading ? "# " : "- ");
    // With headings, depth 6 has no margin and depth 7 has two spaces; in list mode depth 0 has
    // none.
    const margin = isHeading ? "" : "  ".repeat(depth - headingLevels);
    if (isHeading) {
      separate();
      lines.push(`${"#".repeat(depth + 1)} ${title}`.trimEnd(), "");
    } else {
      lines.push(`${margin}- ${title}`.trimEnd());
    }
    for (const paragraph of paragraphsOf(node, includeNotes)) {
      separate();
      for (const line of paragraph) lines.push(isHeading ? line : `${margin}  ${line}`);
      separate();
    }
  }
  return `${lines.join("\n").trimEnd()}\n`;
}

export function writeMarkdown({ sheets }: PortableDocument, options: Options): string {
  // A title containing --> would close the comment early, so it is replaced by a space.
  const mark = ({ title }: PortableSheet) =>
    sheets.length > 1 ? `<!-- sheet: ${title.replace(/-->|\s+/g, " ")} -->\n\n` : "";
  return sheets.map((sheet) => mark(sheet) + writeSheet(sheet, options)).join("\n");
}
