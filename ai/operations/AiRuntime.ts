import { messageOf } from "@velmora/format";
import {
  type ActionFailure,
  type ActionResult,
  type CloudAccount,
  type Core,
  failure,
  type Outcome,
  type PhotoMindmapSession,
  updateAiState,
  updatePhotoSession,
} from "@velmora/model";
import { handleCloudError, isSameSignIn } from "@/cloud/sync/signIn";
import type { AiDraft } from "../service/answers";
import { AiApiError, isSignInFailure } from "../service/errors";
import { updateMobileAiSession } from "../session";
import { QuotesInDoubt } from "./QuotesInDoubt";
import { type StartedTask, type Work, WorkSlot } from "./Work";

export const SIGN_IN_FIRST = "请先登录云账户。";
export const SIGN_IN_AGAIN = "登录状态已失效，请重新登录云账户。";

interface Refusals {
  signedOut: string;
  /** By default the same as `signedOut`. */
  expired?: string;
  offline: string;
}

/** What the AI operations keep beside the model and the session store. */
export class AiRuntime {
  /** The account that asked for the session's pending quote, and for its uploaded source. */
  quoteScope: string | undefined;
  sourceScope: string | undefined;
  readonly quotesInDoubt = new QuotesInDoubt();
  activeAiDraftSource: AiDraft | undefined;
  photoDraft: AiDraft | undefined;
  /** The photos of a closed flow that no task could take yet. With an account, they are for that one alone. */
  photosLeftBehind: { flow: PhotoMindmapSession; account?: CloudAccount } | undefined;
  /** The task whose cancel the open photo flow is waiting for. */
  photoTaskInCancel: StartedTask | undefined;

  readonly sheetWork = new WorkSlot(() => {
    updateMobileAiSession({ activeJobId: null, confirmingQuote: false });
    updateAiState(this.core, { busy: false, statusMessage: undefined });
  });

  readonly uploadWork = new WorkSlot(() => updateMobileAiSession({ uploadingSource: false }));

  readonly photoWork = new WorkSlot(() =>
    updatePhotoSession(this.core, (flow) => {
      if (!flow || flow.stage === "review") return flow;
      return { ...flow, stage: "staging", busyMessage: undefined };
    }),
  );

  constructor(readonly core: Core) {}

  stopAllWork(): void {
    for (const slot of [this.sheetWork, this.uploadWork, this.photoWork]) slot.stop();
  }

  /** Runs the body with the account, if the service can be asked in its name now. */
  async whenOnline(refusals: Refusals, body: (account: CloudAccount) => Outcome): Outcome {
    const { accountSession, authExpired } = this.core.sync;
    if (!accountSession) return failure(refusals.signedOut);
    if (authExpired) return failure(refusals.expired ?? refusals.signedOut);
    if (this.core.latestModel.cloudOnline === false) return failure(refusals.offline);
    return body(accountSession);
  }

  /** Lets the core see the error, which may be an expired sign-in. */
  failureOf(account: CloudAccount, error: unknown): ActionFailure {
    // The engine's refusals quote topics, whose words must not pass for the service's.
    const isFromService = error instanceof AiApiError || isSignInFailure(error);
    if (isFromService) handleCloudError(this.core, account, error);
    return failure(messageOf(error));
  }

  /** `failureOf`, also shown in the AI sheets. */
  showFailure(account: CloudAccount, error: unknown): ActionFailure {
    const result = this.failureOf(account, error);
    if (isSameSignIn(this.core, account))
      updateAiState(this.core, { errorMessage: result.message });
    return result;
  }

  /** Runs work of the AI sheets, which show `statusMessage` and are busy until it ends. */
  whileBusy(account: CloudAccount, statusMessage: string, body: (work: Work) => Outcome): Outcome {
    return this.sheetWork.run((work) => {
      updateAiState(this.core, { busy: true, statusMessage, errorMessage: undefined });
      return body(work).catch((error: unknown) =>
        work.stopped ? canceled("已取消等待当前 AI 任务。") : this.showFailure(account, error),
      );
    });
  }
}

/** The returned function tells whether the same map is open as now, or still none. */
export function followUser(core: Core): () => boolean {
  const openMap = () => core.latestModel.document?.id;
  const openedFrom = openMap();
  return () => openMap() === openedFrom;
}

export function canceled(message: string): ActionResult {
  return { ok: true, canceled: true, message };
}
