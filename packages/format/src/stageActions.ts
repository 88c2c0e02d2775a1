import type { ImportedAsset } from "./fileActions";
import type { PublishedStage, StagePayload, StageThemeId } from "./stage";
import type { StageCommand } from "./stageCommands";
import type { ExportPayload } from "./transfer";

export type StageStrategy = "structured";
/** An import becomes a new route, or takes the place of the whole presentation. */
export type StageImportMode = "route" | "replace";

export const STAGE_FILE_FORMATS = [
  "pptx-editable",
  "pptx-appearance",
  "pdf-final",
  "pdf-steps",
  "html",
  "offline-zip",
  "stage-json",
] as const;

export type StageExportFormat = (typeof STAGE_FILE_FORMATS)[number];

/**
 * The `updatedAt` of a talk that was only built. Merely opening a talk must not outdate the edited one in the
 * cloud or in a backup.
 */
export const NEVER_EDITED = "2000-01-01T00:00:00.000Z";

export interface OpenStageOptions {
  sheetId?: string;
  themeId?: StageThemeId;
  strategy?: StageStrategy;
  /** Builds the presentation from the map again, in place of the saved draft. */
  forceRecreate?: boolean;
  /** The talk is about to begin. One that nobody has edited is then built anew if the map has changed. */
  entering?: boolean;
}

export interface StagePublicationProjection {
  publication: PublishedStage;
  /** Each scene's speaker notes, by scene id. */
  presenterNotes: Record<string, string>;
  requiredAssetIds: string[];
  stagePayload?: StagePayload;
}

export interface StageRevision {
  stagePublication: StagePublicationProjection;
  /** The draft, as far as the audience has it. The next revision begins with it. */
  published: string;
}

export interface StageRevisionRequest {
  publicationId: string;
  documentId: string;
  sheetId: string;
  published: string;
  /** The talk on screen, and the scene of it that the audience is to see. */
  shown?: { serialized: string; sceneId: string };
  /** The topics whose new wording waits. By default all do, and the audience only loses or regains some. */
  keptNodeIds?: string[];
}

export interface StageExportRequest {
  format: StageExportFormat;
  /** Only false lets the speaker notes into the file. */
  audienceBuild?: boolean;
  assetsMap: Record<string, { bytesBase64: string; mimeType: string }>;
  fontGzBase64?: string;
}

/** What became of two drafts of one sheet. */
export interface JoinedStage {
  serialized: string;
  /** It has something that the other draft lacks. */
  isAhead: boolean;
  /** A version from elsewhere has come beside the author's own, as a further route. */
  hasNews: boolean;
}

type Staged<Payload, More = unknown> = {
  payload: Payload;
  extras: { stagePayload: StagePayload } & More;
};
type ImportOptions = { mode?: StageImportMode; title?: string };

/** The first two make a presentation the current one. The others act on that. */
export interface StageEngineActions {
  buildStage: Staged<Omit<OpenStageOptions, "forceRecreate" | "entering">>;
  /** Handing back the draft from before the last change takes that change back without a trace. */
  openOrCreateStage: Staged<OpenStageOptions & { serialized?: string; documentId?: string }>;
  /**
   * Joins the device's draft with another one, which may have been written without sight of it. Null
   * when one of them holds no presentation.
   */
  joinStages: {
    payload: { documentId: string; sheetId?: string; serialized: string; otherSerialized: string };
    extras: { joinedStage: JoinedStage | null };
  };
  applyStageCommand: Staged<{ command: StageCommand }>;
  stageUndo: Staged<Record<string, never>>;
  stageRedo: Staged<Record<string, never>>;
  importStageOutline: Staged<ImportOptions & { outlineText: string }>;
  importStagePptx: Staged<
    ImportOptions & { bytesBase64: string },
    { importedAssets?: ImportedAsset[]; hiddenSlideCount?: number }
  >;
  exportStageFile: { payload: StageExportRequest; extras: { exportPayload: ExportPayload } };
  projectStagePublication: {
    payload: { publicationId?: string };
    extras: StageRevision;
  };
  /** What the audience of a running cast should have by now, without the author's own corrections. */
  reviseStagePublication: {
    payload: StageRevisionRequest;
    extras: StageRevision;
  };
}
