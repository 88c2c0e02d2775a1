import type { ViewportProbeResult } from "./types";

/** What the UI thread has counted: frames, and the time stamps of the first and the last. */
export interface FrameCount {
  frames: number;
  first: number;
  last: number;
  onUIThread: boolean;
}

/** A frame callback on the UI thread. */
export interface FrameCounter {
  isRegistered(): boolean;
  setActive(active: boolean): void;
  /** Starts counting, and has the UI thread call back when it has. */
  arm(confirm: () => void): void;
  /** These two wait for the UI thread. */
  restart(): void;
  finish(): FrameCount;
}

const BLOCK_MS = 180;
const ARMING_TIMEOUT_MS = 3000;
const LEAST_FRAMES = 2;
const LEAST_ELAPSED_MS = 16;

export const NO_UI_THREAD: ViewportProbeResult = {
  uiFramesWhileJSBlocked: 0,
  uiElapsedMs: 0,
  jsBlockedMs: 0,
  workletRuntime: false,
  passed: false,
  note: "浏览器中没有独立的 UI 线程，无法检查",
};

function measure(counter: FrameCounter): ViewportProbeResult {
  counter.restart();
  const start = Date.now();
  let jsBlockedMs = 0;
  while (jsBlockedMs < BLOCK_MS) jsBlockedMs = Date.now() - start;
  const { frames, first, last, onUIThread } = counter.finish();
  return {
    uiFramesWhileJSBlocked: frames,
    uiElapsedMs: last - first,
    jsBlockedMs,
    workletRuntime: onUIThread,
    passed: onUIThread && frames >= LEAST_FRAMES && last - first >= LEAST_ELAPSED_MS,
  };
}

/** Checks that the UI thread keeps drawing while the script thread is blocked. */
export function createUIThreadProbe(counter: FrameCounter) {
  let mounted = true;
  let running = false;
  let waiter: (() => void) | undefined;

  const resolveProbeReady = () => waiter?.();
  const armed = () =>
    new Promise<void>((resolve, reject) => {
      const fail = () => reject(new Error("UI runtime probe did not initialize."));
      const timer = setTimeout(fail, ARMING_TIMEOUT_MS);
      waiter = () => {
        clearTimeout(timer);
        resolve();
      };
      counter.arm(resolveProbeReady);
    });

  return {
    async run(): Promise<ViewportProbeResult> {
      if (running) throw new Error("A viewport probe is already running.");
      if (!counter.isRegistered()) {
        throw new Error("Viewport frame registry is not ready for a probe.");
      }
      running = true;
      try {
        counter.setActive(true);
        await armed();
        if (!mounted) throw new Error("Viewport unmounted before UI runtime probe.");
        return measure(counter);
      } finally {
        waiter = undefined;
        running = false;
        if (mounted) counter.setActive(false);
      }
    },
    /** Returns the function to call at unmount. */
    mount() {
      mounted = true;
      return () => {
        mounted = false;
        resolveProbeReady();
      };
    },
  };
}
