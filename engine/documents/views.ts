// What the application is shown of a document.

import {
  AI_EXTENSION,
  CURVE_EXTENSION,
  type DocumentNode,
  type DocumentSheet,
  type DocumentSummary,
  type EngineDocument,
  IMAGE_EXTENSION,
  IMAGE_POSITIONS,
  LAYOUT_EXTENSION,
  MARKERS_EXTENSION,
  readCanvasOffset,
  readLayoutSpec,
  readRelationCurve,
  resolveSheetLayout,
  STAGE_EXTENSION,
} from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import * as v from "valibot";
import type { DocumentContent, Sheet, Topic } from "./content";
import type { TopicData } from "./crdt/items";
import { markerName } from "./markerNames";
import { toDocumentGroups } from "./portable";

/** The library's preview has room for a few; a root may have thousands. */
const MAX_SUMMARY_BRANCHES = 24;

/**
 * NaN, infinities and negative numbers fail. Zero passes, which an inset may be, while an image's
 * size must reach 1.
 */
const length = v.pipe(v.number(), v.finite(), v.minValue(0));
const inset = v.optional(length);

export const ImageLayoutSchema = v.object({
  position: v.picklist(IMAGE_POSITIONS),
  size: v.pipe(length, v.minValue(1)),
  insets: v.optional(v.object({ top: inset, right: inset, bottom: inset, left: inset })),
});

const StagePrivacySchema = v.object({
  visibility: v.optional(v.picklist(["public", "private"])),
  privateNote: v.optional(v.string()),
});

const MarkersSchema = v.array(v.string());

/**
 * A failed parse becomes undefined, so malformed extension data costs the view that one value and
 * does not stop the document from being shown.
 */
function valid<T>(schema: v.GenericSchema<unknown, T>, value: unknown): T | undefined {
  const { success, output } = v.safeParse(schema, value);
  return success ? output : undefined;
}

/**
 * The result is spread over the node in toNode. For AI data the presence of the key alone counts,
 * whatever its value, and a missing key gives undefined, not false.
 */
function showExtensions(extensions: Record<string, unknown>): Partial<DocumentNode> {
  const stage = valid(StagePrivacySchema, extensions[STAGE_EXTENSION]);
  return {
    canvasOffset: readCanvasOffset(extensions),
    layoutOverride: readLayoutSpec(extensions[LAYOUT_EXTENSION]),
    imageLayout: valid(ImageLayoutSchema, extensions[IMAGE_EXTENSION]),
    markers: valid(MarkersSchema, extensions[MARKERS_EXTENSION])?.map(markerName),
    hasAiData: AI_EXTENSION in extensions || undefined,
    stageVisibility: stage?.visibility,
    stagePrivateNote: stage?.privateNote,
  };
}

/**
 * An empty note is left out, yet its format is still reported. A root has no parent, so its
 * parentId is undefined.
 */
function toNode({ id, parent, order, data }: Topic): DocumentNode {
  const node: DocumentNode = { id, parentId: parent?.id, childOrder: order, title: data.title };
  if (data.note?.text) node.note = data.note.text;
  if (data.note) node.noteFormat = data.note.format;
  if (data.links) node.links = data.links;
  if (data.assetIds) node.assetIds = data.assetIds;
  if (data.style) node.style = data.style;
  return data.extensions ? { ...node, ...showExtensions(data.extensions) } : node;
}

/**
 * Keyed by the data object's identity, so an entry can be collected along with its data. This
 * holds only while an edit puts a new data object in place: one changed in place would go on
 * showing the old node.
 */
const shownNodes = new WeakMap<TopicData, DocumentNode>();

/** The same object while the topic's data and place are, so that a reply can leave it out. */
function showTopic(topic: Topic): DocumentNode {
  const { id, parent, order, data } = topic;
  const shown = shownNodes.get(data);
  // Id, parent and order lie outside the data, so a move may leave the data object as it was.
  // Without these comparisons the cached node would keep its former place.
  if (shown?.id === id && shown.parentId === parent?.id && shown.childOrder === order) return shown;
  const node = toNode(topic);
  shownNodes.set(data, node);
  return node;
}

function showSheet({ id, title, layout, extensions, topics }: Sheet): DocumentSheet {
  const layoutSpec = resolveSheetLayout(extensions?.[LAYOUT_EXTENSION], layout);
  return { id, title, layout, layoutSpec, nodeCount: topics.size };
}

/**
 * The active sheet's layout is repeated at the top level. Relations give up their raw extensions
 * for the curve read from them, and assets are listed by id and type only. The undo flags are left
 * to the caller, as the return type says.
 */
export function showDocument(
  id: string,
  content: DocumentContent,
  sheet: Sheet,
): Omit<EngineDocument, "canUndo" | "canRedo"> {
  const { layout, layoutSpec } = showSheet(sheet);
  return {
    id,
    title: content.title,
    rootId: sheet.root.id,
    nodes: Array.from(sheet.topics.values(), showTopic),
    relations: sheet.relations.map(({ data: { extensions, ...relation } }) => ({
      ...relation,
      curve: readRelationCurve(extensions?.[CURVE_EXTENSION]),
    })),
    groups: toDocumentGroups(sheet.groups),
    sheets: content.sheets.map(showSheet),
    activeSheetId: sheet.id,
    layout,
    layoutSpec,
    theme: content.theme,
    assets: content.assets.map(({ id, mimeType }) => ({ id, mimeType })),
    readonly: false,
  };
}

/**
 * The title and branches come from the first sheet, so there must be at least one, while topics
 * are counted over all sheets: two sheets of 5 and 7 topics give 12. Branches are cut to the limit
 * before their Markdown is stripped, so a huge root costs no more than a small one.
 */
export function summarize(id: string, { sheets }: DocumentContent): DocumentSummary {
  const { root } = sheets[0];
  return {
    id,
    rootTitle: stripInlineMarkdownText(root.data.title),
    nodeCount: sheets.reduce((count, { topics }) => count + topics.size, 0),
    sheetCount: sheets.length,
    branches: root.children
      .slice(0, MAX_SUMMARY_BRANCHES)
      .map(({ data }) => stripInlineMarkdownText(data.title)),
  };
}
