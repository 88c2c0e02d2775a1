/*
 * Types what a screen can ask for in AI work: maps, branches and presentations from written input,
 * and maps from photos. Operations that return an `Outcome` answer with a result to be checked for
 * `ok`; those that return void give the caller nothing to check.
 */
import type { Outcome } from "../actionResult";
import type {
  AiBranchAction,
  AiDetail,
  AiPurpose,
  AiSourceFile,
  PhotoMindmapTarget,
  StagedPhoto,
} from "../ai";

interface AiTaskInput {
  instruction?: string;
  sources?: AiSourceFile[];
}

export interface AiMindmapInput extends AiTaskInput {
  topic: string;
  purpose: AiPurpose;
  detail: AiDetail;
}

export interface AiBranchInput extends AiTaskInput {
  nodeId: string;
  branchAction: AiBranchAction;
  detail: AiDetail;
}

/**
 * Every field is optional, the inherited ones too, so `{}` is a valid request.
 */
export interface AiPresentationInput extends AiTaskInput {
  goal?: string;
  audience?: string;
  targetMinutes?: number;
}

/** The three `runAi…` operations only fetch a quote: nothing is spent before the user confirms it. */
export interface AiActions {
  refreshAiOverview(): Outcome;
  runAiCreateMindmap(input: AiMindmapInput): Outcome;
  runAiBranchAction(input: AiBranchInput): Outcome;
  runAiCreatePresentation(input: AiPresentationInput): Outcome;
  openAiJobDraft(jobId: string): Outcome;
  cancelAiJob(jobId: string): Outcome;
  /**
   * The arguments go by position: to confirm removals without a selection, pass `undefined` first.
   * An empty list is a different value from no list.
   */
  applyActiveAiDraft(selectedGroupIds?: string[], confirmRemovals?: boolean): Outcome;
  revertLastAiApply(): Outcome;
  dismissActiveAiDraft(): void;
}

export interface PhotoReviewChoices {
  attachReferencePhotos: boolean;
  /** Replacement texts under "{nodeId}:title" and "{nodeId}:notes". */
  fieldOverrides?: Record<string, string>;
  /** The topics to keep, when the user left some out. */
  selectedNodeIds?: string[];
}

export interface PhotoActions {
  openPhotoMindmapFlow(target: PhotoMindmapTarget): void;
  closePhotoMindmapFlow(): void;
  returnToPhotoStaging(): void;
  setPhotoMindmapStagedPhotos(photos: StagedPhoto[]): void;
  /**
   * Either option can be given without the other.
   */
  updatePhotoMindmapOptions(options: { detail?: AiDetail; instruction?: string }): void;
  cancelPhotoMindmapGeneration(): Outcome;
  runPhotoMindmapGeneration(): Outcome;
  openPhotoDraftReview(jobId: string): Outcome;
  applyPhotoMindmapReview(choices: PhotoReviewChoices): Outcome;
}
