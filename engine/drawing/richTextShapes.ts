/*
 * Turns laid-out lines into shapes at a given place on the page. A line that is one plain run
 * becomes a single aligned text without a fixed width. Other lines are drawn run by run from the
 * left, with washes, strokes and underlines placed by the measured widths.
 */
import { roundedRectPath } from "@velmora/geometry";
import { FORMULA_MARGIN } from "@velmora/markdown";
import { advanceOf } from "./advance";
import { ALIGNMENT, MIDDLE_HEIGHT, type Shape, type TextShape } from "./drawing";
import { formulaShape } from "./formula";
import type { RichText, Run } from "./richText";

/** The screen's. It is translucent, and so suits any surface. */
export const CODE_WASH = "#80948A29";

// In font sizes, from the middle of the line.
const WASH_HEIGHT = 1.25;
const UNDERLINE_DROP = 0.52;
const RULE_WIDTH = 0.07;

function textShape({ text, style }: Run, x: number, baseline: number): TextShape {
  const { size, color, bold, italic, mono } = style;
  // A text shape is placed by the middle of its line, while the layout hands over baselines.
  const y = baseline - size * MIDDLE_HEIGHT;
  return { kind: "text", text, x, y, align: "left", size, color, bold, italic, mono };
}

function runShapes(run: Run, x: number, baseline: number): Shape[] {
  const { text, formula, style, width } = run;
  const { size, color } = style;
  // The drop counts downwards from the middle of the line: 0 strikes through, and 0.52 at size 10
  // lies 5.2 below it.
  const rule = (drop: number): Shape => ({
    kind: "path",
    d: `M ${x} ${baseline + (drop - MIDDLE_HEIGHT) * size} H ${x + width}`,
    stroke: color,
    strokeWidth: size * RULE_WIDTH,
  });
  if (formula) {
    const drawn = formulaShape(formula, { x: x + FORMULA_MARGIN, y: baseline, size, color });
    return style.strike ? [drawn, rule(0)] : [drawn];
  }

  // Outer spaces are cut from the letters but still count in the run's width, so the wash and the
  // rules cover them and the letters start after them.
  const indent = advanceOf(text.slice(0, text.length - text.trimStart().length), size, style);
  const letters = textShape({ ...run, text: text.trim() }, x + indent, baseline);
  const height = size * WASH_HEIGHT;
  const wash = roundedRectPath({ x, y: letters.y - height / 2, width, height }, size / 6);
  const shapes: Shape[] = [];
  if (style.washed) shapes.push({ kind: "path", d: wash, fill: CODE_WASH });
  // Measured again, because the run's width includes the spaces that were cut.
  if (letters.text) shapes.push({ ...letters, width: advanceOf(letters.text, size, style) });
  if (style.strike) shapes.push(rule(0));
  if (style.href) shapes.push(rule(UNDERLINE_DROP));
  return shapes;
}

const isBare = ({ formula, text, style: { strike, href, mono } }: Run) =>
  !(formula || strike || href || mono || text.startsWith(" "));

export function richTextShapes({ lines, look }: RichText, left: number, top: number): Shape[] {
  const { align = "left" } = look;
  return lines.flatMap(({ runs, baseline }) => {
    const [first] = runs;
    // Nothing has to line up with a bare line, so it keeps the width that the reader's font gives it.
    if (first && runs.length === 1 && isBare(first)) {
      // The run starts at the alignment's share of room minus width, so adding the same share of
      // the width gives that share of the room: the anchor does not depend on how the text was
      // measured.
      const x = left + first.x + ALIGNMENT[align] * first.width;
      return { ...textShape(first, x, top + baseline), align };
    }
    return runs.flatMap((run) => runShapes(run, left + run.x, top + baseline));
  });
}
