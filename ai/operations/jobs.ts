// Starting, following and cancelling a task on the service, for the sheets and the photo flow alike.
import { type CloudAccount, type Outcome, updateAiState } from "@velmora/model";
import { withOneRetry } from "@/cloud/service/transport";
import { runWithAbortSignal } from "../service/abort";
import { type AiJob, toJobSummary } from "../service/answers";
import {
  cancelAiTask,
  MAX_RECENT_JOBS,
  pollAiTaskUntilTerminal,
  startAiTask,
} from "../service/client";
import { isInDoubt } from "../service/errors";
import type { AiRuntime } from "./AiRuntime";
import { loadOverview } from "./overview";
import type { Work } from "./Work";

export type DeliveredJob = AiJob & { draftId: string };

export const stageOf = (job: AiJob) => job.stage || job.status;

export function withDraft(job: AiJob, otherwise = "该任务尚无可用草稿。"): DeliveredJob {
  const { draftId } = job;
  if (!draftId) throw new Error(job.errorMessage || otherwise);
  return { ...job, draftId };
}

interface Terms {
  quoteId: string;
  pricePoints: number;
}

export function cannotAfford(ai: AiRuntime, { quoteId, pricePoints }: Terms): boolean {
  // Its own task may be what has taken the points.
  if (ai.quotesInDoubt.has(quoteId)) return false;
  const { availableCredits } = ai.core.latestModel.aiState;
  return availableCredits !== null && availableCredits < pricePoints;
}

export async function cancelJob(ai: AiRuntime, account: CloudAccount, jobId: string): Outcome {
  try {
    const summary = toJobSummary(await cancelAiTask(account, jobId));
    updateAiState(ai.core, (state) => ({
      ...state,
      recentJobs: state.recentJobs.map((job) => (job.id === jobId ? summary : job)),
    }));
    // The points that the task held are free again.
    void loadOverview(ai, account);
    return { ok: true };
  } catch (error) {
    return ai.failureOf(account, error);
  }
}

interface Errand {
  quoteId: string;
  /** For a task that ends without a draft and gives no reason. */
  failureMessage: string;
  onProgress(job: AiJob): void;
  onDelivered(job: DeliveredJob): Outcome;
  /**
   * The connection failed on the way to the draft. Confirming the same quote again finds its task,
   * where a new quote would be paid for a second time.
   */
  offerQuoteAgain(reassurance: string): void;
}

function start(ai: AiRuntime, account: CloudAccount, work: Work, quoteId: string) {
  work.throwIfStopped();
  const starting = withOneRetry(() => startAiTask(account, quoteId)).then((job) => {
    // The user stopped it before there was an id to cancel.
    if (work.canceledByUser) void cancelJob(ai, account, job.id);
    work.jobId = job.id;
    return job;
  });
  return runWithAbortSignal(starting, work.signal);
}

/** Starts the task of a confirmed quote, and sees it through to its draft. */
export async function runJob(ai: AiRuntime, account: CloudAccount, work: Work, errand: Errand) {
  const show = (job: AiJob) => {
    work.throwIfStopped();
    updateAiState(ai.core, (state) => {
      const others = state.recentJobs.filter(({ id }) => id !== job.id);
      return { ...state, recentJobs: [toJobSummary(job), ...others].slice(0, MAX_RECENT_JOBS) };
    });
    errand.onProgress(job);
  };
  try {
    const started = await start(ai, account, work, errand.quoteId);
    show(started);
    const job = await pollAiTaskUntilTerminal(account, started, show, work.signal);
    const draftId = job.status === "DELIVERED" ? job.draftId : null;
    return await errand.onDelivered(withDraft({ ...job, draftId }, errand.failureMessage));
  } catch (error) {
    if (isInDoubt(error) && !work.stopped) {
      ai.quotesInDoubt.add(errand.quoteId);
      errand.offerQuoteAgain("再次确认会继续同一个任务，不会重复扣除点数。");
    }
    throw error;
  }
}
