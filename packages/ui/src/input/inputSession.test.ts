/*
 * Drives an input session on a fake clock, so the settle delay and the timeout pass by advancing
 * time, not by waiting. Where a result depends on the clock, the promise is taken first, time or
 * an event then moves on, and only then is it awaited; awaiting it earlier would block the step
 * that settles it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createInputSession } from "./inputSession";
import { createTypedHistory } from "./typedHistory";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * Focus matters here: an idle session answers `finish` at once and asks for no blur.
 */
function editing(text: string) {
  const session = createInputSession("");
  session.focus();
  session.changed(text);
  return session;
}

test("a field that is not being edited gives its value without a blur", async () => {
  const blur = vi.fn();
  expect(await createInputSession("原文").finish(blur)).toBe("原文");
  expect(blur).not.toHaveBeenCalled();
});

test("the final text wins, and everyone who waits shares one blur", async () => {
  const session = editing("ji hua");
  const blur = vi.fn(session.blurred);
  const results = Promise.all([session.finish(blur), session.finish(blur)]);
  // One millisecond short of the 80 ms settle, so the reported text arrives in time to replace "ji
  // hua".
  vi.advanceTimersByTime(79);
  session.ended("计划");
  expect(await results).toEqual(["计划", "计划"]);
  expect([blur.mock.calls.length, vi.getTimerCount()]).toEqual([1, 0]);
});

test("tapping back into the field times the request out, and a retry settles", async () => {
  const session = editing("计划");
  const first = session.finish(session.blurred);
  // Cancels the settle timer that the blur armed, which leaves only the deadline to end the
  // request.
  session.focus();
  vi.advanceTimersByTime(2000);
  await expect(first).rejects.toThrow("输入尚未确认");

  const retry = session.finish(session.blurred);
  vi.advanceTimersByTime(80);
  expect(await retry).toBe("计划");
});

test("a field that cannot be blurred, or goes away, fails the request", async () => {
  const session = editing("计划");
  await expect(session.finish(() => expect.unreachable())).rejects.toThrow("无法结束当前输入");
  // A blur that does nothing leaves the phase at focused, so no settle timer starts and the
  // request stays open.
  const waiting = session.finish(() => {});
  session.dispose();
  await expect(waiting).rejects.toThrow("输入已关闭");
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ["a late echo of typed text is ignored", "计", "计划"],
  ["a text that was never typed is taken", "模板", "模板"],
])("while editing, %s", async (_, value, saved) => {
  // The field stays focused during `reconcile`: "计" is in the typed list and goes to `sync`, which
  // does nothing now, while "模板" goes to `externalSync` and replaces the text.
  const session = editing("计划");
  const history = createTypedHistory(session, "");
  history.add("计");
  history.add("计划");
  history.reconcile(value);
  const result = session.finish(session.blurred);
  vi.advanceTimersByTime(80);
  expect(await result).toBe(saved);
});
