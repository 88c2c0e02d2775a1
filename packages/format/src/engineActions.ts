import type { AiEngineActions } from "./aiActions";
import type { CatalogMeta, MethodSkeleton } from "./catalog";
import type { CloudBundle, DocumentLineage } from "./cloudBundle";
import type { RelationCurve } from "./curve";
import type { NodeImageLayout, Point, StageVisibility } from "./document";
import type { FileActions } from "./fileActions";
import type { FormatNode, NodeLink, NodeStyle, NoteFormat } from "./formatNode";
import type { BoundaryShape, DocumentGroups } from "./groups";
import type { BaseDirection, LayoutSpec } from "./layoutSpec";
import type { PortableAsset, PortableRelation } from "./portable";
import type { DocumentRecord } from "./records";
import type { StageEngineActions } from "./stageActions";
import type { LineShape } from "./themeTokens";

export type EmptyPayload = Record<string, never>;

/** A copied branch. Only the engine looks inside; the host hands it back unchanged. */
export interface Subtree {
  rootId: string;
  nodes: FormatNode[];
  /** The relations and groups that lie wholly inside the branch. */
  relations?: PortableRelation[];
  groups?: DocumentGroups;
  assets: PortableAsset[];
  /** Where a branch that was cut has been, with every id that each of its `nodes` has had. */
  cutFrom?: { documentId: string; key: string; formerIds: string[][] };
}

export interface BoundaryInput {
  /** Null or absent for a boundary around the root. */
  parentId?: string | null;
  startNodeId: string;
  endNodeId: string;
  shape?: BoundaryShape;
}

export interface SummaryInput {
  parentId: string | null;
  startNodeId: string;
  endNodeId: string;
  title?: string;
}

export interface SummaryPatch {
  title?: string;
  startNodeId?: string;
  endNodeId?: string;
  /** Null clears the colour. */
  color?: string | null;
}

export interface BoundaryPatch extends SummaryPatch {
  shape?: BoundaryShape;
}

export type BatchOperation =
  | { kind: "style"; style: NodeStyle | null }
  | { kind: "delete" }
  | { kind: "connect" }
  | { kind: "move"; parentId: string };

export interface BatchNodesInput {
  nodeIds: string[];
  operation: BatchOperation;
}

export interface ContentSearchHit {
  documentId: string;
  documentTitle: string;
  sheetId: string;
  sheetTitle: string;
  nodeId: string;
  nodeTitle: string;
  snippet: string;
}

interface LibraryActions {
  restore: {
    payload: {
      records: DocumentRecord[];
      /** A record that cannot be read is not taken in: what the engine had under its id stays. */
      rejectUnreadable?: boolean;
    };
    extras: {
      unreadableIds?: string[];
      /** New documents that keep local content which another history replaced. */
      keptLocalDocumentIds?: string[];
    };
  };
  getCatalogMeta: { payload: EmptyPayload; extras: { catalogMeta: CatalogMeta } };
  snapshot: { payload: EmptyPayload };
  create: { payload: EmptyPayload };
  open: { payload: { id: string; sheetId?: string; nodeId?: string } };
  close: { payload: EmptyPayload };
  rename: { payload: { title: string } };
  renameRecord: { payload: { id: string; title: string } };
  duplicateRecord: {
    payload: { id: string; customTitle?: string };
    extras: { createdDocumentId: string };
  };
  deleteRecord: {
    payload: { id: string; expectedMaxUpdatedAt?: number };
    extras: { deleteSkippedReason?: "modified-locally" };
  };
  createExample: { payload: { forceNew?: boolean; skipDocumentIds?: string[] } };
  createFromMethod: {
    payload: { documentTitle?: string } & (
      | { methodId: string }
      | { personalMethod: MethodSkeleton & { id: string; title: string } }
    );
  };
  extractMethod: { payload: EmptyPayload; extras: { methodSkeleton: MethodSkeleton } };
  quickCapture: {
    payload: {
      text: string;
      openAfter: boolean;
      targetDocumentId?: string;
      url?: string;
      /** Records that must not receive the thought: trashed and read-only ones. */
      skipDocumentIds?: string[];
    };
    extras: { capturedDocumentId: string; capturedDocumentTitle: string; capturedSheetId: string };
  };
  searchContent: {
    payload: { query: string; skipDocumentIds?: string[] };
    extras: { searchHits: ContentSearchHit[]; searchTruncated: boolean };
  };
  listCatalogAssetIds: {
    payload: {
      documentId?: string;
      /** Also list the images that undo, redo or pasting the copied branch would bring back. */
      includeRecoverable?: boolean;
    };
    extras: { catalogAssetIds: string[] };
  };
}

interface TopicActions {
  /** `base` is the text that was typed over. What others have made of it since is merged in. */
  setTitle: { payload: { nodeId: string; title: string; base?: string } };
  setNote: { payload: { nodeId: string; note: string; format?: NoteFormat; base?: string } };
  addChild: { payload: { parentId: string } };
  addSibling: { payload: { nodeId: string } };
  deleteNode: { payload: { nodeId: string } };
  undo: { payload: EmptyPayload };
  redo: { payload: EmptyPayload };
  moveNodeUp: { payload: { nodeId: string } };
  moveNodeDown: { payload: { nodeId: string } };
  indentNode: { payload: { nodeId: string } };
  outdentNode: { payload: { nodeId: string } };
  /** `index` counts the siblings without the moved topic. */
  moveNode: { payload: { nodeId: string; parentId: string; index?: number } };
  copySubtree: { payload: { nodeId: string }; extras: { subtree: Subtree } };
  cutSubtree: { payload: { nodeId: string }; extras: { subtree: Subtree } };
  pasteSubtree: { payload: { parentId: string; subtree: Subtree } };
  duplicateSubtree: { payload: { nodeId: string } };
  pasteOutlineText: { payload: { parentId: string; outlineText: string } };
  batchNodes: { payload: BatchNodesInput };
  setLinks: { payload: { nodeId: string; links: NodeLink[] } };
  setStyle: { payload: { nodeId: string; style: NodeStyle | null } };
  setNodeStagePrivacy: {
    payload: {
      nodeId: string;
      visibility?: StageVisibility;
      privateNote?: string | null;
      base?: string;
    };
  };
  attachNodeImage: {
    payload: {
      nodeId: string;
      sha256: string;
      mimeType: string;
      sizeBytes: number;
      originalName: string;
      alt?: string;
    };
  };
  detachNodeImage: { payload: { nodeId: string; assetId: string } };
  setNodeImageLayout: { payload: { nodeId: string; layout: NodeImageLayout | null } };
  setNodeCanvasOffset: { payload: { nodeId: string; offset: Point | null } };
  setNodeLayoutOverride: { payload: { nodeId: string; spec: LayoutSpec | null } };
}

interface SheetActions {
  selectSheet: { payload: { sheetId: string } };
  createSheet: { payload: { title?: string } };
  renameSheet: { payload: { sheetId: string; title: string } };
  deleteSheet: { payload: { sheetId: string } };
  setSheetLayout: { payload: { direction: BaseDirection; sheetId?: string } };
  setSheetStructure: { payload: { spec: LayoutSpec; sheetId?: string } };
  /** Without a `presetId` key the preset stays; null clears it. */
  setTheme: { payload: { presetId?: string | null; lineShape?: LineShape } };
  createRelation: { payload: { from: string; to: string; label?: string } };
  setRelationLabel: { payload: { relationId: string; label: string } };
  setRelationCurve: { payload: { relationId: string; curve: RelationCurve | null } };
  reverseRelation: { payload: { relationId: string } };
  deleteRelation: { payload: { relationId: string } };
  createBoundary: { payload: BoundaryInput; extras: { createdBoundaryId: string } };
  updateBoundary: { payload: BoundaryPatch & { boundaryId: string } };
  deleteBoundary: { payload: { boundaryId: string } };
  createSummary: { payload: SummaryInput; extras: { createdSummaryId: string } };
  updateSummary: { payload: SummaryPatch & { summaryId: string } };
  deleteSummary: { payload: { summaryId: string } };
}

interface CloudActions {
  exportCloudBundle: {
    payload: {
      id: string;
      remoteVersionVectorBase64?: string;
      /** With a remote version, in a light reply: leave the snapshot out. */
      deltaOnly?: boolean;
      /** Leave out the records, the summaries, the shown document and the portable form. */
      lightweightReply?: boolean;
    };
    extras: { cloudBundle: CloudBundle };
  };
  importCloudDocument: {
    payload: {
      id: string;
      snapshotBase64?: string;
      /** Applied in order, after the snapshot. */
      updatesBase64?: string[];
      pendingUpdatesBase64?: string[];
      /** An unchecked portable document, used when there is no snapshot. */
      portable?: unknown;
      lineage?: DocumentLineage;
      merge?: boolean;
      openAfter?: boolean;
      /** Answer with `recordsDelta` and `summariesDelta` in place of the complete lists. */
      deltaRecords?: boolean;
      preserveNewerLocal?: boolean;
      /** Different people's maps, though both began as the same one: local edits are kept apart. */
      unrelated?: boolean;
      /** The time to record in place of the present. A changed record still gets a later one than it had. */
      updatedAt?: number;
    };
    extras: {
      cloudDeltaSync?: { versionVectorBase64: string };
      importSkippedReason?: "newer-local";
      /** The new document that keeps local content which another history replaced. */
      keptLocalDocumentId?: string;
    };
  };
}

/** The contract of both ends of the bridge: each action's payload and the `extras` of its reply. */
export interface EngineActions
  extends LibraryActions,
    TopicActions,
    SheetActions,
    CloudActions,
    AiEngineActions,
    FileActions,
    StageEngineActions {}
