/*
 * Turns a delivered draft into the active one that the user can look through and apply. The engine
 * builds the preview from the draft and, for a presentation, from the stage saved for its map. The
 * state is changed only after that has succeeded and the work was not stopped. Reopening goes the
 * same way but first opens the draft's map, while dismissing clears the source, the group details
 * and the shown draft together.
 */
import type { AiPreview, EnginePayload } from "@velmora/format";
import { type ActiveAiDraft, type Core, type Outcome, updateAiState } from "@velmora/model";
import { loadSavedStageAsync } from "@velmora/storage";
import { isInLocalTrash } from "@/cloud/sync/metadata";
import type { AiDraft } from "../service/answers";
import { NoUsableDraft } from "../service/errors";
import { getOrCreateAiDeviceId } from "../service/ids";
import { type BranchGroupMeta, updateMobileAiSession } from "../session";
import type { AiRuntime } from "./AiRuntime";
import type { DeliveredJob } from "./jobs";
import type { Work } from "./Work";

/** Rejects with the engine's message, or with `otherwise` when it gives none. */
export async function previewDraft(
  core: Core,
  payload: EnginePayload<"previewAiDraft">,
  otherwise = "AI 草稿无法生成预览。",
): Promise<AiPreview> {
  const { ok, extras, message } = await core.requestEngine("previewAiDraft", payload);
  if (!ok || !extras?.aiPreview) throw new NoUsableDraft(message || otherwise);
  return extras.aiPreview;
}

export function toActiveDraft(preview: AiPreview, job: DeliveredJob): ActiveAiDraft {
  return { ...preview, draftId: job.draftId, jobId: job.id, pricePoints: job.pricePoints };
}

/** A new map has no place yet, whatever the draft says. */
function placeOf({ taskType, quote }: AiDraft) {
  return taskType === "mindmap" ? undefined : quote?.request.context;
}

function requireMap(core: Core, documentId: string): void {
  // The trash is asked first, so that a deleted map gets the advice to restore it and not to
  // download it.
  if (isInLocalTrash(core.sync.autoSyncMeta, documentId)) {
    throw new Error("目标脑图在回收站中，请先将它恢复，再打开草稿。");
  }
  // A list that is not loaded yet counts as a missing map.
  if (!core.currentRecords?.some(({ id }) => id === documentId)) {
    throw new Error("目标脑图尚未下载到本机，请先联网同步或打开原文档后再恢复草稿。");
  }
}

/**
 * Keeps for each group what it depends on and whether it removes anything. A draft without groups
 * gives an empty record.
 */
function groupMetaOf({ payload }: AiDraft): Record<string, BranchGroupMeta> {
  return Object.fromEntries(
    (payload?.groups ?? []).map(({ id, dependsOn, operations }) => [
      id,
      { dependsOn, hasRemove: operations.some(({ type }) => type === "remove") },
    ]),
  );
}

function withPrivacyNotice(warnings: string[], excludedCount = 0): string[] {
  // With 2 excluded topics the notice goes in front of the other warnings. With none, or when a
  // warning already speaks of private topics, the list stays as it is.
  if (excludedCount <= 0 || warnings.some((text) => text.includes("私密节点"))) return warnings;
  return [`已自动排除 ${excludedCount} 个私密节点，不会发送给模型。`, ...warnings];
}

/**
 * Makes a delivered draft the active one. It rejects with whatever stands in the way. Its map stays as it
 * is, since the user may be at work in another by now, and shows the draft once it is opened.
 */
export async function openAiDraftPreview(
  ai: AiRuntime,
  job: DeliveredJob,
  draft: AiDraft,
  work: Work,
): Outcome {
  const { core } = ai;
  const deviceId = await getOrCreateAiDeviceId();
  const context = placeOf(draft);
  const { documentId, sheetId } = context ?? {};
  if (documentId) requireMap(core, documentId);
  const isPresentation = draft.taskType === "presentation";
  const stage =
    isPresentation && documentId ? await loadSavedStageAsync(documentId, sheetId) : null;
  const preview = await previewDraft(core, {
    draft: draft.whole,
    deviceId,
    targetDocumentId: documentId,
    targetSheetId: sheetId,
    serializedStage: stage?.serialized,
  });
  // Stops here, after the last wait, so that a stopped work leaves the former draft and its quote
  // untouched.
  work.throwIfStopped();

  ai.activeAiDraftSource = draft;
  ai.quotesInDoubt.settle(job.quoteId);
  updateMobileAiSession({ pendingQuote: null, branchGroupMeta: groupMetaOf(draft) });
  updateAiState(core, {
    activeDraft: {
      ...toActiveDraft(preview, job),
      targetRootNodeId: preview.targetRootNodeId ?? context?.rootNodeId,
      warnings: withPrivacyNotice(preview.warnings, context?.privateExcludedCount),
    },
  });
  return { ok: true };
}

/** For a draft that the user asks to see: it opens the map too. */
export async function reopenAiDraft(
  ai: AiRuntime,
  job: DeliveredJob,
  draft: AiDraft,
  work: Work,
): Outcome {
  const { core } = ai;
  const { documentId: id, sheetId } = placeOf(draft) ?? {};
  const { document } = core.latestModel;
  // A draft that names no sheet is content with whichever one is shown, so only another map makes
  // it open something.
  if (id && (document?.id !== id || (sheetId && document.activeSheetId !== sheetId))) {
    requireMap(core, id);
    const opened = await core.runAction("open", { id, ...(sheetId && { sheetId }) });
    if (!opened.ok) throw new Error(opened.message);
  }
  // The place is checked again there, since the map may have gone while it was being opened.
  return openAiDraftPreview(ai, job, draft, work);
}

export function dismissActiveAiDraft(ai: AiRuntime): void {
  ai.activeAiDraftSource = undefined;
  updateMobileAiSession({ branchGroupMeta: {} });
  updateAiState(ai.core, { activeDraft: null, errorMessage: undefined });
}
