import { findById } from "@velmora/format";
import type { CloudAccount, Core } from "@velmora/model";
import { isTrashedOrPendingTrash } from "../sync/accountBinding";
import { patchSyncMark } from "../sync/bookkeeping";
import { publishCloudState } from "../sync/cloudState";
import {
  boundMarkOf,
  hasUnsentEdits,
  pendingSaveEnded,
  reloadImagesIfOpen,
} from "../sync/localCopy";
import { isDocumentLocalOnly } from "../sync/metadata";
import { resumeDocument } from "../sync/returns";
import { isSameAccount, isSameSignIn } from "../sync/signIn";
import { clearTrouble } from "../sync/troubles";
import type { DurableAckEvent, RemoteDeltaEvent } from "./types";

// What the channel's news does to the library and to the followed document's sync mark.

export function showSynced(core: Core): void {
  publishCloudState(core, {
    cloudSyncState: "synced",
    cloudSyncDocumentId: undefined,
    cloudOnline: true,
  });
}

/** Rejects when the merge fails. A clean copy stays clean, and unsent edits stay unsent. */
export async function mergeRemoteDelta(core: Core, account: CloudAccount, event: RemoteDeltaEvent) {
  const { documentId: id, updatesBase64, lineage, durableVersion, role } = event;
  await pendingSaveEnded(core);
  if (!isSameSignIn(core, account) || isTrashedOrPendingTrash(core, id, account)) return;

  const copy = { wasClean: false };
  const result = await core.runBackgroundEngineOperation(
    "importCloudDocument",
    { id, updatesBase64, lineage, merge: true, deltaRecords: true },
    {
      persist: true,
      immediateUi: true,
      beforeRequest() {
        // Only here is it known whether an edit got ahead of the merge in the queue.
        copy.wasClean = !hasUnsentEdits(core, id, boundMarkOf(core, id, account));
        return { proceed: true };
      },
    },
  );
  if (!result.ok) throw new Error(result.message);
  if (!isSameAccount(core, account)) return;

  const { records, extras } = result.reply;
  const merged = findById(records, id);
  const versionVectorBase64 =
    event.versionVectorBase64 ?? extras?.cloudDeltaSync?.versionVectorBase64;
  void patchSyncMark(core, id, {
    durableVersion,
    role,
    lineage,
    ...(copy.wasClean && merged && { syncedUpdatedAt: merged.updatedAt }),
    ...(versionVectorBase64 && { versionVectorBase64 }),
  });
  reloadImagesIfOpen(core, id);
  // What the service has refused stays with its reason until it goes up.
  if (!isDocumentLocalOnly(core.sync.autoSyncMeta, account, id)) clearTrouble(core, id);
  publishCloudState(core, {
    cloudOnline: true,
    ...(copy.wasClean && { cloudSyncState: "synced" }),
  });
}

/** Edits made after the acknowledged export still count as unsynced. */
export function recordDurableAck(core: Core, account: CloudAccount, event: DurableAckEvent): void {
  const { documentId, exportedUpdatedAt, ...durable } = event;
  const mark = boundMarkOf(core, documentId, account);
  if (!mark || !isSameAccount(core, account)) return;
  const syncedUpdatedAt = Math.max(mark.syncedUpdatedAt, exportedUpdatedAt);
  void patchSyncMark(core, documentId, { ...durable, syncedUpdatedAt });
  // The service takes the map's updates again, whatever it refused before.
  if (!isTrashedOrPendingTrash(core, documentId, account))
    resumeDocument(core, account, documentId);
  showSynced(core);
}
