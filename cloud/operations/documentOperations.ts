/*
 * Carries out the user's choices about where a document lives: syncing it now, pulling it,
 * removing the downloaded copy, keeping it local or importing it from a shared link. The exported
 * actions are thin and hand over to the functions above them, which combine calls to the service,
 * operations on the local record and changes to the sync metadata and marks. Edits that exist
 * nowhere else are uploaded or copied before anything is deleted. `makeLocalCopy` serves two
 * paths: keeping a cloud document local, and saving the edits of someone who has become a reader.
 */
import { findById, type ImportReport, ownValue } from "@velmora/format";
import {
  type AppActions,
  type AutoSyncMetadata,
  type CloudAccount,
  type Core,
  failure,
  type Outcome,
  reportingFailure,
  resolveEffectiveDocumentTitle,
  withoutReply,
} from "@velmora/model";
import { assignDocumentCollection, effectiveDocumentCollectionId } from "@velmora/storage";
import { restoreCloudDoc } from "../service/documents";
import { fetchSharedPublicDocument } from "../service/shares";
import { isExcludedFromAccountCloud, isHeldByCloud, isListedInCloud } from "../sync/accountBinding";
import {
  changeAutoSyncMeta,
  dropSyncMark,
  requireSyncBookkeeping,
  secureAutoSyncMeta,
  storeAutoSyncMeta,
} from "../sync/bookkeeping";
import { refreshCatalog, refreshCloudOverview } from "../sync/catalog";
import { publishCloudState } from "../sync/cloudState";
import { warnOfMissingImages } from "../sync/imageTransfer";
import {
  boundMarkOf,
  hasUnsentEdits,
  isEmptyInCloud,
  mayHaveRecord,
  recordOf,
  refreshShownDocument,
} from "../sync/localCopy";
import {
  bindSyncedDocumentToAccount,
  handOverDocument,
  pauseDocument,
  recordCreatedDocuments,
  setCreatedInCloud,
  setLocalCopyDeletedForAccount,
} from "../sync/metadata";
import { pullCloudDocumentIntoLocal } from "../sync/pull";
import { pushDocumentToCloud } from "../sync/push";
import { retryFailedDocuments } from "../sync/returns";
import { commitLibraryShelf } from "../sync/shelf";
import { requestPassNow } from "../sync/signIn";
import { clearDrafts, handOverDrafts, uploadDrafts } from "../sync/stageDrafts";
import { clearTrouble, dismissNotices } from "../sync/troubles";
import { copyDocument } from "./copyDocument";
import { withAccount } from "./withAccount";

const COPY_KEPT = "这份脑图还有未同步到云端的改动，已保留本机副本。";

/** Uploads the edits that only this copy has. Throws, for the user, when that cannot be done. */
async function secureUnsentEdits(core: Core, account: CloudAccount | null, id: string) {
  // A document that is empty in the cloud is judged without its mark, as if it had never been
  // synced, so a mark cannot make its content look already sent.
  const mark = isEmptyInCloud(core, id) ? undefined : ownValue(core.sync.syncMarks, id);
  // With nothing unsent no account is needed, so a fully synced copy can be removed while signed
  // out.
  if (!hasUnsentEdits(core, id, mark)) return;
  // There are two cases in which an upload is out of the question: nobody is signed in, or the
  // document is not held by the cloud and is also kept out of this account's cloud.
  if (!account || (!isHeldByCloud(core, id) && isExcludedFromAccountCloud(core, id, account))) {
    throw new Error(COPY_KEPT);
  }
  const push = await pushDocumentToCloud(core, account, id, { interactive: true });
  if (!push.ok) throw new Error(COPY_KEPT + push.message);
}

/** The edits of somebody who may no longer write can never go up. They stay in a map of this device. */
async function setReadersEditsAside(core: Core, account: CloudAccount | null, id: string) {
  // `undefined` tells the caller that there was nothing to set aside, and it then goes on to
  // `secureUnsentEdits`. A string means that the edits are already in a new copy and need no
  // upload.
  if (!account || !hasUnsentEdits(core, id, ownValue(core.sync.syncMarks, id))) return undefined;
  // The role in the mark bound to this account comes first, then the one in the cloud list. When
  // neither is known, the user is not taken for a reader.
  const { role } = boundMarkOf(core, id, account) ?? findById(core.sync.cloudRows, id) ?? {};
  if (role !== "viewer") return undefined;
  const copy = await makeLocalCopy(core, account, id);
  // Thrown rather than returned, so that the removal stops before it has touched the original.
  if (!copy.ok) throw new Error(copy.message);
  return `下载副本已移除，未同步的改动留在新副本中。${copy.message}`;
}

/**
 * Removes the downloaded copy and leaves the cloud document alone. The edits and drafts are
 * secured first, then the record is deleted, and the bookkeeping is cleared last. A failure on the
 * way therefore leaves a copy that is still known to sync.
 */
async function removeLocalCloudCopy(core: Core, id: string): Outcome {
  await core.loadStartupState();
  await requireSyncBookkeeping(core);
  const account = core.sync.accountSession;
  const setAside = await setReadersEditsAside(core, account, id);
  if (!setAside) await secureUnsentEdits(core, account, id);
  const drafts = await handOverDrafts(core, account, id);

  if (core.latestModel.document?.id === id) await core.runAction("close", {});
  if (mayHaveRecord(core, id)) {
    // The newest state that may be deleted. After setting edits aside it is the record as it
    // stands now, otherwise it is the state last synced. If that was saved at 500 and an edit at
    // 510 arrives during the upload, the record is newer than allowed and is kept. Without a mark
    // the limit is 0.
    const expectedMaxUpdatedAt =
      (setAside
        ? recordOf(core, id)?.updatedAt
        : ownValue(core.sync.syncMarks, id)?.syncedUpdatedAt) ?? 0;
    const deleted = await core.runDocumentOperation(
      "deleteRecord",
      { id, expectedMaxUpdatedAt },
      { skipAutoSyncTrigger: true },
    );
    if (!deleted.ok) return deleted;
    // The operation itself succeeded but declined to delete, so this has to be checked apart from
    // `ok`.
    if (deleted.reply.extras?.deleteSkippedReason) return failure(COPY_KEPT);
  }
  clearTrouble(core, id);
  // The record is gone by now, so these can run side by side. When signed out there is no account
  // to note the deletion for, and that part is skipped.
  await Promise.all([
    account &&
      changeAutoSyncMeta(
        core,
        (meta) => setLocalCopyDeletedForAccount(meta, account, id, true),
        // A copy from a backup may be sent again at the user's word.
        (meta) => setCreatedInCloud(meta, account, id, false),
      ),
    dropSyncMark(core, id),
    clearDrafts(drafts),
  ]);
  publishCloudState(core);
  // Not waited for: the user's removal is complete without it.
  void core.collectOrphanImageCache({ manual: false });
  return setAside
    ? { ok: true, message: setAside, incomplete: true }
    : { ok: true, message: "已移除本机下载副本，云端原文档保留不变" };
}

/** Out of this account's cloud, and out of that of whoever signs in next. */
const keepingOffCloud = (account: CloudAccount, id: string) => [
  (meta: AutoSyncMetadata) => pauseDocument(meta, account, id),
  (meta: AutoSyncMetadata) => recordCreatedDocuments(meta, [id], account),
];

async function stayLocal(core: Core, account: CloudAccount, id: string): Outcome {
  // The result tells whether the choice reached storage. If it did not, uploads are paused for now
  // but may resume after a restart, so the user gets a failure that says so.
  const isStored = await secureAutoSyncMeta(core, ...keepingOffCloud(account, id));
  clearTrouble(core, id);
  commitLibraryShelf(core, core.sync.shelfSnapshot);
  publishCloudState(core);
  return isStored
    ? { ok: true, message: "已设为仅留在本机，不会自动上传" }
    : failure("已暂停上传，但这项设置未能保存到本机，重启后可能失效。");
}

/** What the cloud has already cannot be taken back, so a copy becomes the local one. */
async function makeLocalCopy(core: Core, account: CloudAccount, id: string): Outcome {
  const entry = findById(core.latestModel.entries, id);
  const customTitle = `${entry ? resolveEffectiveDocumentTitle(entry.title, entry.rootTitle) : "未命名脑图"}（仅本机）`;
  const result = await copyDocument(
    core,
    { id, customTitle },
    `已创建「${customTitle}」，原云端文档保留不变`,
    {
      skipAutoSyncTrigger: true,
      // Ahead of the write: when that fails, the copy is saved later like any new map.
      async beforeCommit({ extras }) {
        // The copy's id becomes known here, before the copy is committed. Pausing it at this point
        // leaves no moment in which a pass could find it as an ordinary new map.
        const copyId = extras?.createdDocumentId;
        if (copyId) await changeAutoSyncMeta(core, ...keepingOffCloud(account, copyId));
      },
    },
  );
  if (!result.ok) return result;

  const { documentId, ...outcome } = result;
  if (documentId) {
    const shelf = core.sync.shelfSnapshot;
    // The copy goes into the same collection as the original. `push: false` is given because this
    // shelf change concerns a map that stays on the device.
    const collectionId = effectiveDocumentCollectionId(shelf, id);
    if (collectionId)
      commitLibraryShelf(core, assignDocumentCollection(shelf, { documentId, collectionId }), {
        push: false,
      });
  }
  publishCloudState(core);
  return outcome;
}

async function resumeSync(core: Core, account: CloudAccount, id: string): Outcome {
  await requireSyncBookkeeping(core);
  // A document in the cloud's trash has to be restored before it can be written to. The overview
  // is fetched again so that the `isListedInCloud` checks below see it as listed.
  if (findById(core.sync.cloudTrashRows, id)) {
    await restoreCloudDoc(account, id);
    await refreshCloudOverview(core, account);
  }
  // Waited for, unlike the same kind of change elsewhere, so that the upload below starts from
  // metadata that is already settled.
  await storeAutoSyncMeta(
    core,
    (meta) => bindSyncedDocumentToAccount(meta, account, id),
    (meta) => handOverDocument(meta, account, id),
    (meta) => setCreatedInCloud(meta, account, id, isListedInCloud(core, id)),
  );
  // A map that was purged from the cloud goes up as a new one, at this word alone.
  if (!isListedInCloud(core, id)) await dropSyncMark(core, id);
  const push = await pushDocumentToCloud(core, account, id, { interactive: true });
  return push.ok ? { ok: true, message: "已开启云端自动同步" } : failure(push.message);
}

async function syncDocument(core: Core, account: CloudAccount, id: string | undefined): Outcome {
  if (!id) return failure("请先选择要同步的文档。");
  // The document goes first and its drafts follow. If the push fails, no draft is sent and the
  // user gets the push's message.
  const push = await pushDocumentToCloud(core, account, id, { interactive: true });
  if (!push.ok) return failure(push.message);
  const note = await uploadDrafts(core, account, id);
  await refreshShownDocument(core);
  return { ok: true, message: push.message + note };
}

async function openSharedLink(core: Core, linkOrToken: string): Outcome<{ report?: ImportReport }> {
  // The service address in the model is known only after start-up has loaded, and a link may be
  // opened before that.
  await core.loadStartupState();
  const { title, document } = await fetchSharedPublicDocument(
    linkOrToken,
    core.latestModel.cloudApiBase,
  );
  // The shared document takes the same path as a file the user imports, so it is passed as text
  // with a made-up file name.
  const result = await core.runDocumentOperation(
    "importContent",
    {
      text: JSON.stringify(document),
      fileName: `${title || "分享文档"}.tessun.json`,
    },
    { onSavedLate: () => void core.setModel({ importSavedLate: { typed: linkOrToken } }) },
  );
  if (!result.ok) return result;
  const { extras, document: imported } = result.reply;
  // Images that are missing do not undo the import. They are added as warnings, and only when the
  // import gave a report to put them in.
  const warnings = await warnOfMissingImages(core, imported?.id);
  return {
    ...withoutReply(result),
    message: `已将分享文档「${title}」导入本机`,
    ...(extras?.importReport && { report: { ...extras.importReport, warnings } }),
  };
}

export function createCloudDocumentOperations(core: Core) {
  return {
    refreshCloudCatalog: () =>
      withAccount(core, async (account) => {
        dismissNotices(core);
        await refreshCatalog(core, account);
        retryFailedDocuments(core, account);
        // Lifted before the pass is requested, so that an earlier pause over a refused sign-in
        // does not hold back what the user has just asked for.
        core.sync.syncController?.resetAuthPause();
        requestPassNow(core, "manual");
        return { ok: true };
      }),

    // The default is read at each call, so it is the document open at that moment. With none open,
    // `syncDocument` answers with a request to choose one.
    syncDocumentToCloud: (documentId = core.latestModel.document?.id) =>
      withAccount(core, (account) => syncDocument(core, account, documentId), {
        refusal: "请先登录云账户后再同步。",
      }),

    pullCloudDocument: (documentId, openAfter = true) =>
      withAccount(core, async (account) => {
        const result = await pullCloudDocumentIntoLocal(core, account, documentId, {
          openAfter,
          quiet: false,
        });
        // A pull can end without an error and still have done nothing because the account changed
        // on the way. To the user that is a failure.
        if (result.ok)
          return result.skipped ? failure("登录账户已变更，请重试。") : withoutReply(result);
        // The original error is preferred, because `withAccount` can tell more from it than from
        // its message alone.
        throw result.error ?? new Error(result.message);
      }),

    removeLocalCloudCopy: (documentId) =>
      reportingFailure(() => removeLocalCloudCopy(core, documentId)),

    openSharedLink: (linkOrToken) => reportingFailure(() => openSharedLink(core, linkOrToken)),

    setDocumentLocalOnly: (id, localOnly) =>
      withAccount(core, (account) => {
        if (!localOnly) return resumeSync(core, account, id);
        // A document the cloud already holds gets a separate local copy, and the original goes on
        // syncing. One that was never uploaded is simply paused where it is.
        return isHeldByCloud(core, id)
          ? makeLocalCopy(core, account, id)
          : stayLocal(core, account, id);
      }),
  } satisfies Partial<AppActions>;
}
