import type { MarkdownInline } from "@velmora/markdown";
import { renderMobileLatexSvg } from "./formulaCache";
import { formulaSize } from "./formulaSize";
import { flattenInlineSegments, splitIntoLines } from "./inlineSegments";

export const CELL_FONT_SIZE = 13;
export const CELL_PADDING = 10;
const MIN_WIDTH = 96;
const MAX_WIDTH = 200;

function textWidth(text: string): number {
  const narrow = text.replace(/[^ -~]/g, "").length;
  return (text.length - narrow * 0.38) * CELL_FONT_SIZE;
}

function formulaWidth(tex: string): number {
  const formula = renderMobileLatexSvg(tex, false);
  return formula?.svg ? formulaSize(formula, CELL_FONT_SIZE).width + 4 : textWidth(tex);
}

function cellWidth(cell: MarkdownInline[]): number {
  const lineWidths = splitIntoLines(flattenInlineSegments(cell)).map((line) =>
    line.reduce(
      (sum, piece) =>
        sum + (piece.kind === "math" ? formulaWidth(piece.tex) : textWidth(piece.value)),
      0,
    ),
  );
  return Math.ceil(Math.max(...lineWidths)) + 2 * CELL_PADDING + 2;
}

/** Rows are laid out one by one, so their columns line up only when given the same widths. */
export function columnWidths(rows: MarkdownInline[][][]): number[] {
  const widths: number[] = [];
  for (const cells of rows) {
    cells.forEach((cell, column) => {
      widths[column] = Math.min(MAX_WIDTH, Math.max(widths[column] ?? MIN_WIDTH, cellWidth(cell)));
    });
  }
  return widths;
}
