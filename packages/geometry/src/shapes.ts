/** Map geometry is in content units, x to the right and y downwards. (x, y) is the top left. */
export interface LayoutRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A cubic Bézier segment. A straight one has its control points on its ends. */
export interface CubicSegment {
  x1: number;
  y1: number;
  c1x: number;
  c1y: number;
  c2x: number;
  c2y: number;
  x2: number;
  y2: number;
}
