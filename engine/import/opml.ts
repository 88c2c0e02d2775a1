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

function readOutline(outline: XmlElement, warnings: Warnings): SourceTopic {
  const { text, title, _note, _noteFormat, description, url, htmlUrl, xmlUrl, _complete, _status } =
    outline.attributes;
  const shown = text || title || "";
  // Our own export keeps a title's marks beside its text, which another program may have changed.
  const marked = outline.attributes._markdown;
  const isMarked = marked !== undefined && stripInlineMarkdownText(marked) === shown;
  const topic = sourceTopic(isMarked ? marked : shown, {
    titleFormat: isMarked ? "markdown" : "plain",
    note: [_note, description].flatMap((paragraph) => paragraph || []),
    noteFormat: _noteFormat === "markdown" ? "markdown" : "plain",
    // As two common outliners write it.
    markers: _complete === "true" || _status === "checked" ? ["已完成"] : [],
    children: elementsOf(outline, "outline").map((child) => readOutline(child, warnings)),
  });
  const further = outline.attributes._moreUrls?.split(" ") ?? [];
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
