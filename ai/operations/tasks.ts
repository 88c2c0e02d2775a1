import { failure, type Outcome, updateAiState } from "@velmora/model";
import { refreshCloudOverview } from "@/cloud/sync/catalog";
import { buildAccountScopeKey } from "@/cloud/sync/metadata";
import { getAiTask } from "../service/client";
import { INSUFFICIENT_CREDITS_MESSAGE } from "../service/errors";
import { getMobileAiSessionSnapshot, updateMobileAiSession } from "../session";
import { type AiRuntime, canceled, SIGN_IN_AGAIN, SIGN_IN_FIRST } from "./AiRuntime";
import { cancelJob, cannotAfford, runJob, stageOf, withDraft } from "./jobs";
import { openAiDraftPreview } from "./preview";
import { TASK_WORDING } from "./quotes";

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
    if (ai.quoteScope && ai.quoteScope !== buildAccountScopeKey(account)) {
      return dropQuote("当前云端账户已切换，请重新获取报价。");
    }
    const { pendingQuote } = getMobileAiSessionSnapshot();
    if (pendingQuote?.quote.id !== quoteId) return failure("报价信息已失效，请重新获取报价。");
    const { expiresAt, pricePoints } = pendingQuote.quote;
    if (Date.parse(expiresAt) <= Date.now() && !ai.quotesInDoubt.has(quoteId)) {
      return dropQuote("报价已过期，请重新获取报价。");
    }
    if (cannotAfford(ai, { quoteId, pricePoints })) return failure(INSUFFICIENT_CREDITS_MESSAGE);

    const { verb } = TASK_WORDING[pendingQuote.taskType];
    return ai.whileBusy(account, `已确认 ${pricePoints} 点，正在启动任务…`, (work) => {
      updateMobileAiSession({ pendingQuote: null, confirmingQuote: true });
      return runJob(ai, account, work, {
        quoteId,
        failureMessage: "AI 任务未能完成，未扣除点数。",
        onProgress(running) {
          updateMobileAiSession({ activeJobId: running.id, confirmingQuote: false });
          updateAiState(ai.core, { statusMessage: `正在${verb}：${stageOf(running)}…` });
        },
        offerQuoteAgain(reassurance) {
          const quote = {
            ...pendingQuote.quote,
            warnings: [...pendingQuote.quote.warnings, reassurance],
          };
          updateMobileAiSession({ pendingQuote: { ...pendingQuote, quote } });
        },
        onDelivered: (job) =>
          openAiDraftPreview(ai, account, job, work).finally(() => {
            void refreshCloudOverview(ai.core, account);
          }),
      });
    });
  });
}

export async function openAiJobDraft(ai: AiRuntime, jobId: string): Outcome {
  const account = ai.core.sync.accountSession;
  if (!account) return failure(SIGN_IN_FIRST);
  return ai.whileBusy(account, "正在读取 AI 草稿…", async (work) => {
    const job = withDraft(await getAiTask(account, jobId, work.signal));
    return openAiDraftPreview(ai, account, job, work);
  });
}

export async function cancelAiJob(ai: AiRuntime, jobId: string): Outcome {
  const account = ai.core.sync.accountSession;
  if (!account) return failure(SIGN_IN_FIRST);
  if (ai.sheetWork.current?.jobId === jobId) ai.sheetWork.cancel();
  return cancelJob(ai, account, jobId);
}

export async function cancelRunningPoll(ai: AiRuntime): Outcome {
  const account = ai.core.sync.accountSession;
  const jobId = ai.sheetWork.cancel();
  return account && jobId ? cancelJob(ai, account, jobId) : canceled("已停止当前 AI 任务。");
}
