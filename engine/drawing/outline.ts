export type Point = readonly [x: number, y: number];

/** "M" and "L" have one point, "C" has two control points and its end, and "Z" has none. */
export interface Stroke {
  command: "M" | "L" | "C" | "Z";
  points: Point[];
}

const NUMBER = /-?(?:\d+\.?\d*|\.\d+)(?:e-?\d+)?/g;
const ARITY: Record<string, number> = { M: 2, L: 2, H: 1, V: 1, T: 2, Q: 4, S: 4, C: 6 };

export const numbersIn = (text = "") => text.match(NUMBER)?.map(Number) ?? [];

/** The point that lies `share` of the way from one point to another. */
const towards = ([x, y]: Point, [toX, toY]: Point, share: number): Point => [
  x + (toX - x) * share,
  y + (toY - y) * share,
];

/**
 * Reads SVG path text without arcs as lines and cubic curves. PDF and PPTX know none of its short
 * forms, and the PDF library bends quadratic curves out of shape.
 */
export function parseOutline(d: string): Stroke[] {
  const strokes: Stroke[] = [];
  let at: Point = [0, 0];
  let start = at;
  /** What a smooth curve mirrors. */
  let control = at;

  function add(command: string, values: number[], [originX, originY]: Point): void {
    const point = (index: number): Point => [
      originX + (values[index] ?? 0),
      originY + (values[index + 1] ?? 0),
    ];
    let end = point(values.length - 2);
    if (command === "H") end = [point(0)[0], at[1]];
    if (command === "V") end = [at[0], point(-1)[1]];
    const first = /[ST]/.test(command) ? towards(control, at, 2) : point(0);
    if (/[QT]/.test(command)) {
      control = first;
      const points = [towards(at, first, 2 / 3), towards(end, first, 2 / 3), end];
      strokes.push({ command: "C", points });
    } else if (/[CS]/.test(command)) {
      control = point(values.length - 4);
      strokes.push({ command: "C", points: [first, control, end] });
    } else {
      control = end;
      strokes.push({ command: command === "M" ? "M" : "L", points: [end] });
    }
    if (command === "M") start = end;
    at = end;
  }

  for (const [, letter = "", text] of d.matchAll(/([MLHVTQSCZ])([^MLHVTQSCZ]*)/gi)) {
    const command = letter.toUpperCase();
    const arity = ARITY[command];
    if (!arity) {
      strokes.push({ command: "Z", points: [] });
      at = start;
      continue;
    }
    const values = numbersIn(text);
    for (let index = 0; index < values.length; index += arity) {
      const own = command === "M" && index > 0 ? "L" : command;
      add(own, values.slice(index, index + arity), letter === command ? [0, 0] : at);
    }
  }
  return strokes;
}

export function mapOutline(strokes: Stroke[], move: (point: Point) => Point): Stroke[] {
  return strokes.map(({ command, points }) => ({ command, points: points.map(move) }));
}

/** As SVG path text, in whole units. */
export function writeOutline(strokes: Stroke[]): string {
  return strokes
    .map(({ command, points }) => command + points.flat().map(Math.round).join(" "))
    .join("");
}
