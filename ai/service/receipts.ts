// Receipts wait on the device, per account, until the service has taken or refused them.
import { JsonObject, NonEmptyText } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { canonicalizeHostedApiBase } from "@velmora/storage";
import * as v from "valibot";
import { nonBlank } from "@/cloud/service/errors";
import { path } from "@/cloud/service/transport";
import { AiApiError, isFinalRefusal, isSignInFailure } from "./errors";
import { storedList } from "./storedList";
import { aiRequest } from "./transport";

type Receipt = Record<string, unknown>;

export interface AiReceiptFlushResult {
  syncedCount: number;
  pendingCount: number;
  /** The flush stopped early. */
  deferred: boolean;
  authError?: Error;
  /** Refused for good, and no longer queued. */
  rejectedReceipts: { id: string; code?: string; message: string }[];
}

const PendingSchema = v.object({ id: NonEmptyText, receipt: JsonObject, queuedAt: v.number() });

/**
 * The service address is part of the key, so the same account id on two services has two queues.
 */
const keyOf = ({ apiBase, accountId }: CloudAccount) =>
  `@velmora/ai-pending-receipts/v1:${canonicalizeHostedApiBase(apiBase)}::${accountId}`;
const queueOf = (account: CloudAccount) => storedList(keyOf(account), PendingSchema);

export async function enqueuePendingAiReceipt(account: CloudAccount, receipt: Receipt) {
  // A receipt without a usable id is not queued, as the id is both its name in the queue and its
  // address at the service.
  const id = nonBlank(receipt.id);
  if (!id) return;
  // The check for duplicates runs inside the change, on the list as it is then. A repeated id
  // leaves the first entry and its place untouched.
  await queueOf(account).change((queued) =>
    queued.some((entry) => entry.id === id)
      ? queued
      : [...queued, { id, receipt, queuedAt: Date.now() }],
  );
}

async function syncAiApplicationReceipt(account: CloudAccount, receipt: Receipt) {
  if (typeof receipt.id !== "string") return;
  await aiRequest(account, "PUT", path`/applications/${receipt.id}`, receipt);
}

/**
 * The two statuses are tested here because a refusal can be an AiApiError with 401 or 403 as well
 * as a failed sign-in.
 */
function isAuthFailure(error: unknown): error is Error {
  if (error instanceof AiApiError) return error.status === 401 || error.status === 403;
  return isSignInFailure(error);
}

/**
 * Decides whether a receipt is dropped. Sign-in problems keep it queued until the user is back,
 * and so does a 409 with APPLICATION_DEPENDENCY, which can pass later. A 422 or another 409 is
 * final.
 */
function isRejection(error: unknown): error is AiApiError {
  if (!isFinalRefusal(error) || error.status === 401 || error.status === 403) return false;
  return error.status !== 409 || error.code !== "APPLICATION_DEPENDENCY";
}

async function flush(account: CloudAccount): Promise<AiReceiptFlushResult> {
  const queue = queueOf(account);
  const result: AiReceiptFlushResult = {
    syncedCount: 0,
    pendingCount: 0,
    deferred: false,
    rejectedReceipts: [],
  };
  try {
    // In order, and no further after a passing failure: a revert follows its application.
    for (const { id, receipt } of await queue.load()) {
      try {
        // Sent with PUT under the receipt's own id, so sending it again after a lost answer
        // addresses the same application.
        await syncAiApplicationReceipt(account, receipt);
        result.syncedCount++;
      } catch (error) {
        // Anything that may pass is thrown on to the outer catch, which ends the loop with this
        // receipt and the later ones still queued.
        if (!isRejection(error)) throw error;
        result.rejectedReceipts.push({ id, code: error.code, message: error.message });
      }
      // Reached by synced and rejected receipts alike, and only once the service has answered.
      // Removing by id from the current list keeps receipts that were queued during the request.
      await queue.change((queued) => queued.filter((entry) => entry.id !== id));
    }
  } catch (error) {
    result.deferred = true;
    if (isAuthFailure(error)) result.authError = error;
  }
  // Counted from the stored list and not from the loop, so receipts that arrived during the flush
  // are included.
  return { ...result, pendingCount: (await queue.load()).length };
}

/**
 * Keyed like the queues, so flushes of different accounts run side by side.
 */
const runningFlushes = new Map<string, Promise<AiReceiptFlushResult>>();

/** Never rejects. Callers that come while a flush runs share its result. */
export function flushPendingAiReceipts(account: CloudAccount): Promise<AiReceiptFlushResult> {
  const key = keyOf(account);
  const running =
    runningFlushes.get(key) ?? flush(account).finally(() => runningFlushes.delete(key));
  // The cleanup in finally runs after the current code has ended, so this entry is in place before
  // it can be deleted. The next call after that starts a new flush.
  runningFlushes.set(key, running);
  return running;
}
