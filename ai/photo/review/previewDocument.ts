// A photo draft as the review shows it, with the user's corrections and omissions.
import { type AiPreviewNode, type EngineDocument, ownValue } from "@velmora/format";
import type { ActiveAiDraft } from "@velmora/model";

export const OCCLUDED_MARK = "[被遮挡]";
const LONE_ROOT_ID = "preview-root";

type Nodes = readonly AiPreviewNode[];

export const overrideKey = (nodeId: string, field: "title" | "notes") => `${nodeId}:${field}`;

function rootIdOf(nodes: Nodes): string {
  return (nodes.find(({ parentId }) => parentId === null) ?? nodes[0])?.id ?? LONE_ROOT_ID;
}

export function buildPhotoPreviewDocument(draft: ActiveAiDraft, overrides: Record<string, string>) {
  const title = draft.title || "AI 识图脑图";
  const drafted: Nodes = draft.previewNodes?.length
    ? draft.previewNodes
    : [{ id: LONE_ROOT_ID, parentId: null, title, note: "" }];
  const nodes = drafted.map((node, childOrder) => ({
    id: node.id,
    parentId: node.parentId ?? undefined,
    title: ownValue(overrides, overrideKey(node.id, "title")) ?? node.title,
    note: ownValue(overrides, overrideKey(node.id, "notes")) ?? node.note,
    noteFormat: "markdown" as const,
    childOrder,
  }));
  const document: EngineDocument = {
    id: draft.targetDocumentId || "photo-preview-doc",
    title,
    activeSheetId: draft.targetSheetId || "photo-preview-sheet",
    layout: "right",
    rootId: rootIdOf(drafted),
    nodes,
    sheets: [],
    assets: [],
    readonly: true,
    canUndo: false,
    canRedo: false,
  };
  const occludedIds = nodes
    .filter((node) => node.title.includes(OCCLUDED_MARK) || node.note.includes(OCCLUDED_MARK))
    .map(({ id }) => id);
  return { document, occludedIds };
}

/** Gives, for a topic, itself and its ancestors below the root. */
function pathsOf(nodes: Nodes): (nodeId: string) => string[] {
  const parents = new Map(nodes.map(({ id, parentId }) => [id, parentId]));
  const rootId = rootIdOf(nodes);
  return (nodeId) => {
    const path = new Set<string>();
    let id: string | null | undefined = nodeId;
    for (; id && id !== rootId && !path.has(id); id = parents.get(id)) path.add(id);
    return [...path];
  };
}

/** The topics to keep, in the draft's order: an omitted topic takes its branch with it. */
export function resolvePhotoNodeInclusion(nodes: Nodes, excluded: ReadonlySet<string>) {
  const pathOf = pathsOf(nodes);
  const isKept = (id: string) => !pathOf(id).some((step) => excluded.has(step));
  return new Set(nodes.map(({ id }) => id).filter(isKept));
}

/** Leaves a topic out, or takes it back along with the way to it. */
export function toggleExclusion(nodes: Nodes, excluded: ReadonlySet<string>, nodeId: string) {
  const path = pathsOf(nodes)(nodeId);
  const others = [...excluded].filter((id) => !path.includes(id));
  const wasKept = others.length === excluded.size;
  return new Set(wasKept ? [...others, nodeId] : others);
}

/** A photo's number among all that were sent, as in "img_2". */
function photoNumberOf(blockId: string | undefined): number | undefined {
  return Number(blockId?.trim().match(/^img_(\d+)$/)?.[1]) || undefined;
}

/** Counts all photos that were sent, also those that could not be loaded. */
export function photoLabelOf({ blockId }: { blockId: string }, index: number): string {
  return `图 ${photoNumberOf(blockId) ?? index + 1}`;
}

/** The index of the photo that a block stands for: -1 if that could not be loaded, undefined if it names none. */
export function parseBlockIndex(
  blockId: string | undefined,
  photos: readonly { blockId: string }[],
): number | undefined {
  const number = photoNumberOf(blockId);
  return number && photos.findIndex((photo) => photoNumberOf(photo.blockId) === number);
}
