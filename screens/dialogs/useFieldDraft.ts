import { subscribeForeground } from "@velmora/platform/foreground";
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { createFieldDrafts, type OpenField, type SaveText } from "./fieldDrafts";

/**
 * A field that saves by itself: when it is left, turns to another subject or goes away, and when
 * the application does. `save` must write to the subject of the render that made it.
 */
export function useFieldDraft(
  subject: string,
  stored: string,
  save: SaveText,
  openFields?: Set<OpenField>,
) {
  const [drafts] = useState(createFieldDrafts);
  const value =
    useSyncExternalStore(drafts.texts.subscribe, drafts.texts.get).get(subject) ?? stored;

  // Clean-ups run before the effects of the next render, so they still see the old subject's `save`.
  const latestSave = useRef(save);
  useEffect(() => {
    latestSave.current = save;
  });
  useEffect(() => {
    const flush = () => drafts.flush(subject, latestSave.current);
    const field = { flush, hasUnsentText: () => drafts.isUnsent(subject) };
    openFields?.add(field);
    const unsubscribe = subscribeForeground((inForeground) => inForeground || flush());
    return () => {
      unsubscribe();
      openFields?.delete(field);
      void flush();
    };
  }, [drafts, subject, openFields]);

  return {
    input: {
      value,
      onChangeText: (text: string) => drafts.type(subject, text),
      onBlur: () => void drafts.flush(subject, save),
    },
    /** Sends the text shown, typed or not. */
    send: (through = save) => void drafts.send(subject, value, through),
    discard: () => drafts.discard(subject),
  };
}

export type FieldDraft = ReturnType<typeof useFieldDraft>;
