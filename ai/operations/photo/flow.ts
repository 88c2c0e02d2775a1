import {
  type CloudAccount,
  failure,
  type Outcome,
  type PhotoActions,
  type PhotoMindmapSession,
  type PhotoMindmapTarget,
  updateAiState,
  updatePhotoSession,
} from "@velmora/model";
import { isSameAccount } from "@/cloud/sync/signIn";
import { MAX_PHOTOS } from "../../sources/input";
import { type AiRuntime, canceled } from "../AiRuntime";
import { CANCEL_TROUBLES, cancelStartedTask } from "../cancel";
import type { StartedTask } from "../Work";
import { isTargetClosed } from "./request";

const STOPPED_RESULT = canceled("已取消本次拍照转脑图生成。");
const STOPPED = "已停止生成，已拍摄照片仍保留，可随时重试。";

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

function isSameTarget(a: PhotoMindmapTarget, b: PhotoMindmapTarget): boolean {
  if (a.mode === "new" || b.mode === "new") return a.mode === b.mode;
  return a.documentId === b.documentId && a.parentNodeId === b.parentNodeId;
}

/** The flow, if it holds photos that no task has taken yet. */
function photosIn(flow: PhotoMindmapSession | null | undefined) {
  return flow?.stage === "staging" && flow.stagedPhotos.length > 0 ? flow : undefined;
}

/** What an account had staged as it signed out waits for it alone. */
export function keepPhotosFor(ai: AiRuntime, account: CloudAccount): void {
  const flow = photosIn(ai.core.latestModel.aiState.photoSession);
  const left = flow ? { flow } : ai.photosLeftBehind;
  ai.photosLeftBehind = left && { account, ...left };
}

export function createPhotoFlowOperations(ai: AiRuntime) {
  const { core } = ai;

  /** The task runs on, and can be opened from the list of tasks. */
  function leaveWork(): void {
    ai.photoWork.stop();
    ai.photoDraft = undefined;
    ai.photoTaskInCancel = undefined;
  }

  async function cancelTask(task: StartedTask): Outcome {
    ai.photoTaskInCancel = task;
    updatePhotoSession(core, { busyMessage: "正在取消任务…", errorMessage: undefined });
    const outcome = await cancelStartedTask(ai, task);
    const trouble = outcome && outcome !== "stopped" ? CANCEL_TROUBLES[outcome] : undefined;
    if (ai.photoTaskInCancel === task) {
      ai.photoTaskInCancel = undefined;
      updatePhotoSession(core, { busyMessage: undefined, errorMessage: trouble ?? STOPPED });
      if (trouble) task.offerAgain();
    } else if (trouble) updateAiState(core, { errorMessage: trouble });
    return trouble ? failure(trouble) : STOPPED_RESULT;
  }

  function changeInputs(change: (flow: PhotoMindmapSession) => Partial<PhotoMindmapSession>) {
    const flow = core.latestModel.aiState.photoSession;
    if (!flow) return;
    // A quote that is on its way would be for the old inputs.
    if (flow.stage === "staging") ai.photoWork.stop();
    updatePhotoSession(core, { ...change(flow), pendingQuote: null, errorMessage: undefined });
  }

  /**
   * Photos from the camera are stored nowhere else. So they are kept for a user who has to leave, in order to
   * sign in, to open the map again or to wait for the connection, and then returns for the same place.
   */
  function keepPhotos(): void {
    const { aiState, document, cloudOnline } = core.latestModel;
    const flow = photosIn(aiState.photoSession);
    const { accountSession, authExpired } = core.sync;
    const cannotAsk = !accountSession || authExpired || cloudOnline === false;
    if (flow && (cannotAsk || flow.errorMessage || isTargetClosed(document, flow.target)))
      ai.photosLeftBehind = { flow };
  }

  return {
    openPhotoMindmapFlow(target) {
      leaveWork();
      const blank = newPhotoSession(target);
      const { flow: kept, account } = ai.photosLeftBehind ?? {};
      const isOwn = !account || isSameAccount(core, account);
      const isKept = kept !== undefined && isOwn && isSameTarget(kept.target, target);
      if (isKept) ai.photosLeftBehind = undefined;
      const { stagedPhotos, detail, instruction } = isKept ? kept : blank;
      updatePhotoSession(core, () => ({ ...blank, stagedPhotos, detail, instruction }));
    },

    closePhotoMindmapFlow() {
      keepPhotos();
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
      if (ai.photoTaskInCancel) return STOPPED_RESULT;
      const task = ai.photoWork.cancel();
      updatePhotoSession(core, {
        stage: "staging",
        pendingQuote: null,
        busyMessage: undefined,
        errorMessage: task ? undefined : STOPPED,
      });
      const cancelling = task && cancelTask(task);
      // An unanswered start can take long. The screen shows the outcome when it comes.
      return task?.jobId && cancelling ? cancelling : STOPPED_RESULT;
    },
  } satisfies Partial<PhotoActions>;
}
