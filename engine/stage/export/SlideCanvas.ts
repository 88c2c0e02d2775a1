/*
 * Draws laid-out page items on one pptxgenjs slide. Items arrive in layout units; the placement
 * scales and shifts them before they become inches or points. Each call adds to the slide at once
 * and later shapes lie over earlier ones, so the order of calls is the stacking order, and `add`
 * must be awaited before the next item because formula pictures arrive asynchronously. Text and
 * formula pictures in a line are both placed from the line's baseline, which keeps them level with
 * each other.
 */
import { buildAssetDataUri, bytesToBase64, SLIDE } from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { FORMULA_MARGIN, linearFormula } from "@velmora/markdown";
import type PptxGenJS from "pptxgenjs";
import { ALIGNMENT } from "../../drawing/drawing";
import { frameOfFormula } from "../../drawing/formula";
import { mapOutline, type Point, type Stroke } from "../../drawing/outline";
import type { Line, RichText, Run } from "../../drawing/richText";
import { cleanText } from "../../files/text";
import type { SceneColors } from "./colors";
import {
  colorOf,
  frameOf,
  inches,
  orBlank,
  paragraphRuns,
  points,
  type StyledText,
  TEXT_BOX,
} from "./deckText";
import type { BoxItem, PageItem, TableItem, TextItem } from "./items";
import type { ExportJob, Picture } from "./job";
import { backdropOutlines, PAGE, type Placement } from "./pages";

/** Where office programs put the baseline in a line of a fixed height. */
const BASELINE_SHARE = 0.8;
/** A text box is this much wider than its lines, so that no other font breaks them again. */
const SLACK = 48;
/** The library's types lack this shape, which it writes all the same. */
const FREEFORM = "custGeom" as PptxGenJS.SHAPE_NAME;

interface LinePlace {
  x: number;
  width: number;
  /**
   * In the same coordinates as the item's `y`, not counted from the top of the text.
   */
  baseline: number;
}

const hasFormula = ({ runs }: Line) => runs.some(({ formula }) => formula);

/** Neighbours for which `joins` holds, in groups. */
function groupsOf<Item>(items: Item[], joins: (item: Item) => boolean): [Item, ...Item[]][] {
  const groups: [Item, ...Item[]][] = [];
  for (const item of items) {
    const last = groups.at(-1);
    // An item that fails `joins` stays alone, and the next one starts a new group. Text, text,
    // formula, text thus gives groups of 2, 1 and 1.
    if (last && joins(last[0]) && joins(item)) last.push(item);
    else groups.push([item]);
  }
  return groups;
}

/**
 * The number of points tells the strokes apart: none closes the path, one is a move or a straight
 * line, and three are a cubic curve whose end comes last.
 */
function freeformPoint({ command, points: all }: Stroke) {
  const inInches = ([x, y]: Point) => ({ x: inches(x), y: inches(y) });
  const [first, second, end] = all.map(inInches);
  if (!first) return { close: true } as const;
  if (!second || !end) return { ...first, moveTo: command === "M" };
  const curve = { type: "cubic", x1: first.x, y1: first.y, x2: second.x, y2: second.y } as const;
  return { ...end, curve };
}

/** Draws a page's items on a slide: text as text, tables as tables, and formulas as pictures. */
export class SlideCanvas {
  constructor(
    readonly slide: PptxGenJS.Slide,
    private readonly job: ExportJob,
    private readonly theme: SceneColors["theme"],
    private readonly placement: Placement = { x: 0, y: 0, zoom: 1 },
  ) {
    slide.background = { color: colorOf(theme.background) };
  }

  addBackdrop(): void {
    // The library takes transparency as a percentage, the reverse of opacity: 0.25 would become
    // 75.
    const transparency = Math.round(100 * (1 - SLIDE.waves.opacity));
    for (const outline of backdropOutlines()) {
      // It reaches no higher than its curve, so that a click on the slide does not pick it.
      const top = Math.min(...outline.flatMap(({ points }) => points.map(([, y]) => y)));
      // This uses the imported `frameOf`, not the method, so the placement does not move or shrink
      // the backdrop. The points are relative to the shape's own frame, hence the subtraction of
      // `top`.
      this.slide.addShape(FREEFORM, {
        ...frameOf({ x: 0, y: top, width: PAGE.width, height: PAGE.height - top }),
        fill: { color: colorOf(this.theme.accent), transparency },
        points: mapOutline(outline, ([x, y]) => [x, y - top]).map(freeformPoint),
      });
    }
  }

  async add(item: PageItem): Promise<void> {
    if (item.kind === "box") this.addBox(item);
    else if (item.kind === "picture") this.addPicture(item.picture, item, item.description);
    else if (item.kind === "text") await this.addLines(item);
    else {
      // A cell cannot hold a picture, so one with a formula is left blank and drawn over.
      const isTypeset = ({ lines }: RichText) => lines.some(hasFormula);
      const linesOf = (text: RichText) =>
        isTypeset(text) ? [orBlank([], text)] : text.lines.map(({ runs }) => orBlank(runs, text));
      // The table has to come first, so that the lines and pictures of its blanked cells lie on
      // top of it.
      this.addTable(item, linesOf);
      for (const cell of item.rows.flatMap(({ cells }) => cells))
        if (isTypeset(cell.text)) await this.addLines(cell);
    }
  }

  /**
   * Radius and stroke width take the zoom here, because `frameOf` scales only the rectangle.
   * Otherwise a reduced page would keep full-size borders and corners.
   */
  addBox({ radius, fill, stroke, strokeWidth = 1, ...rect }: BoxItem): void {
    const { zoom } = this.placement;
    this.slide.addShape(radius > 0 ? "roundRect" : "rect", {
      ...this.frameOf(rect),
      rectRadius: inches(radius * zoom),
      fill: { color: colorOf(fill) },
      line: stroke ? { color: colorOf(stroke), width: points(strokeWidth * zoom) } : undefined,
    });
  }

  addPicture({ mimeType, bytes }: Picture, rect: LayoutRect, description: string): void {
    const data = buildAssetDataUri(mimeType, bytesToBase64(bytes));
    // A description that is empty after cleaning gets a general label, so the picture's
    // alternative text is never empty.
    const altText = cleanText(description) || "演说插图";
    this.slide.addImage({ data, ...this.frameOf(rect), altText });
  }

  addTable(table: TableItem, linesOf: (text: RichText) => StyledText[][]): void {
    const { zoom } = this.placement;
    const across = inches(table.padding.across * zoom);
    const rows = table.rows.map(({ cells }, row) =>
      cells.map(({ text }): PptxGenJS.TableCell => {
        // 0 stands for text at the left edge and 1 for text at the right. With a padding of 12,
        // left-aligned text keeps 12 on its left and 6 on its right, and centred text gets 6 on
        // both sides.
        const share = ALIGNMENT[text.look.align ?? "left"];
        return {
          text: this.runsOf(linesOf(text), { align: text.look.align }),
          options: {
            valign: "middle",
            // In full only on the side that the text starts from: the rest is slack for a wider font.
            margin: [0, across / (share === 1 ? 1 : 2), 0, across / (share === 0 ? 1 : 2)],
            border: { type: "solid", color: colorOf(table.border), pt: points(zoom) },
            ...(row === 0 && { fill: { color: colorOf(table.headerFill) } }),
          },
        };
      }),
    );
    this.slide.addTable(rows, {
      ...this.frameOf(table),
      colW: table.columnWidths.map((width) => inches(width * zoom)),
      rowH: table.rows.map(({ height }) => inches(height * zoom)),
    });
  }

  /** Every line where the layout has it. */
  async addLines({ x, y, width, text }: TextItem): Promise<void> {
    // Neighbouring lines without formulas share one text box, which can be edited as a whole. A
    // line with a formula forms its own group and is placed piece by piece.
    for (const lines of groupsOf(text.lines, (line) => !hasFormula(line))) {
      const [first] = lines;
      // Only the first line of a group is placed by its baseline; the fixed line height of the box
      // carries the others.
      const baseline = y + first.baseline;
      if (!hasFormula(first)) {
        const runs = lines.map((line) => orBlank(line.runs, text));
        this.addText(runs, text, { x, width, baseline }, text.look.align);
        continue;
      }
      // Each piece starts at its first run's own `x`, so no alignment is passed on: with the
      // default of left, the slack falls to the right and the start stays put.
      for (const runs of groupsOf(first.runs, (run) => !run.formula)) {
        const place = {
          x: x + runs[0].x,
          baseline,
          width: runs.reduce((sum, run) => sum + run.width, 0),
        };
        if (runs[0].formula) await this.addFormula(runs[0], text, place);
        else this.addText([runs], text, place);
      }
    }
  }

  private async addFormula({ formula, style }: Run, text: RichText, place: LinePlace) {
    if (!formula) return;
    const description = linearFormula(formula.tex) ?? formula.tex;
    const picture = await this.job.formulaPicture(formula, style.color);
    // Without a picture the formula is written as text in the same place, so it does not vanish
    // from the line.
    if (!picture) return this.addText([[{ text: description, style }]], text, place);
    const { size } = style;
    const drawn = frameOfFormula(formula);
    // The drawn frame is measured in font sizes from the baseline. At size 20, a `drawn.y` of -0.7
    // puts the picture's top 14 units above the baseline.
    const rect = {
      x: place.x + FORMULA_MARGIN + drawn.x * size,
      y: place.baseline + drawn.y * size,
      width: drawn.width * size,
      height: drawn.height * size,
    };
    this.addPicture(picture, rect, description);
  }

  private addText(
    lines: StyledText[][],
    text: RichText,
    { x, width, baseline }: LinePlace,
    align: RichText["look"]["align"] = "left",
  ): void {
    // A group of nothing but blanks would leave an empty box on the slide.
    if (lines.flat().every((run) => !run.text.trim())) return;
    const { lineHeight } = text.look;
    // Divided by the zoom because `frameOf` multiplies by it again: the slack remains 48 page
    // units at any zoom.
    const slack = SLACK / this.placement.zoom;
    // The box widens away from the edge that the text holds to: left-aligned text keeps its `x`,
    // right-aligned text moves its box left by the whole slack. A baseline at 100 with a line
    // height of 20 puts the top at 84.
    const rect = {
      x: x - ALIGNMENT[align] * slack,
      y: baseline - BASELINE_SHARE * lineHeight,
      width: width + slack,
      height: lines.length * lineHeight,
    };
    const lineSpacing = points(lineHeight * this.placement.zoom);
    // After a soft break, indentation would take the font of the Chinese before it.
    const paragraphs = text.look.mono ? lines.map((line) => [line]) : [lines];
    const runs = paragraphs.flatMap((paragraph) => this.runsOf(paragraph, { align, lineSpacing }));
    this.slide.addText(runs, { ...TEXT_BOX, ...this.frameOf(rect) });
  }

  private runsOf(lines: StyledText[][], options: PptxGenJS.TextPropsOptions) {
    return paragraphRuns(lines, { ...options, zoom: this.placement.zoom, wash: this.theme.wash });
  }

  /**
   * Scales first and shifts afterwards, so the origin itself is not scaled. With an origin of 100
   * and a zoom of 0.5, an `x` of 40 and a width of 60 become 120 and 30.
   */
  private frameOf({ x, y, width, height }: LayoutRect) {
    const { zoom, ...origin } = this.placement;
    const size = { width: width * zoom, height: height * zoom };
    return frameOf({ x: origin.x + x * zoom, y: origin.y + y * zoom, ...size });
  }
}
