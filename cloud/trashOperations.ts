/*
 * Moves a map into the trash, takes it back out, or removes it from the device for good. Deleting
 * and restoring change a trash mark in the auto-sync metadata and never ask for the record to be
 * deleted; purging deletes the record first and then what is kept beside it. Every action waits
 * for the startup state before it touches the metadata, and publishes the cloud state once its
 * change is through.
 */
import { withoutKey } from "@velmora/format";
import { type Core, resolveEffectiveDocumentTitle, type TrashActions } from "@velmora/model";
import { clearSavedStageAsync, findDocumentMeta, removeDocumentFromShelf } from "@velmora/storage";
import { changeAutoSyncMeta, dropSyncMark } from "./sync/bookkeeping";
import { publishCloudState } from "./sync/cloudState";
import { setDocumentGlobalLocalOnly, setLocalDocumentTrashed } from "./sync/metadata";
import { commitLibraryShelf } from "./sync/shelf";

function trashTitleOf(core: Core, documentId: string): string {
  const entry = core.latestModel.entries.find(({ id }) => id === documentId);
  if (entry) return resolveEffectiveDocumentTitle(entry.title, entry.rootTitle);
  // A map that this device knows only from the cloud has no entry, so its cloud row supplies the
  // title. A missing row and a title of nothing but blanks both end at the fixed name, since `||`
  // passes over the empty string too.
  return core.sync.cloudRows.find(({ id }) => id === documentId)?.title.trim() || "未命名脑图";
}

/** Removes all that the device keeps about a document beside its record. */
async function forgetDocument(core: Core, documentId: string): Promise<void> {
  // A draft that cannot be cleared must not keep the steps below from running.
  await clearSavedStageAsync(documentId).catch(() => undefined);
  core.sync.erroredDocumentIds.delete(documentId);
  await changeAutoSyncMeta(
    core,
    (meta) => setLocalDocumentTrashed(meta, documentId, null),
    (meta) => setDocumentGlobalLocalOnly(meta, documentId, false),
    (meta) => ({ meta: { ...meta, creators: withoutKey(meta.creators, documentId) } }),
  );
  await dropSyncMark(core, documentId);
  // Read only after the awaits above, so that a shelf committed in the meantime is not overwritten
  // with an older one.
  const shelf = core.sync.shelfSnapshot;
  if (findDocumentMeta(shelf, documentId)) {
    commitLibraryShelf(core, removeDocumentFromShelf(shelf, documentId));
  }
}

export function createTrashOperations(core: Core): TrashActions {
  return {
    async deleteDocument(documentId) {
      await core.loadStartupState();
      const title = trashTitleOf(core, documentId);
      if (core.latestModel.document?.id === documentId) await core.runAction("close", {});
      core.sync.erroredDocumentIds.delete(documentId);
      const entry = { deletedAt: new Date().toISOString(), title };
      await changeAutoSyncMeta(core, (meta) => setLocalDocumentTrashed(meta, documentId, entry));
      publishCloudState(core);
      return { ok: true, message: "已移入最近删除" };
    },

    async restoreTrashDocument(documentId) {
      await core.loadStartupState();
      await changeAutoSyncMeta(core, (meta) => setLocalDocumentTrashed(meta, documentId, null));
      publishCloudState(core);
      return { ok: true, message: "已恢复脑图" };
    },

    async purgeTrashDocument(documentId) {
      await core.loadStartupState();
      // Before the first commit nobody knows whether there is a record; the runner then refuses.
      if (core.currentRecords?.some(({ id }) => id === documentId) ?? true) {
        const deleted = await core.runDocumentOperation(
          "deleteRecord",
          { id: documentId },
          { skipAutoSyncTrigger: true },
        );
        // The trash mark goes only in `forgetDocument`, so after a refusal the map is still in the
        // trash and can be purged again.
        if (!deleted.ok) return deleted;
      }
      await forgetDocument(core, documentId);
      publishCloudState(core);
      // Not awaited: the purge reports its success without waiting for the images to be collected.
      void core.collectOrphanImageCache({ manual: false });
      return { ok: true, message: "已彻底清除" };
    },
  };
}
