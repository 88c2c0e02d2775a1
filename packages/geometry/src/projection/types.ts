import type {
  BaseDirection,
  DocumentAsset,
  DocumentGroups,
  DocumentNode,
  LayoutSpec,
  LineShape,
} from "@velmora/format";
import type {
  BoundaryGeometry,
  LayoutDecoration,
  LayoutEdge,
  NodeMeta,
  ParentsById,
  RectsById,
  Side,
  SummaryGeometry,
} from "../layout/types";
import type { LayoutRect } from "../shapes";

export interface ProjectTreeOptions {
  /** Read only without a `layoutSpec`. */
  layout?: BaseDirection;
  layoutSpec?: LayoutSpec;
  /** Lets a shallow one-sided map narrow its topics to fit the view. */
  viewportWidth?: number;
  collapsedIds?: ReadonlySet<string>;
  editingId?: string | null;
  editingHeight?: number;
  /** A width that a topic should have at least, as far as the view allows it. */
  leastWidthOf?: (row: TreeRow) => number;
  /** Measured heights, which replace the estimated ones. */
  normalHeights?: ReadonlyMap<string, number>;
  assets?: readonly DocumentAsset[];
  assetDataUris?: Readonly<Record<string, string>>;
  groups?: DocumentGroups;
  lineShape?: LineShape;
}

export interface TreeRow {
  node: DocumentNode;
  /** 0 for the top of every tree. */
  depth: number;
}

export interface NodePosition extends TreeRow, LayoutRect {
  side: Side | "center";
  meta?: NodeMeta;
}

/** What a sheet shows, before anything is placed. */
export interface VisibleTree {
  /** The visible topics in pre-order, the main root's tree first. */
  rows: TreeRow[];
  /** How many descendants each collapsed topic hides. */
  hiddenCounts: Map<string, number>;
  childCounts: Map<string, number>;
  parents: ParentsById;
}

export interface Placement {
  positions: NodePosition[];
  /** Before manual offsets. */
  baseRects: RectsById;
  placedRects: RectsById;
  /** These three are absent for a sheet that has nothing but a direction. */
  nodeMeta?: Record<string, NodeMeta>;
  layoutEdges?: LayoutEdge[];
  decorations?: LayoutDecoration[];
  boundaries: BoundaryGeometry[];
  summaries: SummaryGeometry[];
  width: number;
  height: number;
}

export interface TreeProjection extends VisibleTree, Placement {
  /** The width cap in force, else the standard topic width. */
  nodeWidth: number;
}
