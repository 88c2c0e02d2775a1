// The parser's time grows with the square of some texts. So a long note is read in parts, each of
// which ends where its last block does.

/** A part of a note, and whether its first paragraph goes on from the last one of the part before. */
interface Part {
  start: number;
  end: number;
  continues: boolean;
}

/** A part is no shorter, so that an ordinary note is read at once. */
const LEAST = 1000;
/** A paragraph that is longer goes on in a further part. */
const MOST = 2000;

const FENCE = /^ {0,3}(`{3,}(?=[^`]*$)|~{3,}|\${2,}(?=[^$]*$))/;
const ITEM = /^[ \t]*(?:[-*+]|\d{1,9}[.)])(?:[ \t]|$)/;
const HEADING = /^#{1,6}[ \t]/;
const RULE = /^(?:-{3,}|={3,})[ \t]*$/;
const PROSE = /^[^\s>|#=`~$-][^|]*$/;
const SENTENCE_END = /[。！？；!?;.](?=\s*\p{L})|(?=\s\p{L})/gu;

const holdsWholeMarks = (text: string) =>
  ["**", "`", "$"].every((sign) => text.split(sign).length % 2 === 1);

/** Where a very long line is cut: after a sentence, outside its marks, and after a word if need be. */
function cutsIn(line: string): number[] {
  const cuts: number[] = [];
  let from = 0;
  for (const { index, 0: end } of line.length > MOST ? line.matchAll(SENTENCE_END) : []) {
    const at = index + end.length;
    const isGood = at - from >= MOST && end && holdsWholeMarks(line.slice(from, at));
    if (!isGood && at - from < 2 * MOST) continue;
    cuts.push(at);
    from = at;
  }
  return cuts;
}

export function splitNote(text: string): Part[] {
  const parts: Part[] = [];
  let start = 0;
  let continues = false;
  const cut = (at: number, nextContinues = false) => {
    parts.push({ start, end: at, continues });
    start = at;
    continues = nextContinues;
  };

  let fence: string | undefined;
  let inList = false;
  let before = "";
  let at = 0;
  for (const line of text.length > LEAST || text.includes("$$") ? text.split("\n") : []) {
    const end = at + line.length + 1;
    if (fence) {
      const isClosed = line.trimStart().startsWith(fence) && !line.trim().slice(fence.length);
      // The parser would go on after a formula that ends with its last line, as in "+b$$".
      const isFormulaEnd = !isClosed && fence === "$$" && line.trimEnd().endsWith("$$");
      if (isClosed || isFormulaEnd) fence = undefined;
      if (isFormulaEnd && end < text.length) cut(end);
    } else {
      const isItem = ITEM.test(line);
      const isFlush = /^\S/.test(line) && !isItem;
      const startsBlock = HEADING.test(line) || FENCE.test(line);
      const isApart = startsBlock || !before.trim() || RULE.test(before) || HEADING.test(before);
      inList = isItem || (inList && !(isFlush && isApart));
      const isProse = !inList && PROSE.test(before) && PROSE.test(line);
      if (isFlush && isApart && at - start >= LEAST) cut(at);
      else if (isProse && at - start >= MOST) cut(at, true);
      if (!inList) for (const place of cutsIn(line)) cut(at + place, true);
      // Inside a list, a fence ends with the list at the latest.
      if (!inList) fence = FENCE.exec(line)?.[1];
    }
    before = line;
    at = end;
  }
  cut(text.length);
  return parts;
}
