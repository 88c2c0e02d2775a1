import { stripInlineMarkdownText } from "@velmora/markdown";
import { elementAt, elementsOf, textOf, type XmlElement } from "../files/xml";
import {
  addAddress,
  type ImportContext,
  rootOver,
  type SourceSheet,
  type SourceTopic,
  sourceTopic,
} from "./source";
import type { Warnings } from "./warnings";

/** What is read below, what only a program needs, and feeds' details. All else is a column of text. */
const NO_COLUMNS =
  /^(?:text|title|note|description|(?:html|xml)?url|complete|type|version|language|created|modified|is(?!bn)[a-z]+|expanded|expansionstate|collapsed|checkbox|color|colorlabel|heading|icon|id|guid|uid|_.*)$/i;

function readOutline(outline: XmlElement, warnings: Warnings): SourceTopic {
  const { attributes } = outline;
  const { text, title, note, _note, _noteFormat, description, url, htmlUrl, xmlUrl } = attributes;
  const columns = Object.entries(attributes).flatMap(([name, value]) =>
    NO_COLUMNS.test(name) || !value.trim() ? [] : `${name}：${value}`,
  );
  if (columns.length > 0) warnings.add("details");
  const shown = text || title || "";
  // Our own export keeps a title's marks beside its text, which another program may have changed.
  const marked = attributes._markdown;
  const isMarked = marked !== undefined && stripInlineMarkdownText(marked) === shown;
  // As three common outliners write it.
  const isDone = [attributes._complete, attributes.complete].includes("true");
  const topic = sourceTopic(isMarked ? marked : shown, {
    titleFormat: isMarked ? "markdown" : "plain",
    note: [_note, note, description, columns.join("\n")].flatMap((paragraph) => paragraph || []),
    noteFormat: _noteFormat === "markdown" ? "markdown" : "plain",
    markers: isDone || attributes._status === "checked" ? ["已完成"] : [],
    children: elementsOf(outline, "outline").map((child) => readOutline(child, warnings)),
  });
  const further = attributes._moreUrls?.split(" ") ?? [];
  for (const address of [url, htmlUrl, xmlUrl, ...further]) addAddress(topic, address, warnings);
  return topic;
}

export function readOpml(opml: XmlElement, { name, warnings }: ImportContext): SourceSheet[] {
  const sheets = elementsOf(elementAt(opml, "body"), "outline").map((outline) => ({
    title: outline.attributes._sheet,
    root: readOutline(outline, warnings),
  }));
  // Our own export names the sheet on each of its roots.
  if (sheets.every(({ title }) => title !== undefined)) return sheets;

  const title = textOf(elementAt(opml, "head", "title")).trim() || name;
  const topics = sheets.map(({ root }) => root);
  return [{ root: rootOver(topics, title) }];
}
