/*
 * Runs an engine action in the queue that document operations also use, but without their busy and
 * saving display. A task first waits for an engine that is being replaced and commits any edit
 * whose reply was missed, then lets the caller decide, sends the request and fills deltas up to
 * full lists. With `persist` the reply is also stored and shown; without it the caller just gets
 * the reply.
 */
import {
  type EngineAction,
  type EnginePayload,
  type EngineReply,
  mergeEngineRecords,
  mergeEngineSummaries,
} from "@velmora/format";
import {
  type BackgroundOptions,
  type EngineOperationResult,
  failure,
  reportingFailure,
} from "@velmora/model";
import type { AppRuntimeState } from "../AppRuntimeState";
import { commitMissedChange, ensureNothingLost, requestChange } from "./engineAgreement";
import { applyBackgroundEngineReply } from "./publish";

/**
 * An unsaved reply counts as unavailable too: the engine already holds that edit, so a background
 * write would store it outside the user's retry.
 */
function isAvailable(runtime: AppRuntimeState): boolean {
  return (
    runtime.engineReady &&
    runtime.bridge.engineWebView !== null &&
    runtime.engineHoldsLibrary &&
    runtime.latestModel.libraryPhase === "ready" &&
    !runtime.unsavedReply
  );
}

function withCompleteLists<Reply extends EngineReply>(
  runtime: AppRuntimeState,
  reply: Reply,
): Reply {
  // A reply may carry only what changed, while `persistReply` stores `reply.records` as the whole
  // library, so deltas are merged into the held lists first. Without a delta the reply's own list
  // stays.
  const { recordsDelta, summariesDelta } = reply;
  return {
    ...reply,
    ...(recordsDelta && {
      records: mergeEngineRecords(runtime.currentRecords ?? [], recordsDelta),
    }),
    ...(summariesDelta && {
      summaries: mergeEngineSummaries(runtime.currentSummaries, summariesDelta),
    }),
  };
}

async function persistReply(runtime: AppRuntimeState, reply: EngineReply, immediateUi: boolean) {
  ensureNothingLost(runtime, reply.records);
  // Written first, a failure rejects before `currentRecords` or the screen changes. With
  // `immediateUi` the list is shown first, and a failed write is reported through the writer's
  // callback.
  if (!immediateUi) await runtime.writer.persistRecordsExclusive(reply.records);
  runtime.currentRecords = reply.records;
  applyBackgroundEngineReply(runtime, reply);
  if (immediateUi) runtime.writer.schedulePersist(reply.records);
}

export function runBackgroundEngineOperation<Action extends EngineAction>(
  runtime: AppRuntimeState,
  action: Action,
  payload: EnginePayload<Action>,
  {
    beforeRequest,
    beforeCommit,
    persist = false,
    immediateUi = false,
  }: BackgroundOptions<Action> = {},
): Promise<EngineOperationResult<Action>> {
  const task = async (): Promise<EngineOperationResult<Action>> => {
    await runtime.engineReplaced;
    if (!isAvailable(runtime)) return failure("本地引擎忙碌中，稍后自动继续同步。");
    await commitMissedChange(runtime);
    // Asked only when the task's turn has come, so the decision sees what earlier operations
    // changed.
    const decision = beforeRequest?.();
    if (decision && !decision.proceed) return failure(decision.reason);

    const sent = decision?.payload ?? payload;
    const answer = await (persist
      ? requestChange(runtime, action, sent, { beforeCommit })
      : runtime.bridge.requestEngine(action, sent));
    if (!answer.ok) return failure(answer.message || "后台同步引擎操作未完成。");
    const reply = withCompleteLists(runtime, answer);
    if (beforeCommit) await beforeCommit(reply);
    if (persist) await persistReply(runtime, reply, immediateUi);
    return { ok: true, reply };
  };
  return runtime.enqueueEngineTask(() => reportingFailure(task));
}
