/*
 * Takes a request from quote to task to draft, and moves the account's points along the way.
 * createQuote sets the price, startTask holds it, and readTask brings the task forward until
 * `finish` drafts the result or fails. Every end goes through `end`, which settles the held
 * points, and the isRunning checks in readTask and cancelTask keep that from happening twice.
 * Tasks are changed in place, so a run and the account see the same state.
 */
import { found, Refusal } from "../http";
import { hasPassed, newId, timeIn } from "../state";
import { draftBranch } from "./branchDraft";
import { draftMap } from "./mapDraft";
import { draftPresentation } from "./presentationDraft";
import type { AiAccount, AiState, Block, Quote, QuoteRequest, Run, Task } from "./state";

/**
 * Ten minutes.
 */
const QUOTE_LIFE_MS = 600_000;
const BASE_PRICES = { mindmap: 5, branch: 3, presentation: 8 };

/**
 * Blocks come in the order of the source, not of the requested ids, and ids it doesn't have are
 * passed over. Runs for the quote and again when the task finishes.
 */
function blocksOf(account: AiAccount, { source: range }: QuoteRequest): Block[] {
  if (!range) return [];
  const { source } = found(account.sources.get(range.sourceVersionId), "找不到这份参考资料。");
  // An unreadable source needs the acknowledgement as well, not just a partial one.
  if (source.report.status !== "ready" && !range.acknowledgePartial) {
    throw new Refusal(422, "SOURCE_PARTIAL", "资料仅部分可读，请先确认可读范围。");
  }
  return source.blocks.filter(({ id }) => range.blockIds.includes(id));
}

export function createQuote(account: AiAccount, request: QuoteRequest): Quote {
  const { taskType, context, parameters } = request;
  // A mind map must come without a context, and the other types must bring one.
  if ((taskType === "mindmap") !== (context === null)) {
    throw new Refusal(400, "BAD_REQUEST", "任务类型与上下文不匹配。");
  }
  const blocks = blocksOf(account, request);
  const photoCount = blocks.filter(({ type }) => type === "image").length;
  // One point for each picture, or else one for each started 50 blocks: 50 cost one, 51 cost two,
  // none cost nothing.
  const forSource = photoCount || Math.ceil(blocks.length / 50);
  // A detailed presentation on 51 text blocks costs 8 + 2 + 2 = 12 points.
  const quote = {
    id: newId("quote"),
    taskType,
    pricePoints: BASE_PRICES[taskType] + (parameters.detail === "detailed" ? 2 : 0) + forSource,
    warnings:
      account.sources.get(request.source?.sourceVersionId ?? "")?.source.report.warnings ?? [],
    expiresAt: timeIn(QUOTE_LIFE_MS),
    request,
  };
  account.quotes.set(quote.id, quote);
  return quote;
}

const isRunning = ({ status }: Task) => status === "QUEUED" || status === "RUNNING";

function change(task: Task, fields: Partial<Task>): void {
  Object.assign(task, fields, { updatedAt: timeIn(0) });
}

/** Only a delivery is charged. Any other end gives the held points back. */
function end({ credits }: AiAccount, task: Task, fields: Partial<Task>): void {
  // The new status has to be in place first, as the refund below depends on it. At a price of 5, a
  // start takes 100 available and 0 held to 95 and 5; delivery leaves 95 and 0, any other end 100
  // and 0.
  change(task, fields);
  credits.held -= task.pricePoints;
  if (task.status !== "DELIVERED") credits.available += task.pricePoints;
}

/** Undefined when the rules have nothing to suggest. */
function payloadOf(request: QuoteRequest, blocks: Block[]) {
  const nodes = request.context?.nodes ?? [];
  if (request.taskType === "mindmap") return { nodes: draftMap(request, blocks) };
  if (request.taskType === "presentation") {
    return { scenes: draftPresentation(request, nodes, blocks) };
  }
  const groups = draftBranch(request, nodes, blocks);
  return groups.length > 0 ? { groups } : undefined;
}

function finish(ai: AiState, account: AiAccount, { task, quote }: Run): void {
  const payload = payloadOf(quote.request, blocksOf(account, quote.request));
  // A set failure wins even when there is a payload, and its text replaces the default message.
  if (!payload || ai.failure) {
    const errorMessage = ai.failure ?? "这个分支没有适合这样调整的内容，未扣除点数。";
    end(account, task, { status: "FAILED", stage: "", errorMessage });
    return;
  }
  const draftId = newId("draft");
  const { taskType, title } = task;
  account.drafts.set(draftId, { id: draftId, taskType, title, quote, payload });
  end(account, task, { status: "DELIVERED", stage: "草稿已交付", draftId });
}

export function readTask(ai: AiState, account: AiAccount, run: Run): Task {
  if (!isRunning(run.task)) return run.task;
  // With the default of 2, the first read still shows the task queued, the second shows it running
  // and the third delivers it.
  if (run.reads >= ai.readsUntilDelivery) finish(ai, account, run);
  else if (run.reads > 0) change(run.task, { status: "RUNNING", stage: "梳理结构" });
  run.reads++;
  return run.task;
}

/** A quote starts one task. Asking again with the same key answers with that task. */
export function startTask(account: AiAccount, quoteId: string, idempotencyKey: string): Run {
  const earlier = [...account.runs.values()].find(
    (run) => run.idempotencyKey === idempotencyKey || run.quote.id === quoteId,
  );
  // Both key and quote must match for a repeat. This comes before the checks of expiry and
  // balance, so a repeat is answered even after the quote has run out.
  if (earlier?.idempotencyKey === idempotencyKey && earlier.quote.id === quoteId) return earlier;
  if (earlier) throw new Refusal(409, "QUOTE_USED", "这份报价已经使用过，请重新获取报价。");

  const quote = found(account.quotes.get(quoteId), "找不到这份报价，请重新获取报价。");
  if (hasPassed(quote.expiresAt)) {
    throw new Refusal(410, "QUOTE_EXPIRED", "报价已过期，请重新获取报价。");
  }
  const { taskType, pricePoints, request } = quote;
  if (account.credits.available < pricePoints) {
    throw new Refusal(402, "INSUFFICIENT_CREDITS", "可用积分不足，本次任务尚未启动。");
  }
  // All refusals lie above, so a refused start leaves the balance as it was.
  account.credits.available -= pricePoints;
  account.credits.held += pricePoints;
  const task: Task = {
    id: newId("task"),
    quoteId,
    taskType,
    status: "QUEUED",
    title: request.topic,
    stage: "排队等待",
    pricePoints,
    draftId: null,
    errorMessage: null,
    updatedAt: timeIn(0),
  };
  const run = { task, quote, idempotencyKey, reads: 0 };
  account.runs.set(task.id, run);
  return run;
}

export function cancelTask(account: AiAccount, { task }: Run): Task {
  // A task that has ended is returned as it is, so a late cancel gives no points back a second
  // time.
  if (isRunning(task)) end(account, task, { status: "CANCELED", stage: "" });
  return task;
}
