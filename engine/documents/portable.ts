/*
 * Turns document content into the portable format and checks portable documents that come in. On
 * the way out, the tree of topics becomes a flat list of nodes that name their children by id, and
 * groups move into a sheet extension. On the way in, the schema is checked first, then the walk
 * from each sheet's root, which relies on the fields the schema has settled.
 */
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
import { checkFormatVersion, refuseForeign } from "./crdt/readContent";
import { nameItem, onSheet, quoted, refuseFaulty, schemaFaults } from "./formatFaults";

export function toFormatNode({ id, children, data }: Topic): FormatNode {
  return { id, ...data, children: children.map((child) => child.id) };
}

export function toDocumentGroups(groups: readonly Group[]): DocumentGroups {
  const ofKind = (wanted: Group["kind"]) =>
    groups.filter(({ kind }) => kind === wanted).map(({ data }) => data);
  return { boundaries: ofKind("boundary"), summaries: ofKind("summary") };
}

function toPortableSheet(sheet: Sheet): PortableSheet {
  // Groups take the place of anything the sheet's extensions already hold under the same key;
  // without groups, the extensions pass through as they are.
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

/** The nodes in outline order. Reports whatever keeps them from being one tree below the root. */
export function nodesInOrder(
  { rootId, nodes }: { rootId: string; nodes: FormatNode[] },
  report: (fault: string) => void = (fault) => refuseFaulty([fault]),
): FormatNode[] {
  const unplaced = new Map<string, FormatNode>();
  for (const node of nodes) {
    if (unplaced.has(node.id)) report(`${nameItem("主题", node)}的编号有重复`);
    unplaced.set(node.id, node);
  }
  // Hands out each node at most once, so a cycle ends instead of looping. With root a listing b
  // twice and a stray c, the second b is reported, c is reported below, and the result is a, b.
  const take = (id: string, parent?: FormatNode) => {
    const node = unplaced.get(id);
    unplaced.delete(id);
    if (node) return [node];
    report(
      parent
        ? `${nameItem("主题", parent)}的子主题${quoted(id)}不存在或被重复引用`
        : "缺少中心主题",
    );
    return [];
  };
  const childrenOf = (node: FormatNode) => node.children.flatMap((id) => take(id, node));
  const ordered = take(rootId).flatMap((root) => flatten(root, childrenOf));
  for (const node of unplaced.values()) report(`${nameItem("主题", node)}未连到中心主题`);
  return ordered;
}

function structureFaults({ sheets }: PortableDocument): string[] {
  const faults: string[] = [];
  const ids = new Set<string>();
  for (const sheet of sheets) {
    const place = nameItem("图页", sheet);
    if (ids.has(sheet.id)) faults.push(`${place}的编号有重复`);
    ids.add(sheet.id);
    // Passing a reporter that collects lets the walk go on after a fault, so one pass gathers
    // those of every sheet. Topic ids are compared within one sheet only.
    nodesInOrder(sheet, (fault) => faults.push(onSheet(sheets, place) + fault));
  }
  return faults;
}

/** Checks a document that came from outside. */
export function parsePortable(value: unknown): PortableDocument {
  if (!isRecord(value) || value.format !== FORMAT_NAME) refuseForeign();
  checkFormatVersion(value.formatVersion);
  // Stopping at the first issue is enough here, since the faults to show are worked out from the
  // raw value.
  const { success, output } = v.safeParse(PortableDocumentSchema, value, { abortEarly: true });
  if (!success) refuseFaulty(schemaFaults(value));
  const faults = structureFaults(output);
  if (faults.length > 0) refuseFaulty(faults);
  return output;
}
