import { subscribeForeground } from "@velmora/platform/foreground";
import { useEffect, useRef, useSyncExternalStore } from "react";
import type { FieldDrafts, FieldTarget, SaveText } from "./fieldDrafts";

/**
 * A field that saves by itself: when it is left, turns to another subject or goes away, and when
 * the application does. `save` must write to the subject of the render that made it.
 */
export function useFieldDraft(
  drafts: FieldDrafts,
  { kind, id }: FieldTarget,
  stored: string,
  save: SaveText,
) {
  const target = { kind, id };
  const value = useSyncExternalStore(drafts.subscribeTexts, () => drafts.textOf(target)) ?? stored;

  // Clean-ups run before the effects of the next render, so they still see the old subject's `save`.
  const latestSave = useRef(save);
  useEffect(() => {
    latestSave.current = save;
  });
  useEffect(() => {
    const save: SaveText = (text, base) => latestSave.current(text, base);
    const field = { kind, id, save };
    const close = drafts.open(field);
    const unsubscribe = subscribeForeground((inForeground) => inForeground || drafts.flush(field));
    return () => {
      unsubscribe();
      close();
    };
  }, [drafts, kind, id]);

  return {
    input: {
      value,
      onChangeText: (text: string) => drafts.type(target, text, stored),
      onBlur: () => void drafts.flush({ ...target, save }),
    },
    /** Sends the text shown, typed or not. */
    send: (through = save) => void drafts.send({ ...target, text: value, base: stored }, through),
    discard: () => drafts.discard(target),
  };
}

export type FieldDraft = ReturnType<typeof useFieldDraft>;
