// What the AI operations and the AI sheets share beside the model.
import { type AiTaskType, createObservable } from "@velmora/format";
import type { AiSourceFile, Outcome } from "@velmora/model";
import type { AiQuote, AiSource } from "./service/answers";

export interface PendingAiQuote {
  quote: AiQuote;
  taskType: AiTaskType;
  topicSummary: string;
  sourceName: string | null;
  privateExcludedCount: number;
  /** The branch that a branch task is for. */
  nodeId?: string;
}

export interface UploadedAiSource {
  fileFingerprint: string;
  fileName: string;
  source: AiSource;
  /** The user agreed to go on although only a part is readable. */
  acknowledgePartial: boolean;
}

export interface BranchGroupMeta {
  dependsOn: string[];
  hasRemove: boolean;
}

export interface AiSessionHandlers {
  confirmPendingQuote?(quoteId: string): Outcome;
  dismissPendingQuote?(): void;
  authorizeAndUploadSource?(file: AiSourceFile): Outcome;
  cancelRunningPoll?(): Outcome;
}

export interface MobileAiSessionState {
  pendingQuote: PendingAiQuote | null;
  uploadedSource: UploadedAiSource | null;
  activeJobId: string | null;
  /** A quote is confirmed, and its task is not known yet. */
  confirmingQuote: boolean;
  uploadingSource: boolean;
  /** The consent to upload the attached file. Unset while there is none. */
  uploadAuthorized?: boolean;
  /** By group id. The ids are the service's, so read it with `ownValue`. */
  branchGroupMeta: Record<string, BranchGroupMeta>;
  handlers: AiSessionHandlers;
}

const INITIAL: MobileAiSessionState = {
  pendingQuote: null,
  uploadedSource: null,
  activeJobId: null,
  confirmingQuote: false,
  uploadingSource: false,
  branchGroupMeta: {},
  handlers: {},
};

const session = createObservable(INITIAL);

export const getMobileAiSessionSnapshot = session.get;
export const subscribeMobileAiSession = session.subscribe;

export function updateMobileAiSession(
  change: Partial<MobileAiSessionState> | ((state: MobileAiSessionState) => MobileAiSessionState),
): void {
  const state = session.get();
  session.set(typeof change === "function" ? change(state) : { ...state, ...change });
}

/** Keeps the handlers. */
export function clearMobileAiSessionData(): void {
  session.set({ ...INITIAL, handlers: session.get().handlers });
}

export function resetMobileAiSession(): void {
  session.set({ ...INITIAL });
}
