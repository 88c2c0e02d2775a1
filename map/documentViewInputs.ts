import type {
  DocumentNode,
  DocumentRelation,
  EngineDocument,
  GroupRef,
  MapThemePreset,
  Point,
} from "@velmora/format";
import type { ViewportPose } from "@velmora/geometry";
import type { PresenceRecord } from "@velmora/model";
import type { ConfirmedTextInputHandle, PresentationFrame } from "@velmora/ui";
import type { Dispatch, RefObject, SetStateAction } from "react";
import type { NativeMapViewportHandle } from "./viewport/types";

/** The topic whose title is being edited in place. */
export interface InlineEdit {
  id: string;
  text: string;
  /** The title when editing began. */
  initial: string;
  /** The first key replaces the whole title. */
  untouched?: boolean;
}

export interface Reveal {
  /** Brings the topic to the middle even if it is in view. */
  force?: boolean;
  /** Zooms in if the topic would be too small to read. */
  legible?: boolean;
  animated?: boolean;
}

/** Brings the selected topic into view. Does nothing, and gives false, until the map is placed. */
export type Locate = (options?: Reveal) => boolean;

export type NodeHandler = (node: DocumentNode) => void;

/**
 * What the map and the outline show, and whom they tell. Neither changes the document itself.
 * The control of an absent callback is hidden or disabled. A callback need not keep its identity.
 */
export interface DocumentViewInputs {
  /** As shown: its root may be a focused topic, and its nodes that subtree alone. */
  document: EngineDocument;
  frame: PresentationFrame;
  busy: boolean;
  collapsedIds: ReadonlySet<string>;
  /** For a document that names a theme without carrying its tokens. */
  mapThemes?: readonly MapThemePreset[];
  assetDataUris?: Readonly<Record<string, string>>;
  collaborators?: readonly PresenceRecord[];
  /** Find matches. */
  highlightedNodeIds?: ReadonlySet<string>;

  selectedId: string | null;
  /** May return a promise, for what has to be saved before anything else is done to the topic. */
  onSelect: (node: DocumentNode) => unknown;
  onEdit: NodeHandler;
  onMore: NodeHandler;
  onSelectNodeById?: (nodeId: string) => void;
  onToggleCollapse?: NodeHandler;
  onOpenNote?: NodeHandler;
  onRelationPress?: (relation: DocumentRelation) => void;

  editing: InlineEdit | null;
  /** The title is still being typed in another field, which has to keep the focus. */
  composedElsewhere?: boolean;
  /** A title is being edited, or is about to be. */
  typing?: boolean;
  setEditing: Dispatch<SetStateAction<InlineEdit | null>>;
  nodeInputRef: RefObject<ConfirmedTextInputHandle | null>;
  /** A press on the empty canvas while a title is being edited. */
  onBackgroundPress?: () => void;

  selectedGroup?: GroupRef | null;
  onPressBoundary?: (boundaryId: string) => void;
  onPressSummary?: (summaryId: string) => void;

  /** The topic from which a relation is being drawn. */
  connectingFromId?: string | null;
  onCompleteConnect?: (nodeId: string) => void;
  multiSelectActive?: boolean;
  multiSelectIds?: ReadonlySet<string>;
  onToggleMultiSelect?: NodeHandler;

  /** The index counts the new siblings without the moved topic. */
  onMoveNode?: (nodeId: string, parentId: string, index: number) => void;
  onSetNodeCanvasOffset?: (nodeId: string, offset: Point) => void;

  /** The screen space that the editor's chrome covers. */
  topClearance?: number;
  bottomClearance?: number;
  leftClearance?: number;
  rightClearance?: number;

  viewportRef: RefObject<NativeMapViewportHandle | null>;
  /** Read once, at mount. Without it the map is fitted into the view. */
  initialViewport?: ViewportPose;
  /** The selected topic that the reader left at that pose, by default the present one. Any other is shown. */
  initialSelectedId?: string | null;
  /** Where the camera was left on a sheet, and the selected topic if that is out of sight there. */
  onViewportChange: (pose: ViewportPose, sheetId: string, awayFromId?: string) => void;
  /** Receives the function that brings the selection into view, and null when the view goes. */
  onLocateReady: (locate: Locate | null) => void;

  minimapOpen?: boolean;
  compactMinimap?: boolean;
  reducedMotion?: boolean;
  onCloseMinimap?: () => void;
  onLargeMapChange?: (large: boolean) => void;
  /** Shows a read-out of the UI thread's health, for automated checks. */
  qaGestureProbe?: boolean;
}
