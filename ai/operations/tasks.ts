/*
 * Carries a confirmed quote through to a previewed draft, reopens drafts of earlier tasks and
 * cancels tasks. Confirmation first passes checks that cost nothing, then runs the job as busy
 * work whose callbacks keep the session and the status line up to date. `ai.sheetWork` holds the
 * work in progress, and cancelling goes through it, so that the wait on the phone and the task at
 * the service end together.
 */
import { failure, type Outcome, updateAiState } from "@velmora/model";
import { refreshCloudOverview } from "@/cloud/sync/catalog";
import { buildAccountScopeKey } from "@/cloud/sync/metadata";
import { fetchAiDraft, getAiTask } from "../service/client";
import { INSUFFICIENT_CREDITS_MESSAGE } from "../service/errors";
import { getMobileAiSessionSnapshot, updateMobileAiSession } from "../session";
import { type AiRuntime, canceled, followUser, SIGN_IN_AGAIN, SIGN_IN_FIRST } from "./AiRuntime";
import { CANCEL_TROUBLES, cancelJob, cancelStartedTask } from "./cancel";
import { cannotAfford, runJob, stageOf, withDraft } from "./jobs";
import { openAiDraftPreview, reopenAiDraft } from "./preview";
import { holdToQuote, withTypeOf } from "./quotedDraft";
import { TASK_WORDING } from "./quotes";
import type { StartedTask } from "./Work";

export function dismissPendingQuote(): void {
  updateMobileAiSession({ pendingQuote: null, confirmingQuote: false });
}

function dropQuote(message: string) {
  updateMobileAiSession({ pendingQuote: null });
  return failure(message);
}

export function confirmPendingQuote(ai: AiRuntime, quoteId: string): Outcome {
  const refusals = {
    signedOut: SIGN_IN_AGAIN,
    offline: "当前离线，联网后才能确认点数并启动生成。",
  };
  return ai.whenOnline(refusals, async (account) => {
    // The account comes first: a quote obtained under another account is dropped before its id or
    // expiry matters.
    if (ai.quoteScope && ai.quoteScope !== buildAccountScopeKey(account)) {
      return dropQuote("当前云端账户已切换，请重新获取报价。");
    }
    const { pendingQuote } = getMobileAiSessionSnapshot();
    if (pendingQuote?.quote.id !== quoteId) return failure("报价信息已失效，请重新获取报价。");
    const { expiresAt, pricePoints } = pendingQuote.quote;
    // A quote in doubt is let through after its expiry, because its task may already be paid and
    // must stay reachable.
    if (Date.parse(expiresAt) <= Date.now() && !ai.quotesInDoubt.has(quoteId)) {
      return dropQuote("报价已过期，请重新获取报价。");
    }

    const { verb } = TASK_WORDING[pendingQuote.taskType];
    return ai.whileBusy(account, `已确认 ${pricePoints} 点，正在启动任务…`, async (work) => {
      // Comes before the session is cleared, so the quote is still pending after a refusal and can
      // be confirmed once there are points.
      if (await cannotAfford(ai, account, { quoteId, pricePoints })) {
        return failure(INSUFFICIENT_CREDITS_MESSAGE);
      }
      work.throwIfStopped();
      updateMobileAiSession({ pendingQuote: null, confirmingQuote: true });
      return runJob(ai, account, work, {
        confirmed: {
          quote: pendingQuote.quote,
          requestKey: pendingQuote.requestKey,
          pending: pendingQuote,
        },
        failureMessage: "AI 任务未能完成，未扣除点数。",
        onProgress(running) {
          updateMobileAiSession({ activeJobId: running.id, confirmingQuote: false });
          updateAiState(ai.core, { statusMessage: `正在${verb}：${stageOf(running)}…` });
        },
        // Puts the whole pending request back with the given quote, so the user can confirm again
        // without entering anything anew.
        offerQuoteAgain: (quote) =>
          updateMobileAiSession({ pendingQuote: { ...pendingQuote, quote } }),
        async onDelivered(job) {
          try {
            const draft = await fetchAiDraft(account, job.draftId, work.signal);
            // The draft is checked against the confirmed request before the preview, so a mismatch
            // throws before the engine sees it.
            return await openAiDraftPreview(ai, job, holdToQuote(draft, pendingQuote), work);
          } finally {
            void refreshCloudOverview(ai.core, account);
          }
        },
      });
    });
  });
}

export async function openAiJobDraft(ai: AiRuntime, jobId: string): Outcome {
  const account = ai.core.sync.accountSession;
  if (!account) return failure(SIGN_IN_FIRST);
  // Has to be taken before the waits below. If the user has moved on by the time the draft
  // arrives, it is previewed without switching to its map.
  const isStillHere = followUser(ai.core);
  return ai.whileBusy(account, "正在读取 AI 草稿…", async (work) => {
    const job = withDraft(await getAiTask(account, jobId, work.signal));
    const draft = await fetchAiDraft(account, job.draftId, work.signal);
    const open = isStillHere() ? reopenAiDraft : openAiDraftPreview;
    return open(ai, job, withTypeOf(draft, job), work);
  });
}

export async function cancelAiJob(ai: AiRuntime, jobId: string): Outcome {
  const account = ai.core.sync.accountSession;
  if (!account) return failure(SIGN_IN_FIRST);
  // The task being waited for is cancelled through its work, since cancelling only the job would
  // leave the phone waiting.
  if (ai.sheetWork.current?.task?.jobId === jobId) return cancelRunningPoll(ai);
  try {
    await cancelJob(ai, account, jobId);
    return { ok: true };
  } catch (error) {
    return ai.failureOf(account, error);
  }
}

async function cancelSheetTask(ai: AiRuntime, task: StartedTask): Outcome {
  const outcome = await cancelStartedTask(ai, task);
  if (!outcome || outcome === "stopped") return { ok: true };
  const message = CANCEL_TROUBLES[outcome];
  updateAiState(ai.core, { errorMessage: message });
  // The user may have gone on to another request.
  if (!ai.sheetWork.current && !getMobileAiSessionSnapshot().pendingQuote) {
    task.offerAgain();
    if (outcome === "tooLate") ai.quotesInDoubt.markKnownPaid(task.quoteId);
  }
  return outcome === "failed" ? failure(message) : { ok: true, message };
}

export async function cancelRunningPoll(ai: AiRuntime): Outcome {
  const task = ai.sheetWork.cancel();
  // The cancel is under way from here, whether or not it is awaited. With a job id the caller gets
  // its outcome. Without one the caller hears at once that the work has stopped.
  const cancelling = task && cancelSheetTask(ai, task);
  // An unanswered start can take long. The sheets hear of a failure when it comes.
  return task?.jobId && cancelling ? cancelling : canceled("已停止当前 AI 任务。");
}
