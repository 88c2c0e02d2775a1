import { type CloudAccount, failure, type Outcome, updateAiState } from "@velmora/model";
import { isSameSignIn } from "@/cloud/sync/signIn";
import { fetchAiOverview } from "../service/client";
import { flushPendingAiReceipts } from "../service/receipts";
import type { AiRuntime } from "./AiRuntime";

/** Publishes capabilities, credits and recent tasks. Answers the failure of an expired sign-in. */
export async function loadOverview(ai: AiRuntime, account: CloudAccount) {
  const { authError, ...overview } = await fetchAiOverview(account);
  if (authError) return ai.failureOf(account, authError);
  if (!isSameSignIn(ai.core, account)) return undefined;
  updateAiState(ai.core, { ...overview, ...(overview.recentJobs && { jobsKnown: true }) });
  return undefined;
}

export async function flushReceipts(ai: AiRuntime, account: CloudAccount) {
  let result = await flushPendingAiReceipts(account);
  // A flush that was already under way has not seen the newest receipt.
  if (result.pendingCount > 0 && !result.deferred) result = await flushPendingAiReceipts(account);
  if (result.authError) ai.failureOf(account, result.authError);
  return result;
}

export async function refreshAiOverview(ai: AiRuntime): Outcome {
  const account = ai.core.sync.accountSession;
  if (!account) return failure("请先登录云账户以查看 AI 点数与任务。");
  const refusal = await loadOverview(ai, account);
  // After a success an earlier message stays: it is about another request.
  if (refusal && isSameSignIn(ai.core, account))
    updateAiState(ai.core, { errorMessage: refusal.message });
  return refusal ?? { ok: true };
}
