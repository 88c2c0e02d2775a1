// A field is typed in for a while and then sent whole. What others wrote meanwhile must stay.
import { diffTexts, type Splice } from "../crdt/textDiff";

/** A text as it left its field. */
export interface Typing {
  /** Names the topic and which of its texts it is. */
  place: string;
  /** What the field held before the first keystroke. */
  base: string;
  text: string;
}

/** The same words, or the beginning of them, were written on both sides. */
const covers = (one: Splice, other: Splice) =>
  one.start <= other.start && one.end >= other.end && one.text.includes(other.text);

/** `earlier` is what was last sent for that place. */
export function mergeTyping({ base, text }: Typing, stored: string, earlier?: Typing): string {
  // A field that stayed open, as it does after a failed write, goes on from what it sent.
  const start = earlier?.base === base && stored !== base ? earlier.text : base;
  if (stored === start) return text;

  const changesTo = (changed: string) => diffTexts(start, changed, () => false);
  const ours = changesTo(text);
  const theirs = changesTo(stored).filter((their) => !ours.some((our) => covers(our, their)));
  let [merged, at] = ["", 0];
  for (const splice of [...theirs, ...ours].sort((a, b) => a.start - b.start)) {
    merged += start.slice(at, splice.start) + splice.text;
    at = Math.max(at, splice.end);
  }
  return merged + start.slice(at);
}
