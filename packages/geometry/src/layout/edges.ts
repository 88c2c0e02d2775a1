import type { LineShape, Point } from "@velmora/format";
import { mindmapConnectorSegments, shapeConnector } from "../connector";
import { sCurve } from "../cubic";
import type { CubicSegment } from "../shapes";
import { addPoints, along, isHorizontal } from "./axes";
import { moveRect } from "./rects";
import { polyline } from "./strokes";
import { type Link, ownRect, type Topic } from "./topic";

const CORNER_RADIUS = 10;

/** Whether the structure's own line still suits a topic that was moved by hand. */
function stillFits({ kind, axes }: Link, foot: Point, port: Point): boolean {
  if (kind === "brace" || kind === "cell") return false;
  return kind === "bone" || along(port, axes.flow) > along(foot, axes.flow);
}

/** The line to a topic, once the centres of the topic and of the line's source are final. */
export function drawLink(
  topic: Topic,
  link: Link,
  centers: { source: Point; topic: Point; movedApart: boolean },
  lineShape: LineShape,
): CubicSegment[] {
  const foot = addPoints(centers.source, link.foot);
  const lead = link.lead.map((point) => addPoints(centers.topic, point));
  const port = lead[0] ?? foot;
  if (centers.movedApart && !stillFits(link, foot, port)) {
    const from = moveRect(ownRect(link.source), centers.source);
    return mindmapConnectorSegments(
      from,
      moveRect(ownRect(topic), centers.topic),
      "facing",
      lineShape,
    );
  }

  const radius = lineShape === "curve" ? CORNER_RADIUS : 0;
  const horizontal = isHorizontal(link.axes.flow);
  switch (link.kind) {
    case "branch":
    case "spine": {
      const fanned = shapeConnector(sCurve(foot, port, horizontal ? "x" : "y"), lineShape);
      return [...fanned, ...polyline(lead, radius)];
    }
    case "bus": {
      const y = (foot.y + port.y) / 2;
      return polyline([foot, { x: foot.x, y }, { x: port.x, y }, ...lead], radius);
    }
    case "stem": {
      const corner = horizontal ? { x: foot.x, y: port.y } : { x: port.x, y: foot.y };
      return polyline([foot, corner, ...lead], radius);
    }
    case "bone":
      return polyline([foot, ...lead], radius);
    case "brace":
    case "cell":
      return polyline(lead, radius);
  }
}
