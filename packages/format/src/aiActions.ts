import type { AiContext, AiReceipt, AiTaskType } from "./aiDraft";
import type { AiPreview } from "./aiPreview";
import type { StagePayload } from "./stage";

/** Begins the refusal of a context whose topic is private. */
export const PRIVATE_SCOPE_PREFIX = "PRIVATE_SCOPE:";

export interface AiReferencePhoto {
  asset: {
    id: string;
    kind: "image";
    mimeType: string;
    fileName: string;
    byteLength: number;
    width?: number;
    height?: number;
    sha256: string;
  };
  label: string;
}

/** A draft and the user's choices. The same ones on the same document give the same `planHash`. */
export interface AiPlanRequest {
  /** As the service delivered it, unchecked. */
  draft: unknown;
  deviceId: string;
  targetDocumentId?: string;
  targetSheetId?: string;
  targetRootNodeId?: string;
  /** The change groups of a branch draft, or the topics of a map draft. All when absent. */
  selectedGroupIds?: string[];
  confirmRemovals?: boolean;
  /** Replacement texts under "{nodeId}:title" and "{nodeId}:notes". */
  fieldOverrides?: Record<string, string>;
  /** Puts a map draft's branches under this topic of the target document. */
  appendTarget?: { sheetId: string; parentNodeId: string };
  referencePhotos?: AiReferencePhoto[];
}

export interface AiApplyRequest extends AiPlanRequest {
  applicationId: string;
  expectedPlanHash: string;
}

interface AiRevertRequest {
  mode: "revert";
  taskType: AiTaskType;
  applicationId: string;
  deviceId: string;
}

export interface AiEngineActions {
  /** Of the topic's branch, or without a topic of the whole shown sheet. */
  buildAiContext: {
    payload: {
      nodeId?: string;
      taskType?: "presentation";
      cloudDocument: boolean;
      excludePrivate: true;
    };
    extras: { aiContext: AiContext };
  };
  previewAiDraft: {
    payload: AiPlanRequest & { serializedStage?: string };
    extras: { aiPreview: AiPreview };
  };
  applyAiDraft: {
    /** `serialized` is the saved presentation that gains or loses the route. */
    payload: (AiApplyRequest | AiRevertRequest) & { serialized?: string };
    extras: { aiReceipt: AiReceipt; referenceBranchNodeId?: string; stagePayload?: StagePayload };
  };
}
