import type {
  BaseDirection,
  DocumentAsset,
  DocumentGroups,
  LayoutSpec,
  LineShape,
} from "@velmora/format";
import type {
  BoundaryGeometry,
  LayoutDecoration,
  LayoutEdge,
  NodeMeta,
  NodePosition,
  ParentsById,
  RectsById,
  SummaryGeometry,
  TreeRow,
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

/** What a sheet shows, before anything is placed. */
export interface VisibleTree {
  /** The visible topics in pre-order, the main root's tree first. */
  rows: TreeRow[];
  /** How many descendants each collapsed topic hides. */
  hiddenCounts: Map<string, number>;
  readonly childCounts: Map<string, number>;
}

export interface Placement {
  positions: NodePosition[];
  /** Where the topics that manual offsets have moved stood before. */
  movedFrom: ReadonlyMap<string, LayoutRect>;
  /** These two are absent for a sheet that has nothing but a direction. */
  layoutEdges?: LayoutEdge[];
  decorations?: LayoutDecoration[];
  boundaries: BoundaryGeometry[];
  summaries: SummaryGeometry[];
  width: number;
  height: number;
}

/** The records by id are made when first read: drawing needs none of them, and they are dear. */
export interface TreeProjection extends VisibleTree, Placement {
  /** The width cap in force, else the standard topic width. */
  nodeWidth: number;
  readonly parents: ParentsById;
  /** Before manual offsets. */
  readonly baseRects: RectsById;
  readonly placedRects: RectsById;
  /** Absent for a sheet that has nothing but a direction. */
  readonly nodeMeta?: Record<string, NodeMeta>;
}
