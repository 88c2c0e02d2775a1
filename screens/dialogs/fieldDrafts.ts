import { createObservable } from "@velmora/format";

/** Resolves to false when the text was not stored and has to stay in the field. */
export type SaveText = (text: string) => Promise<boolean>;

/** A field on screen, as its host sees it: to be saved before its subject goes out of reach. */
export interface OpenField {
  hasUnsentText(): boolean;
  flush(): Promise<boolean>;
}

/**
 * The text typed into a field and not yet stored, by what it was typed for. A field without a
 * draft shows the stored text, so it follows undo and collaborators and has nothing to write back.
 */
export function createFieldDrafts() {
  const texts = createObservable<ReadonlyMap<string, string>>(new Map());
  const unsent = new Set<string>();

  function discard(subject: string) {
    unsent.delete(subject);
    texts.set(new Map([...texts.get()].filter(([key]) => key !== subject)));
  }

  function type(subject: string, text: string) {
    unsent.add(subject);
    texts.set(new Map(texts.get()).set(subject, text));
  }

  async function send(subject: string, text: string, save: SaveText) {
    unsent.delete(subject);
    const saved = await save(text);
    const typedOn = unsent.has(subject) || texts.get().get(subject) !== text;
    if (!typedOn && saved) discard(subject);
    else if (!typedOn) unsent.add(subject);
    return saved;
  }

  /** Sends the draft, unless there is none or it is on its way. */
  async function flush(subject: string, save: SaveText) {
    const text = texts.get().get(subject);
    return text === undefined || !unsent.has(subject) || send(subject, text, save);
  }

  return { texts, isUnsent: (subject: string) => unsent.has(subject), type, send, flush, discard };
}
