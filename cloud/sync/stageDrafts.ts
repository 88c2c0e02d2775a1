import type { CloudAccount, Core } from "@velmora/model";
import {
  clearUnchangedStageAsync,
  exportAllSavedStagesAsync,
  readStageAssetIds,
  type StageDraftRecord,
} from "@velmora/storage";
import { fetchCloudProjection, listCloudTrash } from "../service/documents";
import { hasHttpStatus } from "../service/errors";
import { resolveStageDraftLogicalId, saveCloudStageDraft } from "../service/stage/drafts";
import { isCloudBoundForAccount } from "./accountBinding";
import { findById, recordOf } from "./localCopy";
import { handleCloudError } from "./signIn";

function savedDraftsOf(documentId: string): Promise<StageDraftRecord[]> {
  return exportAllSavedStagesAsync([documentId]).catch(() => []);
}

/** Only the engine knows the sheets of a document that is not open. */
async function readDocument(core: Core, id: string) {
  const { extras } = await core.requestEngine("exportCloudBundle", { id });
  const portable = extras?.cloudBundle?.portable;
  if (!portable) throw new Error("无法读取本地同步数据。");
  return {
    imageIds: portable.assets.map((asset) => asset.id),
    sheetOf: ({ sheetId }: StageDraftRecord) => ({
      sheetId,
      isPrimarySheet: !sheetId || sheetId === portable.sheets[0]?.id,
    }),
  };
}

function mayUploadDrafts(core: Core, account: CloudAccount, documentId: string): boolean {
  return core.latestModel.cloudOnline && isCloudBoundForAccount(core, documentId, account);
}

/** Uploads the draft of the sheet in sight, else the first. Gives a note when that did not go well. */
export async function uploadCurrentDraft(core: Core, account: CloudAccount, documentId: string) {
  const { document } = core.latestModel;
  const shown = document?.id === documentId ? document : undefined;
  if (shown?.readonly || !mayUploadDrafts(core, account, documentId)) return "";
  const drafts = await savedDraftsOf(documentId);
  const draft = drafts.find(({ sheetId }) => shown && sheetId === shown.activeSheetId) ?? drafts[0];
  if (!draft) return "";
  try {
    const { sheetOf } = await readDocument(core, documentId);
    const result = await saveCloudStageDraft(account, documentId, draft.serialized, sheetOf(draft));
    return result.synced ? "" : `（${result.message}）`;
  } catch (error) {
    handleCloudError(core, account, error);
    return "（脑图已同步，但演说草稿上传失败，已保留在本机）";
  }
}

/** Uploads the drafts of a copy that is about to leave the device. Gives those that may go with it. */
export async function handOverDrafts(core: Core, account: CloudAccount | null, documentId: string) {
  if (!account || !mayUploadDrafts(core, account, documentId)) return [];
  const drafts = await savedDraftsOf(documentId);
  const document =
    drafts.length > 0 && (await readDocument(core, documentId).catch(() => undefined));
  if (!document) return [];

  // Two drafts under one id would overwrite each other. The one that names its sheet goes up.
  const byLogicalId = new Map(
    drafts
      .sort((a, b) => Number(Boolean(a.sheetId)) - Number(Boolean(b.sheetId)))
      .map((draft) => [resolveStageDraftLogicalId(documentId, document.sheetOf(draft)), draft]),
  );
  const accepted: StageDraftRecord[] = [];
  for (const draft of byLogicalId.values()) {
    const { serialized } = draft;
    const result = await saveCloudStageDraft(
      account,
      documentId,
      serialized,
      document.sheetOf(draft),
    ).catch(() => undefined);
    // An image of the draft's own is only on this device, and only the draft keeps it here.
    const cloudHasImages = readStageAssetIds(serialized)?.every((id) =>
      document.imageIds.includes(id),
    );
    if (result?.synced && cloudHasImages) accepted.push(draft);
  }
  return accepted;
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
