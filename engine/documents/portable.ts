import {
  type DocumentGroups,
  FORMAT_NAME,
  FORMAT_VERSION,
  type FormatNode,
  GROUPS_EXTENSION,
  isRecord,
  type PortableDocument,
  PortableDocumentSchema,
  type PortableSheet,
} from "@velmora/format";
import * as v from "valibot";
import { type DocumentContent, flatten, type Group, type Sheet, type Topic } from "./content";
import { checkFormatVersion } from "./crdt/readContent";
import { refuse } from "./refuse";

export function toFormatNode({ id, children, data }: Topic): FormatNode {
  return { id, ...data, children: children.map((child) => child.id) };
}

export function toDocumentGroups(groups: readonly Group[]): DocumentGroups {
  const ofKind = (wanted: Group["kind"]) =>
    groups.filter(({ kind }) => kind === wanted).map(({ data }) => data);
  return { boundaries: ofKind("boundary"), summaries: ofKind("summary") };
}

function toPortableSheet(sheet: Sheet): PortableSheet {
  const extensions =
    sheet.groups.length > 0
      ? { ...sheet.extensions, [GROUPS_EXTENSION]: toDocumentGroups(sheet.groups) }
      : sheet.extensions;
  return {
    id: sheet.id,
    title: sheet.title,
    rootId: sheet.root.id,
    layout: sheet.layout,
    nodes: Array.from(sheet.topics.values(), toFormatNode),
    relations: sheet.relations.map(({ data }) => data),
    ...(extensions && { extensions }),
  };
}

export function toPortable(documentId: string, content: DocumentContent): PortableDocument {
  const { title, theme, sheets, assets, extensions } = content;
  return {
    format: FORMAT_NAME,
    formatVersion: FORMAT_VERSION,
    documentId,
    title,
    ...(theme && { theme }),
    sheets: sheets.map(toPortableSheet),
    assets,
    ...(extensions && { extensions }),
  };
}

/** The nodes in outline order. Refuses them unless they form exactly one tree below the root. */
export function nodesInOrder({ rootId, nodes }: { rootId: string; nodes: FormatNode[] }) {
  const unplaced = new Map(nodes.map((node) => [node.id, node]));
  if (unplaced.size < nodes.length) refuse("DUPLICATE_ID", "脑图数据中有重复的主题编号。");
  const take = (id: string) => {
    const node = unplaced.get(id);
    unplaced.delete(id);
    return node ?? refuse("FORMAT_INVALID", "脑图的层级结构有误：有主题缺失或被重复引用。");
  };
  const ordered = flatten(take(rootId), ({ children }) => children.map(take));
  if (unplaced.size > 0) refuse("FORMAT_INVALID", "脑图的层级结构有误：有主题未连到中心主题。");
  return ordered;
}

/** Checks a document that came from outside. */
export function parsePortable(value: unknown): PortableDocument {
  if (isRecord(value) && value.format === FORMAT_NAME) checkFormatVersion(value.formatVersion);
  const { success, output } = v.safeParse(PortableDocumentSchema, value, { abortEarly: true });
  if (!success) refuse("FORMAT_INVALID", "这不是有效的脑图数据，无法读取。");
  if (new Set(output.sheets.map(({ id }) => id)).size < output.sheets.length) {
    refuse("DUPLICATE_ID", "脑图数据中有重复的图页编号。");
  }
  for (const sheet of output.sheets) nodesInOrder(sheet);
  return output;
}
