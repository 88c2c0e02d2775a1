import type { RelationCurve } from "./curve";
import type { NodeLink, NodeStyle, NoteFormat } from "./formatNode";
import type { DocumentGroups } from "./groups";
import type { BaseDirection, LayoutSpec } from "./layoutSpec";
import type { MapThemeTokens } from "./themeTokens";

export interface Point {
  x: number;
  y: number;
}

export const IMAGE_POSITIONS = ["bottom", "top", "left", "right"] as const;

export interface NodeImageLayout {
  position: (typeof IMAGE_POSITIONS)[number];
  /** Image width in map units. */
  size: number;
  insets?: { top?: number; right?: number; bottom?: number; left?: number };
}

export const DEFAULT_IMAGE_LAYOUT: NodeImageLayout = { position: "bottom", size: 80 };

export type StageVisibility = "public" | "private";

export interface DocumentNode {
  id: string;
  /** Absent for the root. */
  parentId?: string;
  childOrder?: number;
  title: string;
  note?: string;
  noteFormat?: NoteFormat;
  links?: NodeLink[];
  assetIds?: string[];
  style?: NodeStyle;
  canvasOffset?: Point;
  imageLayout?: NodeImageLayout;
  layoutOverride?: LayoutSpec;
  /** Brought in by an import. */
  markers?: string[];
  hasAiData?: boolean;
  stageVisibility?: StageVisibility;
  stagePrivateNote?: string;
}

export interface DocumentRelation {
  id: string;
  from: string;
  to: string;
  label?: string;
  /** Absent means automatic routing. */
  curve?: RelationCurve;
}

export interface DocumentSheet {
  id: string;
  title: string;
  layout: BaseDirection;
  layoutSpec?: LayoutSpec;
  nodeCount: number;
}

export interface DocumentAsset {
  id: string;
  mimeType: string;
}

export interface DocumentTheme {
  /** A catalogue preset. Without one the map uses the application's own palette. */
  id?: string;
  tokens?: MapThemeTokens;
}

/** The open document as the engine shows it. Nodes, relations, groups and layout are the active sheet's. */
export interface EngineDocument {
  id: string;
  title: string;
  rootId: string;
  nodes: DocumentNode[];
  relations?: DocumentRelation[];
  groups?: DocumentGroups;
  sheets: DocumentSheet[];
  activeSheetId: string;
  layout?: BaseDirection;
  layoutSpec?: LayoutSpec;
  theme?: DocumentTheme;
  assets: DocumentAsset[];
  readonly: boolean;
  canUndo: boolean;
  canRedo: boolean;
}

/** The sheets to list: a document that names none counts as one sheet. */
export function sheetsOf(document: EngineDocument): DocumentSheet[] {
  if (document.sheets.length > 0) return document.sheets;
  return [
    {
      id: document.activeSheetId || "sheet-1",
      title: "图页 1",
      layout: document.layout ?? "right",
      nodeCount: document.nodes.length,
    },
  ];
}
