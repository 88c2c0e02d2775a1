import {
  type DocumentGroups,
  type FormatNode,
  GROUPS_EXTENSION,
  type PortableDocument,
  type PortableRelation,
  type PortableSheet,
  readGroups,
} from "@velmora/format";
import { randomHex } from "../ids";
import { nodesInOrder } from "../portable";
import type { Fields } from "./fields";
import {
  documentFields,
  GROUP_KINDS,
  GROUP_LISTS,
  groupFields,
  relationFields,
  sheetFields,
  topicFields,
} from "./items";
import { type ItemKey, type Key, META, Replica } from "./Replica";

/** A replica, or a transaction that notes each insertion for undo. */
interface ItemWriter {
  create(parent: Key, fields: Fields, index?: number): ItemKey;
}

/** Writes a tree of topics under the parent, and answers with the key of each by its id. */
export function writeTopics(
  writer: ItemWriter,
  parent: ItemKey,
  tree: { rootId: string; nodes: FormatNode[] },
  index?: number,
): Map<string, ItemKey> {
  const keys = new Map<string, ItemKey>();
  const parents = new Map<string, ItemKey>();
  for (const node of nodesInOrder(tree)) {
    const fields = topicFields(node.id, node);
    const above = parents.get(node.id);
    const key = above ? writer.create(above, fields) : writer.create(parent, fields, index);
    keys.set(node.id, key);
    for (const child of node.children) parents.set(child, key);
  }
  return keys;
}

export function writeMarks(
  writer: ItemWriter,
  sheet: ItemKey,
  { relations = [], groups }: { relations?: PortableRelation[]; groups?: DocumentGroups },
): void {
  for (const relation of relations) writer.create(sheet, relationFields(relation));
  for (const kind of GROUP_KINDS) {
    for (const group of groups?.[GROUP_LISTS[kind]] ?? []) {
      writer.create(sheet, groupFields(kind, group));
    }
  }
}

export function writeSheet(writer: ItemWriter, sheet: PortableSheet): void {
  const { [GROUPS_EXTENSION]: groups, ...extensions } = sheet.extensions ?? {};
  const key = writer.create(META, sheetFields({ ...sheet, extensions }));
  writeTopics(writer, key, sheet);
  writeMarks(writer, key, { relations: sheet.relations, groups: readGroups(groups) });
}

/** Starts a new history with the document's content. */
export function writeDocument(document: PortableDocument): Replica {
  const replica = new Replica();
  for (const [name, value] of Object.entries(documentFields(document, randomHex(16)))) {
    if (value !== undefined) replica.set(META, name, value);
  }
  for (const sheet of document.sheets) writeSheet(replica, sheet);
  replica.commit();
  return replica;
}
