import {
  FORMULA_MARGIN,
  flattenInlineSegments,
  type InlineSegment,
  parseMarkdownInline,
  splitIntoLines,
  type TextSegment,
} from "@velmora/markdown";
import { cleanText } from "../files/text";
import { advanceOf, CHARACTER } from "./advance";
import { ALIGNMENT, MIDDLE_HEIGHT, type TextFace, type TextShape } from "./drawing";
import { type Formula, typesetFormula } from "./formula";
import { type Breakable, clingsToPrevious, fillLines, wordsOf } from "./wrap";

// Text with inline marks and formulas, broken into lines. Every picture and page is set with it.

export interface TextLook extends TextFace {
  size: number;
  lineHeight: number;
  color: string;
  align?: TextShape["align"];
  strike?: boolean;
  linkColor?: string;
  /** Formulas are set as they are on a line of their own. */
  display?: boolean;
  /** The room, in font sizes, that the reader will add between Chinese and Latin text. */
  scriptGap?: number;
}

interface RunStyle extends TextFace {
  size: number;
  color: string;
  strike?: boolean;
  /** Inline code lies on a wash. */
  washed?: boolean;
  href?: string;
}

/** A stretch of one line that is drawn in one way. */
export interface Run {
  text: string;
  /** Drawn in place of the text. */
  formula?: Formula;
  style: RunStyle;
  x: number;
  width: number;
}

export interface Line {
  runs: Run[];
  top: number;
  baseline: number;
  height: number;
}

/** Places are measured from the top left of the room that the text was given. */
export interface RichText {
  segments: InlineSegment[];
  lines: Line[];
  look: TextLook;
  width: number;
  height: number;
  /** The width of the longest line. */
  reach: number;
}

const SOURCE_SCALE = 0.86;

export const plainText = (value: string): InlineSegment[] => [{ kind: "text", value, marks: {} }];

export const titleText = (title: string) => flattenInlineSegments(parseMarkdownInline(title));

export function styleOf({ marks, code, placeholder }: TextSegment, look: TextLook): RunStyle {
  return {
    size: look.size,
    color: (marks.href && look.linkColor) || look.color,
    bold: marks.bold || look.bold,
    italic: marks.italic || placeholder || look.italic,
    mono: code || look.mono,
    strike: marks.strike || look.strike,
    washed: code,
    href: marks.href,
  };
}

type Piece = Omit<Run, "x">;

/** Pieces that stay on one line, if any line can hold them. */
interface Word extends Breakable<Word> {
  pieces: Piece[];
}

const textPiece = (text: string, style: RunStyle): Piece => ({
  text,
  style,
  width: advanceOf(text, style.size, style),
});

function textPieces(text: string, style: RunStyle): Piece[] {
  const spaced = cleanText(text).replaceAll("\t", "    ").replaceAll("\n", " ");
  return wordsOf(spaced).map((word) => textPiece(word, style));
}

/** A formula shrinks to the room. One that cannot be typeset is shown as its source. */
function formulaPieces(tex: string, look: TextLook, room: number): Piece[] {
  const { color, strike } = look;
  const formula = typesetFormula(tex, look.display);
  if (!formula)
    return textPieces(tex, { color, strike, size: look.size * SOURCE_SCALE, mono: true });
  const size = Math.min(look.size, Math.max(1, room - 2 * FORMULA_MARGIN) / formula.width);
  const width = formula.width * size + 2 * FORMULA_MARGIN;
  return [{ text: tex, formula, style: { color, strike, size }, width }];
}

function withScriptGaps(pieces: Piece[], gap: number): Piece[] {
  let wasLatin: boolean | undefined;
  return pieces.map((piece) => {
    let { width } = piece;
    if (piece.formula) wasLatin = undefined;
    for (const character of piece.formula ? "" : piece.text.replaceAll(" ", "")) {
      const isLatin = character < "\u2e80";
      if (wasLatin === !isLatin) width += gap * piece.style.size;
      wasLatin = isLatin;
    }
    return { ...piece, width };
  });
}

const wordOf = (pieces: Piece[]): Word => ({
  pieces,
  width: pieces.reduce((sum, { width }) => sum + width, 0),
  isSpace: pieces.every(({ text }) => text === " "),
});

function charactersOf(piece: Piece): Piece[] {
  if (piece.formula) return [piece];
  return (piece.text.match(CHARACTER) ?? []).map((text) => textPiece(text, piece.style));
}

function wordsIn(pieces: Piece[]): Word[] {
  const groups: Piece[][] = [];
  pieces.forEach((piece, index) => {
    const previous = pieces[index - 1];
    // The spaces that pad inline code stay with it.
    const pads = piece.style.washed && previous?.style === piece.style;
    const isPadding =
      pads &&
      (pieces[index - 2]?.style !== piece.style || pieces[index + 1]?.style !== piece.style);
    const clings = !piece.formula && previous?.text !== " " && clingsToPrevious(piece.text);
    if (previous && (isPadding || clings)) groups.at(-1)?.push(piece);
    else groups.push([piece]);
  });
  return groups.map((group) => ({
    ...wordOf(group),
    split: () => group.flatMap(charactersOf).map((piece) => wordOf([piece])),
  }));
}

function runsOf(words: Word[], look: TextLook, room: number): Run[] {
  const shown = [...words];
  while (shown.at(-1)?.isSpace) shown.pop();
  const pieces = shown.flatMap((word) => word.pieces);
  const spare = Number.isFinite(room) ? room - wordOf(pieces).width : 0;
  const runs: Run[] = [];
  let x = ALIGNMENT[look.align ?? "left"] * spare;
  for (const piece of pieces) {
    const last = runs.at(-1);
    if (last?.style === piece.style) {
      last.text += piece.text;
      last.width += piece.width;
    } else runs.push({ ...piece, x });
    x += piece.width;
  }
  return runs;
}

/** A line is as high as the look says, or as its formulas need. */
function lineOf(runs: Run[], top: number, { size, lineHeight }: TextLook): Line {
  let above = lineHeight / 2 + size * MIDDLE_HEIGHT;
  let below = lineHeight - above;
  for (const { formula, style } of runs) {
    if (!formula) continue;
    above = Math.max(above, formula.ascent * style.size + 1);
    below = Math.max(below, formula.descent * style.size + 1);
  }
  return { runs, top, baseline: top + above, height: above + below };
}

export function layOutText(segments: InlineSegment[], look: TextLook, width: number): RichText {
  const text: RichText = { segments, lines: [], look, width, height: 0, reach: 0 };
  for (const paragraph of splitIntoLines(segments)) {
    const pieces = paragraph.flatMap((segment) =>
      segment.kind === "math"
        ? formulaPieces(segment.tex, { ...look, strike: segment.strike || look.strike }, width)
        : textPieces(segment.value, styleOf(segment, look)),
    );
    const spaced = look.scriptGap ? withScriptGaps(pieces, look.scriptGap) : pieces;
    for (const words of fillLines(wordsIn(spaced), width)) {
      const line = lineOf(runsOf(words, look, width), text.height, look);
      text.lines.push(line);
      text.height += line.height;
      text.reach = Math.max(text.reach, wordOf(line.runs).width);
    }
  }
  return text;
}
