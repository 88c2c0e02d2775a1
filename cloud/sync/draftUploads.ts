// Presentation drafts on their way to the cloud. It keeps one text for each sheet and compares only
// times, so every draft is joined with the one that is there before it takes its place.
import {
  findById,
  type JoinedStage,
  messageOf,
  NEVER_EDITED,
  ownValue,
  type PortableDocument,
} from "@velmora/format";
import type { CloudAccount, Core } from "@velmora/model";
import {
  exportAllSavedStagesAsync,
  listStagedDocumentIdsAsync,
  readStageAssetIds,
  readStageSerializedUpdatedAtMs,
  type StageDraftRecord,
} from "@velmora/storage";
import { CloudSyncError, hasHttpStatus } from "../service/errors";
import {
  type CloudStageDraftSaveResult,
  findCloudStageDraft,
  saveCloudStageDraft,
} from "../service/stage/drafts";
import { isCloudBoundForAccount, isTrashedOrPendingTrash } from "./accountBinding";
import { changeAutoSyncMeta, patchSyncMark } from "./bookkeeping";
import { publishCloudState } from "./cloudState";
import { uploadImages } from "./imageTransfer";
import { hasUnsentEdits, recordOf } from "./localCopy";
import { setTalkUnsent } from "./metadata";
import { mayPass, requestPassNow } from "./signIn";
import { showRefusedTalk } from "./troubles";

/** Joins the device's draft with another one. Null when one of them holds no presentation. */
export async function joinWithDraft(
  core: Core,
  { documentId, sheetId, serialized }: StageDraftRecord,
  otherSerialized: string,
): Promise<JoinedStage | null> {
  if (serialized === otherSerialized) return { serialized, isAhead: false, hasNews: false };
  const request = { documentId, sheetId, serialized, otherSerialized };
  const { extras, message } = await core.requestEngine("joinStages", request);
  if (!extras) throw new Error(message);
  return extras.joinedStage;
}

export function mayUploadDrafts(
  core: Core,
  account: CloudAccount | null,
  documentId: string,
): boolean {
  if (!account || isTrashedOrPendingTrash(core, documentId, account)) return false;
  // A copy that was removed from the device may have left a draft that could not go up.
  const row = findById(core.sync.cloudRows, documentId);
  if (!recordOf(core, documentId)) return row !== undefined && row.role !== "viewer";
  return (
    isCloudBoundForAccount(core, documentId, account) &&
    ownValue(core.sync.syncMarks, documentId)?.role !== "viewer"
  );
}

/** A talk that the cloud may lack counts as an edit of its map, which then outlives the cloud copy. */
function countAsEdit(core: Core, id: string): void {
  const [mark, record] = [ownValue(core.sync.syncMarks, id), recordOf(core, id)];
  if (!mark || !record || hasUnsentEdits(core, id, mark)) return;
  void patchSyncMark(core, id, { syncedUpdatedAt: record.updatedAt - 1 });
  publishCloudState(core);
}

/** Call it after a draft was saved: it goes up with the next pass. Gives what its author should know. */
export function noteDraftSaved(core: Core, documentId: string): string | undefined {
  const { settledDrafts, accountSession } = core.sync;
  const notice = settledDrafts.get(documentId);
  settledDrafts.delete(documentId);
  void changeAutoSyncMeta(core, (meta) => setTalkUnsent(meta, documentId, true));
  if (!mayUploadDrafts(core, accountSession, documentId)) return undefined;
  countAsEdit(core, documentId);
  if (!core.latestModel.cloudOnline) return "当前离线，演说修改已保存到本机。";
  requestPassNow(core, "edit");
  return notice || undefined;
}

/** Only the engine knows the sheets and images of a document that is not open. */
export async function exportPortable(core: Core, id: string): Promise<PortableDocument> {
  const { extras } = await core.requestEngine("exportCloudBundle", { id });
  if (!extras?.cloudBundle?.portable) throw new Error("无法读取本地同步数据。");
  return extras.cloudBundle.portable;
}

async function isFirstSheet(core: Core, { documentId, sheetId }: StageDraftRecord) {
  const { document } = core.latestModel;
  if (!recordOf(core, documentId)) return !sheetId;
  const { sheets } =
    document?.id === documentId ? document : await exportPortable(core, documentId);
  return !sheetId || sheets[0]?.id === sheetId;
}

/** Pictures that only the talk has go up by themselves. One that fails does not keep its text back. */
export async function sendImages(core: Core, documentId: string, assetIds: readonly string[]) {
  const { accountSession } = core.sync;
  if (!accountSession || !mayUploadDrafts(core, accountSession, documentId)) return;
  await uploadImages(core, accountSession, { documentId, assetIds }, 1).catch(() => undefined);
}

/** Makes the cloud's draft hold whatever this one does. */
async function sendDraft(
  core: Core,
  account: CloudAccount,
  draft: StageDraftRecord,
  triesLeft = 3,
): Promise<CloudStageDraftSaveResult> {
  const { documentId, sheetId } = draft;
  // Which sheet is the first matters only to a draft that has no place yet.
  const guess = { sheetId, isPrimarySheet: true };
  const { draft: remote, place } = await findCloudStageDraft(account, documentId, guess);
  const joined = remote && (await joinWithDraft(core, draft, remote.serialized));
  if (remote && joined?.isAhead === false) return { synced: true, updatedAt: remote.updatedAt };

  const isPrimarySheet =
    place.isPrimarySheet && (remote !== null || (await isFirstSheet(core, draft)));
  const { serialized } = joined ?? draft;
  const result = await saveCloudStageDraft(account, documentId, serialized, {
    sheetId,
    isPrimarySheet,
  });
  const cameBetween = !result.synced && result.reason === "conflict" && joined;
  if (cameBetween && triesLeft > 1) return sendDraft(core, account, draft, triesLeft - 1);
  await sendImages(core, documentId, readStageAssetIds(draft.serialized) ?? []);
  return result;
}

/** Whether the service refuses this talk, and neither its map nor talks altogether. */
function isAboutTheTalk(error: unknown): boolean {
  return hasHttpStatus(error, [400, 413, 422]);
}

/** Does nothing if a draft was saved meanwhile, since that one will be sent again. */
function noteOutcome(core: Core, documentId: string, refusal: string): void {
  const { settledDrafts } = core.sync;
  if (!settledDrafts.has(documentId)) return;
  settledDrafts.set(documentId, refusal);
  void changeAutoSyncMeta(core, (meta) => setTalkUnsent(meta, documentId, refusal !== ""));
  if (refusal) showRefusedTalk(core, documentId, refusal);
}

/** Gives the drafts that the cloud now holds, and why it refused the others, if it did. */
export async function sendDrafts(core: Core, account: CloudAccount, documentId: string) {
  const { settledDrafts } = core.sync;
  // Before the sending starts: a draft that is saved meanwhile removes this again.
  settledDrafts.set(documentId, "");
  const taken: StageDraftRecord[] = [];
  let refusal = "";
  try {
    for (const draft of await exportAllSavedStagesAsync([documentId])) {
      const time = readStageSerializedUpdatedAtMs(draft.serialized);
      // The cloud refuses drafts without a time, and any device can build one that nobody has edited.
      if (time === 0) continue;
      const isBuilt = time === Date.parse(NEVER_EDITED);
      const result = isBuilt ? undefined : await sendDraft(core, account, draft);
      if (!result || result.synced) taken.push(draft);
      else refusal ||= result.message;
    }
  } catch (error) {
    // Only the service's refusal is final.
    if (!(error instanceof CloudSyncError) || mayPass(error)) settledDrafts.delete(documentId);
    if (isAboutTheTalk(error)) noteOutcome(core, documentId, messageOf(error));
    // It may be the first sign that the map was taken away.
    else countAsEdit(core, documentId);
    throw error;
  }
  noteOutcome(core, documentId, refusal);
  return { taken, refusal };
}

/** After a start or a sign-in, the cloud may lack any of the device's drafts. */
export async function documentsWithUnsentDrafts(core: Core, account: CloudAccount) {
  const staged = await listStagedDocumentIdsAsync();
  return staged.filter(
    (id) => !core.sync.settledDrafts.has(id) && mayUploadDrafts(core, account, id),
  );
}
