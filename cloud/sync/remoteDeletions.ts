import { findById, ownValue } from "@velmora/format";
import type {
  AutoSyncMetadata,
  CloudAccount,
  CloudListing,
  Core,
  SyncMark,
  SyncMarks,
} from "@velmora/model";
import { holdsTextOfOthers, holdsTypedText, warmDocumentLocalState } from "@velmora/storage";
import {
  changeAutoSyncMeta,
  dropSyncMark,
  requireSyncBookkeeping,
  secureAutoSyncMeta,
} from "./bookkeeping";
import { publishCloudState } from "./cloudState";
import { hasUnsentEdits, recordOf } from "./localCopy";
import {
  forgetCreator,
  handOverDocument,
  isInLocalTrash,
  pauseDocument,
  setCreatedInCloud,
  setDocumentAutoSyncPaused,
  setDocumentGlobalLocalOnly,
  setLocalDocumentTrashed,
} from "./metadata";
import { selectRemoteDeletedCleanDocumentIds, settledMark } from "./removal";
import { isSameSignIn } from "./signIn";
import { clearDraftsIfPurged } from "./stageDrafts";
import { clearTrouble, showCutOffMap } from "./troubles";

/** The account's lists, each absent when it failed to load, and the bookkeeping from before the request. */
export interface FetchedLists {
  requestNumber: number;
  marksBeforeFetch: SyncMarks;
  metaBeforeFetch: AutoSyncMetadata;
  cloudDocuments?: CloudListing;
  cloudTrash?: CloudListing;
}

type Removal = { outcome: "removed" | "modified-locally" } | { outcome: "failed"; message: string };

/**
 * Deletes the device's copy if a mark vouches for all of it. That is decided at the head of the
 * queue, so an edit saved in between always wins. `hindrance` may name another reason to keep it.
 */
export async function deleteCleanCopy(
  core: Core,
  id: string,
  currentMark: () => SyncMark | undefined,
  hindrance: () => string | undefined = () => undefined,
): Promise<Removal> {
  const result = await core.runBackgroundEngineOperation(
    "deleteRecord",
    { id },
    {
      persist: true,
      beforeRequest() {
        const reason = hindrance() ?? (recordOf(core, id) ? undefined : "already-removed");
        if (reason) return { proceed: false, reason };
        const mark = currentMark();
        return mark && !hasUnsentEdits(core, id, mark)
          ? { proceed: true, payload: { id, expectedMaxUpdatedAt: mark.syncedUpdatedAt } }
          : { proceed: false, reason: "modified-locally" };
      },
    },
  );
  if (result.ok) return { outcome: result.reply.extras?.deleteSkippedReason ?? "removed" };
  if (result.message === "modified-locally") return { outcome: result.message };
  return recordOf(core, id)
    ? { outcome: "failed", message: result.message }
    : { outcome: "removed" };
}

/**
 * The cloud copy is gone, so the edited one becomes a document of this device. It may yet come back:
 * only its owners see it in the cloud trash.
 */
export async function detach(core: Core, account: CloudAccount, id: string): Promise<void> {
  const isPaused = await secureAutoSyncMeta(
    core,
    (meta) => pauseDocument(meta, account, id, { untilWritable: true }),
    (meta) => setCreatedInCloud(meta, account, id, false),
    // Or it would go up for the account that had it on this device before.
    (meta) => handOverDocument(meta, account, id),
  );
  // With neither a pause nor a mark, a purged map would pass for a new one after a restart.
  if (!isPaused) return;
  await dropSyncMark(core, id);
  if (isInLocalTrash(core.sync.autoSyncMeta, id)) clearTrouble(core, id);
  else showCutOffMap(core, id);
}

async function removeCopy(core: Core, account: CloudAccount, id: string, lists: FetchedLists) {
  const { sync } = core;
  const isUnlisted = !findById(lists.cloudTrash?.rows ?? null, id);
  clearTrouble(core, id);
  await warmDocumentLocalState(id);
  const isKeptForOthers = await holdsTextOfOthers(id).catch(() => true);
  const { outcome } = await deleteCleanCopy(
    core,
    id,
    () => settledMark({ ...lists, account, currentMarks: sync.syncMarks }, id),
    () => {
      if (!isSameSignIn(core, account) || sync.syncingDocumentId === id)
        return "sync-state-changed";
      // Without its map, nothing would ever offer that text again.
      return isKeptForOthers || holdsTypedText(id) ? "being-typed" : undefined;
    },
  );
  if (outcome === "modified-locally" && isUnlisted) await detach(core, account, id);
  if (outcome !== "removed") return;

  await Promise.all([
    dropSyncMark(core, id),
    changeAutoSyncMeta(
      core,
      (meta) => setDocumentAutoSyncPaused(meta, account, id, false),
      (meta) => setDocumentGlobalLocalOnly(meta, id, false),
      // A copy from a backup may be sent again at the user's word.
      (meta) => setCreatedInCloud(meta, account, id, false),
      (meta) => forgetCreator(meta, id),
    ),
  ]);
  const wasOwner = ownValue(lists.marksBeforeFetch, id)?.role === "owner";
  if (isUnlisted && wasOwner) await clearDraftsIfPurged(core, account, id);
}

/** Follows deletions made elsewhere. A copy with edits that the cloud lacks always stays. */
export async function removeRemoteDeletedCleanCopies(
  core: Core,
  account: CloudAccount,
  lists: FetchedLists,
): Promise<void> {
  await requireSyncBookkeeping(core);
  const { sync, currentRecords: records } = core;
  if (!records || !isSameSignIn(core, account)) return;
  const selection = selectRemoteDeletedCleanDocumentIds({
    ...lists,
    records,
    account,
    meta: sync.autoSyncMeta,
    currentMarks: sync.syncMarks,
    syncingDocumentId: sync.syncingDocumentId,
  });
  if (Object.values(selection).every((ids) => ids.length === 0)) return;

  await Promise.all([
    ...selection.dirtyPurgedIdsToDetach.map((id) => detach(core, account, id)),
    ...selection.purgedLocalTrashIdsToClear.map((id) =>
      changeAutoSyncMeta(core, (meta) => setLocalDocumentTrashed(meta, id, null)),
    ),
  ]);
  for (const id of selection.cleanRecordIdsToRemove) await removeCopy(core, account, id, lists);
  publishCloudState(core);
}
