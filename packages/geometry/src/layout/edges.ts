import type { LineShape, Point } from "@velmora/format";
import { rectCenter } from "../boxes";
import { mindmapConnectorSegments, shapeConnector } from "../connector";
import { sCurve } from "../cubic";
import type { CubicSegment, LayoutRect } from "../shapes";
import { addPoints, along, isHorizontal, pointAt } from "./axes";
import { nearestPoint } from "./rects";
import { BUS_DISTANCE, polyline } from "./strokes";
import type { Link } from "./topic";

const CORNER_RADIUS = 10;

const radiusFor = (lineShape: LineShape) => (lineShape === "curve" ? CORNER_RADIUS : 0);

function fromCenter({ x, y, width, height }: LayoutRect, by: Point): Point {
  return { x: x + width / 2 + by.x, y: y + height / 2 + by.y };
}

/** Where a line that follows a stem from its foot turns off towards a point. */
function turnOff({ axes }: Link, foot: Point, towards: Point): Point {
  return isHorizontal(axes.flow) ? { x: foot.x, y: towards.y } : { x: towards.x, y: foot.y };
}

const leadTo = (rect: LayoutRect, { lead }: Link) => lead.map((point) => fromCenter(rect, point));

/** The corners of a line before it reaches the port. A brace or a grid stands in for them. */
function approach(link: Link, foot: Point, port: Point): Point[] {
  const { kind, axes } = link;
  if (kind === "brace" || kind === "cell") return [];
  if (kind === "stem") return [foot, turnOff(link, foot, port)];
  const from = along(foot, axes.order);
  const to = along(port, axes.order);
  if (kind !== "bus" || from === to) return [foot];
  const start = along(foot, axes.flow);
  const bus = start + Math.min(BUS_DISTANCE, (along(port, axes.flow) - start) / 2);
  return [foot, pointAt(axes, bus, from), pointAt(axes, bus, to)];
}

/** The line as its structure draws it, between the final rectangles of its source and its topic. */
export function drawLink(
  link: Link,
  from: LayoutRect,
  to: LayoutRect,
  lineShape: LineShape,
): CubicSegment[] {
  const foot = fromCenter(from, link.foot);
  const port = link.lead[0] ? fromCenter(to, link.lead[0]) : foot;
  const radius = radiusFor(lineShape);
  if (link.kind !== "branch" && link.kind !== "spine") {
    return polyline(approach(link, foot, port).concat(leadTo(to, link)), radius);
  }
  const curve = sCurve(foot, port, isHorizontal(link.axes.flow) ? "x" : "y");
  const fanned = shapeConnector(curve, lineShape);
  return link.lead.length > 1 ? fanned.concat(polyline(leadTo(to, link), radius)) : fanned;
}

/** The line to a topic that was moved by hand: the structure's own for as long as that suits. */
export function drawMovedLink(
  link: Link,
  from: LayoutRect,
  to: LayoutRect,
  lineShape: LineShape,
): CubicSegment[] {
  const { kind, axes } = link;
  const foot = fromCenter(from, link.foot);
  const center = rectCenter(to);
  const port = addPoints(center, link.lead[0] ?? link.foot);
  const ahead = along(port, axes.flow) > along(foot, axes.flow);
  // A brace no longer holds a topic that has left its place, so a line runs out along its back.
  if (ahead && kind === "brace") return drawLink({ ...link, kind: "bus" }, from, to, lineShape);
  if (kind === "bone" || (ahead && kind !== "cell")) return drawLink(link, from, to, lineShape);
  // Following the stem, or the grid line of a table, keeps the line off the siblings.
  const stemward = along(link.foot, axes.order);
  const downStem = (along(center, axes.order) - along(foot, axes.order)) * stemward > 0;
  if (kind === "cell" || (kind === "stem" && downStem)) {
    const corner = turnOff(link, foot, center);
    const end = nearestPoint(to, corner);
    const runsInto = end.x === corner.x && end.y === corner.y;
    const points = runsInto ? [foot, nearestPoint(to, foot)] : [foot, corner, end];
    return polyline(points, radiusFor(lineShape));
  }
  return mindmapConnectorSegments(from, to, "facing", lineShape);
}
