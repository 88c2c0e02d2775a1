import {
  type AiState,
  type AppModel,
  canReachCloud,
  MAX_LOCAL_DOCUMENTS,
  needsSignIn,
} from "@velmora/model";
import { formatAiJobStatus } from "@/ai/sheets/create/jobStatus";

export function resolveAiActivity({ activeDraft, recentJobs, photoSession }: AiState) {
  const runningAiJobs = recentJobs.filter(({ status }) => formatAiJobStatus(status).active);
  return {
    activeMindmapDraft: activeDraft?.taskType === "mindmap" ? activeDraft : null,
    runningAiJobCount: runningAiJobs.length,
    photoFlowActive: photoSession?.active === true,
  };
}

/**
 * All that the library shows of the model, flat, so that one shallow comparison tells whether it
 * must be drawn again. `baseEntries` stands in for the model's own entries.
 */
export function selectLibraryFacts(model: AppModel, baseEntries: AppModel["entries"]) {
  const signedIn = model.cloudAccount !== null;
  const reauthNeeded = needsSignIn(model);
  return {
    libraryPhase: model.libraryPhase,
    libraryError: model.libraryError,
    saveFailed: model.libraryPhase === "ready" && model.saveState === "error",
    // Every edit makes the model busy twice over, which is no news to a library behind the editor.
    busy: model.busy && model.document === null,
    entries: baseEntries,
    libraryShelf: model.libraryShelf,
    localTrash: model.localTrash,
    owedToCloudTrashIds: model.owedToCloudTrashIds,
    localDocumentCount: model.localStorageSummary?.documentCount ?? baseEntries.length,
    maxLocalDocuments: model.localStorageSummary?.maxDocuments ?? MAX_LOCAL_DOCUMENTS,
    signedIn,
    accountId: model.cloudAccount?.accountId,
    email: model.cloudAccount?.email,
    reauthNeeded,
    cloudOnline: model.cloudOnline,
    cloudReachable: canReachCloud(model),
    cloudRecencyTrusted: signedIn && !reauthNeeded && model.cloudOnline,
    cloudSyncState: model.cloudSyncState,
    cloudSyncMessage: model.cloudSyncMessage,
    cloudDocuments: model.cloudDocuments,
    cloudTrash: model.cloudTrash,
    cloudCatalogLoaded: model.cloudCatalogLoaded,
    cleanSyncedIds: model.cleanSyncedIds,
    pausedLocalOnlyIds: model.pausedLocalOnlyIds,
    ...resolveAiActivity(model.aiState),
  };
}

export type LibraryFacts = ReturnType<typeof selectLibraryFacts>;
