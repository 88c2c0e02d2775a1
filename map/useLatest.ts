import { useLayoutEffect, useRef, useState } from "react";

/** A lasting function that gives the value last drawn, for handlers that must keep their identity. */
export function useLatest<T>(value: T): () => T {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  const [read] = useState(() => () => latest.current);
  return read;
}
