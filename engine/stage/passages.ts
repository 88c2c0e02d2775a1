// Finding a topic's passage again in speaker notes that the author has gone on typing in.

/** So many words in a row are no coincidence. */
const TELLING_RUN = 6;
/** A shorter line, such as a title, is a name that the author may well use. */
const TELLING_LINE = 4;

export const joinNotes = (...passages: string[]) =>
  passages.filter((text) => text.trim()).join("\n\n");

/** On lines of its own, or else with the author's words behind it, before it, or around it. */
function findPassage(notes: string, passage: string): number | undefined {
  const framed = `\n${notes}\n`;
  const starts = [
    framed.indexOf(`\n${passage}\n`),
    framed.indexOf(`\n${passage}`),
    framed.indexOf(`${passage}\n`) - 1,
    passage.includes("\n") ? notes.indexOf(passage) : -1,
  ];
  return passage ? starts.find((start) => start >= 0) : undefined;
}

/** Undefined when the passage no longer stands there: the author has changed it. */
export function replacePassage(notes: string, passage: string, replacement: string) {
  const start = findPassage(notes, passage);
  if (start === undefined) return undefined;
  const [before, after] = [notes.slice(0, start), notes.slice(start + passage.length)];
  return replacement
    ? before + replacement + after
    : joinNotes(before.trimEnd(), after.trimStart());
}

/** A Chinese character counts as a word. */
const wordsOf = (text: string) => text.toLowerCase().match(/[a-z\d]+|[\p{L}\p{N}]/gu) ?? [];

function runsOf(words: string[], length: number): Set<string> {
  const count = Math.max(0, words.length - length + 1);
  return new Set(Array.from({ length: count }, (_, at) => words.slice(at, at + length).join(" ")));
}

function sharedRuns(a: string[], b: string[], length: number): number {
  const runs = runsOf(a, length);
  return [...runsOf(b, length)].filter((run) => runs.has(run)).length;
}

/**
 * Tells whether a line repeats one of the passage, or a long run of it. Where the passage itself has
 * been `reworded`, a line that is half alike is taken for what became of it.
 */
export function echoTest(passage: string, { reworded }: { reworded: boolean }) {
  const originals = passage
    .split("\n")
    .map(wordsOf)
    .filter((words) => words.length >= (reworded ? 1 : TELLING_LINE));
  return (line: string): boolean => {
    const words = wordsOf(line);
    return originals.some((original) => {
      if (sharedRuns(original, words, Math.min(original.length, TELLING_RUN)) > 0) return true;
      const pairs = Math.max(1, Math.min(original.length, words.length) - 1);
      return reworded && sharedRuns(original, words, 2) >= pairs / 2;
    });
  };
}
