/*
 * Runs the client, the permits, the receipt queue and the source upload against a scripted fetch
 * and an in-memory store. Each test sets the answers by status and body, often by URL, and checks
 * what the caller gets to see. Tests about time use fake timers, and the hook after each test
 * restores both the timers and the global fetch so that nothing leaks into the next one.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { createGate } from "@/tests/support/gate";
import { MemoryStore } from "@/tests/support/memoryStore";
import { setForeground } from "@/tests/support/platform/foreground";
import { attachKeyValueStore } from "@/tests/support/platform/keyValueStore";
import { uploadAiSourceOperation } from "../sources/upload";
import { fetchAiOverview, getAiTask, pollAiTaskUntilTerminal } from "./client";
import { requestAiApplicationPermit } from "./permits";
import { enqueuePendingAiReceipt, flushPendingAiReceipts } from "./receipts";
import { aiRequest } from "./transport";

const account = { token: "t", email: "a@b.c", accountId: "a", apiBase: "https://cloud.invalid" };
/**
 * Carries no draftId and no errorMessage on purpose: the schema must accept a job without them.
 */
const JOB = {
  id: "j",
  quoteId: "q",
  taskType: "branch",
  status: "RUNNING",
  title: "",
  stage: "",
  pricePoints: 1,
  updatedAt: "",
};

type Answer = [status: number, body: unknown];

/** Scripts the service. A text or a stream goes out as it is, anything else as JSON. */
function serve(answer: (url: string) => Answer) {
  const fetch = vi.fn(async (url: string) => {
    const [status, body] = answer(url);
    // A Response takes text and streams directly. Encoding them as JSON would make "<html>" a
    // valid JSON string and defeat the cases about unreadable bodies.
    const isRaw = typeof body === "string" || body instanceof ReadableStream;
    return new Response(isRaw ? body : JSON.stringify(body), { status });
  });
  vi.stubGlobal("fetch", fetch);
  return fetch;
}

/**
 * A new store per test, so that queued receipts and remembered operations do not carry over.
 */
function freshStore() {
  const store = new MemoryStore();
  attachKeyValueStore(store);
  return store;
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// The sign-in rows differ in what decides them: 401 needs no readable body, while this 403 brings
// a code. In the row with a message, 可用积分 becomes 可用点数 by the first wording rule, and the later 积分
// after the number becomes 点 by the last.
it.each<[...Answer, object]>([
  [200, "<html>", { status: 200, message: "AI 服务返回了无法读取的响应。" }],
  [502, "<html>", { message: "AI 服务请求失败（HTTP 502）" }],
  [401, "<html>", { kind: "auth" }],
  [403, { code: "UNAUTHORIZED" }, { kind: "auth", status: 403 }],
  [402, {}, { code: "INSUFFICIENT_CREDITS", message: "可用点数不足，本次任务尚未启动。" }],
  [402, { message: "可用积分不足，需消耗 12 积分" }, { message: "可用点数不足，需消耗 12 点" }],
  [409, { code: "X" }, { code: "X", message: "AI 请求未完成（HTTP 409）" }],
])("fails on %i %j", async (status, body, error) => {
  serve(() => [status, body]);
  await expect(aiRequest(account, "GET", "/credits")).rejects.toMatchObject(error);
});

it("gives up on a body that stalls, and on a task that does not end", async () => {
  vi.useFakeTimers();
  // The headers arrive at once but the stream never yields or closes, so the time limit has to
  // cover the reading of the body too.
  serve(() => [200, new ReadableStream()]);
  // The expectation is attached before the clock moves. Otherwise the rejection would come while
  // nobody handles it.
  const stalled = expect(aiRequest(account, "GET", "/x")).rejects.toMatchObject({
    code: "TIMEOUT",
  });
  await vi.advanceTimersByTimeAsync(35_000);
  await stalled;

  // The task stays RUNNING in each answer, so polling can end by its own time limit alone.
  serve(() => [200, JOB]);
  const polling = pollAiTaskUntilTerminal(account, await getAiTask(account, "j"), () => {});
  const endless = expect(polling).rejects.toThrow("仍在后台进行");
  await vi.runAllTimersAsync();
  await endless;
});

it("does not give up on a request or a task for the time that the user was away", async () => {
  vi.useFakeTimers();
  // The first answer is for the task as started, the second for the poll that is held up, and the
  // third ends the polling.
  const answers = [JOB, JOB, { ...JOB, status: "DELIVERED" }];
  let held = Promise.resolve();
  vi.stubGlobal("fetch", () => held.then(() => Response.json(answers.shift())));
  const started = await getAiTask(account, "j");
  const away = createGate();
  // From here on a fetch hangs until the gate opens. The 5,000 ms that follow cover the 1,400 ms
  // pause, so the first poll is already under way when the app goes to the background.
  held = away.opened;
  const polling = pollAiTaskUntilTerminal(account, started, () => {});
  await vi.advanceTimersByTimeAsync(5000);

  setForeground(false);
  // Ten minutes exceed the 90 seconds that polling may last, so the test passes only if time in
  // the background does not count.
  await vi.advanceTimersByTimeAsync(600_000);
  setForeground(true);
  away.open();
  await vi.advanceTimersByTimeAsync(5000);
  expect((await polling).status).toBe("DELIVERED");
});

it("keeps what it can of an overview", async () => {
  // The list holds 21 jobs. The first has a type that the schema does not know and is dropped, and
  // the other 20 are cut to 12.
  const items = [{ ...JOB, taskType: "summary" }, ...Array(20).fill(JOB)];
  serve((url) => (url.endsWith("credits") ? [500, {}] : [200, { enabled: true, items }]));
  const { recentJobs, ...overview } = await fetchAiOverview(account);
  // The credit fields are absent because that call failed with 500, and visionEnabled takes the
  // value of enabled because the answer does not mention it.
  expect(overview).toEqual({
    enabled: true,
    visionEnabled: true,
  });
  expect(recentJobs?.map(({ taskType }) => taskType)).toEqual(Array(12).fill("branch"));
});

// Each row spoils one field and leaves out the rest. Fields that are left out count as matching,
// so the reason must come from the spoiled one.
it.each([
  [{ id: "" }, "申请失败"],
  [{ id: "p", draftId: "other" }, "当前草稿"],
  [{ id: "p", deviceId: "other" }, "当前设备"],
  [{ id: "p", targetDocumentId: "other" }, "目标文档"],
  [{ id: "p", expiresAt: "soon" }, "已过期"],
])("refuses the permit %j", async (permit, reason) => {
  serve(() => [200, permit]);
  const request = { deviceId: "d", targetDocumentId: "doc", planHash: "h" };
  await expect(requestAiApplicationPermit(account, "draft", request)).rejects.toThrow(reason);
});

it("resumes a source that is still being parsed, and starts anew after one that failed", async () => {
  freshStore();
  const input = { kind: "text", name: "a", text: "正文" } as const;
  const upload = () => uploadAiSourceOperation(account, input, { processingBackoffMs: [0, 0] });
  // Two pauses allow for three requests in all, after which the upload gives up with a code that
  // says the work is still going on.
  const slow = serve(() => [200, { status: "processing" }]);
  await expect(upload()).rejects.toMatchObject({ code: "SOURCE_OPERATION_PROCESSING" });
  expect(slow).toHaveBeenCalledTimes(3);

  const source = { id: "s", name: "a", kind: "text", blocks: [{ id: "b", text: "正文" }, 7] };
  // Looking up an operation puts its id in a query, and creating one does not. The remembered
  // operation therefore reads as failed, and only a new one can complete.
  serve((url) => [200, url.includes("?") ? { status: "failed" } : { status: "completed", source }]);
  // The entry 7 is no block and is dropped. The one that remains gets paragraph 1, and its two
  // characters make up the count.
  expect(await upload()).toMatchObject({
    blocks: [{ paragraph: 1, page: null }],
    report: { status: "ready", characters: 2 },
  });
});

describe("the receipt queue", () => {
  // The receipts are queued at the same time, so a change that did not build on the one before it
  // would lose entries.
  const queue = (...ids: string[]) =>
    Promise.all(ids.map((id) => enqueuePendingAiReceipt(account, { id })));
  const deferred = { syncedCount: 1, pendingCount: 2, deferred: true };

  // The middle receipt is the one that meets the answer. A final refusal lets the queue go on,
  // which gives 2 synced and 0 pending. The other answers stop it after the first, which gives 1
  // synced and 2 pending.
  it.each<[...Answer, object]>([
    [422, { error: "作废" }, { syncedCount: 2, pendingCount: 0, rejectedReceipts: [{ id: "b" }] }],
    [409, { code: "APPLICATION_DEPENDENCY" }, deferred],
    [429, {}, deferred],
    [503, {}, deferred],
    [200, "", deferred],
    [403, {}, { ...deferred, authError: expect.any(Error) }],
  ])("meets %i %j in its middle", async (status, body, result) => {
    freshStore();
    // Five calls leave three entries: " a " counts as the same id as "a", and the empty id is not
    // queued.
    await queue("a", " a ", "", "b", "c");
    serve((url) => (url.endsWith("/b") ? [status, body] : [200, {}]));
    // Both flushes start before either can finish, and both must report the same counts. A second
    // run of its own would count differently.
    const flushes = [flushPendingAiReceipts(account), flushPendingAiReceipts(account)];
    expect(await Promise.all(flushes)).toMatchObject([result, result]);
  });

  it("is not written over when it cannot be read", async () => {
    const store = freshStore();
    await queue("a", "b");
    // With reads failing, queuing must fail as well. Taking the unreadable list for an empty one
    // would replace "a" and "b" with "c" alone.
    store.failWhen = ({ kind }) => kind === "read";
    await expect(queue("c")).rejects.toThrow();
    store.failWhen = undefined;
    serve(() => [200, {}]);
    expect(await flushPendingAiReceipts(account)).toMatchObject({ syncedCount: 2 });
  });
});
