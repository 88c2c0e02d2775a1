import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { createFieldDrafts, type SaveText } from "./fieldDrafts";

/**
 * A field that saves by itself: when it is left, when it turns to another subject and when it goes
 * away. `save` must write to the subject of the render that made it.
 */
export function useFieldDraft(subject: string, stored: string, save: SaveText) {
  const [drafts] = useState(createFieldDrafts);
  const value =
    useSyncExternalStore(drafts.texts.subscribe, drafts.texts.get).get(subject) ?? stored;

  // Clean-ups run before the effects of the next render, so they still see the old subject's `save`.
  const latestSave = useRef(save);
  useEffect(() => {
    latestSave.current = save;
  });
  useEffect(() => () => void drafts.flush(subject, latestSave.current), [drafts, subject]);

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
