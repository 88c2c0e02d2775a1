// Every list that the engine answers with replaces the stored one, so the two must not drift apart.
import { type DocumentRecord, type EngineAction, type EnginePayload, idsOf } from "@velmora/format";
import type { DocumentOptions } from "@velmora/model";
import type { AppRuntimeState } from "../AppRuntimeState";
import { commitEngineReply } from "./commit";

const LIBRARY_LOST = "文档需要重新读取，本机原数据已保留。请重试。";

/** Sends an action whose reply is to be stored. */
export async function requestChange<Action extends EngineAction>(
  runtime: AppRuntimeState,
  action: Action,
  payload: EnginePayload<Action>,
  options?: DocumentOptions<Action>,
) {
  if (action === "deleteRecord" && "id" in payload) runtime.deletionsAsked.add(payload.id);
  try {
    return await runtime.bridge.requestEngine(action, payload, undefined, (late) => {
      if (late.ok) runtime.lateChanges.add(late, options);
    });
  } catch (error) {
    runtime.replyMissed = true;
    throw error;
  }
}

/** A page that was loaded anew without our noticing is empty. Its list would erase the library. */
export function ensureNothingLost(
  runtime: AppRuntimeState,
  records: readonly DocumentRecord[],
): void {
  const listed = idsOf(records);
  const isLost = ({ id }: DocumentRecord) => !listed.has(id) && !runtime.deletionsAsked.has(id);
  if (!runtime.currentRecords?.some(isLost)) return;
  runtime.bridge.failEngine(LIBRARY_LOST);
  throw new Error(LIBRARY_LOST);
}

/**
 * The engine may have carried out a request that timed out. That edit is committed as the user's
 * before sync work goes on, or it would come in with a merge and pass for something the cloud has.
 */
export async function commitMissedChange(runtime: AppRuntimeState): Promise<void> {
  if (!runtime.replyMissed) return;
  const reply = await requestChange(runtime, "snapshot", {});
  if (!reply.ok) throw new Error(reply.message);
  ensureNothingLost(runtime, reply.records);
  await commitEngineReply(runtime, reply);
}
