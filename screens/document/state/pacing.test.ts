import { expect, onTestFinished, test, vi } from "vitest";
import { editSeedMap } from "@/tests/support/editor";
import { createGate } from "@/tests/support/gate";
import { createPacedSnapshots } from "./pacing";

test("a task is drawn where it pauses and where it ends, and typing during it at once", async () => {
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
  expect(drawn).toEqual([]);
  vi.advanceTimersByTime(0);
  editor.set({ findQuery: "a" });
  expect(drawn).toEqual(["busy asked", "busy asked a"]);

  reply.open();
  await task;
  vi.advanceTimersByTime(0);
  expect(drawn.slice(2)).toEqual(["idle done a"]);
});
