import { ownValue, type StagePayload } from "@velmora/format";
import type { Core } from "@velmora/model";
import {
  getOrCreateStageTextsCell,
  isStageWritten,
  readSavedStageAsync,
  readStageSerializedUpdatedAtMs,
  type StageDraftRecord,
  saveStageAsync,
} from "@velmora/storage";
import { classifyCloudError } from "@/cloud/service/errors";
import { type CloudStageDraft, fetchCloudStageDraft } from "@/cloud/service/stage/drafts";
import { isCloudBoundForAccount } from "@/cloud/sync/accountBinding";
import { publishCloudState } from "@/cloud/sync/cloudState";
import { joinWithDraft, noteDraftSaved } from "@/cloud/sync/draftUploads";
import { handleCloudError, requestPassLater } from "@/cloud/sync/signIn";

/** The presenter waits for the cloud, which may be out of reach behind a network that swallows requests. */
const PATIENCE_MS = { withDraft: 3000, withoutDraft: 10_000 };

const JOINED =
  "这份演说在别处也改过，两个版本都已保留。现在显示本机的，另一个在「编排」的演说路线里。";
const UNSENT = "你现在只能查看这份脑图。你写的演说修改只留在本机，其他人看不到。";

/**
 * Saves a presentation on the device, under its own document and sheet. It goes to the cloud behind
 * the answer. Call it inside a queued task. It rejects only when the device could not store it.
 */
export async function persistStagePayload(core: Core, stage: StagePayload): Promise<StagePayload> {
  await saveStageAsync(stage.documentId, stage.serialized, stage.sheetId);
  const syncNotice = noteDraftSaved(core, stage.documentId);
  return syncNotice ? { ...stage, syncNotice } : stage;
}

interface DraftChoice {
  serialized?: string;
  /** The device holds this very draft. */
  isSaved: boolean;
  notice?: string;
}

/** What somebody wrote before becoming a reader cannot go up, and nobody else sees it. */
async function unsentNotice(core: Core, documentId: string, isAhead: boolean) {
  if (ownValue(core.sync.syncMarks, documentId)?.role !== "viewer") return undefined;
  const typed = getOrCreateStageTextsCell(documentId);
  await typed.start();
  return isAhead || typed.getSnapshot().value.length > 0 ? UNSENT : undefined;
}

async function joinWithCloudDraft(
  core: Core,
  saved: StageDraftRecord,
  remote: CloudStageDraft,
): Promise<DraftChoice> {
  const { documentId } = saved;
  const joined = await joinWithDraft(core, saved, remote.serialized);
  if (!joined) {
    const savedTime = readStageSerializedUpdatedAtMs(saved.serialized, saved.updatedAt);
    const isNewer = Date.parse(remote.updatedAt) > savedTime;
    return { serialized: (isNewer ? remote : saved).serialized, isSaved: !isNewer };
  }
  if (joined.isAhead) noteDraftSaved(core, documentId);
  return {
    serialized: joined.serialized,
    isSaved: joined.serialized === saved.serialized,
    notice: joined.hasNews ? JOINED : await unsentNotice(core, documentId, joined.isAhead),
  };
}

function boundAccount(core: Core, documentId: string) {
  const account = core.sync.accountSession;
  return account && isCloudBoundForAccount(core, documentId, account) ? account : undefined;
}

/** The device's draft, with what the cloud's adds to it. A failing store is not taken for no draft. */
export async function chooseDraft(
  core: Core,
  documentId: string,
  sheetId: string,
): Promise<DraftChoice> {
  const saved = await readSavedStageAsync(documentId, sheetId);
  const local = { serialized: saved?.serialized, isSaved: saved !== null };
  const account = boundAccount(core, documentId);
  if (!account || core.latestModel.cloudOnline === false) return local;
  const { document } = core.latestModel;
  const first = document?.id === documentId ? document.sheets[0]?.id : undefined;
  try {
    const remote = await fetchCloudStageDraft(
      account,
      documentId,
      { sheetId, isPrimarySheet: first === undefined || first === sheetId },
      saved ? PATIENCE_MS.withDraft : PATIENCE_MS.withoutDraft,
    );
    if (!remote) {
      const isWritten = saved !== null && isStageWritten(saved.serialized);
      return { ...local, notice: await unsentNotice(core, documentId, isWritten) };
    }
    if (!saved) return { serialized: remote.serialized, isSaved: false };
    return await joinWithCloudDraft(core, saved, remote);
  } catch (error) {
    handleCloudError(core, account, error);
    if (classifyCloudError(error) === "network") {
      // Nobody should wait again until a pass has got through.
      publishCloudState(core, { cloudOnline: false });
      requestPassLater(core, "retry");
    }
    return { ...local, notice: "云端演说草稿暂时无法拉取，已先加载本机演说草稿。" };
  }
}
