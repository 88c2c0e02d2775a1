/*
 * Wraps the endpoints of the AI service in typed calls: overview, quote, task, draft and source.
 * Most calls send one request and pass the answer through a schema, so callers get either a
 * checked value or an error with a complaint of its own. A generation goes from a quote to a
 * started task, then through polling to an end state, and from there to the draft that the job
 * names. The overview is the exception, as it takes three answers at once and tolerates the loss
 * of any of them.
 */
import { type AiContext, type AiTaskType, isFiniteNumber, readAs, readEach } from "@velmora/format";
import type { AiBranchAction, AiDetail, AiPurpose, CloudAccount } from "@velmora/model";
import { startDeadline } from "@velmora/platform/deadline";
import type * as v from "valibot";
import { memberOf } from "@/cloud/service/answers";
import { path } from "@/cloud/service/transport";
import { type AiSourceInput, normalizeAiSourceInput } from "../sources/input";
import { waitAbortable } from "./abort";
import {
  type AiDraft,
  type AiJob,
  DraftOutlineSchema,
  JobSchema,
  QuoteSchema,
  SourceOperationSchema,
  SourceSchema,
  toJobSummary,
} from "./answers";
import { AiApiError, isSignInFailure } from "./errors";
import { buildTaskIdempotencyKey } from "./ids";
import { aiRequest } from "./transport";

/**
 * Applied after unreadable jobs are dropped, so those do not use up places.
 */
export const MAX_RECENT_JOBS = 12;
const POLL_INTERVAL_MS = 1400;
const MAX_POLL_MS = 90_000;
/**
 * Polling stops at these and goes on for any other status, including ones that this code does not
 * know.
 */
const TERMINAL_STATUSES = ["DELIVERED", "FAILED", "CANCELED"];

/** The part of a parsed reference source that a task may use. */
export interface AiSourceRange {
  sourceVersionId: string;
  blockIds: string[];
  acknowledgePartial: boolean;
}

export interface AiQuoteParameters {
  purpose: AiPurpose;
  detail: AiDetail;
  allowSuggestions: true;
  instruction: string;
  branchAction: AiBranchAction;
  audience: string;
  targetMinutes: number;
  goal: string;
}

interface AiQuoteRequest {
  taskType: AiTaskType;
  deviceId: string;
  topic: string;
  source: AiSourceRange | null;
  context: AiContext | null;
  parameters: AiQuoteParameters;
}

/** The part of a request that says what its draft may change, and how. */
export type QuotedRequest = Pick<AiQuoteRequest, "taskType" | "context" | "parameters">;

/** The service wants every field, also those that mean nothing to the kind of task. */
export function quoteParameters(given: Partial<AiQuoteParameters>): AiQuoteParameters {
  // A given targetMinutes of 0 is kept, as the default replaces only null and undefined. Texts are
  // trimmed, so one of blanks goes out as an empty string.
  return {
    purpose: given.purpose ?? "understand",
    detail: given.detail ?? "standard",
    allowSuggestions: true,
    instruction: given.instruction?.trim() ?? "",
    branchAction: given.branchAction ?? "expand",
    audience: given.audience?.trim() ?? "",
    targetMinutes: given.targetMinutes ?? 5,
    goal: given.goal?.trim() ?? "",
  };
}

async function expecting<T>(
  schema: v.GenericSchema<unknown, T>,
  complaint: string,
  answer: Promise<unknown>,
): Promise<T> {
  // A failed request passes through with its own error. A readable but unfit answer gets status
  // 500, which keeps it from counting as a final refusal: the service may well have acted on the
  // request.
  const value = readAs(schema, await answer);
  if (value === undefined) throw new AiApiError(complaint, 500, "INVALID_RESPONSE");
  return value;
}

/** Never rejects. The fields of a call that failed are absent, so that the caller keeps what it knew. */
export async function fetchAiOverview(account: CloudAccount, signal?: AbortSignal) {
  // The names on the left follow the order of the endpoints. A failed call is turned into a value,
  // so one failure does not take the other two answers with it: a failed sign-in stays as the
  // error, and anything else, an abort included, becomes undefined.
  const [credits, tasks, capabilities] = await Promise.all(
    ["/credits", "/tasks", "/capabilities"].map((endpoint) =>
      aiRequest(account, "GET", endpoint, undefined, signal).catch((error: unknown) =>
        isSignInFailure(error) ? error : undefined,
      ),
    ),
  );
  // Anything but a literal true counts as off.
  const enabled = memberOf(capabilities, "enabled") === true;
  const vision = memberOf(capabilities, "visionEnabled");
  const points = (value: unknown) => (isFiniteNumber(value) ? value : null);
  // Tells an answer from the two values that stand for a failure. Without it, a failed call would
  // report the service as off and the recent jobs as empty.
  const isAnswer = (answer: unknown) => answer !== undefined && !isSignInFailure(answer);
  const jobs = readEach(JobSchema, memberOf(tasks, "items"));
  return {
    ...(isAnswer(capabilities) && {
      enabled,
      visionEnabled: typeof vision === "boolean" ? vision : enabled,
    }),
    ...(isAnswer(credits) && {
      availableCredits: points(memberOf(credits, "available")),
      heldCredits: points(memberOf(credits, "held")),
    }),
    ...(isAnswer(tasks) && { recentJobs: jobs.slice(0, MAX_RECENT_JOBS).map(toJobSummary) }),
    authError: [credits, tasks, capabilities].find(isSignInFailure),
  };
}

export function quoteAiTask(account: CloudAccount, request: AiQuoteRequest, signal?: AbortSignal) {
  const answer = aiRequest(account, "POST", "/quotes", request, signal);
  return expecting(QuoteSchema, "AI 计费评估响应无效。", answer);
}

/** Takes no signal: whoever stops waiting still needs the answer, to cancel the task. */
export async function startAiTask(account: CloudAccount, quoteId: string) {
  // The key is derived from the quote, so repeating the call after a lost answer sends the same
  // key again.
  const body = { quoteId, idempotencyKey: buildTaskIdempotencyKey(quoteId) };
  return expecting(JobSchema, "AI 任务启动响应无效。", aiRequest(account, "POST", "/tasks", body));
}

export async function getAiTask(account: CloudAccount, taskId: string, signal?: AbortSignal) {
  const answer = aiRequest(account, "GET", path`/tasks/${taskId}`, undefined, signal);
  return expecting(JobSchema, "AI 任务状态读取失败。", answer);
}

/**
 * Finds the task that a quote led to when the start itself gave no answer. Undefined means that no
 * readable job in the list belongs to the quote, which is weaker than proof that none was started.
 */
export async function findAiTaskOfQuote(account: CloudAccount, quoteId: string) {
  const tasks = memberOf(await aiRequest(account, "GET", "/tasks"), "items");
  return readEach(JobSchema, tasks).find((job) => job.quoteId === quoteId);
}

export async function cancelAiTask(account: CloudAccount, taskId: string) {
  const answer = aiRequest(account, "POST", path`/tasks/${taskId}/cancel`, {});
  return expecting(JobSchema, "取消任务响应无效。", answer);
}

/**
 * A task that has already ended is returned at once, with no request and no update. Otherwise each
 * round waits, asks and reports, so the final state reaches onUpdate before it is returned. An
 * abort or a failed request ends the polling with that error.
 */
export async function pollAiTaskUntilTerminal(
  account: CloudAccount,
  started: AiJob,
  onUpdate: (job: AiJob) => void,
  signal?: AbortSignal,
): Promise<AiJob> {
  let expired = false;
  // The deadline just sets a flag, which is read between rounds, so a request under way is not cut
  // off and an end state that arrives late still counts. If answers took no time, 64 pauses of
  // 1,400 ms would make 89,600 ms, and the 65th would pass the limit.
  const deadline = startDeadline(MAX_POLL_MS, () => {
    expired = true;
  });
  let job = started;
  try {
    while (!TERMINAL_STATUSES.includes(job.status)) {
      if (expired) throw new Error("AI 生成仍在后台进行，可稍后在 AI 任务列表中打开结果。");
      await waitAbortable(POLL_INTERVAL_MS, signal);
      job = await getAiTask(account, job.id, signal);
      onUpdate(job);
    }
  } finally {
    // Runs on success, failure and abort alike, so that no deadline outlives its polling.
    deadline.cancel();
  }
  return job;
}

export async function fetchAiDraft(
  account: CloudAccount,
  draftId: string,
  signal?: AbortSignal,
): Promise<AiDraft> {
  const answer = aiRequest(account, "GET", path`/drafts/${draftId}`, undefined, signal);
  const outline = await expecting(DraftOutlineSchema, "AI 草稿下载失败。", answer);
  // Awaits the same promise a second time, which gives the raw answer without another request.
  return { ...outline, whole: await answer };
}

export async function createSourceOperation(
  account: CloudAccount,
  operationId: string,
  input: AiSourceInput,
  signal?: AbortSignal,
) {
  // The caller chooses the operation id, so it can ask for the outcome later even if this answer
  // is lost.
  const body = { operationId, input: normalizeAiSourceInput(input) };
  const answer = aiRequest(account, "POST", "/source-operations", body, signal);
  return expecting(SourceOperationSchema, "AI 资料解析响应无效。", answer);
}

export async function getSourceOperation(
  account: CloudAccount,
  operationId: string,
  signal?: AbortSignal,
) {
  const endpoint = path`/source-operations?operationId=${operationId}`;
  const answer = aiRequest(account, "GET", endpoint, undefined, signal);
  return expecting(SourceOperationSchema, "AI 资料状态读取失败。", answer);
}

export async function getAiSource(account: CloudAccount, sourceId: string) {
  const answer = aiRequest(account, "GET", path`/sources/${sourceId}`);
  return expecting(SourceSchema, "读取云端图片资料详情失败。", answer);
}
