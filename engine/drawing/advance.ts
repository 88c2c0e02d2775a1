import type { TextFace } from "./drawing";

/** The export font's advances from the space to the tilde, in thousandths of its size. */
const ASCII = [
  224, 323, 474, 555, 555, 921, 680, 278, 338, 338, 467, 555, 278, 347, 278, 392, 555, 555, 555,
  555, 555, 555, 555, 555, 555, 555, 278, 278, 555, 555, 555, 474, 946, 608, 657, 638, 688, 589,
  552, 689, 728, 293, 535, 646, 543, 812, 723, 742, 633, 742, 635, 596, 599, 721, 575, 878, 573,
  531, 603, 338, 392, 338, 555, 559, 606, 563, 618, 510, 620, 554, 325, 564, 607, 275, 275, 552,
  284, 926, 610, 606, 620, 620, 388, 468, 377, 607, 521, 802, 498, 521, 475, 338, 270, 338, 555,
];
const MONO = 0.6;
const BOLD_WIDENING = 1.04;
const OTHER_LETTER = 0.6;
const EMOJI_WIDTH = 1.25;

export const EMOJI = /\p{Emoji_Presentation}|\ufe0f|\u200d/u;
/** A character with the marks, skin tones and joined characters that are drawn as one with it. */
export const CHARACTER = /\P{M}(?:\p{M}|\p{Emoji_Modifier}|\u200d.)*/gu;
/** The alphabets. What follows them in Unicode is mostly square. */
const NARROW = /^[\0-\u10ff\u1d00-\u1fff\u2070-\u209f](?<![·×÷±°])/;

const RIGHT_TO_LEFT = "[\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc]";
const STARTS_RIGHT = new RegExp(`^\\P{L}*${RIGHT_TO_LEFT}`, "u");
/** Such a text is drawn in one piece, since its words do not follow each other from the left. */
export const RIGHT_TO_LEFT_LETTER = new RegExp(RIGHT_TO_LEFT);
/** As the screen does, by the first letter. */
export const directionOf = (text: string) => (STARTS_RIGHT.test(text) ? "rtl" : "ltr");

function characterAdvance(character: string, { bold, mono }: TextFace): number {
  if ((character > "~" || character.length > 1) && EMOJI.test(character)) return EMOJI_WIDTH;
  const ascii = ASCII[character.charCodeAt(0) - 0x20];
  if (ascii === undefined && !NARROW.test(character)) return 1;
  if (mono) return MONO;
  return (ascii ? ascii / 1000 : OTHER_LETTER) * (bold ? BOLD_WIDENING : 1);
}

/**
 * Quotation marks and apostrophes in Latin text, which the export font draws as wide as a Chinese
 * character. A text that is split by them has them as every second part.
 */
export const LATIN_QUOTES = /([‘“]+(?=[!-~])|(?<=[!-~])[’”]+)/g;

const measuredAs = (quotes: string) => quotes.replace(/[‘’]/g, "'").replace(/[“”]/g, '"');

/** The width of a line of text. It needs no font: SVG and PPTX are written without one. */
export function advanceOf(text: string, size: number, face: TextFace = {}): number {
  const characters = text.replace(LATIN_QUOTES, measuredAs).match(CHARACTER) ?? [];
  return size * characters.reduce((sum, character) => sum + characterAdvance(character, face), 0);
}
