import { isInForeground, subscribeForeground } from "@velmora/platform/foreground";

export interface Deadline {
  cancel(): void;
}

/**
 * How long we wait for an answer. Only time in the foreground counts: while Android pauses the
 * activity, which a picker or the share sheet does too, it holds back timers and the web view, and
 * on return an ordinary timer would fire before anybody had the chance to answer.
 */
export function startDeadline(ms: number, onExpired: () => void): Deadline {
  let remainingMs = ms;
  let running: { since: number; timer: ReturnType<typeof setTimeout> } | undefined;

  function follow(inForeground: boolean) {
    if (inForeground) {
      running ??= { since: Date.now(), timer: setTimeout(expire, Math.max(0, remainingMs)) };
    } else if (running) {
      clearTimeout(running.timer);
      remainingMs -= Date.now() - running.since;
      running = undefined;
    }
  }

  function cancel() {
    unsubscribe();
    follow(false);
  }

  function expire() {
    cancel();
    onExpired();
  }

  const unsubscribe = subscribeForeground(follow);
  follow(isInForeground());
  return { cancel };
}
