import { textAdvance } from "@velmora/geometry";

// A word, or one character; either keeps the closing punctuation that may not begin a line.
const UNBREAKABLE =
  /[（《“‘]*(?:[!-~]+|\P{M}(?:\p{M}|\p{Emoji_Modifier}|\u200d.)*)[，。、；：！？）》”’…]*/gu;

/** Breaks a text into lines by the same estimate of widths that sized the topics. */
export function wrapText(text: string, size: number, width: number): string[] {
  return text.split("\n").flatMap((paragraph) => {
    const pieces = (paragraph.match(UNBREAKABLE) ?? []).flatMap((piece) =>
      textAdvance(piece, size) > width ? [...piece] : piece,
    );
    const lines: string[] = [];
    let line = "";
    for (const piece of pieces) {
      if (line && piece !== " " && textAdvance(line + piece, size) > width) {
        lines.push(line.trimEnd());
        line = "";
      }
      line += piece;
    }
    return [...lines, line.trimEnd()];
  });
}

/** At most `most` lines; the last one ends in an ellipsis when there was more. */
export function clampText(text: string, size: number, width: number, most = 1): string[] {
  const lines = wrapText(text, size, width);
  if (lines.length <= most) return lines;
  let last = "";
  for (const character of `${lines[most - 1]} ${lines[most]}`) {
    if (textAdvance(`${last}${character}…`, size) > width) break;
    last += character;
  }
  return [...lines.slice(0, most - 1), `${last.trimEnd()}…`];
}
