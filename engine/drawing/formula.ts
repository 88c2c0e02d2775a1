import { inflateRect, type LayoutRect } from "@velmora/geometry";
import { EX_PER_EM, type LatexSvg, renderMobileLatexSvg } from "@velmora/markdown";
import { elementsOf, parseXml, textOf, type XmlElement } from "../files/xml";
import { type Drawing, MIDDLE_HEIGHT, type Shape } from "./drawing";
import { mapOutline, numbersIn, type Point, parseOutline, writeOutline } from "./outline";

/** A typeset formula. It measures in font sizes, from the left end of its baseline. */
export interface Formula {
  tex: string;
  width: number;
  ascent: number;
  descent: number;
  /** In the typesetter's units, each `unit` font sizes long. */
  shapes: Shape[];
  unit: number;
}

/** Stands for the colour of the text around the formula. */
const INK = "currentColor";

const NAMED_COLORS = new Map(
  Object.entries({
    black: "#000",
    blue: "#00f",
    brown: "#a52a2a",
    cyan: "#0ff",
    gray: "#808080",
    green: "#008000",
    lime: "#0f0",
    magenta: "#f0f",
    olive: "#808000",
    orange: "#ffa500",
    pink: "#ffc0cb",
    purple: "#800080",
    red: "#f00",
    teal: "#008080",
    violet: "#ee82ee",
    white: "#fff",
    yellow: "#ff0",
    none: "transparent",
  }),
);

/** What an element takes over from those around it. */
interface Context {
  place(point: Point): Point;
  fill: string;
  stroke: string;
}

function colorOf(written: string | undefined, inherited: string): string {
  if (written && /^#(?:[\da-f]{3}){1,2}$/i.test(written)) return written;
  return NAMED_COLORS.get(written?.toLowerCase() ?? "") ?? inherited;
}

function transformed([x, y]: Point, name: string | undefined, values: number[]): Point {
  const [first = 0, second, third = 0] = values;
  if (name === "translate") return [x + first, y + (second ?? 0)];
  if (name === "scale") return [x * first, y * (second ?? first)];
  if (name !== "rotate") return [x, y];
  const [cos, sin] = [Math.cos((first * Math.PI) / 180), Math.sin((first * Math.PI) / 180)];
  const [across, down] = [x - (second ?? 0), y - third];
  return [(second ?? 0) + across * cos - down * sin, third + across * sin + down * cos];
}

const clamp = (value: number, length: number) => Math.min(length, Math.max(0, value));

function contextOf({ name, attributes }: XmlElement, outer: Context): Context {
  const steps = [...(attributes.transform ?? "").matchAll(/(\w+)\(([^)]*)\)/g)].map(
    ([, step, values]) => ({ step, values: numbersIn(values) }),
  );
  const [left = 0, top = 0, width = 0, height = 0] = numbersIn(attributes.viewBox);
  // An inner picture shows the straight middle of a stretched bracket or arrow. To press the
  // rest against its edges is as good as to clip it.
  const framed = ([x, y]: Point): Point => [
    Number(attributes.x ?? 0) + clamp(x - left, width),
    Number(attributes.y ?? 0) + clamp(y - top, height),
  ];
  const moved = (point: Point) =>
    steps.reduceRight((inner, { step, values }) => transformed(inner, step, values), point);
  return {
    place: (point) => outer.place(moved(name === "svg" ? framed(point) : point)),
    fill: colorOf(attributes.fill, outer.fill),
    stroke: colorOf(attributes.stroke, outer.stroke),
  };
}

function pathTextOf({ name, attributes }: XmlElement): string | undefined {
  const { d, points, x = 0, y = 0, width, height, x1, y1, x2, y2 } = attributes;
  if (name === "rect") return `M${x} ${y}h${width}v${height}H${x}Z`;
  if (name === "line") return `M${x1} ${y1}L${x2} ${y2}`;
  return name === "polygon" ? `M${points}Z` : d;
}

function shapesOf(element: XmlElement, outer: Context): Shape[] {
  const context = contextOf(element, outer);
  const { place, fill, stroke } = context;
  const { attributes } = element;
  const [x, y] = place([0, 0]);
  const [unitX, unitY] = place([1, 0]);
  const lengthOf = (name: string) =>
    (numbersIn(attributes[name])[0] ?? 0) * Math.hypot(unitX - x, unitY - y);

  // Characters that the typesetter's font lacks, such as Chinese ones.
  if (element.name === "text") {
    const size = lengthOf("font-size");
    const face = {
      bold: attributes["font-weight"] === "bold",
      italic: attributes["font-style"] === "italic",
    };
    const line = { text: textOf(element), x, y: y - size * MIDDLE_HEIGHT, size, color: fill };
    return [{ kind: "text", align: "left", ...line, ...face }];
  }
  const text = pathTextOf(element);
  if (!text) return elementsOf(element).flatMap((child) => shapesOf(child, context));
  const d = writeOutline(mapOutline(parseOutline(text), place));
  const gap = lengthOf("stroke-dasharray");
  const dash = gap > 0 ? [gap, gap] : undefined;
  return [{ kind: "path", d, fill, stroke, strokeWidth: lengthOf("stroke-width"), dash }];
}

function readFormula(tex: string, { svg, heightEx }: LatexSvg): Formula | undefined {
  const root = parseXml(svg);
  const [, top = 0, width = 0, height = 0] = numbersIn(root.attributes.viewBox);
  if (height <= 0) return undefined;
  const unit = (heightEx * EX_PER_EM) / height;
  const context: Context = { place: (point) => point, fill: INK, stroke: INK };
  const shapes = elementsOf(root).flatMap((child) => shapesOf(child, context));
  const extent = { width: width * unit, ascent: -top * unit, descent: (top + height) * unit };
  return { tex, ...extent, shapes, unit };
}

const known = new WeakMap<LatexSvg, Formula | undefined>();

/** The formula as the screen draws it. None where the screen shows its source. */
export function typesetFormula(tex: string, display = false): Formula | undefined {
  const typeset = renderMobileLatexSvg(tex, display);
  if (!typeset?.svg) return undefined;
  if (!known.has(typeset)) known.set(typeset, readFormula(tex, typeset));
  return known.get(typeset);
}

/** `x` and `y` are the left end of the baseline. */
export function formulaShape(
  { shapes, unit }: Formula,
  { x, y, size, color }: { x: number; y: number; size: number; color: string },
): Shape {
  const inked = (own?: string) => (own === undefined || own === INK ? color : own);
  return {
    kind: "group",
    x,
    y,
    scale: size * unit,
    shapes: shapes.map((shape) => {
      if (shape.kind === "text") return { ...shape, color: inked(shape.color) };
      if (shape.kind !== "path") return shape;
      return { ...shape, fill: inked(shape.fill), stroke: inked(shape.stroke) };
    }),
  };
}

/** Slanted letters and strokes reach this far beyond a formula's own box. */
const OVERHANG = 0.1;

/** What a picture of the formula covers, in the formula's own measures. */
export function frameOfFormula({ width, ascent, descent }: Formula): LayoutRect {
  return inflateRect({ x: 0, y: -ascent, width, height: ascent + descent }, OVERHANG);
}

export function formulaDrawing(formula: Formula, size: number, color: string): Drawing {
  const { x, y, width, height } = frameOfFormula(formula);
  const shapes = [formulaShape(formula, { x: -x * size, y: -y * size, size, color })];
  return { width: width * size, height: height * size, background: "transparent", shapes };
}
