import {
  type Axes,
  along,
  type Box,
  OPPOSITE,
  ORIGIN,
  pointAt,
  reach,
  readingAxes,
  toBox,
  toRect,
} from "../axes";
import { moveRect } from "../rects";
import {
  alternate,
  type Cluster,
  clustersOf,
  hangCluster,
  hangColumn,
  moveCluster,
  portOf,
  setFoot,
} from "../stack";
import { polyline } from "../strokes";
import {
  decorate,
  type Gap,
  halfAlong,
  occupy,
  ownRect,
  partsBelow,
  type Structure,
  type Topic,
} from "../topic";
import type { Side } from "../types";
import { fan } from "./fan";

/** How far a bone leans towards the tail for each unit that it rises from the spine. */
const SLANT = 0.5;
const BARE_BONE = 56;
/** The least length of a rib, and of the bone that leads to a group or to another structure. */
const RIB = 16;
/** The least step along the spine from a bone to the next on the other side. */
const STAGGER = 40;
const TAIL = { gap: 56, length: 56, notch: 40, halfHeight: 32 };

/** A category at the outer end of its bone, with the causes on ribs between it and the spine. */
function bone(tail: Side, lane: "up" | "down"): Structure {
  const causes = fan(tail);
  const axes = readingAxes(tail);
  return {
    flow: OPPOSITE[lane],
    handDown: () => () => causes,
    arrange(topic, gap) {
      const edge = topic.height / 2;
      const boneAt = (v: number) => pointAt(axes, (edge - Math.abs(v)) * SLANT, v);
      const { rows, length } = hangColumn(topic, "branch", axes, gap.y / 2);
      const top = lane === "up" ? edge + gap.y : -edge - gap.y - length;
      for (const { cluster, u0, v0, v1 } of rows) {
        const outerEnd = boneAt(top + (lane === "up" ? v0 : v1));
        moveCluster(cluster, pointAt(axes, along(outerEnd, tail) + RIB - u0, top));
      }
      for (const cause of topic.children) setFoot(cause, boneAt(portOf(cause).y));
      growBone(topic, { flow: lane, order: tail }, length + 2 * gap.y);
    },
  };
}

/** The bone is the last stretch of the category's line, so it moves with it and keeps its ribs. */
function growBone(topic: Topic, axes: Axes, length: number) {
  const edge = topic.height / 2;
  const foot = { u0: -edge - length, u1: -edge, v0: -length * SLANT, v1: 0 };
  occupy(topic, toRect(axes, foot));
  const lead = [pointAt(axes, foot.u0, foot.v0), pointAt(axes, -edge, 0)];
  topic.link = { kind: "bone", axes, foot: ORIGIN, lead };
}

/** The stretch of spine that a cluster shades when seen along the slant of the bones. */
function shadeOf(cluster: Cluster, axes: Axes, covered: Box) {
  const [category] = cluster.members;
  const boxes =
    cluster.runs.length > 0 || category.standsApart
      ? [covered]
      : [ownRect(category), ...partsBelow(category)].map((part) =>
          toBox(axes, moveRect(part, category)),
        );
  return {
    from: boxes.reduce((least, box) => Math.min(least, box.v0 - box.u1 * SLANT), Infinity),
    to: boxes.reduce((most, box) => Math.max(most, box.v1 - box.u0 * SLANT), -Infinity),
  };
}

/** Sets the bones along the spine, above and below in turn. Returns where the last one meets it. */
function setBones(topic: Topic, tail: Side, gap: Gap): number {
  const start = halfAlong(topic, tail) + gap.x;
  const free = { up: Number.NEGATIVE_INFINITY, down: Number.NEGATIVE_INFINITY };
  let lastFoot = start - STAGGER;
  clustersOf(topic).forEach((cluster, turn) => {
    const lane = turn % 2 === 0 ? "up" : "down";
    const axes: Axes = { flow: lane, order: tail };
    const footOf = (member: Topic) =>
      along(portOf(member), tail) - along(portOf(member), lane) * SLANT;
    for (const member of cluster.members) {
      if (member.children.length === 0 && !member.standsApart) growBone(member, axes, BARE_BONE);
    }
    const box = hangCluster(cluster, "bone", axes, gap.y);
    const shade = shadeOf(cluster, axes, box);
    const rise = cluster.members[0].standsApart ? 2 * RIB - box.u0 : box.u0 < 0 ? RIB - box.u0 : 0;
    const v = Math.max(
      start - box.v0 - rise * SLANT,
      free[lane] - shade.from,
      lastFoot + STAGGER - footOf(cluster.members[0]),
    );
    moveCluster(cluster, pointAt(axes, rise, v + rise * SLANT));
    free[lane] = v + shade.to + gap.y;
    for (const member of cluster.members) {
      lastFoot = footOf(member);
      setFoot(member, pointAt(axes, 0, lastFoot));
    }
  });
  return lastFoot;
}

function drawSpine(topic: Topic, tail: Side, lastFoot: number) {
  const axes = readingAxes(tail);
  const at = (u: number, v: number) => pointAt(axes, u, v);
  const end = partsBelow(topic).reduce(
    (most, part) => Math.max(most, reach(part, tail)),
    lastFoot + TAIL.gap,
  );
  const fin = [
    at(end, 0),
    at(end + TAIL.length, -TAIL.halfHeight),
    at(end + TAIL.notch, 0),
    at(end + TAIL.length, TAIL.halfHeight),
    at(end, 0),
  ];
  const spine = polyline([at(halfAlong(topic, tail), 0), at(end, 0)]);
  decorate(topic, { kind: "fishbone-spine", segments: spine, branchRootId: topic.node.id });
  decorate(topic, { kind: "fishbone-tail", segments: polyline(fin), branchRootId: topic.node.id });
}

export function fishbone(head: "right" | "left"): Structure {
  const tail = OPPOSITE[head];
  const [above, below] = [bone(tail, "up"), bone(tail, "down")];
  return {
    flow: tail,
    handDown: (branch) => alternate(branch, above, below),
    arrange: (topic, gap) => drawSpine(topic, tail, setBones(topic, tail, gap)),
  };
}
