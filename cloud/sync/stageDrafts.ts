// What becomes of presentation drafts when their map is synced, leaves the device or is purged.
import { findById } from "@velmora/format";
import type { CloudAccount, Core } from "@velmora/model";
import {
  clearUnchangedStageAsync,
  exportAllSavedStagesAsync,
  readStageAssetIds,
  type StageDraftRecord,
} from "@velmora/storage";
import { fetchCloudProjection, listCloudTrash } from "../service/documents";
import { hasHttpStatus } from "../service/errors";
import { exportPortable, mayUploadDrafts, sendDrafts } from "./draftUploads";
import { sentImages } from "./imageTransfer";
import { recordOf } from "./localCopy";
import { handleCloudError } from "./signIn";

function savedDraftsOf(documentId: string): Promise<StageDraftRecord[]> {
  return exportAllSavedStagesAsync([documentId]).catch(() => []);
}

/** Uploads the drafts after their map. Gives a note when that did not go well. */
export async function uploadDrafts(core: Core, account: CloudAccount, documentId: string) {
  if (!core.latestModel.cloudOnline || !mayUploadDrafts(core, account, documentId)) return "";
  try {
    const { refusal } = await sendDrafts(core, account, documentId);
    return refusal && `（${refusal}）`;
  } catch (error) {
    handleCloudError(core, account, error);
    return "（脑图已同步，但演说草稿上传失败，已保留在本机）";
  }
}

/** Uploads the drafts of a copy that is about to leave the device. Gives those that may go with it. */
export async function handOverDrafts(core: Core, account: CloudAccount | null, documentId: string) {
  if (!account || !core.latestModel.cloudOnline || !mayUploadDrafts(core, account, documentId))
    return [];
  const drafts = await savedDraftsOf(documentId);
  if (drafts.length === 0) return drafts;
  try {
    const { taken } = await sendDrafts(core, account, documentId);
    // An image of the draft's own may be only on this device, and only the draft keeps it here.
    const { assets } = await exportPortable(core, documentId);
    const inCloud = new Set(sentImages(core, account, documentId));
    for (const { id } of assets) inCloud.add(id);
    return taken.filter(({ serialized }) =>
      readStageAssetIds(serialized)?.every((id) => inCloud.has(id)),
    );
  } catch {
    return [];
  }
}

export async function clearDrafts(drafts: readonly StageDraftRecord[]): Promise<void> {
  for (const draft of drafts) await clearUnchangedStageAsync(draft).catch(() => undefined);
}

/**
 * The two lists are fetched side by side, so a map that is just being trashed or restored can be in
 * neither. This asks in turn. Only an owner can tell: the cloud trash shows a map to nobody else.
 */
async function isPurged(account: CloudAccount, documentId: string): Promise<boolean> {
  const isNotFound = () =>
    fetchCloudProjection(account, documentId, { omitDocument: true }).then(
      () => false,
      (error) => hasHttpStatus(error, [404]),
    );
  if (!(await isNotFound())) return false;
  const trash = await listCloudTrash(account).catch(() => undefined);
  return trash?.complete === true && !findById(trash.rows, documentId) && isNotFound();
}

/** The cloud may never have got the drafts, so they stay for as long as their map can come back. */
export async function clearDraftsIfPurged(core: Core, owner: CloudAccount, documentId: string) {
  const drafts = await savedDraftsOf(documentId);
  if (drafts.length === 0 || !(await isPurged(owner, documentId))) return;
  if (!recordOf(core, documentId)) await clearDrafts(drafts);
}
