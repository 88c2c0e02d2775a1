// From the permit to the receipt. Once the engine has made a change, nothing here reports it as
// failed: the user would try again, and have it twice.
import {
  type AiPlanRequest,
  type AiPreview,
  type AiReceipt,
  AiReceiptSchema,
  type EnginePayload,
  messageOf,
  readAs,
  type StagePayload,
} from "@velmora/format";
import type { AiApplication, AppModel, CloudAccount, Core } from "@velmora/model";
import { memberOf } from "@/cloud/service/answers";
import { chooseDraft, persistStagePayload } from "@/stage/operations/drafts";
import { requestAiApplicationPermit } from "../service/permits";
import { enqueuePendingAiReceipt } from "../service/receipts";
import type { AiRuntime } from "./AiRuntime";
import { flushReceipts } from "./overview";

export interface EngineChange {
  receipt: AiReceipt | undefined;
  nodeId?: string;
  referenceBranchNodeId?: string;
  stagePayload?: StagePayload;
  /** What went wrong after the change was made. */
  trouble?: string;
}

/** Rejects only when the engine changed nothing. */
export async function sendToEngine(
  core: Core,
  payload: EnginePayload<"applyAiDraft">,
): Promise<EngineChange> {
  const blocker = core.unsavedReply;
  const result = await core.runDocumentOperation("applyAiDraft", payload);
  if (result.ok) {
    const { aiReceipt, ...extras } = result.reply.extras ?? {};
    return { ...extras, receipt: aiReceipt, nodeId: result.nodeId };
  }
  // When only the write failed, the change is on screen and waits to be saved.
  const unsaved = core.unsavedReply === blocker ? undefined : core.unsavedReply?.extras;
  const receipt = readAs(AiReceiptSchema, memberOf(unsaved, "aiReceipt"));
  if (!receipt) throw new Error(result.message);
  return { receipt, trouble: result.message };
}

export function setLastApplication(core: Core, application: AiApplication | null): void {
  const isShown = application?.documentId === core.latestModel.document?.id;
  core.lastAiApplication = isShown ? application : null;
  core.setModel({ canRevertLastAi: core.lastAiApplication !== null });
}

/** The presentation that a route is added to or taken from: the newest one, with all queued edits. */
export async function savedStageOf(core: Core, documentId: string, sheetId: string) {
  await core.engineQueueSettled();
  return (await chooseDraft(core, documentId, sheetId)).serialized;
}

/** Answers why the presentation could not be stored, if so. */
export async function storeStage(core: Core, stage: StagePayload | undefined) {
  if (!stage) return undefined;
  return core
    .enqueueEngineTask(() => persistStagePayload(core, stage))
    .then(() => undefined, messageOf);
}

/** Answers a note for the user when the receipt has not reached the service. */
export async function deliverReceipt(ai: AiRuntime, account: CloudAccount): Promise<string> {
  const { authError, rejectedReceipts, pendingCount, deferred } = await flushReceipts(ai, account);
  const [rejected] = rejectedReceipts;
  if (authError) return "（登录已失效，重新登录后将自动补传凭证）";
  if (rejected) return `（云端记录未同步：${rejected.message}）`;
  return pendingCount > 0 || deferred ? "（云端采纳凭证已入队，将在联网后自动补传）" : "";
}

export async function queueReceipt(account: CloudAccount, receipt: AiReceipt | undefined) {
  if (receipt) await enqueuePendingAiReceipt(account, receipt).catch(() => undefined);
}

function isReadOnly({ document, entries }: AppModel, documentId: string): boolean {
  if (document?.id === documentId) return Boolean(document.readonly);
  return entries.find(({ id }) => id === documentId)?.cloudRole === "viewer";
}

interface Adoption {
  draftId: string;
  request: AiPlanRequest;
  plan: AiPreview;
  /** For a receipt that names another plan than the permit. */
  mismatchMessage: string;
  /** Called with the permit at hand. The document stays as it is if this throws. */
  beforeChange?(): void;
}

/** Applies a previewed plan under a permit, makes it the one to revert, and queues its receipt. */
export async function applyPlan(
  core: Core,
  account: CloudAccount,
  { draftId, request, plan, mismatchMessage, beforeChange }: Adoption,
): Promise<EngineChange> {
  const { taskType, planHash, targetDocumentId: documentId, targetSheetId: sheetId } = plan;
  const { deviceId } = request;
  // The role can have been lowered since the draft was asked for.
  if (isReadOnly(core.latestModel, documentId)) {
    throw new Error("这份脑图是只读的，无法采纳 AI 草稿。");
  }
  const permit = await requestAiApplicationPermit(account, draftId, {
    deviceId,
    targetDocumentId: documentId,
    planHash,
  });
  beforeChange?.();
  const change = await sendToEngine(core, {
    ...request,
    applicationId: permit.id,
    targetDocumentId: documentId,
    targetSheetId: sheetId,
    expectedPlanHash: planHash,
    serialized:
      taskType === "presentation" ? await savedStageOf(core, documentId, sheetId) : undefined,
  });

  const { receipt } = change;
  const applicationId = receipt?.id || permit.id;
  setLastApplication(core, { documentId, sheetId, taskType, applicationId, deviceId });
  await queueReceipt(account, receipt);
  const isOtherPlan = receipt !== undefined && receipt.planHash !== planHash;
  return { ...change, trouble: change.trouble ?? (isOtherPlan ? mismatchMessage : undefined) };
}

export const asNote = (trouble: string | undefined) => (trouble ? `（${trouble}）` : "");
