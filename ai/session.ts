// What the AI operations and the AI sheets share beside the model.
import { createObservable } from "@velmora/format";
import type { AiSourceFile, Outcome } from "@velmora/model";
import type { AiQuote, AiSource } from "./service/answers";
import type { QuotedRequest } from "./service/client";

export interface QuotedAttachment {
  file: AiSourceFile;
  fingerprint: string;
  acknowledgePartial: boolean;
}

export interface PendingAiQuote extends QuotedRequest {
  quote: AiQuote;
  /** Names the account and all that the price was given for. */
  requestKey: string;
  attachment?: QuotedAttachment;
  /** When the map had last changed as the context was taken from it. */
  mapModifiedAt?: number;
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
  /** Call it when a sheet closes that has shown the last error, so that the next sheet does not show it again. */
  acknowledgeTrouble?(): void;
}

export interface MobileAiSessionState {
  pendingQuote: PendingAiQuote | null;
  /** Confirmed, while the user has not seen their drafts. The newest comes first. */
  quotesInDoubt: PendingAiQuote[];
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
  quotesInDoubt: [],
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
