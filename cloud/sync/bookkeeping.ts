import {
  type DocumentRecord,
  messageOf,
  ownValue,
  recordEquals,
  withoutKey,
} from "@velmora/format";
import type { AutoSyncMetadata, CoreState, SyncMark, SyncMarks } from "@velmora/model";
import {
  completeSyncBookkeepingAsync,
  isSyncBookkeepingUnread,
  saveAutoSyncMetadataAsync,
  saveSyncMarksAsync,
} from "@velmora/storage";
import { publishCloudState } from "./cloudState";

// Marks and metadata count from the moment they are replaced in memory. A failed write is left to
// the next one, which carries the whole record.

async function storeSyncMarks(core: CoreState, marks: SyncMarks): Promise<void> {
  core.sync.syncMarks = marks;
  // A mark stored ahead of its record would, after a crash, vouch for updates that the device lacks.
  if (await core.recordsStored()) await saveSyncMarksAsync(core.sync.syncMarks);
}

export async function replaceSyncMarks(core: CoreState, marks: SyncMarks): Promise<void> {
  if (marks !== core.sync.syncMarks) await storeSyncMarks(core, marks).catch(() => undefined);
}

/** Unlike the others, this rejects when the write fails. */
export function writeSyncMark(core: CoreState, documentId: string, mark: SyncMark): Promise<void> {
  return storeSyncMarks(core, { ...core.sync.syncMarks, [documentId]: mark });
}

/** Changes the document's mark, if it has one. */
export async function patchSyncMark(core: CoreState, documentId: string, patch: Partial<SyncMark>) {
  const mark = ownValue(core.sync.syncMarks, documentId);
  if (mark) await writeSyncMark(core, documentId, { ...mark, ...patch }).catch(() => undefined);
}

export async function dropSyncMark(core: CoreState, documentId: string): Promise<void> {
  const marks = core.sync.syncMarks;
  if (ownValue(marks, documentId)) await replaceSyncMarks(core, withoutKey(marks, documentId));
}

export type MetaChange = (meta: AutoSyncMetadata) => { meta: AutoSyncMetadata };

const withChanges = (before: AutoSyncMetadata, changes: readonly MetaChange[]) =>
  changes.reduce((current, change) => change(current).meta, before);

/** Tells whether the changes, applied to the metadata of this very moment, changed it. */
function applyToMeta({ sync }: CoreState, changes: readonly MetaChange[]): boolean {
  const before = sync.autoSyncMeta;
  sync.autoSyncMeta = withChanges(before, changes);
  return sync.autoSyncMeta !== before;
}

export async function changeAutoSyncMeta(core: CoreState, ...changes: MetaChange[]): Promise<void> {
  if (!applyToMeta(core, changes)) return;
  await saveAutoSyncMetadataAsync(core.sync.autoSyncMeta).catch(() => undefined);
}

export function failToStore(cause: unknown): never {
  throw new Error(`未能保存到本机：${messageOf(cause)}`, { cause });
}

/**
 * For a step that the user is told of, which has not happened unless the device could store it.
 * Rejects with a text for the user.
 */
export async function storeAutoSyncMeta(core: CoreState, ...changes: MetaChange[]): Promise<void> {
  const { sync } = core;
  const before = sync.autoSyncMeta;
  const next = withChanges(before, changes);
  await saveAutoSyncMetadataAsync(next).catch(failToStore);
  if (sync.autoSyncMeta === before) sync.autoSyncMeta = next;
  else await changeAutoSyncMeta(core, ...changes);
}

/** For a promise to the user that must outlive a restart. Tells whether the device has stored it. */
export function secureAutoSyncMeta(core: CoreState, ...changes: MetaChange[]): Promise<boolean> {
  applyToMeta(core, changes);
  return saveAutoSyncMetadataAsync(core.sync.autoSyncMeta).then(
    () => true,
    () => false,
  );
}

/**
 * Comes before anything is uploaded or removed: without the metadata, trashed and local-only maps
 * pass for ordinary ones, and without the marks, maps purged elsewhere pass for new ones. Reads
 * again what could not be read at start-up, or rejects.
 */
export async function requireSyncBookkeeping(core: CoreState): Promise<void> {
  if (!isSyncBookkeepingUnread()) return;
  await completeSyncBookkeepingAsync(core.sync).catch(() => {
    throw new Error("暂时无法读取本机的同步记录，本机内容已保留，请稍后重试。");
  });
  publishCloudState(core);
}

/** An edit whose time is not after its last sync, as under a slow clock, must still count as unsynced. */
export async function lowerStaleSyncMarks(
  core: CoreState,
  previous: readonly DocumentRecord[],
  next: readonly DocumentRecord[],
): Promise<void> {
  const before = new Map(previous.map((record) => [record.id, record]));
  let marks = core.sync.syncMarks;
  for (const record of next) {
    const mark = ownValue(marks, record.id);
    const edited = before.has(record.id) && !recordEquals(record, before.get(record.id));
    if (mark && edited && record.updatedAt <= mark.syncedUpdatedAt) {
      marks = { ...marks, [record.id]: { ...mark, syncedUpdatedAt: record.updatedAt - 1 } };
    }
  }
  await replaceSyncMarks(core, marks);
}
