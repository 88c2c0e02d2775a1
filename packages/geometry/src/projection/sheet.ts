import type { BaseDirection, Point } from "@velmora/format";
import { MAP_LAYOUT } from "@velmora/tokens";
import type { SizedRow } from "../layout/types";

/** What both ways of placing a sheet start from. */
export interface SizedSheet {
  rootId: string;
  /** Each in pre-order, the main root's first. */
  trees: SizedRow[][];
  hiddenCounts: ReadonlyMap<string, number>;
  direction: BaseDirection;
  /** Only those that move something. */
  offsets: ReadonlyMap<string, Point>;
}

/** The canvas for a drawing that ends at the given right and bottom edges. */
export function canvasSize(right: number, bottom: number) {
  const { padding, nodeWidth, nodeHeight } = MAP_LAYOUT;
  return {
    width: Math.max(nodeWidth + 2 * padding, right + padding),
    height: Math.max(nodeHeight + 2 * padding, bottom + padding),
  };
}
