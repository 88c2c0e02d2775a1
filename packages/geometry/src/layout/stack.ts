import type { Point } from "@velmora/format";
import {
  type Axes,
  addPoints,
  along,
  type Box,
  OPPOSITE,
  ORIGIN,
  pointAt,
  reach,
  toBox,
} from "./axes";
import type { Run } from "./groupFrames";
import { moveRect, unionOf } from "./rects";
import { type Branch, type Family, framesOver, leadIn, place, type Topic } from "./topic";
import type { EdgeKind } from "./types";

/** One child, or several that boundaries and summaries tie together, so that they move as one. */
export interface Cluster<Member = Topic> {
  members: [Member, ...Member[]];
  /** The first member's place among its siblings. */
  start: number;
  /** Counted from the first member. */
  runs: readonly Run[];
}

export function clustersOf<Child>({ children, runs }: Family<Child>): Cluster<Child>[] {
  if (runs.length === 0) return children.map((child, start) => ({ members: [child], start, runs }));
  const starting = new Map<number, number>();
  for (const { first, last } of runs) starting.set(first, Math.max(last, starting.get(first) ?? 0));

  const clusters: Cluster<Child>[] = [];
  const clusterAt: Cluster<Child>[] = [];
  let tiedUpTo = -1;
  for (const [index, child] of children.entries()) {
    let cluster = clusters.at(-1);
    if (cluster && index <= tiedUpTo) cluster.members.push(child);
    else {
      cluster = { members: [child], start: index, runs: [] };
      clusters.push(cluster);
    }
    clusterAt.push(cluster);
    tiedUpTo = Math.max(tiedUpTo, starting.get(index) ?? -1);
  }
  for (const run of runs) {
    const cluster = clusterAt[run.first];
    if (!cluster) continue;
    const { start } = cluster;
    cluster.runs = [...cluster.runs, { ...run, first: run.first - start, last: run.last - start }];
  }
  return clusters;
}

/** Deals the clusters to two sides in turn and tells each child's side by its index. */
export function alternate<T>(branch: Branch, first: T, second: T): (index: number) => T {
  const onSecond = clustersOf(branch).flatMap(({ members }, turn) => members.map(() => turn % 2));
  return (index) => (onSecond[index] ? second : first);
}

/** Links a child to its parent, with its subtree beginning at u = 0. The foot is set later. */
export function attach(child: Topic, kind: EdgeKind, axes: Axes) {
  const lead = child.link?.lead ?? leadIn(child, axes);
  child.link = { kind, axes, foot: ORIGIN, lead };
  child.summarySide = axes.flow;
  place(child, pointAt(axes, reach(child.extent, OPPOSITE[axes.flow]), 0));
}

/** Where a child's line reaches its subtree, measured from the parent's centre. */
export function portOf(child: Topic): Point {
  return addPoints(child, child.link?.lead[0] ?? ORIGIN);
}

export function setFoot(child: Topic, foot: Point) {
  if (child.link) child.link.foot = foot;
}

export function moveCluster({ members }: Cluster, by: Point) {
  for (const member of members) {
    member.x += by.x;
    member.y += by.y;
  }
}

const boxOf = (member: Topic, axes: Axes) => toBox(axes, moveRect(member.extent, member));

/** Lines a cluster up along v with room for its frames, leaving u alone. Returns what it covers. */
export function stackCluster(cluster: Cluster, axes: Axes, gap: number): Box {
  return cluster.runs.length === 0
    ? boxOf(cluster.members[0], axes)
    : stackFramed(cluster, axes, gap);
}

function stackFramed({ members, runs }: Cluster, axes: Axes, gap: number): Box {
  const room = members.map((member) => ({ member, before: 0, after: 0 }));
  const lineUp = () => {
    let cursor = 0;
    for (const { member, before, after } of room) {
      const { v0, v1 } = toBox(axes, member.extent);
      place(member, pointAt(axes, along(member, axes.flow), cursor + before - v0));
      cursor += before + v1 - v0 + after + gap;
    }
  };
  // A trial without room shows how far each frame juts out. It juts no farther once there is room.
  lineUp();
  for (const { run, bounds } of framesOver(runs, members)) {
    const [first, last] = [room[run.first], room[run.last]];
    if (!first || !last) continue;
    const { v0, v1 } = toBox(axes, bounds);
    first.before = Math.max(first.before, boxOf(first.member, axes).v0 - v0);
    last.after = Math.max(last.after, v1 - boxOf(last.member, axes).v1);
  }
  lineUp();
  const frames = framesOver(runs, members).map(({ bounds }) => bounds);
  return toBox(axes, unionOf(frames));
}

/** Links a cluster's members to their parent and lines them up. */
export function hangCluster(cluster: Cluster, kind: EdgeKind, axes: Axes, gap: number): Box {
  for (const member of cluster.members) attach(member, kind, axes);
  return stackCluster(cluster, axes, gap);
}

/** Hangs all children in one column that begins at v = 0. */
export function hangColumn(parent: Topic, kind: EdgeKind, axes: Axes, gap: number) {
  let cursor = 0;
  const rows = clustersOf(parent).map((cluster) => {
    const box = hangCluster(cluster, kind, axes, gap);
    moveCluster(cluster, pointAt(axes, 0, cursor - box.v0));
    const row = { cluster, u0: box.u0, v0: cursor, v1: cursor + box.v1 - box.v0 };
    cursor = row.v1 + gap;
    return row;
  });
  return { rows, length: Math.max(0, cursor - gap) };
}
