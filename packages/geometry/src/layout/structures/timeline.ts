import { type Axes, along, OPPOSITE, ORIGIN, pointAt, reach, toBox, toRect } from "../axes";
import { alternate, attach, clustersOf, moveCluster, stackCluster } from "../stack";
import { polyline } from "../strokes";
import {
  type Gap,
  halfAlong,
  occupy,
  ownRect,
  partsBelow,
  place,
  type Structure,
  type Topic,
} from "../topic";
import { fan } from "./fan";
import { treeChart } from "./treeChart";

const ARROW = { overshoot: 40, length: 10, halfWidth: 6 };
/** From the axis to a milestone that hangs beside it. */
const HANG = 32;

/**
 * A milestone sits on the axis. One with a structure of its own hangs beside it instead, since its
 * children might lie where the axis goes on. Here v runs along the axis.
 */
function seat(milestone: Topic, axes: Axes) {
  if (milestone.standsApart) {
    attach(milestone, "stem", axes);
    place(milestone, pointAt(axes, along(milestone, axes.flow) + HANG, 0));
    return;
  }
  const lead = [pointAt(axes, 0, -halfAlong(milestone, axes.order))];
  const arrival = { flow: axes.order, order: axes.order };
  milestone.link = { kind: "spine", axes: arrival, foot: ORIGIN, lead };
  milestone.summarySide = milestone.structure.flow;
}

/** Each milestone goes as early as it can, so details on opposite sides pass one another. */
function lineUp(topic: Topic, axes: Axes, gap: Gap) {
  const start = halfAlong(topic, axes.order) + gap.x;
  const free = { axis: start, outer: start, inner: start };
  // No details lie nearer to the axis than this.
  const clearance = topic.children.reduce(
    (least, child) => Math.min(least, halfAlong(child, axes.flow) + gap.y),
    Number.POSITIVE_INFINITY,
  );
  for (const cluster of clustersOf(topic)) {
    for (const member of cluster.members) seat(member, axes);
    const whole = stackCluster(cluster, axes, gap.x);
    const [milestone] = cluster.members;
    const plain = cluster.runs.length === 0 && !milestone.standsApart;
    const own = plain ? toBox(axes, ownRect(milestone)) : whole;
    const detailLane = milestone.structure.flow === axes.flow ? "outer" : "inner";
    const otherLane = detailLane === "outer" ? "inner" : "outer";
    const fillsBoth = !plain || own.u1 >= clearance;

    const v = Math.max(
      free.axis - own.v0,
      free[detailLane] - whole.v0,
      fillsBoth ? free[otherLane] - own.v0 : start,
    );
    moveCluster(cluster, pointAt(axes, 0, v));
    free.axis = v + own.v1 + gap.x;
    free[detailLane] = v + whole.v1 + gap.y;
    if (fillsBoth) free[otherLane] = v + own.v1 + gap.y;
  }
}

/** The axis runs from topic to topic, never behind one, and ends in an arrow. */
function drawAxis(topic: Topic, axes: Axes) {
  const exitOf = (source: Topic) => halfAlong(source, axes.order);
  let source = topic;
  for (const milestone of topic.children) {
    if (milestone.link) {
      if (source !== topic) milestone.link.sibling = source;
      milestone.link.foot = pointAt(axes, 0, exitOf(source));
    }
    if (!milestone.standsApart) source = milestone;
  }
  const origin = source === topic ? 0 : along(source, axes.order);
  const from = origin + exitOf(source);
  const end = partsBelow(topic).reduce((most, part) => Math.max(most, reach(part, axes.order)), 0);
  const tip = Math.max(end, from + ARROW.overshoot);
  const { halfWidth, length } = ARROW;
  const at = (u: number, v: number) => pointAt(axes, u, v - origin);
  const segments = [
    ...polyline([at(0, from), at(0, tip)]),
    ...polyline([at(-halfWidth, tip - length), at(0, tip), at(halfWidth, tip - length)]),
  ];
  // The arrow follows the last milestone when that is moved, but is no part of a group around it.
  const arrow = { kind: "timeline-axis", segments, branchRootId: topic.node.id } as const;
  source.decorations = [...source.decorations, arrow];
  occupy(topic, toRect(axes, { u0: -halfWidth, u1: halfWidth, v0: from, v1: tip }));
}

export function timeline(flow: "right" | "down"): Structure {
  const axes: Axes = { flow: flow === "right" ? "down" : "right", order: flow };
  const [first, second] =
    flow === "right"
      ? [treeChart("right", "up"), treeChart("right", "down")]
      : [fan(axes.flow), fan(OPPOSITE[axes.flow])];
  return {
    flow,
    handDown: (branch) => alternate(branch, first, second),
    arrange(topic, gap) {
      lineUp(topic, axes, gap);
      drawAxis(topic, axes);
    },
  };
}
