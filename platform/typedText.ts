import { useLayoutEffect, useState } from "react";

/**
 * What a field shows. A field that is given another text than the one just typed writes it over that,
 * which moves the caret and aborts a composition. But the owner of a field in an overlay answers one or
 * more commits late, so the typed text stays until then, and until a composition is over.
 */
export function useTypedText(value: string | undefined, composing = false) {
  const [typed, setTyped] = useState<{ text: string; over: string }>();
  const answered = typed?.over !== value;
  const kept = composing || !answered ? typed : undefined;
  if (typed && !kept) setTyped(undefined);

  useLayoutEffect(() => {
    if (!kept || composing) return;
    // Runs after every commit that follows from the change. An owner who still has the old text by
    // then has refused the new one.
    let awaited = true;
    void Promise.resolve().then(() => awaited && setTyped(undefined));
    return () => {
      awaited = false;
    };
  }, [kept, composing]);

  return {
    shown: kept?.text ?? value,
    noteTyped(text: string) {
      if (value !== undefined) setTyped({ text, over: value });
    },
  };
}
