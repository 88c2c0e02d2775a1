import { type Axes, along, type Box, isHorizontal, pointAt, readingAxes, toBox } from "../axes";
import {
  boxOutline,
  copyOutline,
  joinOutlines,
  moveOutline,
  type Outline,
  outlineDepth,
  overlap,
  prependParent,
} from "../outline";
import { type Cluster, clustersOf, hangCluster, moveCluster, portOf, setFoot } from "../stack";
import { BUS_DISTANCE, curlyBrace } from "../strokes";
import { decorate, type Gap, halfAlong, ownRect, type Structure, type Topic } from "../topic";
import type { Side } from "../types";

type FanKind = "branch" | "brace" | "bus";

const BRACE = { depth: 28, overshoot: 16 };
/** Curves that fan far out get a longer run, so that they do not bunch into a wall. */
const FLARE = { from: 160, share: 0.1, most: 64 };

interface Slot {
  cluster: Cluster;
  box: Box;
  v: number;
}

/** A child that fans out the same way gives up its exact shape; any other counts as a box. */
function takeOutline({ cluster, box }: Slot, axes: Axes): Outline | undefined {
  const { outline, structure } = cluster.members[0];
  if (!outline || cluster.runs.length > 0 || structure.flow !== axes.flow) return undefined;
  const turned = axes.order !== readingAxes(axes.flow).order;
  const own = copyOutline(turned ? { before: outline.after, after: outline.before } : outline);
  moveOutline(own, box.u0 + halfAlong(cluster.members[0], axes.flow), 0);
  return own;
}

/** Spreads the boxes caught between two large subtrees evenly, instead of leaving them in a heap. */
function spread(caught: readonly Slot[], next: Outline, gap: number) {
  if (caught.some(({ box }) => box.u1 > outlineDepth(next))) return;
  const share = caught.reduce((least, { box, v }, index) => {
    const slack = -overlap(boxOutline(box), next) - v - gap;
    return Math.min(least, slack / (index === caught.length - 1 ? index + 2 : index + 1));
  }, Number.POSITIVE_INFINITY);
  caught.forEach((slot, index) => {
    slot.v += Math.floor(Math.max(0, share)) * (index + 1);
  });
}

/** Sets every slot as close to those before it as their outlines allow. */
function pack(slots: readonly Slot[], axes: Axes, gap: number): Outline | undefined {
  let packed: Outline | undefined;
  let caught: Slot[] = [];
  for (const slot of slots) {
    const exact = takeOutline(slot, axes);
    const outline = exact ?? boxOutline(slot.box);
    if (!packed) {
      packed = outline;
      continue;
    }
    slot.v = overlap(packed, outline) + gap;
    moveOutline(outline, 0, slot.v);
    if (!exact) caught.push(slot);
    else if (caught.length > 0) {
      spread(caught, outline, gap);
      caught = [];
    }
    packed = joinOutlines(packed, outline);
  }
  return packed;
}

function addBrace(topic: Topic, axes: Axes, spanned: number) {
  const tip = halfAlong(topic, axes.flow) + BUS_DISTANCE - BRACE.depth / 2;
  const half = spanned / 2 + BRACE.overshoot;
  const segments = curlyBrace(axes, tip, tip + BRACE.depth, -half, half);
  decorate(topic, { kind: "brace", segments, branchRootId: topic.node.id });
}

/** Sets clusters side by side beyond a topic, centred on it. Returns the outline of the whole. */
export function fanOut(topic: Topic, clusters: Cluster[], kind: FanKind, axes: Axes, gap: Gap) {
  const slots = clusters.map((cluster) => {
    return { cluster, box: hangCluster(cluster, kind, axes, gap.y), v: 0 };
  });
  const outline = pack(slots, axes, gap.y);
  const first = slots[0];
  const last = slots.at(-1);
  const lastChild = last?.cluster.members.at(-1);
  if (!outline || !first || !last || !lastChild) return undefined;

  const from = first.v + along(portOf(first.cluster.members[0]), axes.order);
  const to = last.v + along(portOf(lastChild), axes.order);
  const flare = kind === "branch" ? Math.round((to - from - FLARE.from) * FLARE.share) : 0;
  const edge = halfAlong(topic, axes.flow);
  const linesEnd = edge + gap.x + Math.min(FLARE.most, Math.max(0, flare));
  const inset = slots.reduce((most, { box }) => Math.max(most, -box.u0), 0);
  const column = linesEnd + inset;
  const middle = (from + to) / 2;

  const foot = pointAt(axes, edge, 0);
  for (const { cluster, v } of slots) {
    moveCluster(cluster, pointAt(axes, column, v - middle));
    for (const member of cluster.members) {
      setFoot(member, foot);
      // The fan ends before the frames begin, and the rest of the way is straight.
      const lead = member.link?.lead;
      if (inset > 0 && lead?.[0] && kind !== "brace") {
        lead.unshift(pointAt(axes, along(lead[0], axes.flow) - inset, along(lead[0], axes.order)));
      }
    }
  }
  if (kind === "brace") addBrace(topic, axes, to - from);
  moveOutline(outline, column, -middle);
  prependParent(outline, toBox(axes, ownRect(topic)), linesEnd);
  return outline;
}

/** A logic chart, a brace map or an org chart: every level beyond the one before. */
export function fan(flow: Side, kind: FanKind = isHorizontal(flow) ? "branch" : "bus"): Structure {
  const axes = readingAxes(flow);
  const structure: Structure = {
    flow,
    handDown: () => () => structure,
    arrange(topic, gap) {
      topic.outline = fanOut(topic, clustersOf(topic), kind, axes, gap);
    },
  };
  return structure;
}
