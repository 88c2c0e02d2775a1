/*
 * Drives a mirror through two listening periods with a fake system whose publish functions are
 * kept for late calls.
 */
import { expect, test, vi } from "vitest";
import { createMirror } from "./mirror";

test("watches the system only while listened to, and drops an answer meant for earlier listeners", () => {
  const answers: ((value: string) => void)[] = [];
  const stop = vi.fn();
  const mirror = createMirror<string>({
    idle: "idle",
    watch: (publish) => {
      answers.push(publish);
      return stop;
    },
  });
  const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()];

  const leave = mirror.subscribe(first);
  answers[0]?.("early");
  leave();
  expect(stop).toHaveBeenCalledOnce();
  expect(mirror.get()).toBe("idle");

  mirror.subscribe(second);
  // This publish belongs to the first watch, which has ended, so the second listener must not hear
  // it.
  answers[0]?.("stale");
  answers[1]?.("fresh");
  mirror.subscribe(third);
  expect([first, second, third].map(({ mock }) => mock.calls.flat())).toEqual([
    ["early"],
    ["fresh"],
    ["fresh"],
  ]);
  // The third listener joined an existing watch and started none.
  expect(answers).toHaveLength(2);
});
