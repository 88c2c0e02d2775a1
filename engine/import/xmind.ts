/*
 * Turns the sheets of an XMind archive into source sheets. The content reader first brings both
 * generations of the format into one shape; then each topic tree is walked depth first, parsing a
 * topic just before its content and subtopics are read. Picture ids and the topic count are shared
 * by all sheets, while groups are collected anew for each. Whatever has no direct counterpart is
 * moved into notes or child topics, or dropped, and counted as a warning.
 */
import type { LayoutSpec, NodeStyle } from "@velmora/format";
import type { Archive } from "../files/archive";
import { checkLimit } from "../files/limits";
import { unreadable } from "../files/refusal";
import { parseXml } from "../files/xml";
import { plainTextOf } from "./richText";
import {
  addAddress,
  addOutsideImage,
  type ImportContext,
  readStyle,
  type SourceGroup,
  type SourceSheet,
  type SourceTopic,
  sourceTopic,
} from "./source";
import { addSummary } from "./summary";
import { parseXmindTopic, readXmindContent, type XmindTopic } from "./xmindContent";

/**
 * The root has depth 0, so a topic at depth 500 is still read and one at 501 is refused. This
 * bounds the recursion of readTopic.
 */
const MAX_DEPTH = 500;

/** The first pattern that a structure class matches decides. */
const STRUCTURES: [RegExp, LayoutSpec][] = [
  [/\.map\b/, { structure: "mindmap", direction: "both" }],
  [/logic\.left/, { structure: "logic", direction: "left" }],
  [/logic/, { structure: "logic", direction: "right" }],
  [/brace\.left/, { structure: "brace", direction: "left" }],
  [/brace/, { structure: "brace", direction: "right" }],
  [/org-chart\.up/, { structure: "orgchart", direction: "up" }],
  [/org-chart/, { structure: "orgchart", direction: "down" }],
  [/treetable\.toptitle|spreadsheet\.column/, { structure: "treetable", direction: "down" }],
  [/treetable|spreadsheet/, { structure: "treetable", direction: "right" }],
  [/tree\.left/, { structure: "tree", direction: "left" }],
  [/tree/, { structure: "tree", direction: "right" }],
  [/timeline[\w.]{0,20}vertical/, { structure: "timeline", direction: "down" }],
  [/timeline/, { structure: "timeline", direction: "right" }],
  [/fishbone\.leftHeaded/, { structure: "fishbone", direction: "left" }],
  [/fishbone/, { structure: "fishbone", direction: "right" }],
];

/**
 * The key may be undefined, so that a topic without a shape can be looked up directly and simply
 * gets none.
 */
const SHAPES = new Map<string | undefined, NodeStyle["shape"]>([
  ["org.xmind.topicShape.rect", "rect"],
  ["org.xmind.topicShape.roundedRect", "roundrect"],
  ["org.xmind.topicShape.ellipse", "pill"],
  ["org.xmind.topicShape.ellipserect", "pill"],
]);

interface Reading extends ImportContext {
  archive: Archive;
  /** The id of each picture read so far, by its place in the archive. */
  pictures: Map<string, string | undefined>;
  /** Over all sheets. */
  count: { topics: number };
  /**
   * Belongs to one sheet: readXmind passes a new array for each, and readTopic appends to it at
   * every depth.
   */
  groups: SourceGroup[];
}

/**
 * A missing class is no loss and gives no warning; an unknown one does. Order in the table
 * matters: a class with "logic.left" also matches /logic/, which would turn it to the right if it
 * came first.
 */
function readLayout(structureClass: string | undefined, { warnings }: Reading) {
  if (!structureClass) return undefined;
  const layout = STRUCTURES.find(([pattern]) => pattern.test(structureClass))?.[1];
  if (!layout) warnings.add("structure");
  return layout;
}

function addImage(topic: SourceTopic, source: string, reading: Reading): void {
  if (!source.startsWith("xap:")) {
    addOutsideImage(topic, source, reading.warnings);
    return;
  }
  // Both "xap:/resources/a.png" and "xap:resources/a.png" give "resources/a.png".
  const path = source.replace(/^xap:\/?/, "");
  const { pictures, images, archive } = reading;
  // Asks has, not the value, because a picture that failed is stored as undefined and must not be
  // read again. Topics that share a picture share its id, but each one that misses it adds its own
  // warning.
  if (!pictures.has(path)) pictures.set(path, images.add(archive.read(path)));
  const id = pictures.get(path);
  if (id) topic.assetIds.push(id);
  else reading.warnings.add("lostImage");
}

function addNotes(topic: SourceTopic, written: XmindTopic, { warnings }: Reading): void {
  const html = written.notes?.realHTML?.content;
  // The plain note wins; the HTML one is used only when that is missing or empty. It is a fragment
  // that may have several top elements, so it is wrapped in one root before parsing as XML.
  const note = written.notes?.plain?.content || (html && plainTextOf(parseXml(`<x>${html}</x>`)));
  if (note?.trim()) topic.note.push(note);

  const labels = written.labels?.filter((label) => label.trim()) ?? [];
  if (labels.length > 0) {
    topic.note.push(`标签：${labels.join("、")}`);
    warnings.add("label");
  }
  const comments = written.comments?.filter(({ content }) => content) ?? [];
  for (const { author, content } of comments) {
    topic.note.push(`批注${author ? `（${author}）` : ""}：${content}`);
  }
  // Added once however many comments there are, since the sentence counts topics. Labels do the
  // same.
  if (comments.length > 0) warnings.add("comment");
}

function readContent(written: XmindTopic, reading: Reading): SourceTopic {
  const properties = written.style?.properties ?? {};
  const formulas = written.extensions?.flatMap(({ content }) => content?.content || []) ?? [];
  const topic = sourceTopic(written.title ?? "", {
    formulas,
    ref: written.id,
    markers: written.markers?.flatMap(({ markerId }) => markerId ?? []) ?? [],
    layout: readLayout(written.structureClass, reading),
    style: readStyle({
      color: properties["fo:color"],
      fill: properties["svg:fill"],
      bold: /^(?:bold|[6-9]00)$/.test(properties["fo:font-weight"] ?? ""),
      shape: SHAPES.get(properties["shape-class"]),
    }),
  });
  addNotes(topic, written, reading);
  if (written.image?.src) addImage(topic, written.image.src, reading);
  // A link such as "xmind:#abc" names another topic by its id, so "abc" is kept as a ref to be
  // matched with a topic's own; anything else is handled as an address.
  if (written.href?.startsWith("xmind:#")) topic.linkedRef = written.href.slice("xmind:#".length);
  else addAddress(topic, written.href, reading.warnings);
  return topic;
}

/** A range reads "(i,j)" over the attached children, or "master" for the topic itself. */
function runOf(range: string | undefined, topic: SourceTopic, attached: SourceTopic[]) {
  if (range === "master") return { first: topic, last: topic };
  // With four children "(1,9)" runs from the second to the fourth, because the end is cut to the
  // last index. A start beyond the children, or a missing or malformed range, leaves undefined
  // ends, which SourceGroup permits.
  const [, from, to] = /^\((\d+), ?(\d+)\)$/.exec(range ?? "") ?? [];
  return {
    first: attached[Number(from)],
    last: attached[Math.min(Number(to), attached.length - 1)],
  };
}

function readTopic(value: unknown, depth: number, reading: Reading): SourceTopic {
  if (depth > MAX_DEPTH) throw unreadable("文件的层级过深，无法导入。");
  // Counted before the topic is parsed, so that a file with too many topics stops early.
  checkLimit("topics", ++reading.count.topics);
  const written = parseXmindTopic(value);
  const topic = readContent(written, reading);
  const subtopics = (kind: keyof NonNullable<XmindTopic["children"]>) =>
    written.children?.[kind]?.map((child) => readTopic(child, depth + 1, reading)) ?? [];

  const attached = subtopics("attached");
  // A copy, because ranges count the attached children only. Summaries, callouts and floating
  // topics are pushed to topic.children below, and must not shift or extend what runOf sees.
  topic.children = [...attached];
  for (const { range, title } of written.boundaries ?? []) {
    reading.groups.push({ kind: "boundary", title, ...runOf(range, topic, attached) });
  }
  // A summary's range and its topic are stored apart and meet by the topic's id. A summary topic
  // that no entry names gets no range, and so undefined ends.
  const ranges = new Map(written.summaries?.map(({ topicId, range }) => [topicId, range]));
  for (const summary of subtopics("summary")) {
    addSummary(topic, runOf(ranges.get(summary.ref), topic, attached), summary, reading);
  }
  for (const callout of subtopics("callout")) {
    topic.children.push(callout);
    reading.warnings.add("callout");
  }
  for (const floating of subtopics("detached")) {
    // Its structure was that of a map of its own, not of a branch.
    floating.layout = undefined;
    topic.children.push(floating);
    reading.warnings.add("floating");
  }
  return topic;
}

export function readXmind(archive: Archive, context: ImportContext): SourceSheet[] {
  const pictures: Reading["pictures"] = new Map();
  const count = { topics: 0 };
  return readXmindContent(archive).map(({ title, rootTopic, relationships = [] }) => {
    const groups: SourceGroup[] = [];
    const root = readTopic(rootTopic, 0, { ...context, archive, pictures, count, groups });
    // Applies when the root names no structure and also when readLayout did not know the one it
    // names.
    root.layout ??= { structure: "mindmap", direction: "both" };
    const relations = relationships.map(({ end1Id, end2Id, title }) => ({
      from: end1Id,
      to: end2Id,
      label: title,
    }));
    return { title, root, groups, relations };
  });
}
