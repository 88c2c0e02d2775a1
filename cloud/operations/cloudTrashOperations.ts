// The account's trash alone, as the account sheet shows it.
import type { AppActions, CloudAccount, Core, Outcome } from "@velmora/model";
import { clearSavedStageAsync, removeDocumentFromShelf } from "@velmora/storage";
import { onStatus } from "../service/answers";
import { purgeCloudDoc, restoreCloudDoc, trashCloudDoc } from "../service/documents";
import { changeAutoSyncMeta, dropSyncMark } from "../sync/bookkeeping";
import { refreshCloudOverview } from "../sync/catalog";
import { publishCloudState } from "../sync/cloudState";
import { mayHaveRecord } from "../sync/localCopy";
import {
  bindSyncedDocumentToAccount,
  handOverDocument,
  pauseDocument,
  setCreatedInCloud,
} from "../sync/metadata";
import { listInCloudTrash } from "../sync/owedTrash";
import { commitLibraryShelf } from "../sync/shelf";
import { mayPass, requestPassLater, requestPassNow } from "../sync/signIn";
import { clearTrouble } from "../sync/troubles";
import { putInLocalTrash, rowTitleOf, TRASHED } from "./trashOperations";
import { withAccount } from "./withAccount";

/**
 * Moves a document to the cloud's trash. When the failure is one that may pass, the document goes
 * to the device's trash instead and a later pass is requested, so the user sees the same result
 * either way.
 */
async function trashCloudDocument(core: Core, account: CloudAccount, id: string): Outcome {
  const { sync } = core;
  // Read at the start, because the row may be gone from `cloudRows` by the time the `catch` branch
  // needs the title.
  const title = rowTitleOf(core, id);
  try {
    // A 404 means that the document is no longer there to be trashed, so it counts as done.
    await trashCloudDoc(account, id).catch(onStatus([404], undefined));
    listInCloudTrash(core, id);
    // Removed by hand before the refresh, so the row disappears even when the refresh fails.
    sync.cloudRows = sync.cloudRows.filter((row) => row.id !== id);
    await refreshCloudOverview(core, account);
  } catch (error) {
    if (!mayPass(error)) throw error;
    await putInLocalTrash(core, id, title, account);
    requestPassLater(core, "edit");
  }
  publishCloudState(core);
  return TRASHED;
}

async function purgeCloudDocument(core: Core, account: CloudAccount, id: string): Outcome {
  // Comes first and is not caught here: if the service refuses, nothing on the device has changed.
  await purgeCloudDoc(account, id);
  // A copy that is left on the device must never bring the document back, nor be offered a retry.
  clearTrouble(core, id);
  void changeAutoSyncMeta(
    core,
    (meta) => pauseDocument(meta, account, id),
    (meta) => setCreatedInCloud(meta, account, id, false),
    (meta) => handOverDocument(meta, account, id),
  );
  void dropSyncMark(core, id);
  // With a copy still on the device, its saved stage and its place on the shelf stay. Without one,
  // both would belong to nothing and are removed. A failure to clear the stage is ignored, as the
  // purge itself is already done.
  const hasCopy = mayHaveRecord(core, id);
  if (!hasCopy) await clearSavedStageAsync(id).catch(() => undefined);
  // Read after the wait above, so a shelf change made during it is not overwritten.
  const shelf = core.sync.shelfSnapshot;
  commitLibraryShelf(core, hasCopy ? shelf : removeDocumentFromShelf(shelf, id));
  await refreshCloudOverview(core, account);
  return { ok: true, message: "已永久删除云端副本" };
}

export function createCloudTrashOperations(core: Core) {
  return {
    trashCloudDocument: (id) =>
      withAccount(core, (account) => trashCloudDocument(core, account, id)),

    restoreCloudDocument: (id) =>
      withAccount(core, async (account) => {
        await restoreCloudDoc(account, id);
        // Binding the document to the account again comes before the pass is requested, so the
        // pass finds it as one of the account's synced documents.
        void changeAutoSyncMeta(core, (meta) => bindSyncedDocumentToAccount(meta, account, id));
        await refreshCloudOverview(core, account);
        requestPassNow(core, "manual");
        return { ok: true, message: "已从云端回收站恢复" };
      }),

    purgeCloudDocument: (id) =>
      withAccount(core, (account) => purgeCloudDocument(core, account, id)),
  } satisfies Partial<AppActions>;
}
