import { isRecord } from "@velmora/format";
import type { AiDraft } from "../service/answers";
import type { QuotedRequest } from "../service/client";
import { NoUsableDraft } from "../service/errors";

const PLACE = ["documentId", "sheetId", "rootNodeId"] as const;

function withMembers(draft: AiDraft, members: object): unknown {
  return { ...(isRecord(draft.whole) && draft.whole), ...members };
}

/** What a draft may change was agreed with its quote. The draft has no say in it. */
export function holdToQuote(draft: AiDraft, quoted: QuotedRequest): AiDraft {
  const { taskType, context, parameters } = quoted;
  const named = draft.quote?.request.context;
  const isElsewhere = context && PLACE.some((key) => named?.[key] && named[key] !== context[key]);
  if (isElsewhere || (draft.taskType ?? taskType) !== taskType) {
    throw new NoUsableDraft("AI 返回的草稿与确认的任务不符，已拒绝使用，脑图没有改动。");
  }
  const request = { context: context ?? undefined, source: draft.quote?.request.source };
  const quote = { request: { ...request, parameters } };
  return { ...draft, taskType, quote, whole: withMembers(draft, { taskType, quote }) };
}

/** For a task from the list, whose request is no longer at hand. */
export function withTypeOf(draft: AiDraft, job: Pick<QuotedRequest, "taskType">): AiDraft {
  const taskType = draft.taskType ?? job.taskType;
  return { ...draft, taskType, whole: withMembers(draft, { taskType }) };
}
