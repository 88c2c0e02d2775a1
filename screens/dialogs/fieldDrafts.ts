import { createObservable } from "@velmora/format";

/** Resolves to false when the text was not stored and has to stay in the field. */
export type SaveText = (text: string) => Promise<boolean>;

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
    if (typedOn) return;
    if (saved) discard(subject);
    else unsent.add(subject);
  }

  /** Sends the draft, unless there is none or it is on its way. */
  async function flush(subject: string, save: SaveText) {
    const text = texts.get().get(subject);
    if (text !== undefined && unsent.has(subject)) await send(subject, text, save);
  }

  return { texts, type, send, flush, discard };
}
