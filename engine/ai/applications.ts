/*
 * Turns a draft into a plan, carries it out if its hash is the one that was previewed, and takes
 * the latest application back on request. Previewing and applying both go through `planOf`, which
 * picks the planner by task type and returns a preview together with the function that applies it.
 * The outcome is kept per library in `latest`, where a repeated request finds its answer and
 * reverting finds its `revert`. This record is held in memory only and is replaced by the next
 * application.
 */
import { AiDraftSchema, type AiReceipt, readAs } from "@velmora/format";
import type { Library } from "../documents/Library";
import { refuse } from "../documents/refuse";
import { planBranch } from "./branchPlan";
import { planMap } from "./mapPlan";
import type { Applied, Choices, Plan, Result } from "./plan";
import { planPresentation } from "./presentationPlan";

interface Application extends Applied {
  receipt: AiReceipt;
  /** The document as this application left it. Absent when it changed a presentation. */
  snapshot: string | undefined;
}

interface Permission {
  applicationId: string;
  deviceId: string;
  expectedPlanHash?: string;
  serialized?: string;
}

/** Only the latest one can be reverted. */
const latest = new WeakMap<Library, Application>();

function readDraft(value: unknown) {
  return (
    readAs(AiDraftSchema, value) ?? refuse("FORMAT_INVALID", "AI 草稿的格式无效，脑图没有改动。")
  );
}

/**
 * A branch or presentation draft is bound to the place its context was taken from, and a map draft
 * skips that check. A target left out of the choices counts as a match, so only a contradiction is
 * refused.
 */
function planOf(library: Library, draft: ReturnType<typeof readDraft>, choices: Choices): Plan {
  if (draft.taskType === "mindmap") return planMap(library, draft, choices);
  const { documentId, sheetId, rootNodeId } = draft.quote.request.context;
  const { targetDocumentId, targetSheetId, targetRootNodeId } = choices;
  const isOnTarget =
    (targetDocumentId ?? documentId) === documentId &&
    (targetSheetId ?? sheetId) === sheetId &&
    (targetRootNodeId ?? rootNodeId) === rootNodeId;
  if (!isOnTarget) refuse("COMMAND_REJECTED", "这份 AI 草稿不是为当前位置生成的。");
  return draft.taskType === "branch"
    ? planBranch(library, draft, choices)
    : planPresentation(library, draft);
}

export function previewDraft(library: Library, draft: unknown, choices: Choices) {
  return planOf(library, readDraft(draft), choices).preview;
}

function answer({ nodeId, referenceBranchNodeId, stagePayload }: Result, aiReceipt: AiReceipt) {
  return { nodeId, extras: { aiReceipt, referenceBranchNodeId, stagePayload } };
}

/** A host whose wait timed out asks again for what has already been done. */
function justApplied(library: Library, planHash: string | undefined): Application | undefined {
  const last = latest.get(library);
  // An application that changed a presentation has no snapshot and is never answered from here.
  if (!last?.snapshot || last.receipt.planHash !== planHash) return undefined;
  // An undo or a manual edit since makes the snapshots differ, and the request then goes through
  // planning like a new one.
  return last.snapshot === library.record(last.receipt.targetDocumentId)?.snapshot
    ? last
    : undefined;
}

export function applyDraft(library: Library, value: unknown, request: Choices & Permission) {
  // Has to come before planning, which would see the document with the draft already in it. The
  // plan could then be refused, or add the same topics a second time under new ids.
  const repeated = justApplied(library, request.expectedPlanHash);
  if (repeated) {
    library.show(repeated.receipt.targetDocumentId);
    return answer(repeated, repeated.receipt);
  }

  const draft = readDraft(value);
  const { preview, apply } = planOf(library, draft, request);
  const { planHash, targetDocumentId } = preview;
  // Also refuses a request that carries no hash at all, so nothing is applied without a preview.
  if (planHash !== request.expectedPlanHash) {
    refuse("VERSION_CONFLICT", "脑图在预览之后有了变化，请重新预览这份草稿。");
  }
  // If this throws, `latest` is not touched and the application before it can still be reverted.
  const applied = apply(request);
  const { applicationId, deviceId } = request;
  const receipt: AiReceipt = {
    id: applicationId,
    kind: "apply",
    applicationId,
    draftId: draft.id,
    deviceId,
    targetDocumentId,
    planHash,
    createdAt: new Date().toISOString(),
  };
  const snapshot = applied.stagePayload ? undefined : library.record(targetDocumentId)?.snapshot;
  latest.set(library, { ...applied, receipt, snapshot });
  return answer(applied, receipt);
}

export function revertApplication(library: Library, { applicationId, serialized }: Permission) {
  const last = latest.get(library);
  // Also true when nothing has been applied yet, as the left side is then undefined.
  if (last?.receipt.id !== applicationId) {
    refuse("COMMAND_REJECTED", "找不到这次 AI 采纳的记录，无法撤回。");
  }
  // The record stays: taking back twice harms nothing, and the host may have to ask again.
  return answer(last.revert(serialized), {
    ...last.receipt,
    id: `${applicationId}-revert`,
    kind: "revert",
    createdAt: new Date().toISOString(),
  });
}
