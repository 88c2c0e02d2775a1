import type { DocumentGroup, DocumentNode } from "@velmora/format";
import type { CubicSegment, LayoutRect } from "../shapes";

export type Side = "right" | "left" | "down" | "up";

export type RectsById = Record<string, LayoutRect>;
export type ParentsById = Record<string, string | null>;

export interface TreeRow {
  node: DocumentNode;
  /** 0 for the top of every tree. */
  depth: number;
}

export interface SizedRow extends TreeRow {
  width: number;
  height: number;
}

export interface NodePosition extends TreeRow, LayoutRect {
  side: Side | "center";
  meta?: NodeMeta;
}

export interface NodeMeta {
  /** The side on which the topic's children lie, or would. */
  collapseFlow: Side;
  /** The way in which the topic and its siblings follow one another. */
  siblingFlow: Side;
  /** The side on which a summary that begins at this topic stands. */
  summarySide: Side;
  /** The room taken by the topic with its own lines, measured from its centre. */
  footprint: LayoutRect;
  /** Whether the topic has a place in a table, as a cell or as a diagram inside one. */
  inTable?: boolean;
  tableCell?: boolean;
  tableHeader?: boolean;
}

export type EdgeKind = "branch" | "brace" | "bus" | "stem" | "spine" | "bone" | "cell";

export interface LayoutEdge {
  id: string;
  parentId: string;
  childId: string;
  kind: EdgeKind;
  /** The child's depth. */
  level: number;
  /** Empty where a brace or the grid of a table shows the tie. */
  segments: CubicSegment[];
}

export interface LayoutDecoration {
  kind:
    | "brace"
    | "table-frame"
    | "table-cell"
    | "fishbone-tail"
    | "fishbone-spine"
    | "timeline-axis";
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
