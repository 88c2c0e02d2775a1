/*
 * Drives a tap gate through taps, touches, gestures and drags, and checks which presses it lets
 * through. The gate reads `now`, a number that each test moves by hand. Only the delayed map move
 * also needs fake timers.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createTapGate, type TapGate } from "./tapGate";

let now: number;
let gate: TapGate;

beforeEach(() => {
  now = 1000;
  gate = createTapGate(() => now);
});

test("a double tap is two quick taps on one topic with no gesture between them", () => {
  const tapAfter = (ms: number, id: string) => {
    now += ms;
    return gate.isSecondTap(id);
  };
  // The second tap comes 359 ms after the first, under the 360 limit, and clears the noted tap.
  // The third, 1 ms later, therefore starts afresh and yields false.
  expect([tapAfter(0, "a"), tapAfter(359, "a"), tapAfter(1, "a")]).toEqual([false, true, false]);
  expect([tapAfter(360, "a"), tapAfter(1, "b")]).toEqual([false, false]);
  gate.gestureStarted();
  expect(tapAfter(1, "b")).toBe(false);
});

test.each([
  { next: "nothing else", follow: () => {}, moves: 1 },
  { next: "a second tap", follow: () => gate.isSecondTap("a"), moves: 0 },
  { next: "a gesture", follow: () => gate.gestureStarted(), moves: 0 },
])("after a tap and $next the map moves $moves times", ({ follow, moves }) => {
  // `now` stays at 1000, so `afterTap` waits the full 360 ms on the fake timer: nothing at 359,
  // the outcome at 360.
  vi.useFakeTimers();
  const move = vi.fn();
  gate.isSecondTap("a");
  gate.afterTap(move);
  vi.advanceTimersByTime(359);
  expect(move).not.toHaveBeenCalled();
  follow();
  vi.advanceTimersByTime(1);
  expect(move).toHaveBeenCalledTimes(moves);
  vi.useRealTimers();
});

test("the release of a pan is no tap, but the next touch is, even while the map coasts", () => {
  gate.gestureStarted();
  now += 5000;
  expect([gate.allowsTap(), gate.allowsLongPress()]).toEqual([false, false]);
  gate.touchStarted(1);
  expect(gate.allowsTap()).toBe(true);
});

test("after a pan, a press without a touch, as a screen reader makes it, only has to wait", () => {
  gate.gestureStarted();
  gate.cameraRested();
  expect(gate.allowsTap()).toBe(false);
  now += 260;
  expect(gate.allowsTap()).toBe(true);
});

test("nothing counts while a second finger is down", () => {
  gate.touchStarted(2);
  expect([gate.allowsTap(), gate.allowsLongPress()]).toEqual([false, false]);
  gate.touchesEnded();
  expect([gate.allowsTap(), gate.allowsLongPress()]).toEqual([true, true]);
});

test("a drop holds taps back for a moment, and a cancelled drag does not", () => {
  gate.dragStarted();
  gate.dragEnded(false);
  expect([gate.allowsTap(), gate.allowsLongPress()]).toEqual([true, false]);
  // Taps now wait until 1260 and long presses until 1080, so at 1259 they differ. A fresh touch
  // ends only the gesture's wait, not the drop's.
  gate.dragEnded(true);
  now += 259;
  gate.touchStarted(1);
  expect([gate.allowsTap(), gate.allowsLongPress()]).toEqual([false, true]);
});
