import { idsOf, ownValue } from "@velmora/format";
import {
  type AppModel,
  BUILTIN_SEED_DOCUMENT_ID,
  type CoreState,
  keepIdentity,
  keepItemIdentity,
  type LibraryEntry,
  type LibrarySyncSets,
} from "@velmora/model";
import { holdsTypedText } from "@velmora/storage";
import { isHeldByCloud, isListedInCloud } from "./accountBinding";
import { matchesAccountBinding, scopedIds } from "./metadata";
import { deriveDocumentSyncStatus } from "./policy";

export function deriveEntrySyncStatus({ sync }: CoreState, documentId: string, updatedAt: number) {
  const { syncStatus, cloudRole } = deriveDocumentSyncStatus({
    documentId,
    updatedAt,
    account: sync.accountSession,
    authExpired: sync.authExpired,
    mark: ownValue(sync.syncMarks, documentId),
    cloudRow: sync.cloudRows.find(({ id }) => id === documentId),
    inCloudTrash: sync.cloudTrashRows.some(({ id }) => id === documentId),
    meta: sync.autoSyncMeta,
    syncingDocumentId: sync.syncingDocumentId,
    erroredDocumentIds: sync.erroredDocumentIds,
    catalogLoaded: sync.catalogLoaded,
  });
  // Both are always named, so that laying them over an entry also takes a lost role away.
  return { syncStatus, cloudRole };
}

/** The stored records, or what the library lists while there are none yet. */
function localDocuments({ currentRecords, latestModel }: CoreState) {
  return (
    currentRecords ??
    latestModel.entries.map(({ id, modifiedAt = 0 }) => ({ id, updatedAt: modifiedAt }))
  );
}

function deriveLibrarySyncSets(core: CoreState): LibrarySyncSets {
  const { accountSession: account, autoSyncMeta: meta, syncMarks, catalogLoaded } = core.sync;
  const paused = [...scopedIds(meta, "pausedByAccount", account), ...meta.localOnlyDocumentIds];
  const clean = localDocuments(core).filter(({ id, updatedAt }) => {
    const mark = ownValue(syncMarks, id);
    if (!mark || id === BUILTIN_SEED_DOCUMENT_ID) return false;
    // Somebody may still be typing into a map that was taken away, or want to come back to it.
    if (catalogLoaded && !isListedInCloud(core, id) && holdsTypedText(id)) return false;
    return matchesAccountBinding(mark, account) && updatedAt <= mark.syncedUpdatedAt;
  });
  const held = localDocuments(core).filter(({ id }) => isHeldByCloud(core, id));
  const shown = core.latestModel;
  return {
    localTrash: meta.localTrash,
    owedToCloudTrashIds: keepIdentity(
      shown.owedToCloudTrashIds,
      scopedIds(meta, "pendingCloudTrashByAccount", account),
    ),
    pausedLocalOnlyIds: keepIdentity(shown.pausedLocalOnlyIds, [...new Set(paused)]),
    cleanSyncedIds: keepIdentity(shown.cleanSyncedIds, [...idsOf(clean)]),
    cloudHeldIds: keepIdentity(shown.cloudHeldIds, [...idsOf(held)]),
    cloudCatalogLoaded: catalogLoaded,
  };
}

export function withSyncStatus(core: CoreState, entries: LibraryEntry[]): LibraryEntry[] {
  return keepItemIdentity(
    core.latestModel.entries,
    entries.map((entry) => ({
      ...entry,
      ...deriveEntrySyncStatus(core, entry.id, entry.modifiedAt ?? 0),
    })),
  );
}

/** The fields of the model that follow from the sync state, for the given entries and cloud rows. */
export function deriveLibraryFields(
  core: CoreState,
  { entries, cloudDocuments }: Pick<AppModel, "entries" | "cloudDocuments">,
  localIds = idsOf(localDocuments(core)),
) {
  return {
    ...deriveLibrarySyncSets(core),
    entries: withSyncStatus(core, entries),
    cloudDocuments: keepItemIdentity(
      core.latestModel.cloudDocuments,
      cloudDocuments.map((row) => ({ ...row, hasLocalCopy: localIds.has(row.id) })),
    ),
  };
}

/** "error" comes and goes with its causes, whatever the other maps achieve meanwhile. */
function shownSyncState({ latestModel, sync }: CoreState, patch: Partial<AppModel>) {
  const state = patch.cloudSyncState ?? latestModel.cloudSyncState;
  if (state === "syncing" || sync.authExpired) return {};
  const trouble = [...sync.syncTroubles.values()].at(-1);
  if (trouble) return { cloudSyncState: "error", cloudSyncMessage: trouble } as const;
  return state === "error" ? ({ cloudSyncState: "idle" } as const) : {};
}

/** How sync code changes the model. Without a patch it brings the badges and sets up to date. */
export function publishCloudState(core: CoreState, patch: Partial<AppModel> = {}): void {
  if (!core.appMounted) return;
  if ("cloudAuthExpired" in patch || "cloudAuthRequired" in patch) {
    core.sync.authExpired = patch.cloudAuthExpired ?? patch.cloudAuthRequired ?? false;
  }
  const { entries, cloudDocuments } = core.latestModel;
  core.setModel({
    ...patch,
    ...shownSyncState(core, patch),
    cloudAuthExpired: core.sync.authExpired,
    cloudAuthRequired: core.sync.authExpired,
    ...deriveLibraryFields(core, {
      entries,
      cloudDocuments: patch.cloudDocuments ?? cloudDocuments,
    }),
  });
}
