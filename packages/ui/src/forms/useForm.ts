import { useCallback, useState } from "react";

export interface Form<Values> {
  values: Values;
  set: (patch: Partial<Values>) => void;
}

/**
 * Values that change a few at a time. With a `subject`, such as a document's id, they start anew
 * when it changes, and a late `set` that was meant for the former subject does nothing.
 */
export function useForm<Values extends object>(initial: Values, subject = ""): Form<Values> {
  const [held, setHeld] = useState({ subject, values: initial });
  if (held.subject !== subject) setHeld({ subject, values: initial });
  const set = useCallback(
    (patch: Partial<Values>) =>
      setHeld((now) =>
        now.subject === subject ? { subject, values: { ...now.values, ...patch } } : now,
      ),
    [subject],
  );
  return { values: held.values, set };
}
