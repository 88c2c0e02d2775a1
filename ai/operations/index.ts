/*
 * Builds the AI and photo actions around a single AiRuntime. The lifecycle handlers and the
 * actions get that same runtime, which is how a sign-out or a restart can stop work that an action
 * began, and how one action finds the draft that another left.
 */
import type { AiActions, Core, PhotoActions } from "@velmora/model";
import { AiRuntime } from "./AiRuntime";
import { applyActiveAiDraft, revertLastAiApply } from "./apply";
import { followLifecycle } from "./lifecycle";
import { refreshAiOverview } from "./overview";
import { applyPhotoMindmapReview } from "./photo/applyReview";
import { createPhotoFlowOperations } from "./photo/flow";
import { runPhotoMindmapGeneration } from "./photo/generation";
import { openPhotoDraftReview } from "./photo/reopen";
import { dismissActiveAiDraft } from "./preview";
import { createQuoteOperations } from "./quotes";
import { cancelAiJob, openAiJobDraft } from "./tasks";

export function createAiOperations(core: Core): AiActions & PhotoActions {
  const ai = new AiRuntime(core);
  // Subscribes to the core's events before the actions are handed out. Each call adds its own
  // listeners, so it belongs here, once for each runtime.
  followLifecycle(ai);
  return {
    ...createQuoteOperations(ai),
    refreshAiOverview: () => refreshAiOverview(ai),
    openAiJobDraft: (jobId) => openAiJobDraft(ai, jobId),
    cancelAiJob: (jobId) => cancelAiJob(ai, jobId),
    applyActiveAiDraft: (...selection) => applyActiveAiDraft(ai, ...selection),
    revertLastAiApply: () => revertLastAiApply(ai),
    dismissActiveAiDraft: () => dismissActiveAiDraft(ai),

    ...createPhotoFlowOperations(ai),
    runPhotoMindmapGeneration: () => runPhotoMindmapGeneration(ai),
    openPhotoDraftReview: (jobId) => openPhotoDraftReview(ai, jobId),
    applyPhotoMindmapReview: (choices) => applyPhotoMindmapReview(ai, choices),
  };
}
