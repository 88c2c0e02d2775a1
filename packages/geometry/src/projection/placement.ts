// Where the trees of a sheet stand on its canvas.
import {
  type BaseDirection,
  type LayoutSpec,
  legacyDirectionToSpec,
  type Point,
} from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import { addPoints, pointAt, readingAxes, sizeAlong } from "../layout/axes";
import { settleSiblings } from "../layout/enclose";
import { layOutBranch, structureOf } from "../layout/layoutWithSpec";
import { moveRect, unionOf } from "../layout/rects";
import { PLAIN_STRUCTURES } from "../layout/structures/plain";
import { type Below, framesOver, halfAlong, type Structure, type Topic } from "../layout/topic";
import type { GrownTree } from "./branches";

const { parentGap, siblingGap, padding, nodeWidth, nodeHeight } = MAP_LAYOUT;
const GAP = { x: parentGap, y: siblingGap };

export interface PlacedTree {
  top: Topic;
  /** The top's centre before its offset. */
  origin: Point;
  /** The whole tree, measured from there. */
  whole: Below;
}

export interface Placement {
  trees: PlacedTree[];
  width: number;
  height: number;
}

interface Sheet {
  trees: readonly GrownTree[];
  rootId: string;
  direction: BaseDirection;
}

function layOutTree({ top: branch, runs }: GrownTree, structure: Structure) {
  const top = layOutBranch(branch, structure, GAP);
  return { top, whole: settleSiblings([top], runs) };
}

const drawnBounds = (trees: readonly PlacedTree[]) =>
  unionOf(trees.map(({ whole, origin }) => moveRect(whole.bounds, origin)));

/** Moves the trees so that the given corner lies inside the margin, and ends the canvas beyond them. */
function onCanvas(stacked: readonly PlacedTree[], corner: Point): Placement {
  const shift = { x: padding - corner.x, y: padding - corner.y };
  const { x, y, width, height } = drawnBounds(stacked);
  return {
    trees: stacked.map((tree) => ({ ...tree, origin: addPoints(tree.origin, shift) })),
    width: Math.max(nodeWidth, x - corner.x + width) + 2 * padding,
    height: Math.max(nodeHeight, y - corner.y + height) + 2 * padding,
  };
}

/** Places a sheet in its structure, one tree below the other. */
export function structuredPlacement(sheet: Sheet, spec: LayoutSpec | undefined): Placement {
  const further = legacyDirectionToSpec(sheet.direction);
  // Trees are stacked as they stand before offsets, or stacking would undo the drag of one.
  let bottom = 0;
  const stacked = sheet.trees.map((tree) => {
    const isMain = tree.top.node.id === sheet.rootId;
    const { top, whole } = layOutTree(tree, structureOf((isMain && spec) || further));
    const frames = framesOver(tree.runs, [top]).map(({ bounds }) => bounds);
    const { x, y, height } = unionOf([top.extent, ...frames]);
    const origin = { x: -x, y: bottom - y };
    bottom += height + siblingGap;
    return { top, whole, origin };
  });
  return onCanvas(stacked, drawnBounds(stacked));
}

/** Places a sheet that has nothing but a direction, with the near edges of its tops in line. */
export function plainPlacement({ trees, rootId, direction }: Sheet): Placement {
  const flow = direction === "both" ? "right" : direction;
  const axes = readingAxes(flow);
  let cursor = 0;
  const stacked = trees.map((tree) => {
    const structure = PLAIN_STRUCTURES[tree.top.node.id === rootId ? direction : flow];
    const { top, whole } = layOutTree(tree, structure);
    const span = sizeAlong(top.extent, axes.order);
    const origin = pointAt(axes, halfAlong(top, flow), cursor + span / 2);
    cursor += span + (flow === "down" ? parentGap : siblingGap);
    return { top, whole, origin };
  });
  // Offsets widen this canvas, but never draw it in.
  const automatic = stacked.map(({ top, origin }) => moveRect(top.extent, origin));
  return onCanvas(stacked, unionOf([...automatic, drawnBounds(stacked)]));
}
