import { findById, ownValue } from "@velmora/format";
import {
  type AutoSyncMetadata,
  type CloudAccount,
  type Core,
  type Outcome,
  reportingFailure,
  resolveEffectiveDocumentTitle,
  type TrashActions,
} from "@velmora/model";
import { clearSavedStageAsync, findDocumentMeta, removeDocumentFromShelf } from "@velmora/storage";
import { onStatus } from "../service/answers";
import { purgeCloudDoc, restoreCloudDoc, trashCloudDoc } from "../service/documents";
import { isHeldByCloud, isListedInCloud } from "../sync/accountBinding";
import {
  changeAutoSyncMeta,
  dropSyncMark,
  type MetaChange,
  requireSyncBookkeeping,
  storeAutoSyncMeta,
} from "../sync/bookkeeping";
import { refreshCatalog, refreshCloudOverview } from "../sync/catalog";
import { publishCloudState } from "../sync/cloudState";
import { mayHaveRecord, recordOf } from "../sync/localCopy";
import {
  accountsOwedTrash,
  bindSyncedDocumentToAccount,
  forgetCreator,
  matchesAccountBinding,
  pauseDocument,
  scopedIds,
  setCreatedInCloud,
  setDocumentAutoSyncPaused,
  setDocumentGlobalLocalOnly,
  setLocalCopyDeletedForAccount,
  setLocalDocumentTrashed,
  setPendingCloudTrash,
  setTalkUnsent,
} from "../sync/metadata";
import { sendOwedTrash, setTrashOwed } from "../sync/owedTrash";
import { shouldSyncTrashToAccountCloud } from "../sync/policy";
import { pullCloudDocumentIntoLocal } from "../sync/pull";
import { commitLibraryShelf } from "../sync/shelf";
import { handleCloudError, requestPassLater, requestPassNow } from "../sync/signIn";
import { clearTrouble } from "../sync/troubles";
import { withAnyAccount } from "./withAccount";

export const TRASHED = { ok: true, message: "已移入最近删除" } as const;
const GONE_OR_NOT_OURS = [404, 403];

export function rowTitleOf(core: Core, id: string): string {
  return findById(core.sync.cloudRows, id)?.title.trim() || "未命名脑图";
}

/** With an account, the map goes to its cloud trash too. */
export function putInLocalTrash(
  core: Core,
  id: string,
  title: string,
  account: CloudAccount | null,
  ...others: MetaChange[]
): Promise<void> {
  const entry = { deletedAt: new Date().toISOString(), title, trashedInCloud: false };
  return storeAutoSyncMeta(
    core,
    (meta) => setLocalDocumentTrashed(meta, id, entry),
    // Owed from the start, so that neither an expired sign-in nor the end of the process loses it.
    (meta) => (account ? setPendingCloudTrash(meta, account, id, true) : { meta }),
    ...others,
  );
}

async function deleteDocument(core: Core, documentId: string): Outcome {
  await core.loadStartupState();
  const { sync } = core;
  const entry = findById(core.latestModel.entries, documentId);
  const title = entry
    ? resolveEffectiveDocumentTitle(entry.title, entry.rootTitle)
    : rowTitleOf(core, documentId);
  if (core.latestModel.document?.id === documentId) await core.runAction("close", {});
  clearTrouble(core, documentId);

  const mark = ownValue(sync.syncMarks, documentId);
  const goesToCloud = shouldSyncTrashToAccountCloud({
    documentId,
    account: sync.accountSession,
    mark,
    cloudRow: findById(sync.cloudRows, documentId),
    meta: sync.autoSyncMeta,
    isCurrentlySyncing: sync.syncingDocumentId === documentId,
  });
  const account = goesToCloud ? sync.accountSession : null;
  await putInLocalTrash(core, documentId, title, account, (meta) =>
    // Restoring lifts only the pause of a map with a mark: on any other it is the user's "local only".
    account && mark ? pauseDocument(meta, account, documentId, { untilWritable: true }) : { meta },
  );
  publishCloudState(core);
  if (!account) return TRASHED;

  try {
    await requireSyncBookkeeping(core);
    if (await sendOwedTrash(core, account, documentId)) await refreshCloudOverview(core, account);
  } catch (error) {
    if (!handleCloudError(core, account, error)) requestPassLater(core, "edit");
  }
  return TRASHED;
}

/** Calls off a deletion that has not reached the cloud, also while its account is signed out. */
function callOffOwedTrash(meta: AutoSyncMetadata, id: string): { meta: AutoSyncMetadata } {
  const bound = accountsOwedTrash(meta, id).reduce(
    (current, account) => bindSyncedDocumentToAccount(current, account, id).meta,
    meta,
  );
  return { meta: bound };
}

async function takeOutOfLocalTrash(
  core: Core,
  account: CloudAccount | null,
  id: string,
  isInCloud: boolean,
) {
  await storeAutoSyncMeta(
    core,
    (meta) => setLocalDocumentTrashed(meta, id, null),
    (meta) => callOffOwedTrash(meta, id),
    (meta) => {
      if (!account) return { meta };
      return isInCloud
        ? bindSyncedDocumentToAccount(meta, account, id)
        : setPendingCloudTrash(meta, account, id, false);
    },
  );
  publishCloudState(core);
}

async function restoreFromCloudTrash(core: Core, account: CloudAccount, id: string): Promise<void> {
  await setTrashOwed(core, account, id, false);
  try {
    await restoreCloudDoc(account, id);
    await refreshCloudOverview(core, account);
  } finally {
    // Not before: a pass removes the clean copy of a map that is in the cloud's trash and not in ours.
    await takeOutOfLocalTrash(core, account, id, true);
  }
  if (!recordOf(core, id)) await pullCloudDocumentIntoLocal(core, account, id, { quiet: true });
}

/** After a start, the service's lists are not there yet, but the device knows where it sent the map. */
function isInCloudTrash({ sync }: Core, account: CloudAccount, id: string): boolean {
  if (findById(sync.cloudTrashRows, id)) return true;
  const wasSent = ownValue(sync.autoSyncMeta.localTrash, id)?.trashedInCloud === true;
  return wasSent && matchesAccountBinding(ownValue(sync.syncMarks, id), account);
}

async function restoreTrashDocument(core: Core, id: string): Outcome {
  await core.loadStartupState();
  await requireSyncBookkeeping(core);
  const { accountSession: account, syncMarks } = core.sync;
  if (account && isInCloudTrash(core, account, id)) await restoreFromCloudTrash(core, account, id);
  else await takeOutOfLocalTrash(core, account, id, ownValue(syncMarks, id) !== undefined);
  if (account) requestPassNow(core, "manual");
  return { ok: true, message: "已恢复脑图" };
}

/** Tells whether the request was carried out; one of these statuses only means that it was not. */
function carriedOut(request: Promise<void>, harmlessStatuses: readonly number[]): Promise<boolean> {
  return request.then(() => true, onStatus(harmlessStatuses, false));
}

/**
 * Purges the cloud copy where the trash has warned of that: when it is in the cloud trash, or owed
 * to it. Tells whether a cloud copy may be left.
 */
async function purgeFromCloud(core: Core, account: CloudAccount, id: string): Promise<boolean> {
  const { sync } = core;
  if (scopedIds(sync.autoSyncMeta, "pendingCloudTrashByAccount", account).includes(id)) {
    if (await carriedOut(trashCloudDoc(account, id), GONE_OR_NOT_OURS))
      return !(await carriedOut(purgeCloudDoc(account, id), GONE_OR_NOT_OURS));
  }
  if (!findById(sync.cloudTrashRows, id))
    return sync.catalogLoaded ? isListedInCloud(core, id) : isHeldByCloud(core, id);

  // The list may be old, and somebody may be writing in the map again.
  await refreshCatalog(core, account);
  if (isListedInCloud(core, id)) throw new Error("这份脑图已在其他设备上恢复，因此没有清除。");
  if (findById(sync.cloudTrashRows, id)) await purgeCloudDoc(account, id);
  return false;
}

/** Removes what the device keeps about a document beside its record. */
async function forgetDocument(
  core: Core,
  account: CloudAccount | null,
  id: string,
  staysInCloud: boolean,
): Promise<void> {
  const { sync } = core;
  await clearSavedStageAsync(id).catch(() => undefined);
  clearTrouble(core, id);
  sync.autoPullSkipMemo.delete(id);
  const accountLists = [
    [setPendingCloudTrash, false],
    [setDocumentAutoSyncPaused, false],
    [setCreatedInCloud, false],
    // Or the next pass would fetch back what the user has just removed.
    [setLocalCopyDeletedForAccount, staysInCloud],
  ] as const;
  await changeAutoSyncMeta(
    core,
    (meta) => setLocalDocumentTrashed(meta, id, null),
    (meta) => setDocumentGlobalLocalOnly(meta, id, false),
    (meta) => setTalkUnsent(meta, id, false),
    (meta) => forgetCreator(meta, id),
    ...accountLists.map(
      ([setListed, listed]) =>
        (meta: AutoSyncMetadata) =>
          account ? setListed(meta, account, id, listed) : { meta },
    ),
  );
  await dropSyncMark(core, id);
  // The shelf is the account's: other devices still show the map under its pin and collection.
  if (!staysInCloud && findDocumentMeta(sync.shelfSnapshot, id)) {
    commitLibraryShelf(core, removeDocumentFromShelf(sync.shelfSnapshot, id));
  }
}

async function purgeTrashDocument(core: Core, id: string): Outcome {
  await core.loadStartupState();
  await requireSyncBookkeeping(core);
  const account = core.sync.accountSession;
  const staysInCloud = account !== null && (await purgeFromCloud(core, account, id));
  const forget = async () => {
    await forgetDocument(core, account, id, staysInCloud);
    publishCloudState(core);
  };
  if (mayHaveRecord(core, id)) {
    const deleted = await core.runDocumentOperation(
      "deleteRecord",
      { id },
      {
        skipAutoSyncTrigger: true,
        onSavedLate() {
          void forget();
          return undefined;
        },
      },
    );
    if (!deleted.ok) return deleted;
  }
  await forget();
  await refreshCloudOverview(core, account);
  void core.collectOrphanImageCache({ manual: false });
  return { ok: true, message: "已彻底清除" };
}

/** The library's trash, which holds the device's deleted maps and the account's. */
export function createTrashOperations(core: Core): TrashActions {
  return {
    deleteDocument: (id) => reportingFailure(() => deleteDocument(core, id)),
    restoreTrashDocument: (id) => withAnyAccount(core, () => restoreTrashDocument(core, id)),
    purgeTrashDocument: (id) => withAnyAccount(core, () => purgeTrashDocument(core, id)),
  };
}
