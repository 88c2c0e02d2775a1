import type { DocumentGroup } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";

export type Side = "right" | "left" | "down" | "up";

export type RectsById = Record<string, LayoutRect>;
export type ParentsById = Record<string, string | null>;

export interface NodeMeta {
  /** The side on which the topic's children lie, or would. */
  collapseFlow: Side;
  tableCell?: boolean;
  tableHeader?: boolean;
}

export interface LayoutEdge {
  id: string;
  parentId: string;
  childId: string;
  kind: "branch" | "brace" | "bus" | "stem" | "spine" | "bone" | "rib" | "cell";
  /** The child's depth. */
  level: number;
  /** Empty between table cells that touch. */
  segments: CubicSegment[];
}

export interface LayoutDecoration {
  kind: "table-frame" | "table-cell" | "fishbone-tail" | "fishbone-spine" | "timeline-axis";
  rect?: LayoutRect;
  segments: CubicSegment[];
  /** The topic whose structure this belongs to. */
  branchRootId?: string;
}

export interface BoundaryGeometry extends DocumentGroup {
  rect: LayoutRect;
  titleRect?: LayoutRect;
}

export interface SummaryGeometry extends DocumentGroup {
  braceSegments: CubicSegment[];
  boxRect: LayoutRect;
}
