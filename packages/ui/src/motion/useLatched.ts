import { useLayoutEffect, useRef } from "react";

/** The value or, while there is none, the last one: content for something that is animating out. */
export function useLatched<T>(value: T | null | undefined): T | null {
  const last = useRef<T | null>(null);
  useLayoutEffect(() => {
    if (value) last.current = value;
  });
  return value ?? last.current;
}
