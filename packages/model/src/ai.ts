import type { AiPreview, AiTaskType, EngineDocument } from "@velmora/format";

export type AiPurpose = "understand" | "plan" | "explain";
export type AiDetail = "concise" | "standard" | "detailed";
export type AiBranchAction = "expand" | "compress" | "split" | "reorganize" | "custom";

/** A reference file: `text` for plain text and Markdown, `bytesBase64` for Word and PDF. */
export interface AiSourceFile {
  name: string;
  mimeType: string;
  text?: string;
  bytesBase64?: string;
}

export interface AiJobSummary {
  id: string;
  taskType: AiTaskType;
  /** "DELIVERED", "FAILED" and "CANCELED" are final; under any other status the task still runs. */
  status: string;
  title: string;
  /** The service's words for the current step. */
  stage: string;
  pricePoints: number;
  draftId: string | null;
  errorMessage: string | null;
  updatedAt: string;
}

/** A previewed draft that waits to be applied. */
export interface ActiveAiDraft extends AiPreview {
  draftId: string;
  jobId: string;
  pricePoints: number;
}

/** A map's draft is for one of its sheets. */
export function isDraftFor(document: EngineDocument | null, draft: ActiveAiDraft): boolean {
  const { targetDocumentId, targetSheetId } = draft;
  return targetDocumentId === document?.id && targetSheetId === document.activeSheetId;
}

export type PhotoMindmapTarget =
  | { mode: "new" }
  | {
      mode: "append";
      documentId: string;
      sheetId: string;
      parentNodeId: string;
      parentTitle: string;
    };

interface Photo {
  name: string;
  mimeType: string;
  base64: string;
  width?: number;
  height?: number;
  byteLength: number;
}

export interface StagedPhoto extends Photo {
  localId: string;
}

export interface PhotoReview {
  draft: ActiveAiDraft;
  target: PhotoMindmapTarget;
  photos: (Photo & { blockId: string })[];
}

export interface PhotoQuote {
  quoteId: string;
  pricePoints: number;
  warnings: string[];
  expiresAt: string;
  /** Names the photos and options that the price was given for. */
  fingerprint: string;
}

export interface PhotoMindmapSession {
  active: boolean;
  stage: "staging" | "generating" | "review";
  target: PhotoMindmapTarget;
  stagedPhotos: StagedPhoto[];
  detail: AiDetail;
  instruction: string;
  pendingQuote: PhotoQuote | null;
  busyMessage?: string;
  errorMessage?: string;
  review: PhotoReview | null;
}

export interface AiState {
  enabled: boolean;
  visionEnabled?: boolean;
  availableCredits: number | null;
  heldCredits: number | null;
  busy: boolean;
  /** Newest first. */
  recentJobs: AiJobSummary[];
  /** The service has sent the list. Until then it is empty for lack of an answer. */
  jobsKnown?: boolean;
  activeDraft: ActiveAiDraft | null;
  statusMessage?: string;
  errorMessage?: string;
  photoSession?: PhotoMindmapSession | null;
}

export const DEFAULT_AI_STATE: AiState = {
  enabled: false,
  availableCredits: null,
  heldCredits: null,
  busy: false,
  recentJobs: [],
  activeDraft: null,
};

/** The one application of a draft that can still be reverted. */
export interface AiApplication {
  documentId: string;
  /** Where it was applied, which need not be the sheet that is shown by the time of the revert. */
  sheetId: string;
  taskType: AiTaskType;
  applicationId: string;
  deviceId: string;
}
