/*
 * The bridge is tested against a page that exists only as a list of injected scripts. The helper
 * post plays the page's messages, and ask sends an "undo" and reduces its outcome to a message,
 * whether it resolves or rejects. Fake timers make the time-outs exact to the millisecond: 15,000
 * for a request and 20,000 for readiness.
 */
import { MAX_ENGINE_MESSAGE_CHARS } from "@velmora/format";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setForeground } from "@/tests/support/platform/foreground";
import { EngineBridge } from "./EngineBridge";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const READY = { event: "ready", version: 1 };

function startBridge() {
  const scripts: string[] = [];
  const listener = { onReady: vi.fn(), onFailure: vi.fn() };
  const bridge = new EngineBridge(listener);
  bridge.engineWebView = { injectJavaScript: (script) => scripts.push(script) };
  bridge.start();
  return {
    bridge,
    scripts,
    listener,
    // The default generation is read at each call, so after a restart post speaks for the new page
    // unless told otherwise.
    post: (message: unknown, generation = bridge.engineGeneration) =>
      bridge.handleEngineMessage(generation, JSON.stringify(message)),
    /** Settles with the reply's message, or with the rejection's. */
    ask: (timeoutMs?: number) =>
      bridge.requestEngine("undo", {}, timeoutMs).then(
        (reply) => reply.message,
        (error: Error) => error.message,
      ),
  };
}

test("nothing is sent before the page announces our protocol version", async () => {
  const { post, ask, scripts } = startBridge();
  // The wrong version leaves the bridge unready. The request that follows is refused before it
  // takes a number, which is why the first script below carries "0:1".
  post({ event: "ready", version: 2 });
  expect(await ask()).toBe("文档尚未就绪，请稍后重试。");

  post(READY);
  void ask();
  expect(scripts).toEqual([
    'window.nativeEngineRequest({"version":1,"id":"0:1","action":"undo","payload":{}}); true;',
  ]);
});

test("replies find their requests in any order, and refusals resolve", async () => {
  const { post, ask } = startBridge();
  post(READY);
  const answers = Promise.all([ask(), ask()]);
  // The replies arrive in reverse, while Promise.all keeps the order of the requests. The refusal
  // "乙" comes through as a resolved reply.
  post({ id: "0:2", ok: false, message: "乙" });
  post({ id: "0:1", ok: true, message: "甲" });
  expect(await answers).toEqual(["甲", "乙"]);
});

test("oversized, garbled and late messages are dropped, and the request times out", async () => {
  const { bridge, post, ask, listener } = startBridge();
  post(READY);
  const answers = Promise.all([ask(), ask(60_000)]);
  const padded = (id: string, length: number) =>
    JSON.stringify({ id, ok: true, message: "到了" }).padEnd(length);

  // Trailing spaces keep the JSON valid, so length alone decides: one character over the limit is
  // dropped, and exactly the limit is accepted below.
  bridge.handleEngineMessage(0, padded("0:1", MAX_ENGINE_MESSAGE_CHARS + 1));
  bridge.handleEngineMessage(0, '{"id":"0:1"');
  // This reply is not accepted as well formed, so its request goes on waiting and times out at
  // 15,000 ms.
  post({ id: "0:1", ok: true, records: [{ id: "a" }] });
  vi.advanceTimersByTime(15_000);
  post({ id: "0:1", ok: true });
  bridge.handleEngineMessage(0, padded("0:2", MAX_ENGINE_MESSAGE_CHARS));

  expect(await answers).toEqual(["文档响应超时，当前输入已保留。请重试。", "到了"]);
  expect(listener.onFailure).not.toHaveBeenCalled();
});

// The second row has a message that is not a string and gets the fallback text. The third has no
// event and stands for the end of the page's process.
test.each([
  [{ event: "error", message: "内存不足" }, "内存不足"],
  [{ event: "error", message: 7 }, "文档暂时无法读取，请重试。"],
  [undefined, "文档暂时不可用，当前输入已保留。请重试。"],
])("a failed page rejects what waits and takes no more: %j", async (event, message) => {
  const { bridge, post, ask, listener } = startBridge();
  post(READY);
  const waiting = ask();
  if (event) post(event);
  else bridge.handlePageFailure(0);

  expect(await waiting).toBe(message);
  expect(listener.onFailure.mock.calls).toEqual([[message]]);
  expect(await ask()).toBe("文档尚未就绪，请稍后重试。");
});

test("a replaced page is not heard, and each generation has its own watchdog", async () => {
  const { bridge, post, ask, scripts, listener } = startBridge();
  post(READY);
  const orphan = ask();
  vi.advanceTimersByTime(10_000);
  // The restart comes at 10,000 ms, so the new watchdog is due at 30,000. The orphan keeps its own
  // deadline of 15,000 and has timed out by 29,999.
  bridge.restart();

  post({ id: "0:1", ok: true }, 0);
  post(READY, 0);
  bridge.handleLoadEnd(0);
  bridge.handlePageFailure(0);
  vi.advanceTimersByTime(19_999);
  expect(await orphan).toBe("文档响应超时，当前输入已保留。请重试。");
  expect(scripts).toHaveLength(1);
  expect(listener.onFailure).not.toHaveBeenCalled();

  vi.advanceTimersByTime(1);
  expect(listener.onFailure.mock.calls).toEqual([["文档准备超时，请重试。本机原数据已保留。"]]);

  post(READY);
  const last = ask();
  // The generation has gone up to 1, but the sequence runs on from the orphan's "0:1", so ids do
  // not repeat across pages.
  expect(scripts.at(-1)).toContain('"id":"1:2"');
  bridge.stop();
  expect(await last).toBe("文档已关闭。");
});

test("time away counts neither against the start nor against a request", async () => {
  const { post, ask, listener } = startBridge();
  const stayAway = () => {
    setForeground(false);
    vi.advanceTimersByTime(600_000);
    setForeground(true);
  };
  stayAway();
  // With the absence left out, 19,000 of the 20,000 ms have passed.
  vi.advanceTimersByTime(19_000);
  expect(listener.onFailure).not.toHaveBeenCalled();
  post(READY);

  const begunBefore = ask();
  // This uses up 10,000 of the first request's 15,000 ms, so 5,000 remain after the return. The
  // request begun while away has its full time from then on, and is still waiting when the first
  // one ends.
  vi.advanceTimersByTime(10_000);
  setForeground(false);
  const begunAway = ask();
  stayAway();
  const timedOut = vi.fn();
  void begunBefore.then(timedOut);
  // The asynchronous advance also lets promise callbacks run, without which timedOut could not
  // have been called yet.
  await vi.advanceTimersByTimeAsync(4999);
  expect(timedOut).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(timedOut).toHaveBeenCalledWith("文档响应超时，当前输入已保留。请重试。");

  post({ id: "0:2", ok: true, message: "到了" });
  expect(await begunAway).toBe("到了");
});
