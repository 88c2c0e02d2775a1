/*
 * Cuts a document down to what an export asks for, and flattens a sheet into rows for the outline
 * writers. A sheet or a branch comes back as a document with that one sheet and the assets its
 * topics use. The input is left unchanged, but the result shares parts with it.
 */
import {
  type ExportRequest,
  type FormatNode,
  GROUPS_EXTENSION,
  LAYOUT_EXTENSION,
  type PortableDocument,
  type PortableSheet,
  readGroups,
  readLayoutSpec,
  TessunError,
} from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";

export interface OutlineRow {
  node: FormatNode;
  depth: number;
}

/** The topics of a branch in reading order. */
export function outlineOf(sheet: PortableSheet, rootId = sheet.rootId): OutlineRow[] {
  const nodes = new Map(sheet.nodes.map((node) => [node.id, node]));
  const rows: OutlineRow[] = [];
  const waiting = [{ id: rootId, depth: 0 }];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const node = nodes.get(next.id);
    // A child id without a topic is skipped rather than refused.
    if (!node) continue;
    rows.push({ node, depth: next.depth });
    // The last id pushed is the first taken, so children go in backwards: for a and b, a comes out
    // first and its whole branch precedes b. The copy keeps reverse from changing the topic
    // itself.
    for (const id of [...node.children].reverse()) waiting.push({ id, depth: next.depth + 1 });
  }
  return rows;
}

/** A branch as a sheet of its own, with the relations and groups that lie wholly inside it. */
function branchAsSheet(sheet: PortableSheet, nodeId: string | undefined): PortableSheet {
  if (nodeId === sheet.rootId) return sheet;
  const nodes = outlineOf(sheet, nodeId ?? "").map(({ node }) => node);
  const [root] = nodes;
  if (!root) throw new TessunError("NODE_NOT_FOUND", "请先选择要导出的分支。");

  const inside = new Set<string | null>(nodes.map(({ id }) => id));
  const { boundaries, summaries } = readGroups(sheet.extensions?.[GROUPS_EXTENSION]);
  // A layout set on the branch's root wins over the sheet's, which otherwise stays through the
  // spread.
  const ownLayout = readLayoutSpec(root.extensions?.[LAYOUT_EXTENSION]);
  return {
    ...sheet,
    rootId: root.id,
    nodes,
    relations: sheet.relations.filter(({ from, to }) => inside.has(from) && inside.has(to)),
    extensions: {
      ...sheet.extensions,
      ...(ownLayout && { [LAYOUT_EXTENSION]: ownLayout }),
      [GROUPS_EXTENSION]: {
        boundaries: boundaries.filter(({ parentId }) => inside.has(parentId)),
        summaries: summaries.filter(({ parentId }) => inside.has(parentId)),
      },
    },
  };
}

/** The part of a document that an export asks for, as a document. */
export function narrowToScope(
  document: PortableDocument,
  { scope, sheetId, nodeId }: Pick<ExportRequest, "scope" | "sheetId" | "nodeId">,
): PortableDocument {
  if (scope === "document") return document;
  // Without a sheetId the first sheet matches.
  const whole = document.sheets.find(({ id }) => sheetId === undefined || id === sheetId);
  if (!whole) throw new TessunError("SHEET_NOT_FOUND", "要导出的图页已不存在。");

  const sheet = scope === "subtree" ? branchAsSheet(whole, nodeId) : whole;
  const used = new Set(sheet.nodes.flatMap(({ assetIds }) => assetIds ?? []));
  // A branch takes its title from its root topic, whose row comes first, or keeps the document's
  // title if no plain text remains.
  return {
    ...document,
    title:
      scope === "subtree"
        ? stripInlineMarkdownText(sheet.nodes[0]?.title ?? "") || document.title
        : document.title,
    sheets: [sheet],
    assets: document.assets.filter(({ id }) => used.has(id)),
  };
}
