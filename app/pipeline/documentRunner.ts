/*
 * Runs the operations a user starts, one at a time through the engine queue.
 * `runDocumentOperation` checks whether the action is allowed, shows progress and hands over to
 * `perform`, which either saves a reply left over from a failed write or asks the engine and
 * commits its answer. Errors thrown on the way end in `showFailure` and come back as a failed
 * result. The order matters: the save state is read before progress is shown, so that it can be
 * put back.
 */
import {
  type EngineAction,
  type EnginePayload,
  type EngineReply,
  messageOf,
} from "@velmora/format";
import {
  type DocumentOptions,
  type EngineOperationResult,
  failure,
  type SaveState,
  withoutReply,
} from "@velmora/model";
import { warmDocumentLocalState } from "@velmora/storage";
import type { AppRuntimeState } from "../AppRuntimeState";
import { commitEngineReply, isStored } from "./commit";
import { commitMissedChange, ensureNothingLost, requestChange } from "./engineAgreement";
import { applyEngineReply } from "./publish";

const TEXT_EDITS: readonly EngineAction[] = ["setTitle", "setNote", "rename"];
/** They change nothing of the user's, so when they fail no more is unsaved than before. */
const VIEWING: readonly EngineAction[] = ["open", "close", "selectSheet", "snapshot"];

function refusalOf(runtime: AppRuntimeState, action: EngineAction): string | undefined {
  if (runtime.unsavedReply) {
    // A snapshot is let through because `perform` then saves the waiting reply instead of asking
    // the engine. Other actions would build on an edit the device does not hold.
    return action === "snapshot" ? undefined : "上次修改尚未保存，请先重试保存。";
  }
  // Committing the answer of a page that lacks the records would erase the library.
  const isReady = runtime.engineHoldsLibrary && runtime.latestModel.libraryPhase === "ready";
  return isReady ? undefined : "请先重新读取本机文档。原数据已保留。";
}

/** The save state belongs to the open document, so without one it stays as it is. */
function showProgress(runtime: AppRuntimeState, busy: boolean, saveState: SaveState): void {
  runtime.setModel(runtime.latestModel.document ? { busy, saveState } : { busy });
}

async function request<Action extends EngineAction>(
  runtime: AppRuntimeState,
  action: Action,
  payload: EnginePayload<Action>,
  options: DocumentOptions<Action> | undefined,
): Promise<EngineReply<Action>> {
  // Only `open` warms the local state, in parallel with the request. The reply is returned once
  // both are done, and a failure of either rejects.
  const openedId = action === "open" && "id" in payload ? payload.id : undefined;
  const send = () => requestChange(runtime, action, payload, options);
  const [reply] = await Promise.all([
    // Whatever an engine did before it ended is gone with it, so its successor can be asked the same.
    send().catch(async (error) => {
      // One repeat at most, since the second `send` has no handler. If no engine took over, the
      // first error goes on.
      if (await runtime.engineReplaced) return send();
      throw error;
    }),
    typeof openedId === "string" && warmDocumentLocalState(openedId),
  ]);
  return reply;
}

async function perform<Action extends EngineAction>(
  runtime: AppRuntimeState,
  action: Action,
  payload: EnginePayload<Action>,
  options: DocumentOptions<Action> | undefined,
  before: SaveState,
): Promise<EngineOperationResult<Action>> {
  // The waiting reply is committed in place of the requested action, so a retry works without the
  // engine.
  const unsaved = runtime.unsavedReply;
  if (unsaved) {
    const message = await commitEngineReply(runtime, unsaved, options);
    // The extras answered another action.
    return { ok: true, ...(message && { message }), reply: { ...unsaved, extras: undefined } };
  }

  const reply = await request(runtime, action, payload, options);
  if (!reply.ok) {
    // The engine refused, so the earlier state returns, unless a failed write still has to be
    // shown.
    showProgress(runtime, false, runtime.writer.saveError ? "error" : before);
    return failure(reply.message || "操作未完成，当前内容已保留。");
  }
  // Only `restore` may answer with a list that lacks known records.
  if (action !== "restore") ensureNothingLost(runtime, reply.records);
  // The armed flag moves to `failNextPersist`, which the next commit reads and clears, so one
  // title edit fails and later ones do not.
  if (action === "setTitle" && runtime.failNextWriteArmed) {
    runtime.failNextWriteArmed = false;
    runtime.failNextPersist = true;
  }
  // Closing normally changes no record and skips the commit. After a failed write `isStored` is
  // false even for equal records, so closing then writes them.
  if (action === "close" && isStored(runtime, reply.records)) {
    applyEngineReply(runtime, reply);
    return { ok: true, reply };
  }
  await options?.beforeCommit?.(reply);
  // The next commit takes over what this one owed: it runs `beforeCommit` again and calls
  // `onSavedLate` after its write. `beforeCommit` must therefore bear a second run for the same
  // reply.
  const message = await commitEngineReply(runtime, reply, options).catch((error) => {
    runtime.lateChanges.add(reply, options);
    throw error;
  });
  return {
    ok: true,
    ...(message && { message }),
    ...(reply.nodeId && { nodeId: reply.nodeId }),
    reply,
  };
}

function showFailure(
  runtime: AppRuntimeState,
  action: EngineAction,
  saveError: string,
  before: SaveState,
): void {
  const { unsavedReply, writer, bridge, latestModel } = runtime;
  const engineFailed = latestModel.libraryPhase === "error";
  // A failed viewing action puts the earlier save state back, unless a reply, a write or the
  // engine itself is still in trouble.
  const isUnsaved = !VIEWING.includes(action) || unsavedReply || writer.saveError || engineFailed;
  runtime.setModel({
    busy: false,
    ...(isUnsaved ? { saveState: "error", saveError } : { saveState: before }),
    saveTimedOut: bridge.timeoutsInSilence > 0,
  });
}

export function runDocumentOperation<Action extends EngineAction>(
  runtime: AppRuntimeState,
  action: Action,
  payload: EnginePayload<Action>,
  options?: DocumentOptions<Action>,
): Promise<EngineOperationResult<Action>> {
  return runtime.enqueueEngineTask(async () => {
    // A photo may come back from the picker before the engine does.
    await runtime.engineReplaced;
    const refusal = refusalOf(runtime, action);
    if (refusal) return failure(refusal);
    const { bridge, latestModel } = runtime;
    const silentTimeouts = bridge.timeoutsInSilence;
    try {
      // Sync work must not absorb a missed edit. It is committed here without the skip option, so
      // it still counts as the user's.
      if (options?.skipAutoSyncTrigger) await commitMissedChange(runtime);
      const decision = options?.beforeRequest && (await options.beforeRequest());
      // Returns before progress is shown, so a declined request leaves the model untouched.
      if (decision && !decision.proceed) return failure(decision.reason);

      // The commit passes this on with `editCommitted`. It is set after the missed edit is
      // committed, which therefore keeps the kind set before.
      runtime.lastEditKind = TEXT_EDITS.includes(action) ? "text" : "structural";
      showProgress(runtime, true, "saving");
      const { saveState } = latestModel;
      return await perform(runtime, action, decision?.payload ?? payload, options, saveState);
    } catch (error) {
      const message = messageOf(error);
      // A page that is only slow has answered something since the first time-out.
      const hangs = silentTimeouts > 0 && bridge.timeoutsInSilence > silentTimeouts;
      // A count that goes from 1 to 2 during the action means silence throughout. From 0 to 1 is
      // only a first time-out, and the engine is left alone.
      if (hangs && VIEWING.includes(action) && !bridge.atLengthyWork) bridge.failEngine();
      showFailure(runtime, action, message, latestModel.saveState);
      return failure(message);
    }
  });
}

export async function runAction<Action extends EngineAction>(
  runtime: AppRuntimeState,
  action: Action,
  payload: EnginePayload<Action>,
) {
  const result = await runDocumentOperation(runtime, action, payload);
  if (!result.ok) return result;
  // The message is set explicitly so that news of late changes reaches the caller whatever
  // `withoutReply` drops.
  return { ...withoutReply(result), ...(result.message && { message: result.message }) };
}
