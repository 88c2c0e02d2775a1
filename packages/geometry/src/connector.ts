/*
 * Joins a parent box to a child box, as cubic segments or as SVG path text. A heading is settled
 * first, and it decides which two sides are joined at their middles. One S-curve between those
 * points is the basis of every line shape, so changing the shape never moves the ends.
 */
import type { LayoutDirection, LineShape, Point } from "@velmora/format";
import { rectCenter } from "./boxes";
import { connectorCubicToSvg, sCurve, straightSegment } from "./cubic";
import type { CubicSegment, LayoutRect } from "./shapes";

/** "facing" picks the sides of each pair of boxes from their centres. "up" is drawn as "right". */
export type ConnectorDirection = LayoutDirection | "facing";

/**
 * Never returns "both". Only "facing" can yield "up", since a plain "up" becomes "right".
 */
function resolveHeading(from: Point, to: Point, direction: ConnectorDirection): LayoutDirection {
  const sideways = to.x < from.x ? "left" : "right";
  if (direction === "both") return sideways;
  if (direction !== "facing") return direction === "up" ? "right" : direction;
  // A tie goes sideways. Centres 40 apart across and 100 apart down are joined vertically.
  if (Math.abs(to.x - from.x) >= Math.abs(to.y - from.y)) return sideways;
  return to.y >= from.y ? "down" : "up";
}

/**
 * With 10 by 48 boxes at (0, 0) and (58, 56), heading right, the curve runs from (10, 24) to (58,
 * 80) and both control points have x = 34.
 */
export function mindmapConnectorCubic(
  parent: LayoutRect,
  child: LayoutRect,
  direction: ConnectorDirection,
): CubicSegment {
  const from = rectCenter(parent);
  const to = rectCenter(child);
  switch (resolveHeading(from, to, direction)) {
    case "down":
      return sCurve({ x: from.x, y: parent.y + parent.height }, { x: to.x, y: child.y }, "y");
    case "up":
      return sCurve({ x: from.x, y: parent.y }, { x: to.x, y: child.y + child.height }, "y");
    case "left":
      return sCurve({ x: parent.x, y: from.y }, { x: child.x + child.width, y: to.y }, "x");
    default:
      return sCurve({ x: parent.x + parent.width, y: from.y }, { x: child.x, y: to.y }, "x");
  }
}

/** An S-curve in the given line shape: itself, its chord, or the elbow through its control points. */
export function shapeConnector(cubic: CubicSegment, shape: LineShape): CubicSegment[] {
  if (shape === "curve") return [cubic];
  const start = { x: cubic.x1, y: cubic.y1 };
  const end = { x: cubic.x2, y: cubic.y2 };
  if (shape === "straight") return [straightSegment(start, end)];
  const c1 = { x: cubic.c1x, y: cubic.c1y };
  const c2 = { x: cubic.c2x, y: cubic.c2y };
  return [straightSegment(start, c1), straightSegment(c1, c2), straightSegment(c2, end)];
}

/**
 * Gives one segment for a curve or a straight line and three for an elbow.
 */
export function mindmapConnectorSegments(
  parent: LayoutRect,
  child: LayoutRect,
  direction: ConnectorDirection,
  shape: LineShape = "curve",
): CubicSegment[] {
  return shapeConnector(mindmapConnectorCubic(parent, child, direction), shape);
}

export function mindmapConnectorPath(
  parent: LayoutRect,
  child: LayoutRect,
  direction: ConnectorDirection,
  shape: LineShape = "curve",
): string {
  const cubic = mindmapConnectorCubic(parent, child, direction);
  if (shape === "curve") return connectorCubicToSvg(cubic);
  // Each segment starts where the one before it ended, so writing the ends alone is enough for
  // straight pieces.
  const lines = shapeConnector(cubic, shape).map(({ x2, y2 }) => ` L ${x2} ${y2}`);
  return `M ${cubic.x1} ${cubic.y1}${lines.join("")}`;
}

/** The connector's path with the point where it joins its parent. */
export function connectorSvgPath(
  from: LayoutRect,
  to: LayoutRect,
  direction: ConnectorDirection = "right",
  shape: LineShape = "curve",
) {
  // The start of the cubic serves as the joint for all shapes, because each of them begins there.
  const { x1, y1 } = mindmapConnectorCubic(from, to, direction);
  return { d: mindmapConnectorPath(from, to, direction, shape), jointX: x1, jointY: y1 };
}
