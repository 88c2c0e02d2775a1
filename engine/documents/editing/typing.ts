// A field is typed in for a while and then sent whole. What others wrote meanwhile must stay.
import { type Fields, textOf } from "../crdt/fields";
import { readSpeakerNote } from "../crdt/privacy";
import type { ItemKey, Replica } from "../crdt/Replica";
import { mergeTexts } from "../crdt/textMerge";

const TEXTS = {
  title: ({ title }: Fields) => textOf(title),
  note: ({ note }: Fields) => textOf(note),
  speakerNote: readSpeakerNote,
};
export type TextName = keyof typeof TEXTS;

/** A text as it left its field. */
export interface Typing {
  key: ItemKey;
  name: TextName;
  /** What the field held before the first keystroke. */
  base: string;
  text: string;
}

const isSamePlace = (one: Typing, other: Typing) =>
  one.key === other.key && one.name === other.name;

const storedText = (replica: Replica, { key, name }: Typing) => TEXTS[name](replica.fields(key));

/** `sent` is what fields that may still be open have sent before. */
export function mergeTyping(typing: Typing, replica: Replica, sent: readonly Typing[]): string {
  const { base, text } = typing;
  // A field that stayed open, as it does after a failed write, goes on from what it sent.
  const earlier = sent.find((one) => isSamePlace(one, typing) && one.base === base);
  return mergeTexts(earlier?.text ?? base, storedText(replica, typing), text);
}

/** More fields than this are never open at once. */
const MAX_OPEN = 8;

export function afterTyping(sent: readonly Typing[], typing: Typing | undefined) {
  if (!typing) return sent;
  return [...sent.filter((one) => !isSamePlace(one, typing)), typing].slice(-MAX_OPEN);
}

/** Once a text reads as before the typing again, a field that begins with that may be a new one. */
export function withoutReverted(sent: readonly Typing[], replica: Replica): readonly Typing[] {
  return sent.filter((typing) => storedText(replica, typing) !== typing.base);
}
