/*
 * Turns a curve's end point and its direction there into a closed SVG path.
 */
import type { CubicSegment } from "../shapes";

const HALF_WIDTH = 0.42;

/** The filled triangle at a curve's end, or null when the curve has no direction there. */
export function relationArrowheadPath(cubic: CubicSegment, size = 7.5): string | null {
  const { x1, y1, c1x, c1y, c2x, c2y, x2, y2 } = cubic;
  const headingFrom = (x: number, y: number) => ({
    x: x2 - x,
    y: y2 - y,
    length: Math.hypot(x2 - x, y2 - y),
  });
  // A control point less than 0.5 from the end gives a poor direction, so the one before it is
  // tried, then the start.
  const heading =
    [headingFrom(c2x, c2y), headingFrom(c1x, c1y)].find(({ length }) => length >= 0.5) ??
    headingFrom(x1, y1);
  if (heading.length < 0.001) return null;

  const [ux, uy] = [heading.x / heading.length, heading.y / heading.length];
  // A curve that ends at (100, 50) heading right gets, at size 7.5, the back corners (92.5, 53.15)
  // and (92.5, 46.85).
  const point = (back: number, aside: number) =>
    `${(x2 - back * ux - aside * uy).toFixed(2)} ${(y2 - back * uy + aside * ux).toFixed(2)}`;
  const half = HALF_WIDTH * size;
  return `M ${point(0, 0)} L ${point(size, half)} L ${point(size, -half)} Z`;
}
