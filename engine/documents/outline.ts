// Building portable documents from nested topics, for everything that starts a map.

import {
  FORMAT_NAME,
  FORMAT_VERSION,
  type FormatNode,
  MARKERS_EXTENSION,
  type PortableDocument,
  type PortableSheet,
} from "@velmora/format";
import { pastedTitle } from "@velmora/markdown";
import { checkLimit } from "../files/limits";
import { flatten } from "./content";
import type { TopicData } from "./crdt/items";
import { newDocumentId, newId } from "./ids";

export interface OutlineTopic extends TopicData {
  /** A new one when absent. */
  id?: string;
  children?: OutlineTopic[];
}

export function outlineToNodes(root: OutlineTopic): { rootId: string; nodes: FormatNode[] } {
  const ids = new Map<OutlineTopic, string>();
  const idOf = (topic: OutlineTopic) => {
    const id = ids.get(topic) ?? topic.id ?? newId("topic");
    ids.set(topic, id);
    return id;
  };
  const nodes = flatten(root, ({ children = [] }) => children).map((topic) => ({
    ...topic,
    id: idOf(topic),
    children: (topic.children ?? []).map(idOf),
  }));
  return { rootId: idOf(root), nodes };
}

export function newSheet(root: OutlineTopic, details: Partial<PortableSheet> = {}): PortableSheet {
  return {
    id: newId("sheet"),
    title: "图页 1",
    layout: "right",
    relations: [],
    ...outlineToNodes(root),
    ...details,
  };
}

export function newDocument(title: string, sheets: PortableSheet[]): PortableDocument {
  return {
    format: FORMAT_NAME,
    formatVersion: FORMAT_VERSION,
    documentId: newDocumentId(),
    title,
    sheets,
    assets: [],
  };
}

const TAB_WIDTH = 4;
const LINE =
  /^(\s*)((#{1,6})\s+|([o§\uF0A7])(?:\t| {2})\s*|[-–*+•·●◦▪\uF0B7](?:\s+|$)|\d{1,3}[.)]\s+|\d{1,3}、)?(.*)$/s;

function widthOf(indent: string): number {
  return indent.replaceAll("\t", " ".repeat(TAB_WIDTH)).replaceAll("\u3000", "  ").length;
}

/** Word copies its lists without their indents: there "o" lies below "•", and "§" below "o". */
export function depthOfBullet(bullet: string | undefined): number {
  return bullet ? (bullet === "o" ? 0.1 : 0.2) : 0;
}

const TASK = /^\[([ xX])\][ \t]+(?=\S)/;

/** The text of an item without the box of a task, whose state becomes a marker. */
export function readTask(item: string): { text: string; markers: string[] } {
  const [box, state] = TASK.exec(item) ?? [""];
  const markers = box ? [state === " " ? "未完成" : "已完成"] : [];
  return { text: item.slice(box.length), markers };
}

/** Reads lines nested by indentation or by Markdown headings. List markers are dropped. */
export function parseOutlineText(text: string): OutlineTopic[] {
  checkLimit("characters", text.length);
  const top: OutlineTopic[] = [];
  const open: { depth: number; children: OutlineTopic[] }[] = [];
  let count = 0;
  for (const line of text.split(/\r\n|[\r\n]/)) {
    const [, indent = "", marker, hashes, bullet, rest = ""] = LINE.exec(line) ?? [];
    const { text, markers } = readTask(rest.trim());
    const title = marker ? text : pastedTitle(text);
    if (!title) continue;
    // Every heading lies above every line that is none.
    const depth = hashes ? hashes.length - 7 : widthOf(indent) + depthOfBullet(bullet);
    while ((open.at(-1)?.depth ?? Number.NEGATIVE_INFINITY) >= depth) open.pop();
    const children: OutlineTopic[] = [];
    const extensions = { [MARKERS_EXTENSION]: markers };
    (open.at(-1)?.children ?? top).push({
      title,
      children,
      ...(markers.length > 0 && { extensions }),
    });
    open.push({ depth, children });
    checkLimit("topics", ++count);
    checkLimit("levels", open.length);
  }
  return top;
}
