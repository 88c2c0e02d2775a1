/*
 * Rebuilds the sibling lists from final positions and frames the groups over them. Each list of
 * children is itself the key under which its runs are stored, so the same array must be used
 * throughout. Members are then visited from the bottom up, because a frame needs the whole
 * subtrees of the siblings it spans. The extents and frames found at one level widen the parent
 * before its own siblings are framed.
 */
import type { DocumentGroups } from "@velmora/format";
import { rectCenter, unionRects } from "../boxes";
import type { LayoutRect } from "../shapes";
import { type Frame, type Framed, frameRuns, resolveRuns } from "./groupFrames";
import { moveRect, unionOf } from "./rects";
import type { BoundaryGeometry, NodePosition, SummaryGeometry } from "./types";

export interface GroupsGeometry {
  boundaries: BoundaryGeometry[];
  summaries: SummaryGeometry[];
}

interface Member extends Framed {
  /** The top of a tree is the only child of a parent that is not drawn. */
  parent: Member[];
  parentId: string | null;
  /**
   * Matches the place in `parent`, which `frameRuns` slices by.
   */
  index: number;
  children: Member[];
}

/** The shapes of the groups around the topics as they finally stand. Outer boundaries come first. */
export function computeGroupsGeometry(
  /** One tree in pre-order. */
  positions: readonly NodePosition[],
  groups: DocumentGroups,
): GroupsGeometry {
  const members = new Map<string, Member>();
  for (const position of positions) {
    const { node, depth, meta } = position;
    if (!meta) continue;
    // A topic at depth 0 counts as a top even if its node names a parent.
    const parentId = depth > 0 ? (node.parentId ?? null) : null;
    // A top gets a fresh array that is no member's `children`.
    const parent = (parentId !== null && members.get(parentId)?.children) || [];
    const member: Member = {
      extent: moveRect(meta.footprint, rectCenter(position)),
      summarySide: meta.summarySide,
      inTable: meta.inTable,
      parent,
      parentId,
      index: parent.length,
      children: [],
    };
    parent.push(member);
    members.set(node.id, member);
  }

  const runs = resolveRuns(groups, (id) => members.get(id));
  const frames: Frame[] = [];
  const frame = (siblings: Member[]) => {
    const own = frameRuns(runs.get(siblings) ?? [], siblings);
    runs.delete(siblings);
    for (const each of own) frames.push(each);
    return own;
  };
  // Pre-order reversed reaches children before their parent, so their extents are complete when
  // they are framed.
  for (const member of [...members.values()].reverse()) {
    for (const { extent } of member.children) member.extent = unionRects(member.extent, extent);
    for (const { bounds } of frame(member.children)) {
      member.extent = unionRects(member.extent, bounds);
    }
  }
  // What remains are runs over tops, since `frame` deletes the lists it has handled.
  for (const tops of [...runs.keys()]) frame(tops);

  // Frames were gathered from the inside out.
  frames.reverse();
  return {
    boundaries: frames.flatMap(({ boundary }) => boundary ?? []),
    summaries: frames.flatMap(({ summary }) => summary ?? []),
  };
}

export function boundsWithGroups(bounds: LayoutRect, groups: GroupsGeometry): LayoutRect {
  const { boundaries, summaries } = groups;
  return unionOf(
    [bounds, ...boundaries.map(({ rect }) => rect), ...summaries.map(({ boxRect }) => boxRect)],
    summaries.flatMap(({ braceSegments }) => braceSegments),
  );
}
