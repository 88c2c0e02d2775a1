import {
  type DocumentRecord,
  type EngineReply,
  idsOf,
  recordEquals,
  recordsEqual,
} from "@velmora/format";
import type { CommitOptions } from "@velmora/model";
import { primeNewDocumentLocalState, warmDocumentLocalState } from "@velmora/storage";
import { changeAutoSyncMeta, lowerStaleSyncMarks } from "@/cloud/sync/bookkeeping";
import { recordCreatedDocuments } from "@/cloud/sync/metadata";
import type { AppRuntimeState } from "../AppRuntimeState";
import { applyEngineReply } from "./publish";

/** Whether the device already holds these records. */
export function isStored(runtime: AppRuntimeState, records: readonly DocumentRecord[]): boolean {
  const { currentRecords, writer } = runtime;
  return currentRecords !== null && !writer.saveError && recordsEqual(currentRecords, records);
}

/** Has the view state and the draft journal of the reply's document ready before it is shown. */
async function prepareLocalState(runtime: AppRuntimeState, { document, extras }: EngineReply) {
  if (!document) return;
  if (runtime.currentRecords?.some(({ id }) => id === document.id)) {
    await warmDocumentLocalState(document.id);
    return;
  }
  const branchId = extras && "referenceBranchNodeId" in extras && extras.referenceBranchNodeId;
  const collapsedIds = typeof branchId === "string" && branchId ? [branchId] : undefined;
  primeNewDocumentLocalState(document.id, document.rootId, collapsedIds);
}

/** Tells the sync bookkeeping of a change by the user, and returns the documents it touched. */
function noteEdit(
  runtime: AppRuntimeState,
  previous: readonly DocumentRecord[],
  next: DocumentRecord[],
) {
  const known = idsOf(previous);
  const createdIds = next.map(({ id }) => id).filter((id) => !known.has(id));
  const nextById = new Map(next.map((record) => [record.id, record]));
  const changedIds = previous
    .filter((record) => !recordEquals(record, nextById.get(record.id)))
    .map(({ id }) => id);
  void lowerStaleSyncMarks(runtime, previous, next);
  void changeAutoSyncMeta(runtime, (meta) =>
    recordCreatedDocuments(meta, createdIds, runtime.sync.accountSession),
  );
  return { createdIds, changedIds };
}

/**
 * Writes a reply's records, then shows it. When the write fails the reply is shown with the error,
 * stays in `unsavedReply` for another try, and this rejects. Resolves to the news of late changes.
 */
export async function commitEngineReply(
  runtime: AppRuntimeState,
  reply: EngineReply,
  { skipAutoSyncTrigger = false }: CommitOptions = {},
): Promise<string | undefined> {
  const previous = runtime.currentRecords;
  const failThisWrite = runtime.failNextPersist;
  const mustWrite = failThisWrite || !isStored(runtime, reply.records);
  runtime.failNextPersist = false;
  runtime.replyMissed = false;
  runtime.unsavedReply = mustWrite ? reply : null;

  const prepared = prepareLocalState(runtime, reply);
  let news: string | undefined;
  try {
    news = await runtime.lateChanges.saveWith(async () => {
      if (mustWrite) await runtime.writer.persistRecordsExclusive(reply.records, failThisWrite);
    });
  } catch (error) {
    await prepared;
    applyEngineReply(runtime, reply, runtime.writer.saveError);
    throw error;
  }
  await prepared;
  runtime.currentRecords = reply.records;
  runtime.unsavedReply = null;

  const isEdit = previous && !skipAutoSyncTrigger && !recordsEqual(previous, reply.records);
  const touched = isEdit && noteEdit(runtime, previous, reply.records);
  applyEngineReply(runtime, reply);
  if (touched) runtime.emit("editCommitted", { reply, ...touched, kind: runtime.lastEditKind });
  return news;
}
