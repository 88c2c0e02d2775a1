/*
 * Loads a finished photo task from the service and puts its draft into a new photo session at the
 * review stage, together with the source images that can still be fetched. Drafts of any other
 * type go to the ordinary preview. All loading comes first, and the session changes only if the
 * work was not stopped and the user is still the same.
 */
import {
  type CloudAccount,
  type Outcome,
  type PhotoReview,
  updatePhotoSession,
} from "@velmora/model";
import { fetchAiDraft, getAiSource, getAiTask } from "../../service/client";
import { getOrCreateAiDeviceId } from "../../service/ids";
import { fetchAiSourceImage } from "../../service/transport";
import { type AiRuntime, canceled, followUser, SIGN_IN_FIRST } from "../AiRuntime";
import { withDraft } from "../jobs";
import { previewDraft, reopenAiDraft, toActiveDraft } from "../preview";
import { withTypeOf } from "../quotedDraft";
import type { Work } from "../Work";
import { newPhotoSession } from "./flow";

const LOADING_STOPPED = canceled("已停止加载云端草稿。");

async function downloadPhotos(account: CloudAccount, sourceId: string | undefined) {
  const source = sourceId ? await getAiSource(account, sourceId).catch(() => undefined) : undefined;
  const photos: PhotoReview["photos"] = [];
  // The passages of a reference file are no lost photos.
  if (source?.kind !== "images") return { photos, warnings: [] };

  // The name comes from the place in the source, not in the result: if the second of three is
  // lost, 图 1 and 图 3 remain. A failed image is skipped and only counted.
  for (const [index, { id: blockId, width, height }] of source.blocks.entries()) {
    const image = await fetchAiSourceImage(account, source.id, blockId).catch(() => undefined);
    if (image) photos.push({ ...image, blockId, name: `图 ${index + 1}.jpg`, width, height });
  }
  const lost = source.blocks.length - photos.length;
  const warning = `有 ${lost} 张云端原图已清理或暂无法下载，仍可核对与采纳脑图内容。`;
  return { photos, warnings: lost > 0 ? [warning] : [] };
}

async function reopen(ai: AiRuntime, account: CloudAccount, jobId: string, work: Work): Outcome {
  // Taken before the first request, so that a change of user during any of them is noticed.
  const isStillHere = followUser(ai.core);
  const job = withDraft(await getAiTask(account, jobId, work.signal));
  const draft = withTypeOf(await fetchAiDraft(account, job.draftId, work.signal), job);
  if (draft.taskType !== "mindmap") return reopenAiDraft(ai, job, draft, work);

  const deviceId = await getOrCreateAiDeviceId();
  const preview = await previewDraft(ai.core, { draft: draft.whole, deviceId });
  const sourceId = draft.quote?.request.source?.sourceVersionId;
  const { photos, warnings } = await downloadPhotos(account, sourceId);
  // The last checks before the state changes. Nothing below waits, so the changes are made
  // together or not at all.
  work.throwIfStopped();
  if (!isStillHere()) return LOADING_STOPPED;

  const flow = newPhotoSession({ mode: "new" });
  const shown = toActiveDraft({ ...preview, warnings: [...preview.warnings, ...warnings] }, job);
  ai.photoDraft = draft;
  ai.photoTaskInCancel = undefined;
  // The draft has arrived, so its quote is no longer in doubt and the same photos can become a new
  // task.
  ai.quotesInDoubt.settle(job.quoteId);
  updatePhotoSession(ai.core, () => ({
    ...flow,
    stage: "review",
    stagedPhotos: photos.map(({ blockId, ...photo }, index) => ({
      ...photo,
      localId: `hydrated-${index}-${blockId}`,
    })),
    review: { draft: shown, target: flow.target, photos },
  }));
  return { ok: true };
}

/** Opens a finished task beside its photos. Applying it always makes a new map. */
export function openPhotoDraftReview(ai: AiRuntime, jobId: string): Outcome {
  const refusals = {
    signedOut: SIGN_IN_FIRST,
    offline: "当前离线，联网后才能加载云端草稿与原图。",
  };
  // Stopping the work makes the pending requests fail, so such an error is told as a stop and not
  // as a failure.
  return ai.whenOnline(refusals, (account) =>
    ai.photoWork.run((work) =>
      reopen(ai, account, jobId, work).catch((error: unknown) =>
        work.stopped ? LOADING_STOPPED : ai.showFailure(account, error),
      ),
    ),
  );
}
