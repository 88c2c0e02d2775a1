// What a finished subtree tells those above it, so that they never have to look inside.
import { unionRects } from "../boxes";
import { addPoints, ORIGIN } from "./axes";
import { frameRuns, type Run } from "./groupFrames";
import { coverPoint, coverRect, emptyHull, type Hull, hullRect, moveRect, unionOf } from "./rects";
import { type Below, framesOver, ownRect, type Topic } from "./topic";
import type { NodeMeta } from "./types";

const NONE: readonly never[] = [];

/**
 * Siblings are placed relative to their parent's centre, and so is this point. It may be the topic
 * itself, so callers must not change it.
 */
const movedCenter = (topic: Topic) =>
  topic.offset === ORIGIN ? topic : addPoints(topic, topic.offset);

function metaOf({ structure, link, footprint, summarySide, inTable }: Topic): NodeMeta {
  const meta: NodeMeta = {
    collapseFlow: structure.flow,
    siblingFlow: link?.axes.order ?? "down",
    summarySide,
    footprint,
  };
  if (inTable) meta.inTable = true;
  if (structure.table) meta.tableCell = true;
  if (structure.table && structure.arrange) meta.tableHeader = true;
  return meta;
}

/** A line stays between its foot, its lead and the two boxes, so it need not be drawn for this. */
function coverDrawn(hull: Hull, topic: Topic) {
  // Everything below a topic is measured from that topic's centre, so one shift carries its box,
  // its finished subtree and its decorations into the parent's terms.
  const { link, decorations, below } = topic;
  const center = movedCenter(topic);
  coverRect(hull, ownRect(topic), center);
  if (below) coverRect(hull, below.bounds, center);
  for (const { rect, segments } of decorations) {
    coverRect(hull, rect ?? unionOf([], segments), center);
  }
  if (!link) return;
  // The foot is relative to the line's source: a sibling where the link names one, otherwise the
  // parent, whose centre is the origin here.
  coverPoint(hull, link.foot, link.sibling ? movedCenter(link.sibling) : ORIGIN);
  for (const point of link.lead) coverPoint(hull, point, center);
}

function framedMember(topic: Topic) {
  const { footprint, below, summarySide, inTable } = topic;
  const extent = below ? unionRects(footprint, below.extent) : footprint;
  return { extent: moveRect(extent, movedCenter(topic)), summarySide, inTable };
}

/** Finishes siblings that have their places, and frames them as they stand after manual offsets. */
export function settleSiblings(siblings: readonly Topic[], runs: readonly Run[]): Below {
  // `bounds` gathers what is drawn, lines and decorations included, while `extent` gathers
  // footprints and the room that frames take.
  const bounds = emptyHull();
  const extent = emptyHull();
  for (const topic of siblings) {
    if (!topic.structure.plain) topic.meta = metaOf(topic);
    coverDrawn(bounds, topic);
    const center = movedCenter(topic);
    coverRect(extent, topic.footprint, center);
    if (topic.below) coverRect(extent, topic.below.extent, center);
  }
  // Runs refer to siblings by index, so the list has to be complete and in order.
  const frames = runs.length > 0 ? frameRuns(runs, siblings.map(framedMember)) : NONE;
  for (const frame of frames) {
    const { boundary, summary } = frame;
    coverRect(bounds, boundary ? boundary.rect : unionOf([summary.boxRect], summary.braceSegments));
    coverRect(extent, frame.bounds);
  }
  return { bounds: hullRect(bounds), extent: hullRect(extent), frames };
}

/**
 * Needs the children already arranged and finished themselves, which the bottom-up loop in
 * `layOutBranch` ensures. A topic without children keeps its extent and has no `below`.
 */
export function encloseChildren(topic: Topic) {
  const { children, runs } = topic;
  if (children.length === 0) return;
  const hull = emptyHull();
  coverRect(hull, topic.extent);
  // Uses the arranged place and leaves the child's manual offset out: a child at x 100 whose
  // extent starts at -20 reaches back to 80, even if it was dragged. Only `below` takes the offset
  // into account.
  for (const child of children) coverRect(hull, child.extent, child);
  for (const { bounds } of framesOver(runs, children)) coverRect(hull, bounds);
  topic.extent = hullRect(hull);
  topic.below = settleSiblings(children, runs);
}
