import type { AiMapNode, AiTaskType } from "./aiDraft";

/** Changes of a draft that are applied, or left out, together. */
export interface AiDraftGroup {
  id: string;
  title: string;
  opCount: number;
  reason: string;
  destructive: boolean;
}

export type AiPreviewNode = AiMapNode;

/** What applying an AI draft would do, as the engine works it out. */
export interface AiPreview {
  taskType: AiTaskType;
  title?: string;
  /** A digest of the plan, so that nothing but the previewed changes gets applied. */
  planHash: string;
  targetDocumentId: string;
  targetSheetId: string;
  targetRootNodeId?: string;
  groups: AiDraftGroup[];
  previewNodes?: AiPreviewNode[];
  stagePreview?: { scenes: { title: string; layout: string }[] };
  warnings: string[];
}
