import { advanceOf, CHARACTER } from "./advance";

const OPENING = "(（《“‘";
const CLOSING = "，。、；：！？）》”’…";
// Of the alphabets whose words stand apart, with the marks that are written over a letter or a digit.
const LETTER = "[!-,.-~À-ÖØ-öø-\\u0dff\\u10a0-\\u10ff\\u1d00-\\u1fff\\u200c\\p{M}]";
// A word up to its hyphen, or one character; either keeps the punctuation that clings to it.
const UNBREAKABLE = new RegExp(
  `[${OPENING}]*(?:-*${LETTER}+(?:’${LETTER}+)*-*|${CHARACTER.source})[${CLOSING}]*`,
  "gu",
);
const CLINGING = new RegExp(`^[${CLOSING},.;:!?)]`);

/** The pieces of a text between which a line may break. */
export const wordsOf = (text: string): string[] => text.match(UNBREAKABLE) ?? [];

/** Whether a text begins with what may not begin a line. */
export const clingsToPrevious = (text: string) => CLINGING.test(text);

export interface Breakable<Piece> {
  width: number;
  /** It may hang over the end of a line. */
  isSpace?: boolean;
  /** What it falls into when it is wider than a whole line. */
  split?(): Piece[];
}

/** Fills lines as a browser does: a word that is too long starts a line, and then breaks anywhere. */
export function fillLines<Piece extends Breakable<Piece>>(pieces: Piece[], room: number) {
  let line: Piece[] = [];
  const lines = [line];
  let used = 0;
  function add(piece: Piece): void {
    // Sums of widths are not exact, and a piece may have been scaled to the room.
    const overflows = (taken: number) => taken + piece.width > room + 0.01;
    if (line.length > 0 && !piece.isSpace && overflows(used)) {
      [line, used] = [[], 0];
      lines.push(line);
    }
    if (piece.split && overflows(0)) piece.split().forEach(add);
    else {
      line.push(piece);
      used += piece.width;
    }
  }
  pieces.forEach(add);
  return lines;
}

interface Word extends Breakable<Word> {
  text: string;
}

function wrapText(text: string, size: number, width: number): string[] {
  const measured = (word: string): Word => ({
    text: word,
    width: advanceOf(word, size),
    isSpace: word === " ",
  });
  return text.split("\n").flatMap((paragraph) => {
    const words = wordsOf(paragraph).map((word) => ({
      ...measured(word),
      split: () => (word.match(CHARACTER) ?? []).map(measured),
    }));
    return fillLines<Word>(words, width).map((line) => line.map((word) => word.text).join(""));
  });
}

/** At most `most` lines of plain text; the last one ends in an ellipsis when there was more. */
export function clampText(text: string, size: number, width: number, most = 1): string[] {
  const lines = wrapText(text, size, width).map((line) => line.trimEnd());
  if (lines.length <= most) return lines;
  let last = "";
  for (const character of `${lines[most - 1]} ${lines[most]}`) {
    if (advanceOf(`${last}${character}…`, size) > width) break;
    last += character;
  }
  return [...lines.slice(0, most - 1), `${last.trimEnd()}…`];
}
