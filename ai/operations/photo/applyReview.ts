/*
 * Applies a reviewed photo draft to a mind map, either a new one or a branch of an existing one.
 * applyPhotoMindmapReview pairs the review in the photo session with the draft in ai.photoDraft;
 * both must be there. applyReview then stores the photos, previews the plan, commits it and folds
 * an appended branch. If the target has gone, nothing is applied: the review is moved to a new map
 * and waits for another press.
 */
import type { AiReferencePhoto } from "@velmora/format";
import {
  type CloudAccount,
  type Core,
  failure,
  type Outcome,
  type PhotoMindmapSession,
  type PhotoReview,
  type PhotoReviewChoices,
  updatePhotoSession,
  withoutReply,
} from "@velmora/model";
import { digestOfBase64 } from "@velmora/platform/bytes";
import { applyDocumentCollapsedDelta, saveMobileAssetAsync } from "@velmora/storage";
import { photoLabelOf } from "../../photo/review/previewDocument";
import type { AiDraft } from "../../service/answers";
import { getOrCreateAiDeviceId } from "../../service/ids";
import type { AiRuntime } from "../AiRuntime";
import { applyPlan, asNote, deliverReceipt } from "../application";
import { SIGN_IN_TO_APPLY } from "../apply";
import { previewDraft } from "../preview";
import { appendTargetOf, hasLostItsPlace, PLACE_LOST } from "./request";

async function storePhotos(photos: PhotoReview["photos"]): Promise<AiReferencePhoto[]> {
  const references: AiReferencePhoto[] = [];
  for (const [index, photo] of photos.entries()) {
    const { name, base64, mimeType, byteLength, width, height } = photo;
    const sha256 = await digestOfBase64(base64);
    // The id comes from the content, so a second try with the same photo saves it under the same
    // ids instead of adding new ones.
    const image = { id: `asset-${sha256.slice(0, 24)}`, mimeType, byteLength, width, height };
    await saveMobileAssetAsync({ ...image, bytesBase64: base64 });
    // A topic knows its images only by this form of id.
    await saveMobileAssetAsync({ ...image, id: `sha256:${sha256}`, bytesBase64: base64 });
    references.push({
      asset: { ...image, kind: "image", fileName: name, sha256 },
      label: `${photoLabelOf(photo, index)} · ${name}`,
    });
  }
  return references;
}

async function applyReview(
  core: Core,
  account: CloudAccount,
  { review, draft }: { review: PhotoReview; draft: AiDraft },
  { attachReferencePhotos, fieldOverrides, selectedNodeIds }: PhotoReviewChoices,
) {
  const { draftId, targetDocumentId, targetSheetId } = review.draft;
  const appendTarget = appendTargetOf(review.target);
  // Without the user's wish to attach them, the list is empty: nothing is stored, and the request
  // below carries undefined instead of an empty list.
  const referencePhotos = await storePhotos(attachReferencePhotos ? review.photos : []);
  const request = {
    draft: draft.whole,
    deviceId: await getOrCreateAiDeviceId(),
    targetDocumentId,
    targetSheetId,
    selectedGroupIds: selectedNodeIds?.length ? selectedNodeIds : undefined,
    fieldOverrides,
    appendTarget,
    referencePhotos: referencePhotos.length > 0 ? referencePhotos : undefined,
  };
  // The preview is awaited while this argument is built, so applyPlan starts only with a plan made
  // from the same request. confirmRemovals is added for the commit alone.
  const change = await applyPlan(core, account, {
    draftId,
    request: { ...request, confirmRemovals: true },
    plan: await previewDraft(core, request, "采纳预览计划生成失败，请重试。"),
    mismatchMessage: "采纳凭证与当前计划摘要不一致，请重试。",
  });
  // For a new map the commit has folded it already.
  if (appendTarget && change.referenceBranchNodeId) {
    await applyDocumentCollapsedDelta(targetDocumentId, [change.referenceBranchNodeId]);
  }
  return change;
}

/** The same draft, with the user's corrections, for a map of its own. */
async function asNewMap(core: Core, review: PhotoReview, draft: AiDraft): Promise<PhotoReview> {
  const deviceId = await getOrCreateAiDeviceId();
  // The request names no target, so the ids of the new place come from this preview. Only they and
  // the target replace what the review holds; the rest of its draft stays.
  const preview = await previewDraft(core, { draft: draft.whole, deviceId });
  const { targetDocumentId, targetSheetId, targetRootNodeId } = preview;
  const place = { targetDocumentId, targetSheetId, targetRootNodeId };
  return { ...review, target: { mode: "new" }, draft: { ...review.draft, ...place } };
}

export function applyPhotoMindmapReview(ai: AiRuntime, choices: PhotoReviewChoices): Outcome {
  // The draft is taken at the press. A later flow may put its own into ai.photoDraft while this
  // one is still being applied.
  const { core, photoDraft: draft } = ai;
  const refusals = {
    signedOut: SIGN_IN_TO_APPLY,
    offline: "当前离线，联网后才能校验许可并采纳 AI 识图结果。",
  };
  return ai.whenOnline(refusals, async (account) => {
    const review = core.latestModel.aiState.photoSession?.review;
    if (!review || !draft) return failure("当前没有可采纳的识图草稿。");
    // This runs to its end, by when the user may be in another flow with other photos.
    const show = (patch: Partial<PhotoMindmapSession> | null) =>
      updatePhotoSession(core, (flow) =>
        flow?.review === review ? patch && { ...flow, ...patch } : flow,
      );

    show({ busyMessage: "正在写入原图附件并校验采纳许可…", errorMessage: undefined });
    try {
      if (hasLostItsPlace(core, review.target)) {
        const moved = await asNewMap(core, review, draft);
        // Has to be the last show on this path: it replaces the review by which show recognises
        // its flow. ai.photoDraft stays, so the next press can apply the moved review.
        show({ busyMessage: undefined, errorMessage: PLACE_LOST, review: moved });
        return failure(PLACE_LOST);
      }
      const change = await applyReview(core, account, { review, draft }, choices);
      // Cleared as soon as the commit is through, so a failure in the steps below cannot lead to a
      // second apply of the same draft. The comparison spares the draft of a newer flow.
      if (ai.photoDraft === draft) ai.photoDraft = undefined;
      await deliverReceipt(ai, account);
      // Null closes the flow, but only if it still shows this review.
      show(null);
      const done =
        review.target.mode === "new"
          ? "已基于所选照片创建新脑图。"
          : "已将 AI 识图分支追加到目标节点。";
      return { ...withoutReply(change), message: done + asNote(change.trouble) };
    } catch (error) {
      const result = ai.failureOf(account, error);
      // After a failed commit the review and its draft are both still there, so the user can press
      // again.
      show({ busyMessage: undefined, errorMessage: result.message });
      return result;
    }
  });
}
