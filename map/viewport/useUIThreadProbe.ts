/*
 * Feeds the UI thread probe from a real frame callback, and gives a component one function that
 * runs it. The count lives in a shared value that both threads reach: arming fills it, the
 * callback adds to it on each frame, and finishing empties it. While it is null, frames go by
 * uncounted.
 */
import { hasUIThread } from "@velmora/platform/mapSurface";
import { useCallback, useEffect, useState } from "react";
import {
  type FrameCallback,
  type FrameInfo,
  type SharedValue,
  useFrameCallback,
  useSharedValue,
} from "react-native-reanimated";
import { isUIRuntime, runOnUISync, scheduleOnRN, scheduleOnUI } from "react-native-worklets";
import type { ViewportProbeResult } from "./types";
import {
  createUIThreadProbe,
  type FrameCount,
  type FrameCounter,
  NO_UI_THREAD,
} from "./uiThreadProbe";

/** Null while no probe is counting. */
type Count = SharedValue<FrameCount | null>;

const NO_FRAMES: FrameCount = { frames: 0, first: 0, last: 0, onUIThread: false };

function restart(count: Count): void {
  "worklet";
  count.set(NO_FRAMES);
}

function arm(count: Count, confirm: () => void): void {
  "worklet";
  // Counting begins before the script thread hears of it; the probe's own restart then discards
  // the frames that passed in between.
  restart(count);
  scheduleOnRN(confirm);
}

function finish(count: Count): FrameCount {
  "worklet";
  const counted = count.get() ?? NO_FRAMES;
  count.set(null);
  return counted;
}

function frameCounter(count: Count, callback: FrameCallback): FrameCounter {
  return {
    isRegistered: () => callback.callbackId >= 0,
    setActive: callback.setActive,
    arm: (confirm) => scheduleOnUI(arm, count, confirm),
    // Both synchronous calls make the script thread wait, so the zeroing is done before the
    // blocking starts and the count is read after it ends.
    restart: () => runOnUISync(restart, count),
    finish: () => runOnUISync(finish, count),
  };
}

export function useUIThreadProbe(): () => Promise<ViewportProbeResult> {
  const count = useSharedValue<FrameCount | null>(null);
  const countFrame = useCallback(
    ({ timestamp }: FrameInfo) => {
      "worklet";
      const before = count.get();
      if (!before) return;
      // Frames at 1000 and 1016 give a count of 2 and 16 ms elapsed, just enough to pass.
      const first = before.frames === 0 ? timestamp : before.first;
      count.set({ frames: before.frames + 1, first, last: timestamp, onUIThread: isUIRuntime() });
    },
    [count],
  );
  const callback = useFrameCallback(countFrame, false);
  // Kept for the component's life, since the probe holds its own running and mounted flags.
  const [probe] = useState(() => createUIThreadProbe(frameCounter(count, callback)));
  useEffect(() => probe.mount(), [probe]);
  return useCallback(async () => (hasUIThread ? probe.run() : NO_UI_THREAD), [probe]);
}
