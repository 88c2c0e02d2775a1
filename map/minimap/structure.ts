/*
 * Sorts the placed nodes into a root, its main branches and the rest, and answers which region a
 * point belongs to. Building first indexes the nodes, then groups them by parent, then walks down
 * from the root's children and from nodes whose parent is not placed. The walks share `levels`,
 * which doubles as the record of visited nodes. The lookup afterwards needs just the root and the
 * bounds of the regions.
 */
import { branchPaletteSlot, type DocumentNode, type Point } from "@velmora/format";
import { inflateRect, type LayoutRect, unionRects } from "@velmora/geometry";

/** What the minimap reads of a placed node. */
export interface MinimapNode extends LayoutRect {
  node: Pick<DocumentNode, "id" | "parentId" | "title">;
}

/** A main branch with all its descendants. */
interface MinimapRegion {
  branchId: string;
  title: string;
  slot: number;
  bounds: LayoutRect;
  headRect: LayoutRect;
}

export interface MinimapStructure {
  rootId?: string;
  rootTitle: string;
  rootRect?: LayoutRect;
  byId: Map<string, MinimapNode>;
  /** 0 for the root, 1 for the heads of main branches and for detached tops. */
  levels: Map<string, number>;
  branchSlotById: Map<string, number>;
  /**
   * The root's children alone; detached tops get levels and colours, but no region.
   */
  regions: MinimapRegion[];
}

interface MinimapLocation {
  kind: "root" | "branch";
  id: string;
  title: string;
  slot?: number;
}

const ROOT_HALO = 8;

function rectOf({ x, y, width, height }: LayoutRect): LayoutRect {
  return { x, y, width, height };
}

/** Gives the branch's nodes their levels and its head's colour. */
function walkBranch(
  head: MinimapNode,
  children: ReadonlyMap<string, MinimapNode[]>,
  { levels, branchSlotById }: MinimapStructure,
): MinimapRegion {
  const slot = branchPaletteSlot(head.node.id);
  let bounds = rectOf(head);
  // A stack in place of recursion, so a very deep branch cannot exhaust the call stack.
  const pending = [{ position: head, level: 1 }];
  for (let next = pending.pop(); next; next = pending.pop()) {
    const { id } = next.position.node;
    // Stops at the root and at nodes met before, so a loop of parents cannot keep the walk going.
    if (levels.has(id)) continue;
    levels.set(id, next.level);
    branchSlotById.set(id, slot);
    bounds = unionRects(bounds, next.position);
    for (const position of children.get(id) ?? [])
      pending.push({ position, level: next.level + 1 });
  }
  return { branchId: head.node.id, title: head.node.title, slot, bounds, headRect: rectOf(head) };
}

export function buildNativeMinimapStructure(positions: readonly MinimapNode[]): MinimapStructure {
  // In a focused branch every node has a parent, and the first is the root.
  const root = positions.find(({ node }) => !node.parentId) ?? positions[0];
  const structure: MinimapStructure = {
    rootId: root?.node.id,
    rootTitle: root?.node.title ?? "",
    rootRect: root && rectOf(root),
    byId: new Map(),
    levels: new Map(root ? [[root.node.id, 0]] : []),
    branchSlotById: new Map(),
    regions: [],
  };
  if (!root) return structure;

  // Complete before the grouping starts, since a child may come ahead of its parent.
  for (const position of positions) structure.byId.set(position.node.id, position);
  const children = new Map<string, MinimapNode[]>();
  const tops: MinimapNode[] = [];
  for (const position of positions) {
    const { parentId = "" } = position.node;
    const siblings = children.get(parentId);
    if (siblings) siblings.push(position);
    else if (structure.byId.has(parentId)) children.set(parentId, [position]);
    else tops.push(position);
  }
  const heads = children.get(root.node.id) ?? [];
  structure.regions = heads.map((head) => walkBranch(head, children, structure));
  // The root itself is among the tops when its parent is not placed; its level is already set, so
  // that walk ends at once.
  for (const top of tops) walkBranch(top, children, structure);
  return structure;
}

/**
 * 0 inside the rectangle and on its edge. From (200, 525) to a box of 100 by 50 at (300, 600) it
 * is 100 * 100 + 75 * 75 = 15625.
 */
function squaredDistance({ x, y }: Point, rect: LayoutRect): number {
  const dx = Math.max(0, rect.x - x, x - (rect.x + rect.width));
  const dy = Math.max(0, rect.y - y, y - (rect.y + rect.height));
  return dx * dx + dy * dy;
}

/** The root or the branch at a content point: the smallest around it, else the nearest. */
export function locateNativeMinimapRegion(
  point: Point,
  { rootId, rootTitle, rootRect, regions }: MinimapStructure,
): MinimapLocation | undefined {
  if (rootId === undefined || !rootRect) return undefined;
  const root: MinimapLocation = { kind: "root", id: rootId, title: rootTitle };
  if (squaredDistance(point, inflateRect(rootRect, ROOT_HALO)) === 0) return root;

  const [nearest] = regions
    .map((region) => {
      const distance = squaredDistance(point, region.bounds);
      // Area matters just for bounds that contain the point: where branches overlap, the smaller
      // one wins.
      const area = distance === 0 ? region.bounds.width * region.bounds.height : 0;
      return { region, distance, area };
    })
    .sort((a, b) => a.distance - b.distance || a.area - b.area);
  // Measured without the halo; at equal distance the branch wins.
  if (!nearest || squaredDistance(point, rootRect) < nearest.distance) return root;
  const { branchId, title, slot } = nearest.region;
  return { kind: "branch", id: branchId, title, slot };
}
