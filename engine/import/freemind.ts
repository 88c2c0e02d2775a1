import type { LayoutSpec } from "@velmora/format";
import { descendantsOf, elementAt, elementsOf, textOf, type XmlElement } from "../files/xml";
import { addressesIn, plainTextOf } from "./richText";
import {
  addAddress,
  addOutsideImage,
  type ImportContext,
  readColor,
  readStyle,
  rootOver,
  type SourceSheet,
  type SourceTopic,
  sourceTopic,
} from "./source";
import { addSummary } from "./summary";
import type { Warnings } from "./warnings";

const BOTH_SIDES: LayoutSpec = { structure: "mindmap", direction: "both" };

interface Reading extends Required<Pick<SourceSheet, "groups" | "relations">> {
  warnings: Warnings;
  /** The topics read so far. A clone follows its original. */
  known: Map<string, SourceTopic>;
}

// Freeplane's LaTeX text sets its formulas between dollar signs, as a title does.
const MARKED_FORMAT = /^(?:markdown|latex)PatternFormat$/;
const LATEX_PREFIX = /^\\latex\s+/;

const hooksOf = (node: XmlElement, name: string) =>
  elementsOf(node, "hook").filter(({ attributes }) => attributes.NAME === name);

const formulasOf = (node: XmlElement) =>
  elementsOf(node, "hook").flatMap(({ attributes }) => attributes.EQUATION ?? []);

function addLink(topic: SourceTopic, address: string | undefined, warnings: Warnings): void {
  if (address?.startsWith("#")) topic.linkedRef = address.slice(1);
  else addAddress(topic, address, warnings);
}

function readRichContent(content: XmlElement, topic: SourceTopic, warnings: Warnings): void {
  const literal = elementAt(content, "text");
  const text = literal ? textOf(literal) : plainTextOf(content);
  const { TYPE: type = "NODE", "CONTENT-TYPE": contentType = "" } = content.attributes;

  if (type === "NODE") {
    topic.title = text;
    if (contentType.endsWith("markdown")) topic.titleFormat = "markdown";
    warnings.add("richText");
  } else if (text.trim()) {
    topic.note.push(text);
    if (type !== "NOTE") warnings.add("details");
    if (contentType.endsWith("markdown")) topic.noteFormat = "markdown";
  }
  for (const href of addressesIn(content, "a", "href")) addLink(topic, href, warnings);
  for (const source of addressesIn(content, "img", "src")) addOutsideImage(topic, source, warnings);
}

function readContent(node: XmlElement, { warnings, known }: Reading): SourceTopic {
  const { ID, TEXT, LOCALIZED_TEXT, LINK, COLOR, BACKGROUND_COLOR } = node.attributes;
  const original = known.get(node.attributes.TREE_ID ?? node.attributes.CONTENT_ID ?? "");
  if (original) warnings.add("clone");
  if (node.attributes.ENCRYPTED_CONTENT) warnings.add("encrypted");

  const text = TEXT ?? LOCALIZED_TEXT ?? original?.title ?? "";
  const hasMarks = MARKED_FORMAT.test(node.attributes.FORMAT ?? "") || LATEX_PREFIX.test(text);
  const topic = sourceTopic(text.replace(LATEX_PREFIX, ""), {
    ref: ID,
    titleFormat: hasMarks ? "markdown" : original?.titleFormat,
    formulas: original?.formulas ?? formulasOf(node),
    note: [...(original?.note ?? [])],
    markers: elementsOf(node, "icon").flatMap(({ attributes }) => attributes.BUILTIN ?? []),
    style: readStyle({
      color: COLOR,
      fill: BACKGROUND_COLOR,
      bold: elementAt(node, "font")?.attributes.BOLD === "true",
    }),
  });
  if (ID) known.set(ID, topic);

  for (const content of elementsOf(node, "richcontent")) readRichContent(content, topic, warnings);
  for (const hook of hooksOf(node, "accessories/plugins/NodeNote.properties")) {
    topic.note.push(textOf(hook).trim());
  }
  for (const { attributes } of hooksOf(node, "ExternalObject")) {
    addOutsideImage(topic, attributes.URI ?? "", warnings);
  }
  const properties = elementsOf(node, "attribute").map(
    ({ attributes: { NAME = "", VALUE = "" } }) => `${NAME}：${VALUE}`,
  );
  if (properties.length > 0) {
    topic.note.push(properties.join("\n"));
    warnings.add("details");
  }
  addLink(topic, LINK, warnings);
  return topic;
}

/** Freeplane writes a summary as an empty marker before its run and a holder of topics after it. */
function readChildren(node: XmlElement, parent: SourceTopic, reading: Reading): void {
  let runStart = 0;
  for (const child of elementsOf(node, "node")) {
    const topic = readNode(child, reading);
    const startsRun = hooksOf(child, "FirstGroupNode").length > 0;
    if (hooksOf(child, "SummaryNode").length > 0) {
      const [only] = topic.children;
      const run = { first: parent.children[runStart], last: parent.children.at(-1) };
      const content = !topic.title && only && topic.children.length === 1 ? only : topic;
      addSummary(parent, run, content, reading);
      runStart = parent.children.length;
    } else {
      if (startsRun) runStart = parent.children.length;
      if (!startsRun || topic.title || topic.children.length > 0) parent.children.push(topic);
    }
  }
}

function readNode(node: XmlElement, reading: Reading): SourceTopic {
  const topic = readContent(node, reading);
  for (const { attributes } of elementsOf(node, "arrowlink")) {
    topic.ref ??= `unnamed:${reading.relations.length}`;
    const labels = [attributes.SOURCE_LABEL, attributes.MIDDLE_LABEL, attributes.TARGET_LABEL];
    reading.relations.push({
      from: topic.ref,
      to: attributes.DESTINATION,
      label: labels.filter(Boolean).join(" · "),
    });
  }
  const cloud = elementAt(node, "cloud");
  if (cloud) {
    const color = readColor(cloud.attributes.COLOR);
    reading.groups.push({ kind: "boundary", first: topic, last: topic, color });
  }
  readChildren(node, topic, reading);
  return topic;
}

/** Reads the maps of FreeMind and Freeplane. */
export function readFreemind(map: XmlElement, { name, warnings }: ImportContext): SourceSheet[] {
  const reading: Reading = { warnings, known: new Map(), groups: [], relations: [] };
  const topics = descendantsOf(map, "node").map((node) => readNode(node, reading));
  if (topics.length === 0) return [];
  const root = rootOver(topics, name);
  root.layout = BOTH_SIDES;
  return [{ root, groups: reading.groups, relations: reading.relations }];
}
