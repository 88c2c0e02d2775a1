// A document as plain data: every sheet, with what merges left inconsistent already repaired.
import type {
  BaseDirection,
  DocumentGroup,
  DocumentTheme,
  PortableAsset,
  PortableRelation,
} from "@velmora/format";
import type { GroupKind, TopicData } from "./crdt/items";
import type { ItemKey } from "./crdt/Replica";
import { refuse } from "./refuse";

export interface Topic {
  key: ItemKey;
  id: string;
  parent: Topic | undefined;
  /** Position among its siblings. */
  order: number;
  children: Topic[];
  data: TopicData;
}

export interface Relation {
  key: ItemKey;
  data: PortableRelation;
}

export interface Group {
  key: ItemKey;
  kind: GroupKind;
  data: DocumentGroup;
  /** The run of siblings that it covers. */
  members: Topic[];
}

export interface Sheet {
  key: ItemKey;
  id: string;
  title: string;
  layout: BaseDirection;
  extensions: Record<string, unknown> | undefined;
  root: Topic;
  /** By id, in outline order. */
  topics: ReadonlyMap<string, Topic>;
  relations: Relation[];
  groups: Group[];
}

export interface DocumentContent {
  bootstrapId: string;
  title: string;
  theme: DocumentTheme | undefined;
  extensions: Record<string, unknown> | undefined;
  sheets: [Sheet, ...Sheet[]];
  /** The images that topics refer to. */
  assets: PortableAsset[];
  /** Items that are marked as gone but shown all the same, because of what a merge brought. */
  revived: ItemKey[];
}

export function findTopic(sheet: Sheet, id: string): Topic {
  return sheet.topics.get(id) ?? refuse("NODE_NOT_FOUND", "找不到这个主题，它可能已被删除。");
}

export function findSheet(content: DocumentContent, id: string): Sheet {
  return (
    content.sheets.find((sheet) => sheet.id === id) ??
    refuse("SHEET_NOT_FOUND", "找不到这个图页，它可能已被删除。")
  );
}

/** A tree in outline order. It uses no recursion, since a tree may be thousands of levels deep. */
export function flatten<Node>(root: Node, childrenOf: (node: Node) => readonly Node[]): Node[] {
  const nodes: Node[] = [];
  const waiting = [root];
  for (let node = waiting.pop(); node !== undefined; node = waiting.pop()) {
    nodes.push(node);
    for (const child of [...childrenOf(node)].reverse()) waiting.push(child);
  }
  return nodes;
}

/** The topic and all below it, in outline order. */
export function branchOf(topic: Topic): Topic[] {
  return flatten(topic, ({ children }) => children);
}
