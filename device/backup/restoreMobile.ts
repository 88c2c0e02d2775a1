/*
 * Restores the mobile form, whose records are merged with the local library and sent to the engine
 * as one list. The merge plan is made inside the queued operation, after which its outcome is
 * counted and the marks of what failed are taken off. Documents that the plan holds to be older,
 * and all changed ones if the library was too full for the list, are then tried singly through the
 * import shared with the other forms. Assets, methods, preferences, shelf and drafts follow only
 * if the documents did not end in a failure.
 */
import {
  type DocumentRecord,
  FiniteNumber,
  isOneOf,
  isRecord,
  LIBRARY_IS_FULL,
  messageOf,
  orAbsent,
  readAs,
  readEach,
  readRecords,
  TrimmedText,
} from "@velmora/format";
import { type Core, failure, MAX_LOCAL_DOCUMENTS, type Outcome } from "@velmora/model";
import { updateAppPreferences } from "@velmora/storage";
import * as v from "valibot";
import { keepCopiesLocal } from "@/cloud/sync/localCopy";
import { restoreAssetsList, restoreMethods, restoreShelf, restoreStageDraft } from "./belongings";
import { markLocalOnlyIds, mayStillArrive, type Unmark } from "./localOnly";
import { capacityFor, type DeviceBackupMergePlan, planDeviceBackupMerge } from "./mergePlan";
import { countDocument, importDocument } from "./restoreImported";
import { isSpareSeed } from "./spareSeed";
import { distrustSyncMarks, laterThanMark } from "./syncMarks";
import { emptyTally, localOnlyRemark, phrasesOf, SHORTFALLS, type Tally } from "./tally";

/**
 * A draft without a usable time is kept with the time 0, while one without text is dropped.
 */
const DraftSchema = v.object({
  documentId: v.string(),
  sheetId: orAbsent(TrimmedText),
  serialized: TrimmedText,
  updatedAt: v.fallback(FiniteNumber, 0),
});

/**
 * What was decided before the request and is needed after it, to count the outcome and to take
 * marks off.
 */
interface Merge {
  plan: DeviceBackupMergePlan;
  changedIds: string[];
  unmark: Unmark;
}

async function prepareMerge(core: Core, incoming: DocumentRecord[]): Promise<Merge> {
  const existing = core.currentRecords ?? [];
  const capacity = capacityFor(existing, incoming, MAX_LOCAL_DOCUMENTS);
  const plan = planDeviceBackupMerge(existing, incoming, capacity);
  const changedIds = [...plan.addedIds, ...plan.updatedIds];
  // Only ids that the plan adds or updates are marked; untouched local documents keep their state.
  const unmark = await markLocalOnlyIds(core, changedIds);
  await distrustSyncMarks(core, plan);
  return { plan, changedIds, unmark };
}

/** "restore" replaces the whole list, so the plan is made in the queue: no edit can come between. */
async function sendMerge(core: Core, incoming: DocumentRecord[]) {
  // Filled from inside the callback, so that the plan outlives the request. It stays empty when
  // the preparation throws, by which restoreDocuments tells that there is nothing to count.
  const prepared: { merge?: Merge } = {};
  const result = await core.runDocumentOperation(
    "restore",
    { records: [] },
    {
      skipAutoSyncTrigger: true,
      async beforeRequest() {
        try {
          prepared.merge = await prepareMerge(core, incoming);
        } catch (error) {
          return { proceed: false, reason: messageOf(error) };
        }
        const { plan, changedIds } = prepared.merge;
        // With nothing to change no request is sent. The merge is already stored by then, so the
        // caller can tell this stop from a failed preparation.
        if (changedIds.length === 0) return { proceed: false, reason: "" };
        // Updated records get a time from laterThanMark, while added and untouched ones go out
        // with the time they have. The whole merged list is sent, since what it lacks would be
        // gone from the library.
        const records = plan.mergedRecords.map((record) =>
          plan.updatedIds.includes(record.id)
            ? { ...record, updatedAt: laterThanMark(core, record.id, record.updatedAt) }
            : record,
        );
        return { proceed: true, payload: { records, rejectUnreadable: true } };
      },
      beforeCommit: ({ extras }) => keepCopiesLocal(core, extras?.keptLocalDocumentIds ?? []),
    },
  );
  return { result, ...prepared };
}

/** Also for a copy that is later here: fetched since, it may lack what only the backup has. */
async function mergeRecord(
  core: Core,
  { id, updatedAt, snapshot }: DocumentRecord,
  backup: Record<string, unknown>,
  tally: Tally,
) {
  const own = core.currentRecords?.find((record) => record.id === id);
  // An identical snapshot has nothing to add, so it is counted without asking the engine.
  if (own?.snapshot === snapshot) return countDocument(core, id, "olderDocuments", tally);
  const sources = [{ snapshotBase64: snapshot }];
  await importDocument(core, { id, updatedAt, sources }, backup, tally);
}

async function restoreDocuments(
  core: Core,
  entries: unknown[],
  backup: Record<string, unknown>,
  tally: Tally,
): Outcome {
  const readable = readRecords(entries);
  const incoming = readable.filter((record) => !isSpareSeed(core, record, backup));
  // Of 5 entries with 4 readable and 1 spare seed among those, 3 are merged, 1 counts as older
  // here and 1 as failed further down.
  tally.olderDocuments = readable.length - incoming.length;
  const { result, merge } = await sendMerge(core, incoming);
  if (!merge) return result;
  const { plan, changedIds, unmark } = merge;
  // A result that is not ok is a refusal only if there was something to send; otherwise it is the
  // deliberate stop in sendMerge.
  const refusal = !result.ok && changedIds.length > 0 ? result : undefined;
  if (refusal && !mayStillArrive(core)) await unmark(changedIds);
  // A full library is not final, because single documents may still fit. Any other refusal ends
  // the restore here.
  if (refusal && refusal.message !== LIBRARY_IS_FULL) return refusal;

  const unreadableIds = (result.ok && result.reply.extras?.unreadableIds) || [];
  const failedIds = changedIds.filter((id) => unreadableIds.includes(id));
  await unmark(failedIds);
  // After a refusal nothing of the list was taken in, so its documents are counted one by one in
  // the loop below instead.
  for (const id of refusal ? [] : changedIds) {
    if (!failedIds.includes(id)) countDocument(core, id, "restoredDocuments", tally);
  }
  // Assigned and not added, so it has to come before the single imports, which raise the same
  // counter.
  tally.failedDocuments = failedIds.length + entries.length - readable.length;
  tally.documentsOverCapacity = plan.skippedCapacityIds.length;
  // Where there is no room for all, there may be some for a part.
  const apart = [...(refusal ? changedIds : []), ...plan.skippedOlderIds];
  const records = new Map(incoming.map((record) => [record.id, record]));
  for (const id of apart) {
    const record = records.get(id);
    if (record) await mergeRecord(core, record, backup, tally);
  }
  // When the single attempts restored nothing either, the original refusal says best what went
  // wrong.
  if (refusal && tally.restoredDocuments === 0) return refusal;

  // Lack of room is an error only if the plan changed nothing: 0 changed and 2 over capacity
  // fails, 1 changed and 2 over capacity is ok and mentions the 2 later.
  if (changedIds.length > 0 || tally.documentsOverCapacity === 0) return { ok: true };
  return failure(
    `本机已达到 120 份文档上限，未覆盖或挤掉既有文档；${tally.documentsOverCapacity} 份新增备份未导入。`,
  );
}

async function restorePreferences(value: unknown, documentIds: ReadonlySet<string>) {
  if (!isRecord(value)) return;
  const { themeMode, motionMode, hapticsEnabled } = value;
  const target = readAs(v.nullable(TrimmedText), value.quickCaptureTargetId);
  // A null target is a valid value and clears the setting. An unreadable one, or an id that is not
  // in the library, leaves the current setting alone.
  const isTargetValid = target === null || (target !== undefined && documentIds.has(target));
  // Each setting is checked by itself, and spreading false adds no member, so one bad value does
  // not keep the others from being restored.
  await updateAppPreferences({
    ...(isOneOf(["system", "light", "dark"] as const, themeMode) && { themeMode }),
    ...(isOneOf(["system", "reduce", "off"] as const, motionMode) && { motionMode }),
    ...(typeof hapticsEnabled === "boolean" && { hapticsEnabled }),
    ...(isTargetValid && { quickCaptureTargetId: target }),
  });
}

export async function restoreMobileBackup(core: Core, backup: Record<string, unknown>): Outcome {
  // Checked before anything is written, which is what lets the message say that local data is
  // unchanged.
  if (!Array.isArray(backup.records)) {
    return failure("备份中的脑图列表已损坏，未恢复任何内容，本机数据未变更。");
  }
  const tally = emptyTally();
  const merged = await restoreDocuments(core, backup.records, backup, tally);
  if (!merged.ok) return merged;

  // Read after the merge, so that it includes what has just arrived. Drafts and the quick capture
  // target are accepted only for these ids.
  const documentIds = new Set(core.currentRecords?.map(({ id }) => id));
  await restoreAssetsList(backup.assets, tally);
  await restoreMethods(core, backup.personalMethods);
  await restorePreferences(backup.preferences, documentIds);
  restoreShelf(core, backup.libraryShelf);
  for (const draft of readEach(DraftSchema, backup.stageDrafts)) {
    if (documentIds.has(draft.documentId)) await restoreStageDraft(core, draft, tally);
  }

  const phrases = phrasesOf(tally, [
    "restoredAssets",
    "restoredDrafts",
    "joinedDrafts",
    "olderDocuments",
    "documentsOverCapacity",
    "olderDrafts",
    ...SHORTFALLS,
  ]);
  const message = `已从备份恢复 ${tally.restoredDocuments} 份本机脑图${localOnlyRemark(phrases)}`;
  // With 2 failed and none restored, older or trashed, the restore is a failure; a single older
  // document among them makes it ok, with the shortfall in the message.
  const allFailed =
    tally.failedDocuments > 0 &&
    tally.restoredDocuments + tally.olderDocuments + tally.trashedDocuments === 0;
  return allFailed ? failure(message) : { ok: true, message };
}
