import {
  type DocumentGroups,
  type FormatNode,
  fallbackBaseDirection,
  GROUPS_EXTENSION,
  LAYOUT_EXTENSION,
  type LayoutSpec,
  MARKERS_EXTENSION,
  type NodeLink,
  type PortableDocument,
  type PortableSheet,
} from "@velmora/format";
import { flatten } from "../documents/content";
import { newId } from "../documents/ids";
import { newDocument } from "../documents/outline";
import { checkLimit } from "../files/limits";
import { unreadable } from "../files/refusal";
import { cleanText } from "../files/text";
import {
  type ImportContext,
  plainTitleOf,
  type SourceGroup,
  type SourceSheet,
  type SourceTopic,
  titleOf,
} from "./source";
import type { Warnings } from "./warnings";

const DEFAULT_LAYOUT: LayoutSpec = { structure: "logic", direction: "right" };

interface Place {
  id: string;
  parentId: string | null;
  index: number;
}

const tidy = (text: string | undefined) => cleanText(text ?? "").trim();

const shortTitle = (topic: SourceTopic) => tidy(plainTitleOf(topic).slice(0, 80)).split("\n")[0];

const distinct = (links: NodeLink[]) => [
  ...new Map(links.map((link) => [`${link.href} ${link.label}`, link])).values(),
];

/** Before any work on the texts: clones can repeat a long one without end. */
function checkSize(sheets: SourceSheet[]): void {
  checkLimit("sheets", sheets.length);
  checkLimit(
    "marks",
    sheets.flatMap(({ relations = [], groups = [] }) => [...relations, ...groups]).length,
  );
  const topics = sheets.flatMap(({ root }) => flatten(root, ({ children }) => children));
  checkLimit("topics", topics.length);
  const texts = topics.flatMap(({ title, formulas = [], note }) => [title, ...formulas, ...note]);
  checkLimit(
    "characters",
    texts.reduce((sum, { length }) => sum + length, 0),
  );
}

/** Gives every topic of the tree an id of our own, parents before their children. */
function placeTopics(root: SourceTopic): Map<SourceTopic, Place> {
  const places = new Map<SourceTopic, Place>([
    [root, { id: newId("topic"), parentId: null, index: 0 }],
  ]);
  for (const [topic, { id }] of places) {
    topic.children.forEach((child, index) => {
      places.set(child, { id: newId("topic"), parentId: id, index });
    });
  }
  return places;
}

function indexByRef(topics: Iterable<SourceTopic>): Map<string | undefined, SourceTopic> {
  return new Map([...topics].flatMap((topic) => (topic.ref ? [[topic.ref, topic]] : [])));
}

function toNode(topic: SourceTopic, place: Place, children: string[]): FormatNode {
  const text = topic.note
    .map((paragraph) => cleanText(paragraph).replace(/^\n+/, "").trimEnd())
    .filter(Boolean)
    .join("\n\n");
  const extensions = {
    ...(topic.markers.length > 0 && { [MARKERS_EXTENSION]: topic.markers.map(tidy) }),
    ...(topic.layout && place.parentId && { [LAYOUT_EXTENSION]: topic.layout }),
  };
  return {
    id: place.id,
    title: titleOf(topic),
    children,
    ...(text && { note: { format: topic.noteFormat ?? "plain", text } }),
    ...(topic.links.length > 0 && { links: distinct(topic.links) }),
    ...(topic.assetIds.length > 0 && { assetIds: [...new Set(topic.assetIds)] }),
    ...(topic.style && { style: topic.style }),
    ...(Object.keys(extensions).length > 0 && { extensions }),
  };
}

function toGroups(sheet: SourceSheet, places: Map<SourceTopic, Place>, warnings: Warnings) {
  const groups: DocumentGroups = { boundaries: [], summaries: [] };
  const add = ({ kind, first, last, title, color, shape }: SourceGroup) => {
    const start = first && places.get(first);
    const end = last && places.get(last);
    if (!start || !end || start.index > end.index || (kind === "summary" && !start.parentId)) {
      warnings.add("lostGroup");
      if (tidy(title)) sheet.root.note.push(`${kind === "summary" ? "概要" : "外框"}：${title}`);
      return;
    }
    groups[kind === "summary" ? "summaries" : "boundaries"].push({
      id: newId(kind),
      parentId: start.parentId,
      startNodeId: start.id,
      endNodeId: end.id,
      title: tidy(title),
      ...(color && { color }),
      ...(shape && { shape }),
    });
  };
  sheet.groups?.forEach(add);
  return groups;
}

function toRelations(sheet: SourceSheet, places: Map<SourceTopic, Place>, warnings: Warnings) {
  const topics = indexByRef(places.keys());
  return (sheet.relations ?? []).flatMap((relation) => {
    const [start, end] = [topics.get(relation.from), topics.get(relation.to)];
    const from = start && places.get(start)?.id;
    const to = end && places.get(end)?.id;
    const label = tidy(relation.label);
    if (from && to && from !== to)
      return [{ id: newId("relation"), from, to, ...(label && { label }) }];

    warnings.add(from && from === to ? "loop" : "lostRelation");
    if (label) (start ?? end ?? sheet.root).note.push(`关系：${label}`);
    return [];
  });
}

/** We have no links between topics, so the note names the topic that was meant. */
function describeTopicLinks(topics: SourceTopic[], warnings: Warnings): void {
  const byRef = indexByRef(topics);
  for (const topic of topics.filter(({ linkedRef }) => linkedRef)) {
    const target = byRef.get(topic.linkedRef);
    topic.note.push(target ? `链接到主题：${shortTitle(target)}` : "链接到的主题已不存在");
    warnings.add("topicLink");
  }
}

function toSheet(
  { sheet, places }: { sheet: SourceSheet; places: Map<SourceTopic, Place> },
  index: number,
  warnings: Warnings,
): PortableSheet {
  const idOf = (topic: SourceTopic) => places.get(topic)?.id ?? "";
  const layout = sheet.root.layout ?? DEFAULT_LAYOUT;
  // These two come first: what they cannot keep goes into notes.
  const groups = toGroups(sheet, places, warnings);
  const relations = toRelations(sheet, places, warnings);
  return {
    id: newId("sheet"),
    title: tidy(sheet.title) || `图页 ${index + 1}`,
    rootId: idOf(sheet.root),
    layout: fallbackBaseDirection(layout),
    nodes: [...places].map(([topic, place]) => toNode(topic, place, topic.children.map(idOf))),
    relations,
    extensions: { [LAYOUT_EXTENSION]: layout, [GROUPS_EXTENSION]: groups },
  };
}

/** Turns what a reader found into a valid document. */
export function assembleDocument(sheets: SourceSheet[], context: ImportContext): PortableDocument {
  const [first] = sheets;
  if (!first) throw unreadable("文件中没有可导入的主题。");
  checkSize(sheets);

  const placed = sheets.map((sheet) => ({ sheet, places: placeTopics(sheet.root) }));
  describeTopicLinks(
    placed.flatMap(({ places }) => [...places.keys()]),
    context.warnings,
  );
  const title = shortTitle(first.root) || context.name || "导入的脑图";
  return {
    ...newDocument(
      title,
      placed.map((entry, index) => toSheet(entry, index, context.warnings)),
    ),
    assets: context.images
      .list()
      .map(({ id, mimeType, byteLength }) => ({ id, mimeType, sizeBytes: byteLength })),
  };
}
