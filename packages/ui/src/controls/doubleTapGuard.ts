import { createObservable } from "@velmora/format";
import { useLayoutEffect, useState } from "react";
import { touches } from "../theme/touches";

const DOUBLE_TAP_MS = 300;

const presses = createObservable(0);

/** Every control reports its presses: what they change may put another under the finger. */
export function reportPress(): void {
  presses.set(presses.get() + 1);
}

/**
 * The style that keeps the second tap of a double tap off a destructive control. It takes no
 * touches just after it has appeared, and just after any press.
 */
export function useDoubleTapGuard(destructive = false) {
  const [armed, setArmed] = useState(false);
  useLayoutEffect(() => {
    if (!destructive) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    function disarm() {
      if (timer) clearTimeout(timer);
      setArmed(false);
      timer = setTimeout(() => setArmed(true), DOUBLE_TAP_MS);
    }
    disarm();
    const unsubscribe = presses.subscribe(disarm);
    return () => {
      unsubscribe();
      if (timer) clearTimeout(timer);
    };
  }, [destructive]);
  return destructive && !armed ? touches.none : undefined;
}
