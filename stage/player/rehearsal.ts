/*
 * Counts the seconds of a rehearsal in an observable and formats them against an optional target
 * in minutes.
 */
import { createObservable } from "@velmora/format";
import { twoDigits } from "../scene/labels";

const STOPPED = { running: false, seconds: 0 };

/** The rehearsal's stopwatch. It is a store of its own, so that a tick redraws nothing else. */
export function createRehearsal() {
  const clock = createObservable(STOPPED);
  let ticker: ReturnType<typeof setInterval> | undefined;

  // The old interval is cleared before another starts, so two cannot count at once. Pausing keeps
  // the seconds, and a later `toggle` counts on from them.
  function setRunning(running: boolean) {
    if (ticker) clearInterval(ticker);
    const tick = () => clock.set({ running, seconds: clock.get().seconds + 1 });
    ticker = running ? setInterval(tick, 1000) : undefined;
    clock.set({ ...clock.get(), running });
  }

  return {
    get: clock.get,
    subscribe: clock.subscribe,
    toggle: () => setRunning(!clock.get().running),
    pause: () => setRunning(false),
    reset() {
      // The interval has to stop before the zeroing, or its next tick would count on and set
      // `running` again.
      setRunning(false);
      clock.set(STOPPED);
    },
  };
}

/**
 * Minutes are not folded into hours: 3661 seconds read 61:01. A target of 0 or null counts as
 * none, and reaching the target exactly is not yet over time.
 */
export function describeRehearsal(seconds: number, targetMinutes?: number | null) {
  const elapsed = `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
  return targetMinutes
    ? { text: `${elapsed}/${targetMinutes}:00`, overTime: seconds > targetMinutes * 60 }
    : { text: elapsed, overTime: false };
}
