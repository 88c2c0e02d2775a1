// The backups of the web edition and of the cloud, whose documents the engine takes in one by one.
import {
  type EnginePayload,
  FiniteNumber,
  isRecord,
  JsonObject,
  LIBRARY_IS_FULL,
  NonEmptyText,
  orAbsent,
  parseJson,
  readAs,
  readEach,
  readMembers,
} from "@velmora/format";
import { type Core, failure, type Outcome } from "@velmora/model";
import { saveReceivedAssetAsync } from "@velmora/storage";
import * as v from "valibot";
import { keepDisplacedCopyLocal } from "@/cloud/sync/localCopy";
import { isInLocalTrash } from "@/cloud/sync/metadata";
import {
  readBackupAssets,
  restoreAssetsList,
  restoreMethods,
  restoreShelf,
  restoreStageDraft,
} from "./belongings";
import { WEB_RECORD_NAMES } from "./formats";
import { markLocalOnlyIds, mayStillArrive } from "./localOnly";
import { isSpareSeed } from "./spareSeed";
import { timeToRecord } from "./syncMarks";
import {
  emptyTally,
  localOnlyRemark,
  phrasesOf,
  SHORTFALLS,
  shortfallSentence,
  type Tally,
} from "./tally";

/**
 * One readable form of a document's content; importFirstReadable adds the id to it.
 */
type Source = Omit<EnginePayload<"importCloudDocument">, "id">;

interface Incoming {
  id: string;
  /** Tried in order, until the engine can read one. */
  sources: Source[];
  /** When it last changed, if the entry tells. */
  updatedAt?: number;
}

/** Milliseconds, from a number or a date text. */
const TimeSchema = v.union([
  FiniteNumber,
  v.pipe(v.string(), v.transform(Date.parse), FiniteNumber),
]);

/**
 * Resolves to one of three shapes: a reply when the engine took the request, hasNoRoom when the
 * library is full, or an empty object when no source worked. A reply does not yet mean a restored
 * document, since the engine may have kept the local copy.
 */
async function importFirstReadable(core: Core, { id, sources }: Incoming, ownTime: number) {
  const updatedAt = await timeToRecord(core, id, ownTime);
  for (const source of sources) {
    const payload = { id, ...source, updatedAt, preserveNewerLocal: true };
    const result = await core.runDocumentOperation("importCloudDocument", payload, {
      skipAutoSyncTrigger: true,
      beforeCommit: (reply) => keepDisplacedCopyLocal(core, reply),
    });
    if (result.ok) return { reply: result.reply };
    // Another form of the same document would find no more room, so the remaining sources are not
    // tried. A missed reply ends the loop too, because the request sent may still take effect.
    if (result.message === LIBRARY_IS_FULL) return { hasNoRoom: true };
    if (core.replyMissed) break;
  }
  return {};
}

/** What lies in the device's trash stays there, whatever the backup brought. */
export function countDocument(
  { sync }: Core,
  id: string,
  outcome: "restoredDocuments" | "olderDocuments",
  tally: Tally,
) {
  // The trash outranks the outcome passed in: a document the engine imported, but whose id lies in
  // the local trash, raises trashedDocuments and leaves restoredDocuments as it was.
  tally[isInLocalTrash(sync.autoSyncMeta, id) ? "trashedDocuments" : outcome]++;
}

/**
 * `incoming` is absent for an ill-formed entry. One without a time of its own counts as of the
 * export, which is later than every older backup of it and earlier than every newer one.
 */
export async function importDocument(
  core: Core,
  incoming: Incoming | undefined,
  backup: Record<string, unknown>,
  tally: Tally,
) {
  if (!incoming) {
    tally.failedDocuments++;
    return;
  }
  if (isSpareSeed(core, incoming, backup)) {
    tally.olderDocuments++;
    return;
  }
  // The mark is set before the request, so that a document is already known as local-only when it
  // arrives. Each path on which nothing can have arrived takes it off again below.
  const unmark = await markLocalOnlyIds(core, [incoming.id]);
  const unsavedBefore = core.unsavedReply;
  // An entry without a time, in a backup whose exportedAt is "1970-01-01T00:00:01Z", gets 1000. If
  // that text is no date, Date.parse gives NaN, FiniteNumber refuses it and the current time is
  // used.
  const ownTime = incoming.updatedAt ?? readAs(TimeSchema, backup.exportedAt) ?? Date.now();
  const { reply, hasNoRoom } = await importFirstReadable(core, incoming, ownTime);

  // A reply with importSkippedReason is a success that changed nothing: the local copy stayed, so
  // the document counts as older.
  const isRestored = reply !== undefined && reply.extras?.importSkippedReason === undefined;
  if (!reply) tally[hasNoRoom ? "documentsWithoutRoom" : "failedDocuments"]++;
  else countDocument(core, incoming.id, isRestored ? "restoredDocuments" : "olderDocuments", tally);
  if (isRestored) return;
  // The same unsaved reply before and after means that an earlier change is still waiting to be
  // saved and this import left none of its own.
  const wasRefused = unsavedBefore !== null && core.unsavedReply === unsavedBefore;
  // The mark stays only where the document was restored, or where the import failed but its result
  // may yet come in.
  if (reply || wasRefused || !mayStillArrive(core)) await unmark([incoming.id]);
}

/** When the fault is the device's, the user must not be told that the backup is worthless. */
async function nothingRestored(core: Core, tally: Tally, message: string): Outcome {
  const { libraryPhase } = core.latestModel;
  if (core.unsavedReply)
    return failure(`上次修改尚未保存，请先重试保存。${shortfallSentence(tally)}`);
  if (core.replyMissed)
    return failure(`文档响应超时，恢复可能尚未完成，请稍后查看。${shortfallSentence(tally)}`);
  if (libraryPhase !== "ready") return failure("请先重新读取本机文档。原数据已保留。");
  // Documents left in the trash are no fault of the backup or the device, so this case is reported
  // as ok.
  if (tally.trashedDocuments > 0) return { ok: true, message: shortfallSentence(tally) };
  if (tally.documentsWithoutRoom > 0) return failure(shortfallSentence(tally));
  return failure(message + shortfallSentence(tally));
}

/**
 * The pending member is accepted in whatever shape it has, so that damaged updates do not cost the
 * whole entry; readWebDocument picks out the texts among them.
 */
const WebDocumentSchema = v.object({
  document: JsonObject,
  snapshot: orAbsent(NonEmptyText),
  pending: v.optional(v.unknown()),
  updatedAt: orAbsent(TimeSchema),
});

function readWebDocument(value: unknown): Incoming | undefined {
  const entry = readAs(WebDocumentSchema, value);
  // The id is taken from inside the document. An entry without a usable one becomes undefined,
  // which importDocument counts as failed.
  const id = readAs(NonEmptyText, entry?.document.documentId);
  if (!entry || !id) return undefined;
  const portable: Source = { portable: entry.document };
  const { updatedAt } = entry;
  // Pending updates build on a snapshot, so without one they are left out and the portable
  // document is the only source.
  if (!entry.snapshot) return { id, updatedAt, sources: [portable] };

  const pending = readEach(v.string(), entry.pending);
  const history: Source = {
    snapshotBase64: entry.snapshot,
    ...(pending.length > 0 && { pendingUpdatesBase64: pending }),
  };
  // The order is the preference: the snapshot with its updates is tried first, and the portable
  // document serves when the engine cannot read that.
  return { id, updatedAt, sources: [history, portable] };
}

async function restoreNamedTexts(core: Core, records: unknown, tally: Tally) {
  const { stagePrefix, shelf, methods } = WEB_RECORD_NAMES;
  const texts = new Map(readMembers(v.string(), records));
  for (const [name, serialized] of texts) {
    // The result is false for a name without the prefix and an empty text for the bare prefix, so
    // both are passed over.
    const documentId = name.startsWith(stagePrefix) && name.slice(stagePrefix.length);
    if (documentId && serialized.includes('"tessun-stage"')) {
      await restoreStageDraft(core, { documentId, serialized, updatedAt: 0 }, tally);
    }
  }
  restoreShelf(core, parseJson(texts.get(shelf)));
  // Methods that cannot be restored must not turn a backup whose documents have already arrived
  // into a rejection.
  await restoreMethods(core, parseJson(texts.get(methods))).catch(() => undefined);
}

/**
 * Entries are read as unknown on purpose: an ill-formed one is kept here, so that importDocument
 * can count it among the failures.
 */
const documentsOf = (backup: Record<string, unknown>) => readEach(v.unknown(), backup.documents);

/**
 * Assets go in before the documents, and stage drafts, shelf and methods after them. The tally
 * then decides the message: 2 restored and 1 kept is a success with a remark, 0 restored and 3
 * kept is ok with the count 3, and with 0 of both nothingRestored looks for the reason.
 */
export async function restoreWebBackup(core: Core, backup: Record<string, unknown>): Outcome {
  const tally = emptyTally();
  await restoreAssetsList(backup.assets, tally);
  for (const entry of documentsOf(backup))
    await importDocument(core, readWebDocument(entry), backup, tally);
  await restoreNamedTexts(core, backup.records, tally);

  const { restoredDocuments: restored, olderDocuments: kept } = tally;
  if (restored > 0) {
    const remark = localOnlyRemark(
      phrasesOf(tally, ["joinedDrafts", "olderDocuments", "olderDrafts", ...SHORTFALLS]),
    );
    return { ok: true, message: `已从网页端备份恢复 ${restored} 份脑图${remark}` };
  }
  if (kept === 0) return nothingRestored(core, tally, "备份中未包含可导入的脑图文档。");
  const message = `本机已保留 ${kept} 份较新脑图，未用旧备份覆盖。${shortfallSentence(tally)}`;
  return { ok: true, message };
}

/**
 * The checkpoint snapshot is the only source of a cloud document, so an entry without one fails
 * the schema and is counted as failed. An unreadable time costs only the time, and the export's is
 * used instead.
 */
const CloudDocumentSchema = v.pipe(
  v.object({
    document: v.object({ id: NonEmptyText, updatedAt: orAbsent(TimeSchema) }),
    checkpoint: v.object({ snapshotBase64: NonEmptyText }),
  }),
  v.transform(({ document, checkpoint }): Incoming => ({ ...document, sources: [checkpoint] })),
);

export async function restoreCloudBackup(core: Core, backup: Record<string, unknown>): Outcome {
  const tally = emptyTally();
  for (const entry of documentsOf(backup)) {
    // An entry's assets are saved before its document is imported. An entry that is no record
    // passes false here and is still counted as failed below.
    for (const asset of readBackupAssets(isRecord(entry) && entry.assets)) {
      await saveReceivedAssetAsync(asset);
    }
    await importDocument(core, readAs(CloudDocumentSchema, entry), backup, tally);
  }

  const { restoredDocuments: restored, olderDocuments: kept } = tally;
  if (restored > 0) {
    const skipped = kept > 0 ? [`已跳过 ${kept} 份较旧脑图`] : [];
    const remark = localOnlyRemark([...skipped, ...phrasesOf(tally, SHORTFALLS)]);
    return { ok: true, message: `已从云备份恢复 ${restored} 份脑图${remark}` };
  }
  // Reached only when no document was restored or kept, so the trash, a lack of room and the
  // device's own state remain as explanations.
  if (kept === 0) return nothingRestored(core, tally, "云备份包中没有可直接还原的完整快照文档。");
  const message = `本机已保留 ${kept} 份较新脑图，未用云端旧备份覆盖。${shortfallSentence(tally)}`;
  return { ok: true, message };
}
