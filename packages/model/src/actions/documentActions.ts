import type {
  BaseDirection,
  BatchNodesInput,
  BoundaryInput,
  BoundaryPatch,
  LayoutSpec,
  LineShape,
  NodeImageLayout,
  NodeLink,
  NodeStyle,
  NoteFormat,
  Point,
  RelationCurve,
  StageVisibility,
  SummaryInput,
  SummaryPatch,
} from "@velmora/format";
import type { Outcome } from "../actionResult";

export interface OpenDocumentOptions {
  sheetId?: string;
  nodeId?: string;
}

export interface DocumentActions {
  createDocument(): Outcome;
  createExampleDocument(forceNew?: boolean): Outcome;
  startOfficialMethod(methodId: string, documentTitle?: string): Outcome;
  duplicateDocument(documentId: string): Outcome;
  openDocument(documentId: string, options?: OpenDocumentOptions): Outcome;
  closeDocument(): Outcome;
  renameDocument(title: string): Outcome;
  renameLibraryDocument(documentId: string, title: string): Outcome;
  undo(): Outcome;
  redo(): Outcome;
  /** Writes an edit whose save failed, if there is one. */
  save(): Outcome;
  /** Saves again, and restarts the engine when it is down. */
  retry(): Outcome;
  /** Removes the stored images that nothing refers to. */
  gcOrphanAssets(): Outcome;
}

export interface TopicActions {
  /** With `base`, the text that was typed over, what others wrote meanwhile stays. */
  setNodeTitle(nodeId: string, title: string, base?: string): Outcome;
  setNodeNote(nodeId: string, note: string, format?: NoteFormat, base?: string): Outcome;
  addChild(parentId: string): Outcome;
  addSibling(nodeId: string): Outcome;
  deleteNode(nodeId: string): Outcome;
  moveNodeUp(nodeId: string): Outcome;
  moveNodeDown(nodeId: string): Outcome;
  indentNode(nodeId: string): Outcome;
  outdentNode(nodeId: string): Outcome;
  /** `index` counts the siblings without the moved topic. */
  moveNodeToParent(nodeId: string, parentId: string, index?: number): Outcome;
  copySubtree(nodeId: string): Outcome;
  cutSubtree(nodeId: string): Outcome;
  pasteSubtree(parentId: string): Outcome;
  duplicateSubtree(nodeId: string): Outcome;
  pasteOutlineText(parentId: string, outlineText: string): Outcome;
  batchNodes(input: BatchNodesInput): Outcome;
  setNodeLinks(nodeId: string, links: NodeLink[]): Outcome;
  /** Replaces the whole style. */
  setNodeStyle(nodeId: string, style: NodeStyle | null): Outcome;
  setNodeStagePrivacy(
    nodeId: string,
    visibility: StageVisibility | undefined,
    privateNote?: string | null,
    base?: string,
  ): Outcome;
  /** Lets the user pick the image. */
  attachNodeImage(nodeId: string, alt?: string): Outcome;
  detachNodeImage(nodeId: string, assetId: string): Outcome;
  setNodeImageLayout(nodeId: string, layout: NodeImageLayout | null): Outcome;
  setNodeCanvasOffset(nodeId: string, offset: Point | null): Outcome;
  setNodeLayoutOverride(nodeId: string, spec: LayoutSpec | null): Outcome;
}

export interface SheetActions {
  selectSheet(sheetId: string): Outcome;
  createSheet(title?: string): Outcome;
  renameSheet(sheetId: string, title: string): Outcome;
  deleteSheet(sheetId: string): Outcome;
  setSheetLayout(direction: BaseDirection, sheetId?: string): Outcome;
  setSheetStructure(spec: LayoutSpec, sheetId?: string): Outcome;
  /** Without a preset the map returns to the application's own palette. */
  setDocumentTheme(presetId?: string | null, lineShape?: LineShape): Outcome;
  setThemeLineShape(lineShape: LineShape): Outcome;
  createRelation(fromNodeId: string, toNodeId: string, label?: string): Outcome;
  setRelationLabel(relationId: string, label: string): Outcome;
  /** Null returns the relation to automatic routing. */
  setRelationCurve(relationId: string, curve: RelationCurve | null): Outcome;
  reverseRelation(relationId: string): Outcome;
  deleteRelation(relationId: string): Outcome;
  createBoundary(input: BoundaryInput): Outcome<{ boundaryId?: string }>;
  updateBoundary(boundaryId: string, patch: BoundaryPatch): Outcome;
  deleteBoundary(boundaryId: string): Outcome;
  createSummary(input: SummaryInput): Outcome<{ summaryId?: string }>;
  updateSummary(summaryId: string, patch: SummaryPatch): Outcome;
  deleteSummary(summaryId: string): Outcome;
}
