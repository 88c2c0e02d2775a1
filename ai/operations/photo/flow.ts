import {
  type PhotoActions,
  type PhotoMindmapSession,
  type PhotoMindmapTarget,
  updatePhotoSession,
} from "@velmora/model";
import { MAX_PHOTOS } from "../../sources/input";
import { type AiRuntime, canceled } from "../AiRuntime";
import { cancelJob } from "../jobs";

export function newPhotoSession(target: PhotoMindmapTarget): PhotoMindmapSession {
  return {
    active: true,
    stage: "staging",
    target,
    stagedPhotos: [],
    detail: "standard",
    instruction: "",
    pendingQuote: null,
    review: null,
  };
}

export function createPhotoFlowOperations(ai: AiRuntime) {
  const { core } = ai;

  /** The task runs on, and can be opened from the list of tasks. */
  function leaveWork(): void {
    ai.photoWork.stop();
    ai.photoDraft = undefined;
  }

  function changeInputs(change: (flow: PhotoMindmapSession) => Partial<PhotoMindmapSession>) {
    const flow = core.latestModel.aiState.photoSession;
    if (!flow) return;
    // A quote that is on its way would be for the old inputs.
    if (flow.stage === "staging") ai.photoWork.stop();
    updatePhotoSession(core, { ...change(flow), pendingQuote: null, errorMessage: undefined });
  }

  return {
    openPhotoMindmapFlow(target) {
      leaveWork();
      updatePhotoSession(core, () => newPhotoSession(target));
    },

    closePhotoMindmapFlow() {
      leaveWork();
      updatePhotoSession(core, () => null);
    },

    returnToPhotoStaging() {
      leaveWork();
      const cleared = { busyMessage: undefined, errorMessage: undefined, review: null };
      updatePhotoSession(core, { ...cleared, stage: "staging" });
    },

    setPhotoMindmapStagedPhotos: (photos) =>
      changeInputs(() => ({ stagedPhotos: photos.slice(0, MAX_PHOTOS) })),

    updatePhotoMindmapOptions: ({ detail, instruction }) =>
      changeInputs((flow) => ({
        detail: detail ?? flow.detail,
        instruction: instruction ?? flow.instruction,
      })),

    async cancelPhotoMindmapGeneration() {
      const jobId = ai.photoWork.cancel();
      updatePhotoSession(core, {
        stage: "staging",
        pendingQuote: null,
        busyMessage: undefined,
        errorMessage: "已停止生成，已拍摄照片仍保留，可随时重试。",
      });
      const account = core.sync.accountSession;
      if (account && jobId) await cancelJob(ai, account, jobId);
      return canceled("已取消本次拍照转脑图生成。");
    },
  } satisfies Partial<PhotoActions>;
}
