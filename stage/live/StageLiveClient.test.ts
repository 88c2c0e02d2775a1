import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { setForeground } from "@/tests/support/platform/foreground";
import { ScriptedSocket } from "@/tests/support/scriptedSocket";
import { StageLiveClient } from "./StageLiveClient";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function connect() {
  vi.useFakeTimers();
  ScriptedSocket.install();
  const fetch = vi.fn(async () => Response.json({}));
  vi.stubGlobal("fetch", fetch);
  const heard: string[] = [];
  const client = new StageLiveClient("https://cloud.example/api", "pub-1", {
    onSession: ({ controlEpoch, sequence }) => heard.push(`${controlEpoch}.${sequence}`),
    onQuestion: ({ id, status }) => heard.push(`${id} ${status}`),
    onControlRejected: ({ message }) => heard.push(message),
    onRevoked: () => heard.push("over"),
  });
  // Registered before connecting, so that a test failing midway still ends its client.
  onTestFinished(() => client.dispose());
  client.connect();
  return { heard, fetch };
}

/**
 * Takes unknown values so that a test can also send a wrongly typed number.
 */
const at = (controlEpoch: unknown, sequence: unknown) => ({ session: { controlEpoch, sequence } });

test("sessions are put in order, unreadable frames are passed over, and the end is final", async () => {
  const { heard } = connect();
  const socket = ScriptedSocket.latest;
  expect(socket.url).toBe("wss://cloud.example/api/v0/stage/sessions/pub-1/live");
  // After 1.5, 1.4 is older and dropped, while a second 1.5 passes. 2.1 passes because its epoch
  // is higher, and then 1.9 is too old. The frame with several parts reports its session, question
  // and error in that order, and the revoked frame's own session is not reported.
  const frames = [
    ...[at(1, 5), at(1, 4), at(1, 5), at("9", 9), at(2, 1), at(1, 9)],
    ...["{", "[]", "null", { kind: "question" }, { question: { id: "no kind" } }],
    { ...at(2, 2), kind: "question", question: { id: "q", status: "hidden" }, error: "拒绝" },
    { error: "未授权", code: "UNAUTHORIZED" },
    { ...at(2, 3), revoked: true },
    at(2, 4),
  ];
  for (const frame of frames) await socket.receive(frame);
  const refusals = ["拒绝", expect.stringContaining("请重新登录")];
  expect(heard).toEqual(["1.5", "1.5", "2.1", "2.2", "q hidden", ...refusals, "over"]);
});

test("it reconnects after growing waits, until the service closes for good", async () => {
  const { heard } = connect();
  await vi.advanceTimersByTimeAsync(0);
  // The fake clock moves exactly to the reconnect timer, so the difference is the wait in seconds.
  function waitAfterDrop(): number {
    const before = Date.now();
    ScriptedSocket.latest.onclose?.({ code: 1000 });
    vi.advanceTimersToNextTimer();
    return (Date.now() - before) / 1000;
  }
  expect(Array.from({ length: 6 }, waitAfterDrop)).toEqual([1, 2, 4, 8, 15, 15]);
  // Opening resets the count of attempts, so the next wait is back to one second.
  ScriptedSocket.latest.open();
  expect(waitAfterDrop()).toBe(1);

  ScriptedSocket.latest.onclose?.({ code: 1008 });
  expect([heard, vi.getTimerCount()]).toEqual([["over"], 0]);
});

test("it rests in the background, and catches up on its return", async () => {
  const { heard, fetch } = connect();
  // The error arms a reconnect after one second; going to the background must cancel it, or the
  // minute would bring a second socket.
  ScriptedSocket.latest.onerror?.();
  setForeground(false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ScriptedSocket.created).toHaveLength(1);

  fetch.mockImplementation(async () => Response.json({}, { status: 410 }));
  setForeground(true);
  // The socket is opened at once, before the catch-up's 410 has been dealt with.
  expect(ScriptedSocket.created).toHaveLength(2);
  await vi.waitFor(() => expect(heard).toEqual(["over"]));
});
