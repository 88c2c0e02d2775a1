// Starting and following a task on the service, for the sheets and the photo flow alike.
import { type CloudAccount, type Outcome, updateAiState } from "@velmora/model";
import { withOneRetry } from "@/cloud/service/transport";
import { runWithAbortSignal } from "../service/abort";
import { type AiJob, type AiQuote, toJobSummary } from "../service/answers";
import { MAX_RECENT_JOBS, pollAiTaskUntilTerminal, startAiTask } from "../service/client";
import { isFinalRefusal, NoUsableDraft } from "../service/errors";
import type { AiRuntime } from "./AiRuntime";
import { loadOverview } from "./overview";
import { type ConfirmedQuote, withReassurance } from "./QuotesInDoubt";
import type { StartedTask, Work } from "./Work";

export type DeliveredJob = AiJob & { draftId: string };

export const stageOf = (job: AiJob) => job.stage || job.status;

export function withDraft(job: AiJob, otherwise = "该任务尚无可用草稿。"): DeliveredJob {
  const { draftId } = job;
  if (!draftId) throw new NoUsableDraft(job.errorMessage || otherwise);
  return { ...job, draftId };
}

interface Terms {
  quoteId: string;
  pricePoints: number;
}

export async function cannotAfford(
  ai: AiRuntime,
  account: CloudAccount,
  { quoteId, pricePoints }: Terms,
): Promise<boolean> {
  // Its own task may be what has taken the points.
  if (ai.quotesInDoubt.has(quoteId)) return false;
  const isShort = () => {
    const { availableCredits } = ai.core.latestModel.aiState;
    return availableCredits !== null && availableCredits < pricePoints;
  };
  // The user may have got more since, elsewhere.
  if (isShort()) await loadOverview(ai, account);
  return isShort();
}

interface Errand {
  confirmed: ConfirmedQuote;
  /** For a task that ends without a draft and gives no reason. */
  failureMessage: string;
  onProgress(job: AiJob): void;
  onDelivered(job: DeliveredJob): Outcome;
  /** The draft did not reach the user, although the task may have one. */
  offerQuoteAgain(quote: AiQuote): void;
}

function start(ai: AiRuntime, account: CloudAccount, work: Work, errand: Errand): StartedTask {
  const { quote } = errand.confirmed;
  ai.quotesInDoubt.add(errand.confirmed);
  const first = startAiTask(account, quote.id);
  let tries = 0;
  // Once the user has stopped it, a second try could only start what the first did not.
  const attempt = () => (tries++ === 0 || work.stopped ? first : startAiTask(account, quote.id));
  const task: StartedTask = {
    account,
    quoteId: quote.id,
    starting: withOneRetry(attempt).then((job) => {
      task.jobId = job.id;
      return job;
    }),
    offerAgain() {
      if (ai.quotesInDoubt.has(quote.id)) errand.offerQuoteAgain(withReassurance(quote));
    },
  };
  return task;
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
  work.throwIfStopped();
  const task = start(ai, account, work, errand);
  work.task = task;
  try {
    const started = await runWithAbortSignal(task.starting, work.signal);
    show(started);
    const job = await pollAiTaskUntilTerminal(account, started, show, work.signal);
    const draftId = job.status === "DELIVERED" ? job.draftId : null;
    const result = await errand.onDelivered(withDraft({ ...job, draftId }, errand.failureMessage));
    ai.quotesInDoubt.settle(task.quoteId);
    return result;
  } catch (error) {
    if (error instanceof NoUsableDraft || isFinalRefusal(error)) {
      ai.quotesInDoubt.settle(task.quoteId);
      // The sheets show the points, which other devices spend too.
      void loadOverview(ai, account);
    } else if (!work.stopped) task.offerAgain();
    throw error;
  }
}
