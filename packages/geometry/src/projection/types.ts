import type {
  BaseDirection,
  DocumentAsset,
  DocumentGroups,
  LayoutSpec,
  LineShape,
  Point,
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
import type { CullWindow } from "../scene/culling";

export interface ProjectTreeOptions {
  /** Read only without a `layoutSpec`. */
  layout?: BaseDirection;
  layoutSpec?: LayoutSpec;
  /** Lets a shallow one-sided map narrow its topics to fit the view. */
  viewportWidth?: number;
  collapsedIds?: ReadonlySet<string>;
  editingId?: string | null;
  editingHeight?: number;
  /** Takes the place of `leastWidthOf` for the edited topic. */
  editingWidth?: number;
  /**
   * A width that a topic should have at least, as far as the view allows it. It may go by nothing
   * but its arguments: the answers are kept for as long as the function stays the same.
   */
  leastWidthOf?: (row: TreeRow, collapsed: boolean) => number;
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
  readonly rows: TreeRow[];
  /** How many descendants each collapsed topic hides. */
  hiddenCounts: Map<string, number>;
  readonly childCounts: Map<string, number>;
}

export interface Lines {
  edges: LayoutEdge[];
  decorations: LayoutDecoration[];
}

/** The shapes of a sheet at their places. */
export interface Drawing {
  /** Every parent before its children. */
  positions: NodePosition[];
  /** A topic's place in `positions`, or -1. */
  rowOf: (id: string) => number;
  /** The positions that meet a window, in their order. */
  topicsNear: (window: CullWindow) => NodePosition[];
  /** Outer boundaries come first. */
  boundaries: BoundaryGeometry[];
  summaries: SummaryGeometry[];
  /**
   * Draws the lines of the branches that come near a window, or all. Absent for a sheet that has
   * nothing but a direction, whose connectors follow from the boxes alone.
   */
  linesNear?: (window?: CullWindow | null) => Lines;
}

/** What is read-only here is made when first read: drawing needs none of it, and it is dear. */
export interface TreeProjection extends VisibleTree, Drawing {
  width: number;
  height: number;
  /** The width cap in force, else the standard topic width. */
  nodeWidth: number;
  movedBy: (shift: Point) => Drawing;
  readonly parents: ParentsById;
  /** Before manual offsets. */
  readonly baseRects: RectsById;
  readonly placedRects: RectsById;
  /** These three are absent for a sheet that has nothing but a direction. */
  readonly nodeMeta?: Record<string, NodeMeta>;
  readonly layoutEdges?: LayoutEdge[];
  readonly decorations?: LayoutDecoration[];
}
