/*
 * Adopts the active AI draft into a document, and takes the latest adoption back. Applying goes
 * through `applyPlan`, which gets a permit and has the engine make the change; then the
 * presentation is stored, the receipt delivered and the draft dismissed, in that order. Reverting
 * sends the engine the identity kept in `core.lastAiApplication`, which `applyPlan` has set, and
 * clears that record at the end.
 */
import {
  type ActiveAiDraft,
  type CloudAccount,
  failure,
  type Outcome,
  reportingFailure,
  updateAiState,
  withoutReply,
} from "@velmora/model";
import type { AiDraft } from "../service/answers";
import { getOrCreateAiDeviceId } from "../service/ids";
import { type AiRuntime, followUser } from "./AiRuntime";
import {
  applyPlan,
  asNote,
  deliverReceipt,
  queueReceipt,
  savedStageOf,
  sendToEngine,
  setLastApplication,
  storeStage,
} from "./application";
import { dismissActiveAiDraft, previewDraft } from "./preview";

export const SIGN_IN_TO_APPLY = "请先登录云账户后再采纳 AI 草稿。";

async function applyDraft(
  ai: AiRuntime,
  account: CloudAccount,
  { activeDraft, draft }: { activeDraft: ActiveAiDraft; draft: AiDraft },
  { selectedGroupIds, confirmRemovals }: { selectedGroupIds?: string[]; confirmRemovals: boolean },
): Outcome {
  const { core } = ai;
  const { draftId, taskType, targetRootNodeId } = activeDraft;
  // Taken before the first wait, so that it remembers the map from which the user applied.
  const isStillHere = followUser(core);
  // Groups can be chosen in branch drafts only. For the other tasks a selection is ignored and the
  // whole draft applied.
  const selection = taskType === "branch" ? selectedGroupIds : undefined;
  const deviceId = await getOrCreateAiDeviceId();
  const choices = {
    draft: draft.whole,
    deviceId,
    selectedGroupIds: selection,
    confirmRemovals,
  };
  // The permit is bound to the hash of one plan. A selection makes another plan than the one on
  // screen, so it is previewed anew; without a selection the active draft itself serves as the
  // plan.
  const change = await applyPlan(core, account, {
    draftId,
    request: { ...choices, targetRootNodeId },
    plan: selection ? await previewDraft(core, choices, "所选建议分组无法应用。") : activeDraft,
    mismatchMessage: "采纳凭证与当前许可的计划摘要不一致，请重新预览。",
    beforeChange() {
      // The change would take the user from the map that they have gone on to.
      if (!isStillHere()) throw new Error("你已转到别处，这份 AI 草稿尚未采纳。");
    },
  });

  const stageTrouble = await storeStage(core, change.stagePayload);
  const note = await deliverReceipt(ai, account);
  // Another draft may have become active during the waits, and that one must stay.
  if (ai.activeAiDraftSource === draft) dismissActiveAiDraft(ai);
  // Unlike a document, a presentation that was not stored does not wait for another try.
  if (stageTrouble) {
    throw new Error(`演说路线未能保存到本机${asNote(stageTrouble)}，可在任务列表中重新打开草稿。`);
  }
  if (change.trouble) updateAiState(core, { errorMessage: change.trouble });
  const message = `AI 建议已应用，可随时安全撤回本次改动${asNote(change.trouble)}${note}`;
  return { ...withoutReply(change), message };
}

export function applyActiveAiDraft(
  ai: AiRuntime,
  selectedGroupIds?: string[],
  confirmRemovals = false,
): Outcome {
  const { core } = ai;
  const refusals = {
    signedOut: SIGN_IN_TO_APPLY,
    offline: "当前离线，联网后才能校验许可并采纳 AI 草稿。",
  };
  return ai.whenOnline(refusals, async (account) => {
    const { activeDraft } = core.latestModel.aiState;
    const draft = ai.activeAiDraftSource;
    if (!activeDraft || !draft) return failure("当前没有待采纳的 AI 草稿。");

    // Nothing can stop an application, so its failure must never read as a cancellation.
    return ai.whileBusy(account, "正在校验采纳许可并写入本地历史…", () =>
      applyDraft(ai, account, { activeDraft, draft }, { selectedGroupIds, confirmRemovals }).catch(
        (error: unknown) => ai.showFailure(account, error),
      ),
    );
  });
}

/** Needs neither a sign-in nor a connection. */
export function revertLastAiApply(ai: AiRuntime): Outcome {
  const { core } = ai;
  return reportingFailure(async () => {
    const application = core.lastAiApplication;
    // The record must belong to the open map, since the engine is sent no document id for a
    // revert. Clearing a stale one also sets `canRevertLastAi` to false.
    if (!application || application.documentId !== core.latestModel.document?.id) {
      setLastApplication(core, null);
      return failure("当前文档没有可单步撤回的 AI 应用记录。");
    }
    const { documentId, sheetId, ...identity } = application;
    const isPresentation = application.taskType === "presentation";
    const serialized = isPresentation ? await savedStageOf(core, documentId, sheetId) : undefined;
    const change = await sendToEngine(core, { mode: "revert", ...identity, serialized });
    const stageTrouble = await storeStage(core, change.stagePayload);
    if (stageTrouble) return failure(stageTrouble);

    // An application made during the waits has a record of its own, which must stay revertible.
    if (core.lastAiApplication === application) setLastApplication(core, null);
    const account = core.sync.accountSession;
    // Signed out, the revert counts all the same but queues no receipt. A receipt that could not
    // be delivered is not mentioned in the message either.
    if (account) {
      await queueReceipt(account, change.receipt);
      await deliverReceipt(ai, account);
    }
    const message = `已撤回最近一次 AI 采纳变更（保留其他手动修改）${asNote(change.trouble)}`;
    return { ok: true, message };
  });
}
