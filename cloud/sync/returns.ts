import { findById, ownValue } from "@velmora/format";
import type { CloudAccount, CloudDocumentRow, CoreState, SyncMark } from "@velmora/model";
import { isSyncBookkeepingUnread } from "@velmora/storage";
import { changeAutoSyncMeta, type MetaChange, writeSyncMark } from "./bookkeeping";
import { boundMarkOf, recordOf } from "./localCopy";
import {
  isTrashedOrOwedToTrash,
  scopedIds,
  setCreatedInCloud,
  setDocumentAutoSyncPaused,
  setLocalDocumentTrashed,
} from "./metadata";
import type { FetchedLists } from "./remoteDeletions";
import { isSameSignIn, requestPassNow } from "./signIn";
import { clearTrouble } from "./troubles";

// Maps that the directory shows again, after a time in the cloud trash or out of the account's reach.

/** Only a directory that was asked for after our trashing had arrived can tell. */
function wasRestoredElsewhere(
  core: CoreState,
  account: CloudAccount,
  { id, role }: CloudDocumentRow,
  { metaBeforeFetch: meta }: FetchedLists,
): boolean {
  const { autoSyncMeta, syncMarks } = core.sync;
  const entry = ownValue(meta.localTrash, id);
  if (!entry || entry !== ownValue(autoSyncMeta.localTrash, id)) return false;
  if (scopedIds(meta, "pendingCloudTrashByAccount", account).includes(id)) return false;
  if (ownValue(syncMarks, id) && !boundMarkOf(core, id, account, true)) return false;
  // An entry that does not say is known by the pause, which a deletion sets on its way to the cloud.
  return (
    entry.trashedInCloud ??
    (role === "owner" && scopedIds(meta, "pausedByAccount", account).includes(id))
  );
}

function isWritableAgain(
  { sync: { autoSyncMeta: meta } }: CoreState,
  account: CloudAccount,
  { id, role }: CloudDocumentRow,
): boolean {
  return (
    role !== "viewer" &&
    scopedIds(meta, "awaitingAccessByAccount", account).includes(id) &&
    !isTrashedOrOwedToTrash(meta, account, id)
  );
}

/** A copy that was cut off because of its unsent edits has no mark, and without one it gets no changes. */
function isReadableAgain(core: CoreState, account: CloudAccount, { id, role }: CloudDocumentRow) {
  const { autoSyncMeta: meta, syncMarks } = core.sync;
  return (
    role === "viewer" &&
    recordOf(core, id) !== undefined &&
    !ownValue(syncMarks, id) &&
    scopedIds(meta, "awaitingAccessByAccount", account).includes(id)
  );
}

/** By this mark the cloud has nothing of the copy: that gets the cloud's changes, and its own stay here. */
function followAsReader(core: CoreState, { accountId, apiBase }: CloudAccount, id: string): void {
  const mark: SyncMark = {
    accountId,
    apiBase,
    role: "viewer",
    syncedUpdatedAt: 0,
    durableVersion: "0",
  };
  void writeSyncMark(core, id, mark).catch(() => undefined);
  clearTrouble(core, id);
}

/**
 * A copy that was cut off from the cloud, or came from a backup, has no mark. Should its map be purged
 * before the copy is sent, only this tells that it must not be created anew.
 */
function noteSeenInCloud(core: CoreState, account: CloudAccount, rows: CloudDocumentRow[]): void {
  const unmarked = rows.filter(
    ({ id, deletedAt }) => !deletedAt && !ownValue(core.sync.syncMarks, id) && recordOf(core, id),
  );
  const note =
    ({ id }: CloudDocumentRow): MetaChange =>
    (meta) =>
      setCreatedInCloud(meta, account, id, true);
  void changeAutoSyncMeta(core, ...unmarked.map(note));
}

/** Ends the pause that a refusal or a deletion has caused. */
export function resumeDocument(core: CoreState, account: CloudAccount, id: string): void {
  clearTrouble(core, id);
  void changeAutoSyncMeta(core, (meta) => setDocumentAutoSyncPaused(meta, account, id, false));
}

/** At the user's word. Those that wait for access are left to the directory, which knows better. */
export function retryFailedDocuments(core: CoreState, account: CloudAccount): void {
  if (!isSameSignIn(core, account)) return;
  const waiting = scopedIds(core.sync.autoSyncMeta, "awaitingAccessByAccount", account);
  // Also those that were refused before the last start.
  for (const { id, syncStatus } of core.latestModel.entries)
    if (syncStatus === "error" && !waiting.includes(id)) resumeDocument(core, account, id);
}

/** Takes such maps out of the local trash, and lets them sync again. */
export function followReturns(core: CoreState, account: CloudAccount, lists: FetchedLists): void {
  if (isSyncBookkeepingUnread()) return;
  const rows = lists.cloudDocuments?.rows ?? [];
  noteSeenInCloud(core, account, rows);
  const before = core.sync.autoSyncMeta;
  for (const row of rows) {
    const { id } = row;
    if (row.deletedAt || findById(core.sync.cloudTrashRows, id)) continue;
    if (wasRestoredElsewhere(core, account, row, lists)) {
      void changeAutoSyncMeta(core, (meta) => setLocalDocumentTrashed(meta, id, null));
      // On a map without a mark, the pause is the user's "local only".
      if (boundMarkOf(core, id, account, true)) resumeDocument(core, account, id);
    }
    if (isWritableAgain(core, account, row)) resumeDocument(core, account, id);
    else if (isReadableAgain(core, account, row)) followAsReader(core, account, id);
  }
  if (core.sync.autoSyncMeta !== before) requestPassNow(core, "manual");
}
