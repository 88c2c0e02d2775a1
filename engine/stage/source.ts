import type { DocumentNode, DocumentRelation, EngineDocument } from "@velmora/format";
import { plainNoteAsMarkdown } from "./wording";

export interface Topic {
  id: string;
  title: string;
  /** As Markdown, also when the map holds it as plain text. */
  note: string;
  isNotePlain: boolean;
  privateNote: string;
  assetIds: string[];
  children: Topic[];
}

/** A sheet as a presentation may know it. Of a private topic, and all below it, only the id is here. */
export interface StageSource {
  documentId: string;
  sheetId: string;
  title: string;
  /** The sheet's structure already says that its branches come one after another. */
  isTimeline: boolean;
  root: Topic | undefined;
  topics: ReadonlyMap<string, Topic>;
  /** Also of the topics that were private when they left the map. */
  privateIds: ReadonlySet<string>;
  /** By the id of a topic that was cut, the id that it has where it was pasted. */
  successors: ReadonlyMap<string, string>;
  relations: DocumentRelation[];
}

export type SourceSheet = Pick<
  EngineDocument,
  "id" | "title" | "activeSheetId" | "rootId" | "nodes" | "relations" | "layoutSpec"
>;

function childrenByParent(nodes: DocumentNode[]) {
  const children = new Map<string | undefined, DocumentNode[]>();
  for (const node of [...nodes].sort((a, b) => (a.childOrder ?? 0) - (b.childOrder ?? 0))) {
    const siblings = children.get(node.parentId);
    if (siblings) siblings.push(node);
    else children.set(node.parentId, [node]);
  }
  return children;
}

/** What the sheet itself does not show: the topics that have left it, and where they are now. */
export interface Departures {
  privateIds: Iterable<string>;
  successors: ReadonlyMap<string, string>;
}

export function readSource(sheet: SourceSheet, departures: Departures): StageSource {
  const children = childrenByParent(sheet.nodes);
  const topics = new Map<string, Topic>();
  const privateIds = new Set(departures.privateIds);

  // Parents first, and without recursion: a map can be thousands of levels deep.
  const queue = sheet.nodes.filter(({ id }) => id === sheet.rootId);
  for (const node of queue) {
    const { id, parentId = "", title, note = "", stagePrivateNote = "", assetIds = [] } = node;
    if (node.stageVisibility === "private" || privateIds.has(parentId)) {
      privateIds.add(id);
    } else {
      const isNotePlain = node.noteFormat !== "markdown";
      const topic = {
        id,
        title,
        note: isNotePlain ? plainNoteAsMarkdown(note) : note,
        isNotePlain,
        privateNote: stagePrivateNote,
        assetIds,
        children: [],
      };
      topics.get(parentId)?.children.push(topic);
      topics.set(id, topic);
    }
    for (const child of children.get(id) ?? []) queue.push(child);
  }

  return {
    documentId: sheet.id,
    sheetId: sheet.activeSheetId,
    title: sheet.title,
    isTimeline: sheet.layoutSpec?.structure === "timeline",
    root: topics.get(sheet.rootId),
    topics,
    privateIds,
    successors: departures.successors,
    relations: (sheet.relations ?? []).filter(({ from, to }) => topics.has(from) && topics.has(to)),
  };
}
