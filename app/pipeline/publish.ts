/*
 * Turns engine replies into what the screens show. Both entry points build the library fields with
 * `takeLibrary` and the document with `forDisplay`, then set the model in one call. A reply to the
 * user's own action may open or close a document and sets the save status, whereas a background
 * reply only refreshes or removes the document already shown. Nothing is shown once the app is
 * unmounted.
 */
import {
  type DocumentRecord,
  type DocumentSummary,
  type EngineDocument,
  type EngineReply,
  idsOf,
} from "@velmora/format";
import {
  type AppModel,
  keepDocumentIdentity,
  keepIdentity,
  type LibraryEntry,
  type LocalStorageSummary,
  MAX_LOCAL_DOCUMENTS,
} from "@velmora/model";
import { recordLocalDocumentOpened, recordShelfDocumentOpened } from "@velmora/storage";
import { isUnsyncedSeed } from "@/cloud/sync/accountBinding";
import { deriveEntrySyncStatus, deriveLibraryFields } from "@/cloud/sync/cloudState";
import { commitLibraryShelf } from "@/cloud/sync/shelf";
import type { AppRuntimeState } from "../AppRuntimeState";
import { loadDocumentAssetDataUris } from "../images";

/** The library's rows, newest first. */
export function listEntries(
  records: readonly DocumentRecord[],
  summaries: readonly DocumentSummary[] = [],
): LibraryEntry[] {
  const summaryOf = new Map(summaries.map((summary) => [summary.id, summary]));
  // The summary is spread first, so the record's id, title and time win over an outdated summary.
  // A record without a summary still gets a row. Sorting works on the mapped copy and leaves
  // `records` in order.
  return records
    .map(({ id, title, updatedAt }) => ({ ...summaryOf.get(id), id, title, modifiedAt: updatedAt }))
    .sort((a, b) => b.modifiedAt - a.modifiedAt);
}

function summarizeStorage(
  runtime: AppRuntimeState,
  records: DocumentRecord[],
): LocalStorageSummary {
  // Each size is rounded down before it is added: two snapshots of length 10 count as 7 + 7 = 14,
  // not 15.
  return keepIdentity(runtime.latestModel.localStorageSummary, {
    documentCount: records.length,
    maxDocuments: MAX_LOCAL_DOCUMENTS,
    approxBytes: records.reduce((sum, { snapshot }) => sum + Math.floor(snapshot.length * 0.75), 0),
    ...runtime.assetStoreCounts,
  });
}

/** Keeps the reply's summaries, and gives the fields of the model that describe the library. */
function takeLibrary(runtime: AppRuntimeState, { records, summaries, lightweight }: EngineReply) {
  // Lightweight summaries serve this one display and are not kept for later replies.
  if (summaries && !lightweight) runtime.currentSummaries = summaries;
  const entries = listEntries(records, summaries ?? runtime.currentSummaries);
  const { cloudDocuments } = runtime.latestModel;
  return {
    ...deriveLibraryFields(runtime, { entries, cloudDocuments }, idsOf(records)),
    localStorageSummary: summarizeStorage(runtime, records),
  };
}

/** The document as screens get it: read-only for a viewer, and sharing what it can with the last. */
function forDisplay(runtime: AppRuntimeState, document: EngineDocument, { records }: EngineReply) {
  const updatedAt = records.find(({ id }) => id === document.id)?.updatedAt ?? 0;
  const { cloudRole } = deriveEntrySyncStatus(runtime, document.id, updatedAt);
  const shown = cloudRole === "viewer" ? { ...document, readonly: true } : document;
  return keepDocumentIdentity(runtime.latestModel.document, shown);
}

function recordOpening(runtime: AppRuntimeState, documentId: string): void {
  // Each edit shows the same document again, and only the first showing counts as an opening. A
  // reply without a document resets the id, so reopening counts anew.
  if (documentId === runtime.lastShownDocumentId) return;
  runtime.lastShownDocumentId = documentId;
  recordLocalDocumentOpened(documentId);
  // An unsynced seed is noted as opened on the device but does not reach the shelf.
  if (isUnsyncedSeed(runtime, documentId)) return;
  const shelf = recordShelfDocumentOpened(runtime.sync.shelfSnapshot, { documentId });
  commitLibraryShelf(runtime, shelf);
}

/** Showing a reply saves nothing and restarts nothing, so an earlier failure of either still stands. */
function statusAfterReply(
  runtime: AppRuntimeState,
  writeError: string | undefined,
): Partial<AppModel> {
  const libraryPhase = runtime.engineHoldsLibrary ? "ready" : runtime.latestModel.libraryPhase;
  const engineError = libraryPhase === "error" ? runtime.latestModel.libraryError : undefined;
  // The error of this very write comes first, then the writer's last failure, then the engine's.
  // One of them is enough to keep the state at "error".
  const saveError = writeError ?? runtime.writer.saveError ?? engineError;
  const saveState = saveError ? "error" : "saved";
  return { libraryPhase, saveState, saveError, busy: libraryPhase === "loading" };
}

/** With `writeError` the reply is shown all the same, so that what the user typed stays in sight. */
export function applyEngineReply(
  runtime: AppRuntimeState,
  reply: EngineReply,
  writeError?: string,
): void {
  if (!runtime.appMounted) return;
  if (!reply.document) runtime.lastShownDocumentId = null;
  else if (!writeError) recordOpening(runtime, reply.document.id);

  // If the write failed and the reply has no document, the one on screen stays open, as its
  // closing or deletion is not stored yet.
  const source = reply.document ?? (writeError ? runtime.latestModel.document : null);
  const document = source && forDisplay(runtime, source, reply);
  // Must precede `setModel`, which derives `canRevertLastAi` from it: an AI change to another
  // document cannot be reverted here.
  if (runtime.lastAiApplication?.documentId !== document?.id) runtime.lastAiApplication = null;

  runtime.setModel({
    ...takeLibrary(runtime, reply),
    document,
    canRevertLastAi: runtime.lastAiApplication !== null,
    ...statusAfterReply(runtime, writeError),
  });
  void loadDocumentAssetDataUris(runtime, document);
}

/**
 * Leaves `busy` and the save state alone, since an action of the user may be setting them.
 */
export function applyBackgroundEngineReply(runtime: AppRuntimeState, reply: EngineReply): void {
  if (!runtime.appMounted) return;
  const shown = runtime.latestModel.document;
  const stillStored = reply.records.some(({ id }) => id === shown?.id) ? shown : null;
  // With document A open, a reply about B leaves A as it is, and a newer A replaces it. If the
  // reply is about B and its list lacks A, the result is null and A closes.
  const source = reply.document?.id === shown?.id ? reply.document : stillStored;
  runtime.setModel({
    ...takeLibrary(runtime, reply),
    document: source && forDisplay(runtime, source, reply),
  });
}
