import { findById } from "@velmora/format";
import type { CloudAccount, CoreState } from "@velmora/model";
import { restoreCloudDoc, trashCloudDoc } from "../service/documents";
import { classifyCloudError } from "../service/errors";
import { changeAutoSyncMeta } from "./bookkeeping";
import { publishCloudState } from "./cloudState";
import { isInLocalTrash, noteTrashedInCloud, setPendingCloudTrash } from "./metadata";

export function setTrashOwed(core: CoreState, account: CloudAccount, id: string, owed: boolean) {
  return changeAutoSyncMeta(core, (meta) => setPendingCloudTrash(meta, account, id, owed));
}

/** Ahead of the service's next lists, or a restore until then would leave the map in the cloud trash. */
export function listInCloudTrash(core: CoreState, documentId: string): void {
  const { sync } = core;
  const row = findById(sync.cloudRows, documentId);
  if (!row || findById(sync.cloudTrashRows, documentId)) return;
  // Lists that were asked for before this may still show the map in its old place.
  sync.catalogRequests.adopted = ++sync.catalogRequests.latest;
  const trashedRow = { ...row, deletedAt: new Date().toISOString() };
  sync.cloudTrashRows = [trashedRow, ...sync.cloudTrashRows];
  publishCloudState(core, { cloudTrash: sync.cloudTrashRows });
}

/**
 * Moves the cloud copy to the cloud trash, and tells whether it went there. The trash stays owed,
 * and this rejects, unless the service has given a final answer: a copy that is gone, or not ours
 * to trash, is one.
 */
export async function sendOwedTrash(core: CoreState, account: CloudAccount, documentId: string) {
  const isTrashedHere = () => isInLocalTrash(core.sync.autoSyncMeta, documentId);
  const wasTrashedHere = isTrashedHere();
  const trashed = await trashCloudDoc(account, documentId).then(
    () => true,
    (error) => {
      if (["permission", "permanent"].includes(classifyCloudError(error))) return false;
      throw error;
    },
  );
  const restoredMeanwhile = wasTrashedHere && !isTrashedHere();
  if (trashed && !restoredMeanwhile) listInCloudTrash(core, documentId);
  await changeAutoSyncMeta(
    core,
    (meta) => setPendingCloudTrash(meta, account, documentId, false),
    (meta) => (trashed ? noteTrashedInCloud(meta, documentId) : { meta }),
  );
  // The trash warns when a purge will reach the cloud too, and has to know of this.
  publishCloudState(core);
  if (trashed && restoredMeanwhile)
    await restoreCloudDoc(account, documentId).catch(() => undefined);
  return trashed;
}
