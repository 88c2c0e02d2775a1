/*
 * Holds form values in state and merges each patch into the latest ones, so successive calls add
 * up.
 */
import { useState } from "react";

export interface Form<Values> {
  values: Values;
  set: (patch: Partial<Values>) => void;
}

export function useForm<Values extends object>(initial: Values): Form<Values> {
  const [values, setValues] = useState(initial);
  return { values, set: (patch) => setValues((current) => ({ ...current, ...patch })) };
}
