/*
 * Drives the probe with a fake frame counter, so no UI thread is needed. The fake confirms arming
 * in a microtask and returns a canned count; a test overrides the one answer it is about. The
 * recorded `setActive` calls show whether the frame callback was turned off again.
 */
import { afterEach, expect, it, vi } from "vitest";
import { createUIThreadProbe, type FrameCount, type FrameCounter } from "./uiThreadProbe";

/**
 * Spans 165 ms over 10 frames, so it passes; the failing rows spoil one condition each, such as
 * 1015 - 1000 = 15 ms, just under the least 16.
 */
const DRAWING: FrameCount = { frames: 10, first: 1000, last: 1165, onUIThread: true };

function probeOver(overrides: Partial<FrameCounter> = {}) {
  const setActive = vi.fn();
  const probe = createUIThreadProbe({
    isRegistered: () => true,
    setActive,
    arm: queueMicrotask,
    restart: () => {},
    finish: () => DRAWING,
    ...overrides,
  });
  return { run: probe.run, unmount: probe.mount(), setActive };
}

afterEach(() => void vi.useRealTimers());

it.each([
  [{}, true],
  [{ onUIThread: false }, false],
  [{ frames: 1 }, false],
  [{ last: 1015 }, false],
])("judges a count with %j, and refuses a second probe meanwhile", async (count, passed) => {
  const { run, setActive } = probeOver({ finish: () => ({ ...DRAWING, ...count }) });
  // `run` sets its flag before its first await, so the second call is already refused.
  const first = run();
  await expect(run()).rejects.toThrow("A viewport probe is already running.");
  expect((await first).passed).toBe(passed);
  expect((await first).jsBlockedMs).toBeGreaterThanOrEqual(180);
  expect(setActive.mock.calls).toEqual([[true], [false]]);
});

it("fails without a frame callback, without a confirmation, and at unmount", async () => {
  vi.useFakeTimers();
  await expect(probeOver({ isRegistered: () => false }).run()).rejects.toThrow("is not ready");

  const { run, unmount, setActive } = probeOver({ arm: () => {} });
  const unanswered = run();
  vi.advanceTimersByTime(3000);
  await expect(unanswered).rejects.toThrow("UI runtime probe did not initialize.");

  const abandoned = run();
  unmount();
  await expect(abandoned).rejects.toThrow("Viewport unmounted before UI runtime probe.");
  // The abandoned run adds no closing `false`: after unmount the probe leaves the callback alone.
  expect(setActive.mock.calls).toEqual([[true], [false], [true]]);
});
