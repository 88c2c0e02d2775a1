import type { EngineDocument } from "@velmora/format";
import type { Core, PhotoMindmapSession, PhotoMindmapTarget } from "@velmora/model";
import { digestOfBase64 } from "@velmora/platform/bytes";
import { isInLocalTrash } from "@/cloud/sync/metadata";

export function appendTargetOf(target: PhotoMindmapTarget) {
  if (target.mode === "new") return undefined;
  return { sheetId: target.sheetId, parentNodeId: target.parentNodeId };
}

/** Photos can be added to a topic only while its map is open. */
export function isTargetClosed(document: EngineDocument | null, target: PhotoMindmapTarget) {
  return target.mode === "append" && target.documentId !== document?.id;
}

export const PLACE_LOST = "目标节点已被删除，这些照片将改为生成一份新脑图。";

/** Whether the topic that the photos were for has been deleted, alone or with its map. */
export function hasLostItsPlace(
  { latestModel: { document }, currentRecords, sync }: Core,
  target: PhotoMindmapTarget,
): boolean {
  if (target.mode === "new") return false;
  const { documentId, sheetId, parentNodeId } = target;
  if (isInLocalTrash(sync.autoSyncMeta, documentId)) return true;
  if (document?.id !== documentId) {
    return currentRecords !== null && !currentRecords.some(({ id }) => id === documentId);
  }
  // The model has the topics of the shown sheet only.
  return (
    document.activeSheetId === sheetId && !document.nodes.some(({ id }) => id === parentNodeId)
  );
}

/** Names all that a price was given for. */
export async function quoteFingerprintOf(flow: PhotoMindmapSession): Promise<string> {
  const { target, detail, instruction, stagedPhotos } = flow;
  const photos: string[][] = [];
  for (const { name, mimeType, base64 } of stagedPhotos) {
    photos.push([name, mimeType, await digestOfBase64(base64)]);
  }
  return JSON.stringify([
    target.mode === "new" ? "new" : [target.documentId, target.sheetId, target.parentNodeId],
    detail,
    instruction.trim(),
    photos,
  ]);
}

export function hasSameInputs(a: PhotoMindmapSession, b: PhotoMindmapSession): boolean {
  const inputs = ["target", "stagedPhotos", "detail", "instruction"] as const;
  return inputs.every((input) => a[input] === b[input]);
}

/** False also for a topic that the shown sheet lacks, of which nothing is known. */
function isPublicTopic(document: EngineDocument | null, nodeId: string): boolean {
  const nodes = new Map(document?.nodes.map((node) => [node.id, node]));
  let node = nodes.get(nodeId);
  while (node?.parentId && node.stageVisibility !== "private") node = nodes.get(node.parentId);
  return node !== undefined && node.stageVisibility !== "private";
}

/** The service sees this name, so a private topic's title stays out of it. */
export function taskNameOf(flow: PhotoMindmapSession, document: EngineDocument | null): string {
  const { target, stagedPhotos } = flow;
  if (target.mode === "append") {
    const title = isPublicTopic(document, target.parentNodeId) ? target.parentTitle.trim() : "";
    return `为「${title || "当前节点"}」拍照补分支`;
  }
  if (stagedPhotos.length > 1) return `多图拍照脑图（${stagedPhotos.length} 张）`;
  return stagedPhotos[0]?.name.replace(/\.[^.]+$/, "") || "拍照转脑图";
}
