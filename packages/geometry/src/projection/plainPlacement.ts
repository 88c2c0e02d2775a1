/*
 * Lays out a sheet from its direction alone, as nested boxes. Rows in pre-order become branches
 * whose spans are added up from the leaves; a second pass from the tops hands each subtree its
 * room and turns it into positions. These are moved inside the margin before offsets are applied,
 * so that movedFrom can keep the places without them. Positions and rectangles are changed in
 * place along the way.
 */
import { MAP_LAYOUT } from "@velmora/tokens";
import { applyCanvasOffsets } from "../layout/offsets";
import { unionOf } from "../layout/rects";
import type { NodePosition, SizedRow } from "../layout/types";
import type { LayoutRect } from "../shapes";
import { parentsOf, rectsOf } from "./lookups";
import { canvasSize, type SizedSheet } from "./sheet";
import type { Placement } from "./types";

const { parentGap, siblingGap, padding } = MAP_LAYOUT;

type Growth = "right" | "left" | "down";

interface Branch {
  row: SizedRow;
  children: Branch[];
  /** The room that the subtree takes across the direction of growth. */
  span: number;
  /** Where that room begins, and where the near edge of the topic lies. Set as it is stacked. */
  start: number;
  anchor: number;
}

/**
 * Adds the spans and the gaps between them, with none after the last. Without branches the sum is
 * minus one gap, which the maximum turns into 0.
 */
function blockOf(branches: readonly Branch[]): number {
  return Math.max(0, branches.reduce((sum, { span }) => sum + span + siblingGap, 0) - siblingGap);
}

function growBranches(trees: readonly SizedRow[][], across: "width" | "height"): Branch[] {
  const path: Branch[] = [];
  const branches = trees.flat().map((row) => {
    const branch = { row, children: [], span: 0, start: 0, anchor: 0 };
    // Pre-order makes the last row seen one level up the parent. At depth 0 the index is -1, where
    // nothing is found, and the row begins a tree.
    path[row.depth - 1]?.children.push(branch);
    path[row.depth] = branch;
    return branch;
  });
  // Going backwards reaches children before their parent, so their spans are final when its own is
  // taken.
  for (const branch of [...branches].reverse()) {
    branch.span = Math.max(branch.row[across], blockOf(branch.children));
  }
  return branches.filter(({ row }) => row.depth === 0);
}

const centred = ({ start, span }: Branch, size: number) => start + (span - size) / 2;

/** Stacks subtrees from `start` across the growth, with their near edges on `anchor`. */
function stack(tops: readonly Branch[], side: Growth, start: number, anchor: number, gap: number) {
  const positions: NodePosition[] = [];
  const pending: Branch[] = [];
  const queue = (branches: readonly Branch[], from: number, at: number, step: number) => {
    let cursor = from;
    for (const branch of branches) {
      branch.start = cursor;
      branch.anchor = at;
      cursor += branch.span + step;
    }
    // The last one pushed is popped first, so pushing in reverse keeps the positions in pre-order.
    for (const branch of [...branches].reverse()) pending.push(branch);
  };
  queue(tops, start, anchor, gap);
  for (let next = pending.pop(); next; next = pending.pop()) {
    const { node, depth, width, height } = next.row;
    // Leftwards the near edge is the right one, so the width is taken off.
    const beside = side === "left" ? next.anchor - width : next.anchor;
    const x = side === "down" ? centred(next, width) : beside;
    const y = side === "down" ? next.anchor : centred(next, height);
    positions.push({ node, depth, x, y, width, height, side });
    if (next.children.length === 0) continue;
    const step = (side === "down" ? height : width) + parentGap;
    const childAnchor = side === "left" ? next.anchor - step : next.anchor + step;
    // Children that need less room than their parent are centred on it: a span of 50 over a block
    // of 30 starts them 10 further on.
    queue(next.children, centred(next, blockOf(next.children)), childAnchor, siblingGap);
  }
  return positions;
}

function bothSides({ row, children }: Branch, further: readonly Branch[]): NodePosition[] {
  const right = children.filter((_, index) => index % 2 === 0);
  const left = children.filter((_, index) => index % 2 === 1);
  // The tallest of the topic and its two sides sets the height, and all three are centred in it.
  // Further trees begin below that.
  const height = Math.max(row.height, blockOf(right), blockOf(left));
  return [
    { ...row, x: 0, y: (height - row.height) / 2, side: "center" },
    ...stack(right, "right", (height - blockOf(right)) / 2, row.width + parentGap, siblingGap),
    ...stack(left, "left", (height - blockOf(left)) / 2, -parentGap, siblingGap),
    ...stack(further, "right", height + siblingGap, 0, siblingGap),
  ];
}

function arrange({ trees, direction, rootId }: SizedSheet): NodePosition[] {
  if (direction === "down") return stack(growBranches(trees, "width"), "down", 0, 0, parentGap);
  const tops = growBranches(trees, "height");
  // When the first top is not the main root there is no centre to grow from, and "both" falls
  // through to the right.
  if (direction === "both" && tops[0]?.row.node.id === rootId) {
    return bothSides(tops[0], tops.slice(1));
  }
  return stack(tops, direction === "left" ? "left" : "right", 0, 0, siblingGap);
}

function shift(rects: readonly LayoutRect[], x: number, y: number) {
  for (const rect of rects) {
    rect.x += x;
    rect.y += y;
  }
}

/** Places a sheet that has nothing but a direction: subtrees stacked by their bounding boxes. */
export function plainPlacement(sheet: SizedSheet): Placement {
  const positions = arrange(sheet);
  const automatic = unionOf(positions);
  shift(positions, padding - automatic.x, padding - automatic.y);

  const baseRects = sheet.offsets.size > 0 ? rectsOf(positions) : undefined;
  const movedFrom = new Map(Object.entries(baseRects ?? {}));
  if (baseRects) {
    const { rects } = applyCanvasOffsets(baseRects, parentsOf(positions), sheet.offsets);
    for (const position of positions) Object.assign(position, rects[position.node.id]);
    const { x, y } = unionOf(positions);
    // Both sets move together, or the distance between them would no longer be the offset. The
    // maximum with 0 permits moves to the right and down only, so a topic dragged away from the
    // margin is not pulled back to it.
    const everything = [...positions, ...movedFrom.values()];
    shift(everything, Math.max(0, padding - x), Math.max(0, padding - y));
  }
  const { x, y, width, height } = unionOf(positions);
  const size = canvasSize(x + width, y + height);
  return { positions, movedFrom, boundaries: [], summaries: [], ...size };
}
