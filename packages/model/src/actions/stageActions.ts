import type {
  ExportPayload,
  OpenStageOptions,
  PublishedStage,
  StageCommand,
  StageExportFormat,
  StageImportMode,
  StagePayload,
  StageStrategy,
  StageThemeId,
} from "@velmora/format";
import type { ActionResult, Outcome } from "../actionResult";

export interface StageImage {
  assetId: string;
  name: string;
  mimeType: string;
  dataUri: string;
}

type WithStage = { stage: StagePayload };

export interface StageActions {
  buildStagePresentation(themeId?: StageThemeId, strategy?: StageStrategy): Outcome<WithStage>;
  openOrCreateStage(options?: OpenStageOptions): Outcome<WithStage>;
  applyStageCommand(command: StageCommand): Outcome<WithStage>;
  stageUndo(): Outcome<WithStage>;
  stageRedo(): Outcome<WithStage>;
  importStageOutline(outline: string, mode?: StageImportMode, title?: string): Outcome<WithStage>;
  /** A cancelled pick has no stage. */
  importStagePptx(
    mode?: StageImportMode,
  ): Outcome<Partial<WithStage> & { hiddenSlideCount?: number }>;
  exportStageFile(
    format: StageExportFormat,
    audienceBuild?: boolean,
  ): Outcome<{ payload: ExportPayload }>;
  pickAndRegisterStageImage(): Outcome<(StageImage & { canceled?: never }) | { canceled: true }>;
}

export interface StagePublication extends Partial<WithStage> {
  publication: PublishedStage;
  presenterNotes: unknown;
  requiredAssetIds: string[];
}

/** The scene that the audience is to see, and its route. */
export interface ShownScene {
  routeId: string;
  sceneId: string;
}

/** What the presenter needs to control a cast that has started. */
export interface LiveCasting extends Partial<WithStage> {
  publicationId: string;
  authorToken: string;
  accountToken: string;
  apiBase: string;
  audienceUrl: string;
}

export interface CastingActions {
  projectStagePublication(publicationId?: string): Outcome<StagePublication>;
  uploadStagePublicationAssets(
    publicationId: string,
    assetIds: string[],
    authorToken: string,
  ): Promise<ActionResult & { uploadedCount: number }>;
  /** With an id, publishes over that earlier publication. */
  startStageLiveCasting(publicationId?: string): Outcome<LiveCasting>;
  /**
   * Tells of a change on the presenter's screen. What it shows and the audience lacks is published
   * behind the answer. In the studio, no scene is shown.
   */
  followStageLiveCasting(publicationId: string, shown?: ShownScene): void;
  /** Gives the controls of a running cast the present sign-in. */
  renewStageLiveCasting(
    publicationId: string,
  ): Outcome<Pick<LiveCasting, "authorToken" | "accountToken">>;
  stopStageLiveCasting(publicationId: string, authorToken: string): Outcome;
}
