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

/** Turns false with `wanted`, and true again only after the frame in which `wanted` did. */
export function useShownAfterPaint(wanted: boolean): boolean {
  const [shown, setShown] = useState(wanted);
  if (shown && !wanted) setShown(false);
  useEffect(
    () => (wanted && !shown ? updateAfterPaint(() => setShown(true)) : undefined),
    [wanted, shown],
  );
  return shown && wanted;
}

export function ShownAfterPaint({ when, children }: { when: boolean; children: ReactNode }) {
  return useShownAfterPaint(when) ? children : null;
}
