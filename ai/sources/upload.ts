/*
 * Material is uploaded as an operation whose id is made on this device and kept in a ledger under
 * the material's fingerprint. An upload first looks for an earlier operation with the same
 * fingerprint and follows that one if the service still knows it. Otherwise it sends a create
 * request, under the earlier id or a newly recorded one. Both paths wait for parsing to settle,
 * then turn the result into a source or an AiApiError.
 */
import { NonEmptyText } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { randomUUID } from "@velmora/platform/random";
import * as v from "valibot";
import { waitAbortable } from "../service/abort";
import type { AiSource, SourceOperationResult } from "../service/answers";
import { type AiSourceRange, createSourceOperation, getSourceOperation } from "../service/client";
import { AiApiError } from "../service/errors";
import { storedList } from "../service/storedList";
import { computeAiSourceFingerprint, normalizeAiSourceInput, type RawSourceInput } from "./input";

/**
 * Together the waits come to 6,000 ms, after which an operation that is still processing is
 * reported as a 409.
 */
const PROCESSING_BACKOFF_MS = [400, 800, 1200, 1600, 2000];

interface UploadOptions {
  signal?: AbortSignal;
  /** The wait before each further look at an operation that is still being parsed. */
  processingBackoffMs?: readonly number[];
}

/** The uploads that were started and have not settled, so that an interrupted one can resume. */
function ledgerOf({ apiBase, accountId }: CloudAccount) {
  // Each pair of API base and account has its own ledger, so one account does not resume another's
  // operations.
  return storedList(
    `@velmora/ai-source-operations/v1:${encodeURIComponent(`${apiBase}|${accountId}`)}`,
    v.object({ operationId: NonEmptyText, fingerprint: NonEmptyText }),
  );
}

/**
 * A failed ledger write is swallowed so that it cannot replace the outcome of the upload. The
 * entry that stays behind is looked up again at the next upload of the same material.
 */
function forgetSourceOperation(account: CloudAccount, operationId: string): Promise<void> {
  return ledgerOf(account)
    .change((entries) => entries.filter((entry) => entry.operationId !== operationId))
    .catch(() => undefined);
}

async function beginOperation(account: CloudAccount, fingerprint: string): Promise<string> {
  const operationId = randomUUID();
  // The change is awaited before the id is returned, so the id is on record before the create
  // request goes out. Replacing entries with this fingerprint leaves one operation to resume for
  // the same material.
  await ledgerOf(account).change((entries) => [
    ...entries.filter((entry) => entry.fingerprint !== fingerprint),
    { operationId, fingerprint },
  ]);
  return operationId;
}

/** Waits out the parsing. An operation that has settled, either way, leaves the ledger. */
async function settle(
  account: CloudAccount,
  operationId: string,
  first: SourceOperationResult,
  { signal, processingBackoffMs = PROCESSING_BACKOFF_MS }: UploadOptions,
): Promise<SourceOperationResult> {
  let result = first;
  for (const pause of processingBackoffMs) {
    // The status is checked before each wait, so a result that has already settled costs no pause.
    if (result.status !== "processing") break;
    await waitAbortable(pause, signal);
    result = await getSourceOperation(account, operationId, signal);
  }
  // An operation that is still processing stays in the ledger, where the next upload of the same
  // material finds it.
  if (result.status !== "processing") await forgetSourceOperation(account, operationId);
  return result;
}

function sourceOf(result: SourceOperationResult): AiSource {
  if (result.status === "completed") {
    if (!result.source.deletedAt) return result.source;
    throw new AiApiError("该资料已在服务端删除，未复用；请重新上传。", 410, "SOURCE_DELETED");
  }
  if (result.status === "processing") {
    const message = "服务端仍在解析这份资料，请稍后核对后再上传。";
    throw new AiApiError(message, 409, "SOURCE_OPERATION_PROCESSING");
  }
  const message = result.errorMessage || "服务端未能解析该资料，未创建资料；请检查内容后重新上传。";
  throw new AiApiError(message, 422, result.errorCode ?? "SOURCE_FAILED");
}

/**
 * Only a 404 whose code is NOT_FOUND or absent means that the operation is unknown. A 404 with
 * another code is thrown on, like any other error.
 */
function unlessUnknown(error: unknown): undefined {
  const isUnknown = error instanceof AiApiError && error.status === 404;
  if (isUnknown && (error.code ?? "NOT_FOUND") === "NOT_FOUND") return undefined;
  throw error;
}

export async function uploadAiSourceOperation(
  account: CloudAccount,
  raw: RawSourceInput,
  options: UploadOptions = {},
): Promise<AiSource> {
  const { signal } = options;
  const input = normalizeAiSourceInput(raw);
  const fingerprint = await computeAiSourceFingerprint(input);
  const entries = await ledgerOf(account).load();
  let earlierId = entries.find((entry) => entry.fingerprint === fingerprint)?.operationId;
  if (earlierId) {
    // An unknown operation leaves earlierId as it is, so the create request is repeated under the
    // same id. A failed one clears it, so that a new id is made. A completed one returns its
    // source without a second upload, and one still processing throws.
    const known = await getSourceOperation(account, earlierId, signal).catch(unlessUnknown);
    const result = known && (await settle(account, earlierId, known, options));
    if (result?.status === "failed") earlierId = undefined;
    else if (result) return sourceOf(result);
  }

  const operationId = earlierId ?? (await beginOperation(account, fingerprint));
  try {
    const created = await createSourceOperation(account, operationId, input, signal);
    return sourceOf(await settle(account, operationId, created, options));
  } catch (error) {
    // After a conflict the id is of no further use, so the next try gets a new one. Other errors,
    // such as a lost connection during creation, keep the entry, and a retry can then pick up the
    // same operation.
    if (error instanceof AiApiError && error.code === "OPERATION_CONFLICT") {
      await forgetSourceOperation(account, operationId);
    }
    throw error;
  }
}

export function isReadable({ report, blocks }: AiSource): boolean {
  return report.status !== "unreadable" && blocks.length > 0;
}

export function wholeRangeOf(source: AiSource, acknowledgePartial: boolean): AiSourceRange {
  const blockIds = source.blocks.map(({ id }) => id);
  return { sourceVersionId: source.id, blockIds, acknowledgePartial };
}

/** An upload that fails when nothing in it can be read. */
export async function uploadAiSource(
  account: CloudAccount,
  raw: RawSourceInput,
  options?: UploadOptions,
): Promise<AiSource> {
  // By now the operation has completed and been taken off the ledger, so an unreadable source is
  // not resumed by a later upload.
  const source = await uploadAiSourceOperation(account, raw, options);
  if (isReadable(source)) return source;
  throw new AiApiError("资料没有可读正文，请更换资料。", 422, "SOURCE_UNREADABLE");
}
