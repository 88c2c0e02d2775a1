/*
 * Reads the content of an XMind archive and gives it one shape, that of content.json, whichever
 * generation wrote it. JSON sheets are checked against a schema that forgives ill-typed members,
 * and their topics stay unparsed until the caller reaches them. The XML of the older format is
 * converted as a whole, with styles and comments joined in from files of their own. The caller
 * passes topics of either origin through parseXmindTopic.
 */
import { isRecord, parseJson } from "@velmora/format";
import * as v from "valibot";
import type { Archive } from "../files/archive";
import { unreadable } from "../files/refusal";
import { decodeText } from "../files/text";
import {
  attributeOf,
  descendantsOf,
  elementAt,
  elementsOf,
  parseXml,
  textOf,
  type XmlElement,
} from "../files/xml";
import { plainTextOf } from "./richText";

// Every version of the program writes other members, so one that is ill-typed counts as absent.
const lenient = <Schema extends v.GenericSchema>(schema: Schema) =>
  v.fallback(v.optional(schema), undefined);
const text = lenient(v.string());
/**
 * One item of the wrong type makes the whole list count as absent: labels of ["a", 3] give
 * undefined, not ["a"].
 */
const listOf = <Item extends v.GenericSchema>(item: Item) => lenient(v.array(item));
const content = lenient(v.object({ content: text }));
/**
 * Left unknown, so the schema need not refer to itself and checking a topic does not descend into
 * its subtopics.
 */
const subtopics = listOf(v.unknown());

const TopicSchema = v.object({
  id: text,
  title: text,
  href: text,
  structureClass: text,
  notes: lenient(v.object({ plain: content, realHTML: content })),
  labels: listOf(v.string()),
  comments: listOf(v.object({ author: text, content: text })),
  markers: listOf(v.object({ markerId: text })),
  image: lenient(v.object({ src: text })),
  style: lenient(v.object({ properties: v.record(v.string(), text) })),
  extensions: listOf(v.object({ content: lenient(v.object({ content: text })) })),
  boundaries: listOf(v.object({ range: text, title: text })),
  summaries: listOf(v.object({ range: text, topicId: text })),
  children: lenient(
    v.object({ attached: subtopics, detached: subtopics, callout: subtopics, summary: subtopics }),
  ),
});

/**
 * The root topic is the one member that must be there. A sheet without it fails the whole list,
 * and readXmindContent then refuses the file.
 */
const SheetSchema = v.object({
  title: text,
  rootTopic: v.custom<Record<string, unknown>>(isRecord),
  relationships: listOf(v.object({ end1Id: text, end2Id: text, title: text })),
});

/** One topic in the shape of content.json. Its subtopics are parsed as they are reached. */
export type XmindTopic = v.InferOutput<typeof TopicSchema>;
type XmindSheet = v.InferOutput<typeof SheetSchema>;

export function parseXmindTopic(value: unknown): XmindTopic {
  // Anything but a record is read as an empty topic. As every member of the schema is lenient, a
  // damaged topic loses its content but does not stop the import.
  return v.parse(TopicSchema, isRecord(value) ? value : {});
}

/** What the older format keeps in files of their own. */
interface SideFiles {
  styles: Map<string | undefined, XmlElement | undefined>;
  comments: Map<string | undefined, XmlElement[]>;
}

function readSideFiles(archive: Archive): SideFiles {
  const elementsIn = (file: string, name: string) => {
    const bytes = archive.read(file);
    // A missing or empty file means no styles or comments, not a failure.
    return bytes?.length ? descendantsOf(parseXml(decodeText(bytes)), name) : [];
  };
  const comments: SideFiles["comments"] = new Map();
  for (const comment of elementsIn("comments.xml", "comment")) {
    const id = comment.attributes["object-id"] ?? "";
    // Several comments may name the same topic, so they are gathered in a list, in file order.
    if (!comments.has(id)) comments.set(id, []);
    comments.get(id)?.push(comment);
  }
  // Only the attributes of "topic-properties" matter later: topicFromXml hands them on as the
  // style's properties, under the same names that the newer format uses.
  const styles = elementsIn("styles.xml", "style").map(
    (style) => [style.attributes.id ?? "", elementAt(style, "topic-properties")] as const,
  );
  return { styles: new Map(styles), comments };
}

const titleOf = (element: XmlElement) => textOf(elementAt(element, "title"));
/**
 * All child elements of the named one, whatever their own names.
 */
const listIn = (element: XmlElement, name: string) => elementsOf(elementAt(element, name));

function topicFromXml(topic: XmlElement, side: SideFiles): XmindTopic {
  const { id, "style-id": styleId, "structure-class": structureClass } = topic.attributes;
  const html = elementAt(topic, "notes", "html");
  // The HTML is already parsed here, so it is flattened at once and passed on as a plain note;
  // realHTML stays unset.
  const note = textOf(elementAt(topic, "notes", "plain")) || (html && plainTextOf(html));
  // The type stands on the list around the topics, not on the topics themselves. A list without
  // one counts as attached, and several lists of one type are joined in order.
  const subtopicsOf = (type: string) =>
    listIn(topic, "children")
      .filter(({ attributes }) => (attributes.type ?? "attached") === type)
      .flatMap((list) => elementsOf(list, "topic"))
      .map((child) => topicFromXml(child, side));

  return {
    id,
    title: titleOf(topic),
    href: attributeOf(topic, "href"),
    structureClass,
    notes: { plain: { content: note } },
    labels: listIn(topic, "labels").map(textOf),
    comments: side.comments
      .get(id)
      ?.map((comment) => ({ author: comment.attributes.author, content: textOf(comment) })),
    markers: listIn(topic, "marker-refs").map((ref) => ({ markerId: ref.attributes["marker-id"] })),
    image: { src: attributeOf(elementAt(topic, "img"), "src") },
    style: { properties: side.styles.get(styleId)?.attributes ?? {} },
    boundaries: listIn(topic, "boundaries").map((boundary) => ({
      range: boundary.attributes.range,
      title: titleOf(boundary),
    })),
    summaries: listIn(topic, "summaries").map(({ attributes }) => ({
      range: attributes.range,
      topicId: attributes["topic-id"],
    })),
    children: {
      attached: subtopicsOf("attached"),
      detached: subtopicsOf("detached"),
      callout: subtopicsOf("callout"),
      summary: subtopicsOf("summary"),
    },
  };
}

/**
 * Each topic directly under a sheet becomes the root of a sheet of its own, with the same title
 * and relationships.
 */
function sheetsFromXml(xml: XmlElement, side: SideFiles): XmindSheet[] {
  return elementsOf(xml, "sheet").flatMap((sheet) =>
    elementsOf(sheet, "topic").map((root) => ({
      title: titleOf(sheet),
      rootTopic: topicFromXml(root, side),
      relationships: listIn(sheet, "relationships").map((relationship) => ({
        end1Id: relationship.attributes.end1,
        end2Id: relationship.attributes.end2,
        title: titleOf(relationship),
      })),
    })),
  );
}

const DAMAGED_OR_LOCKED = "无法读取这份 XMind 文件：内容已损坏，或设置了打开密码。";

/** The sheets of either generation of the format, in the shape of the newer. */
export function readXmindContent(archive: Archive): XmindSheet[] {
  // Beside content.json lies a content.xml that only tells old versions to upgrade.
  const json = archive.read("content.json");
  // Once content.json exists it decides alone: if it does not fit the schema, the file is refused,
  // without a try at content.xml.
  if (json) {
    const sheets = v.safeParse(v.array(SheetSchema), parseJson(decodeText(json)));
    if (sheets.success) return sheets.output;
    throw unreadable(DAMAGED_OR_LOCKED);
  }
  const text = decodeText(archive.read("content.xml") ?? new Uint8Array());
  // Stops text that cannot be XML before it reaches the parser, so the user gets the message
  // above. An archive with neither content file ends here too, since no bytes give no "<".
  if (!/^\s*</.test(text)) throw unreadable(DAMAGED_OR_LOCKED);
  return sheetsFromXml(parseXml(text), readSideFiles(archive));
}
