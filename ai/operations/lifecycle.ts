/*
 * Ties the AI runtime to the events of the app and of the account. followRoot installs the
 * session's handlers, resumes an interrupted photo flow and ends the session on unmount;
 * followAccount loads the overview, flushes receipts and clears up when a sign-in ends. An expired
 * sign-in keeps the photo flow, whereas a sign-out also drops drafts, quotes in doubt and session
 * data.
 */
import { type CloudAccount, updateAiState, updatePhotoSession } from "@velmora/model";
import { clearMobileAiSessionData, resetMobileAiSession, updateMobileAiSession } from "../session";
import type { AiRuntime } from "./AiRuntime";
import { setLastApplication } from "./application";
import { authorizeAndUploadSource } from "./attachments";
import { flushReceipts, loadOverview } from "./overview";
import { keepPhotosFor } from "./photo/flow";
import { resumeInterruptedFlow } from "./photo/interruption";
import { cancelRunningPoll, confirmPendingQuote, dismissPendingQuote } from "./tasks";

function registerHandlers(ai: AiRuntime): void {
  updateMobileAiSession({
    handlers: {
      confirmPendingQuote: (quoteId) => confirmPendingQuote(ai, quoteId),
      dismissPendingQuote,
      authorizeAndUploadSource: (file) => authorizeAndUploadSource(ai, file),
      cancelRunningPoll: () => cancelRunningPoll(ai),
      acknowledgeTrouble: () => updateAiState(ai.core, { errorMessage: undefined }),
    },
  });
}

function followRoot(ai: AiRuntime): void {
  const { core } = ai;
  const endSession = () => {
    ai.stopAllWork();
    resetMobileAiSession();
  };
  core.on("mounted", () => registerHandlers(ai));
  const stopWaiting = core.on("hydrated", () => {
    // The listener removes itself first, so only the first hydration resumes an interrupted flow.
    stopWaiting();
    void resumeInterruptedFlow(core).catch(() => undefined);
  });
  core.on("unmounted", endSession);
  core.on("engineRestarted", (unseen) => {
    // What takes an applied draft back was in the memory of the old page.
    setLastApplication(core, null);
    // The user has not noticed, and still waits for a task that was paid for.
    if (unseen) return;
    endSession();
    // Must follow endSession, which resets the session that holds the handlers.
    registerHandlers(ai);
    ai.quotesInDoubt.publish();
  });
}

function followAccount(ai: AiRuntime): void {
  const { core } = ai;
  const whileSignedIn = (work: (account: CloudAccount) => Promise<unknown>) => {
    // Read when the event comes, not when the listener is added, so the work gets the account of
    // that moment.
    const { accountSession, authExpired } = core.sync;
    if (accountSession && !authExpired) void work(accountSession);
  };
  const flush = (account: CloudAccount) => flushReceipts(ai, account);

  core.on("hydrated", () =>
    whileSignedIn((account) => Promise.all([loadOverview(ai, account), flush(account)])),
  );
  core.on("overviewRefreshing", (account, include) => include(loadOverview(ai, account)));
  core.on("overviewRefreshed", (account) => void flush(account));
  core.on("foregroundChanged", (active) => active && whileSignedIn(flush));
  core.on("modelChanged", ({ cloudOnline }, previous) => {
    // Only the step to online counts: false to true flushes, true to true does not.
    if (cloudOnline && !previous.cloudOnline) whileSignedIn(flush);
  });

  core.on("signInExpired", (message) => {
    ai.stopAllWork();
    dismissPendingQuote();
    // Otherwise a cancel that ends later would still find its task here and replace the message
    // below with its own.
    ai.photoTaskInCancel = undefined;
    updatePhotoSession(core, {
      pendingQuote: null,
      busyMessage: undefined,
      errorMessage: message ?? "登录状态已失效，请重新登录后继续（已选照片已保留）。",
    });
  });
  core.on("signedOut", (account) => {
    ai.stopAllWork();
    ai.activeAiDraftSource = undefined;
    ai.photoDraft = undefined;
    // Ties the photos to this account, so openPhotoMindmapFlow gives them back to no other.
    keepPhotosFor(ai, account);
    ai.quotesInDoubt.clear();
    clearMobileAiSessionData();
  });
}

export function followLifecycle(ai: AiRuntime): void {
  followRoot(ai);
  followAccount(ai);
}
