import { ownValue, type StagePayload } from "@velmora/format";
import type { Core } from "@velmora/model";
import {
  readSavedStageAsync,
  readStageSerializedUpdatedAtMs,
  saveStageAsync,
} from "@velmora/storage";
import { fetchCloudStageDraft, saveCloudStageDraft } from "@/cloud/service/stage/drafts";
import { isCloudBoundForAccount } from "@/cloud/sync/accountBinding";
import { handleCloudError } from "@/cloud/sync/signIn";

function boundAccount(core: Core, documentId: string) {
  const account = core.sync.accountSession;
  return account && isCloudBoundForAccount(core, documentId, account) ? account : undefined;
}

function cloudSheet({ latestModel: { document } }: Core, documentId: string, sheetId: string) {
  const first = document?.id === documentId ? document.sheets[0]?.id : undefined;
  return { sheetId, isPrimarySheet: first === undefined || first === sheetId };
}

/** Answers what the user should know when the cloud did not take the draft. */
async function uploadDraft(core: Core, { documentId, sheetId, serialized }: StagePayload) {
  const account = boundAccount(core, documentId);
  if (!account || ownValue(core.sync.syncMarks, documentId)?.role === "viewer") return undefined;
  if (core.latestModel.cloudOnline === false) return "当前离线，演说修改已保存到本机。";
  try {
    const result = await saveCloudStageDraft(
      account,
      documentId,
      serialized,
      cloudSheet(core, documentId, sheetId),
    );
    return result.synced ? undefined : result.message;
  } catch (error) {
    handleCloudError(core, account, error);
    return "演说已保存到本机；云端同步暂时失败，请稍后重试。";
  }
}

/**
 * Saves a presentation under its own document and sheet, on the device and then in the cloud.
 * Call it inside a queued task. It rejects only when the device could not store it.
 */
export async function persistStagePayload(core: Core, stage: StagePayload): Promise<StagePayload> {
  await saveStageAsync(stage.documentId, stage.serialized, stage.sheetId);
  const syncNotice = await uploadDraft(core, stage);
  return syncNotice ? { ...stage, syncNotice } : stage;
}

interface DraftChoice {
  serialized?: string;
  /** The device holds this very draft. */
  isSaved: boolean;
  notice?: string;
}

/** The newer of the device's draft and the cloud's. A failing store is not taken for no draft. */
export async function chooseDraft(
  core: Core,
  documentId: string,
  sheetId: string,
): Promise<DraftChoice> {
  const saved = await readSavedStageAsync(documentId, sheetId);
  const local = { serialized: saved?.serialized, isSaved: saved !== null };
  const account = boundAccount(core, documentId);
  if (!account || core.latestModel.cloudOnline === false) return local;
  try {
    const remote = await fetchCloudStageDraft(
      account,
      documentId,
      cloudSheet(core, documentId, sheetId),
    );
    const isNewer =
      remote &&
      (!saved ||
        Date.parse(remote.updatedAt) >
          readStageSerializedUpdatedAtMs(saved.serialized, saved.updatedAt));
    return isNewer ? { serialized: remote.serialized, isSaved: false } : local;
  } catch (error) {
    handleCloudError(core, account, error);
    return { ...local, notice: "云端演说草稿暂时无法拉取，已先加载本机演说草稿。" };
  }
}
