// For what must not keep an edit from being painted.
import { type ReactNode, startTransition, useEffect, useState } from "react";

const SETTLING_MS = 250;

/** Returns the function that calls it off. */
export function updateAfterPaint(update: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  // An animation frame comes before the painting, and a timer that is set in it comes after.
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(() => startTransition(update));
  });
  return () => {
    cancelAnimationFrame(frame);
    if (timer) clearTimeout(timer);
  };
}

/** The value as it was when it last held still, for what is costly to draw and may lag behind. */
export function useSettled<T>(value: T): T {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    if (Object.is(value, settled)) return;
    const timer = setTimeout(() => startTransition(() => setSettled(value)), SETTLING_MS);
    return () => clearTimeout(timer);
  }, [value, settled]);
  return settled;
}

/** Goes at once, and comes only after the frame in which it was asked for. */
export function ShownAfterPaint({ when, children }: { when: boolean; children: ReactNode }) {
  const [shown, setShown] = useState(when);
  if (shown && !when) setShown(false);
  useEffect(
    () => (when && !shown ? updateAfterPaint(() => setShown(true)) : undefined),
    [when, shown],
  );
  return shown && when ? children : null;
}
