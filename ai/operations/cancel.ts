// Cancelling a task on the service. Until the cancel has arrived the task runs on, and is paid for.
import { type CloudAccount, updateAiState } from "@velmora/model";
import { isSameSignIn } from "@/cloud/sync/signIn";
import { waitAbortable } from "../service/abort";
import { type AiJob, toJobSummary } from "../service/answers";
import { cancelAiTask, findAiTaskOfQuote } from "../service/client";
import { isInDoubt } from "../service/errors";
import type { AiRuntime } from "./AiRuntime";
import { loadOverview } from "./overview";
import type { StartedTask } from "./Work";

const RETRY_PAUSES_MS = [300, 1200];

export const CANCEL_TROUBLES = {
  failed: "未能取消任务，它可能仍在生成并扣除点数。可再次确认以继续，或稍后在 AI 任务列表中取消。",
  tooLate: "任务已在取消前完成，点数已扣除。再次确认即可查看草稿。",
};

export type CancelOutcome = "stopped" | keyof typeof CANCEL_TROUBLES;

async function persistently<T>(attempt: () => Promise<T>): Promise<T> {
  for (const pause of RETRY_PAUSES_MS) {
    try {
      return await attempt();
    } catch (error) {
      if (!isInDoubt(error)) throw error;
    }
    await waitAbortable(pause);
  }
  return attempt();
}

export async function cancelJob(ai: AiRuntime, account: CloudAccount, jobId: string) {
  const job = await persistently(() => cancelAiTask(account, jobId));
  if (job.status !== "DELIVERED") ai.quotesInDoubt.settle(job.quoteId);
  updateAiState(ai.core, (state) => ({
    ...state,
    recentJobs: state.recentJobs.map((other) => (other.id === jobId ? toJobSummary(job) : other)),
  }));
  // The points that the task held are free again.
  void loadOverview(ai, account);
  return job;
}

/** A start whose answer was lost may have made a task all the same. */
function jobOf(account: CloudAccount, task: StartedTask): Promise<AiJob | undefined> {
  return task.starting.catch((error: unknown) =>
    isInDoubt(error) ? persistently(() => findAiTaskOfQuote(account, task.quoteId)) : undefined,
  );
}

/** Waits for the answer to the start, if need be. Undefined once the user has signed out. */
export async function cancelStartedTask(
  ai: AiRuntime,
  task: StartedTask,
): Promise<CancelOutcome | undefined> {
  const { account } = task;
  let outcome: CancelOutcome = "stopped";
  try {
    const job = await jobOf(account, task);
    if (job && (await cancelJob(ai, account, job.id)).status === "DELIVERED") outcome = "tooLate";
  } catch (error) {
    ai.failureOf(account, error);
    outcome = "failed";
  }
  return isSameSignIn(ai.core, account) ? outcome : undefined;
}
