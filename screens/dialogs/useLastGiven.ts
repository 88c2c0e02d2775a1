import { useState } from "react";

/** The value, or the last one there was: a sheet keeps its content while it closes. */
export function useLastGiven<Value>(value: Value | null | undefined): Value | undefined {
  const [last, setLast] = useState(value ?? undefined);
  if (value != null && value !== last) setLast(value);
  return value ?? last;
}
