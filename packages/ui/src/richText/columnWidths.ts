import {
  FORMULA_MARGIN,
  flattenInlineSegments,
  type MarkdownInline,
  renderMobileLatexSvg,
  splitIntoLines,
} from "@velmora/markdown";
import { formulaSize } from "./formulaSize";

export const CELL_FONT_SIZE = 13;
export const CELL_PADDING = 10;
const MIN_WIDTH = 96;
const MAX_WIDTH = 200;

function textWidth(text: string): number {
  const narrow = text.replace(/[^ -~]/g, "").length;
  return (text.length - narrow * 0.38) * CELL_FONT_SIZE;
}

/** Undefined for a formula that is shown as its source, which wraps like any text. */
function formulaWidth(tex: string, pixelRatio: number): number | undefined {
  const formula = renderMobileLatexSvg(tex, false);
  const size = formula?.svg ? formulaSize(formula, CELL_FONT_SIZE, pixelRatio) : undefined;
  return size && size.width + 2 * FORMULA_MARGIN;
}

const padded = (width: number) => Math.ceil(width) + 2 * CELL_PADDING + 2;

/** Text wraps at the greatest width. A formula cannot, so it widens its cell, and the table scrolls. */
function cellWidth(cell: MarkdownInline[], pixelRatio: number): number {
  let longestLine = 0;
  let widestFormula = 0;
  for (const line of splitIntoLines(flattenInlineSegments(cell))) {
    let length = 0;
    for (const piece of line) {
      const drawn = piece.kind === "math" ? formulaWidth(piece.tex, pixelRatio) : undefined;
      length += drawn ?? textWidth(piece.kind === "math" ? piece.tex : piece.value);
      widestFormula = Math.max(widestFormula, drawn ?? 0);
    }
    longestLine = Math.max(longestLine, length);
  }
  return Math.max(Math.min(MAX_WIDTH, padded(longestLine)), padded(widestFormula));
}

/** Rows are laid out one by one, so their columns line up only when given the same widths. */
export function columnWidths(rows: MarkdownInline[][][], pixelRatio: number): number[] {
  const widths: number[] = [];
  for (const cells of rows) {
    cells.forEach((cell, column) => {
      widths[column] = Math.max(widths[column] ?? MIN_WIDTH, cellWidth(cell, pixelRatio));
    });
  }
  return widths;
}
