/*
 * Follows one slow task through the paced snapshots on fake timers, recording what a listener
 * would draw at each call.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { editSeedMap } from "@/tests/support/editor";
import { createGate } from "@/tests/support/gate";
import { createPacedSnapshots } from "./pacing";

test("a task is drawn once it takes long and where it ends, and typing during it at once", async () => {
  const { editor } = await editSeedMap();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const drawn: string[] = [];
  const snapshots = createPacedSnapshots(editor);
  snapshots.subscribe(() => {
    const { running, notice, findQuery } = snapshots.get();
    drawn.push(`${running ? "busy" : "idle"} ${notice} ${findQuery}`.trim());
  });

  const reply = createGate();
  const task = editor.run(async () => {
    editor.set({ notice: "asked" });
    await reply.opened;
    editor.set({ notice: "answered" });
    await Promise.resolve();
    editor.set({ notice: "done" });
  });
  // At 20 ms the 50 ms wait is still running; the next 50 ms pass it.
  vi.advanceTimersByTime(20);
  expect(drawn).toEqual([]);
  vi.advanceTimersByTime(50);
  // A changed query is drawn at once, although the task still runs.
  editor.set({ findQuery: "a" });
  expect(drawn).toEqual(["busy asked", "busy asked a"]);

  reply.open();
  await task;
  // Time for a leftover timer to fire: "answered" must not show, nor "done" twice.
  vi.advanceTimersByTime(50);
  expect(drawn.slice(2)).toEqual(["idle done a"]);
});
