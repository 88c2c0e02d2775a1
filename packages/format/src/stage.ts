export type StageThemeId = "paper" | "stage-dark";

export function normalizeStageThemeId(value: unknown): StageThemeId {
  return value === "stage-dark" ? value : "paper";
}

export const STAGE_LAYOUTS = [
  "thesis",
  "contrast",
  "sequence",
  "evidence",
  "relation",
  "free",
] as const;
export const STAGE_TRANSITIONS = ["expand", "focus", "emphasize", "gather"] as const;
export const STAGE_COLUMNS = ["main", "side"] as const;
export const STAGE_ALIGNS = ["start", "center", "end"] as const;
export const STAGE_TEXT_LEVELS = ["title", "body", "caption"] as const;
export const STAGE_BLOCK_ROLES = [
  "title",
  "point",
  "statement",
  "evidence",
  "detail",
  "aside",
  "quote",
  "image",
  "caption",
  "relation",
] as const;

export type StageLayout = (typeof STAGE_LAYOUTS)[number];
export type StageTransition = (typeof STAGE_TRANSITIONS)[number];
export type StageColumn = (typeof STAGE_COLUMNS)[number];
export type StageAlign = (typeof STAGE_ALIGNS)[number];
export type StageTextLevel = (typeof STAGE_TEXT_LEVELS)[number];
export type StageBlockRole = (typeof STAGE_BLOCK_ROLES)[number];

export const STAGE_COLOR_TOKENS = [
  "token:jade",
  "token:apricot",
  "token:ink",
  "token:muted",
] as const;

/** Colours that replace the defaults of one theme. */
export interface StageThemeOverride {
  id: StageThemeId;
  background?: string;
  surface?: string;
  ink?: string;
  muted?: string;
  accent?: string;
  apricot?: string;
}

export interface StageBlock {
  id: string;
  role: StageBlockRole;
  /** Markdown; for an image, its caption. */
  text: string;
  /** Drawn in the place of a topic's title that would read otherwise as a block's Markdown. */
  markdown?: string;
  /** The map node that the block follows; null for an independent block. */
  nodeId: string | null;
  bindingField?: "title" | "body" | "image";
  /** An id of the image store, or a data:, http(s):// or file:// address. */
  assetId: string | null;
  /** Rising position within the scene; absent counts as 0. */
  slot?: number;
  /** Absent lets the layout choose. */
  column?: StageColumn;
  /** The step, counted from 0, at which the block is first shown. */
  appearAt?: number;
  emphasizeAt?: number | null;
  /** The step at which the other blocks are dimmed. */
  focusAt?: number | null;
  align?: StageAlign;
  level?: StageTextLevel;
  /** One of `STAGE_COLOR_TOKENS`, any other colour, or null for the default. */
  color?: string | null;
  /** The position in the "free" layout. */
  x?: number | null;
  y?: number | null;
  /** The followed node was deleted. */
  sourceMissing?: boolean;
  /** The node's text changed since the block took it over; `sourceText` is the new one. */
  sourceChanged?: boolean;
  sourceText?: string;
  /** What the node gets when the block is written back, if that is not `text` as it stands. */
  writeBackText?: string;
}

/** A key applies from its step until the next key. */
export interface StageCameraKey {
  step: number;
  scale: number;
  x: number;
  y: number;
}

export interface StageLayoutPlan {
  /** The engine finds the scene too full. */
  overflow: boolean;
}

export interface StageRelation {
  id: string;
  fromNodeId: string;
  toNodeId: string;
  fromBlockId: string | null;
  toBlockId: string | null;
  fromTitle: string;
  toTitle: string;
  label: string;
}

export interface StageScene {
  id: string;
  title: string;
  layout: StageLayout;
  blocks: StageBlock[];
  /** Markdown for the presenter alone. */
  speakerNotes: string;
  focusNodeId: string | null;
  /** Null or absent follows the stage's theme. */
  themeId?: StageThemeId | null;
  chapter?: string;
  /** Absent counts as "focus". */
  transition?: StageTransition;
  /** The main column's share of the width. */
  columnRatio?: number;
  camera?: StageCameraKey[];
  layoutPlan?: StageLayoutPlan;
  relations?: StageRelation[];
  /** The older single relation, as titles. Read only when `relations` holds none. */
  relationFromId?: string;
  relationToId?: string;
  relationLabel?: string;
}

/** One storyline. Readers pass over ids that name no scene. */
export interface StageRoute {
  id: string;
  name: string;
  /** The main line, in presenting order. */
  sceneIds: string[];
  /** Scenes that the presenter can step into and return from. */
  detourSceneIds?: string[];
  /** Spare scenes that the audience can browse. */
  exploreSceneIds?: string[];
  audience?: string;
  targetMinutes?: number | null;
}

export interface StageAsset {
  id: string;
  /** The picked file's name. */
  name: string;
  mimeType: string;
  /** The image is in the device's image store. */
  cached: boolean;
}

/** The presentation of one sheet, as the engine shows it. */
export interface StagePayload {
  documentId: string;
  sheetId: string;
  title: string;
  themeId: StageThemeId;
  themes: StageThemeOverride[];
  /** Absent or empty means one route of all scenes. */
  routes?: StageRoute[];
  /** An id that matches no route means the first. */
  activeRouteId: string;
  scenes: StageScene[];
  canUndo: boolean;
  canRedo: boolean;
  /** A sentence about the cloud draft, added on the device. */
  syncNotice?: string;
  /** The draft that is stored and handed back to the engine. */
  serialized: string;
}

/** A presentation as its audience receives it. It travels unread; viewers check each member. */
export type PublishedStage = Record<string, unknown>;
