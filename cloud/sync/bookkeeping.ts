import { type DocumentRecord, ownValue, recordEquals, withoutKey } from "@velmora/format";
import type { AutoSyncMetadata, CoreState, SyncMarks } from "@velmora/model";
import { saveAutoSyncMetadataAsync, saveSyncMarksAsync } from "@velmora/storage";

// Marks and metadata count from the moment they are replaced in memory. A failed write is left to
// the next one, which carries the whole record.

export async function replaceSyncMarks({ sync }: CoreState, marks: SyncMarks): Promise<void> {
  if (marks === sync.syncMarks) return;
  sync.syncMarks = marks;
  await saveSyncMarksAsync(marks).catch(() => undefined);
}

export async function dropSyncMark(core: CoreState, documentId: string): Promise<void> {
  const marks = core.sync.syncMarks;
  if (ownValue(marks, documentId)) await replaceSyncMarks(core, withoutKey(marks, documentId));
}

/** Applies the changes, in order, to the metadata of this very moment. */
export async function changeAutoSyncMeta(
  { sync }: CoreState,
  ...changes: ((meta: AutoSyncMetadata) => { meta: AutoSyncMetadata })[]
): Promise<void> {
  const meta = changes.reduce((current, change) => change(current).meta, sync.autoSyncMeta);
  if (meta === sync.autoSyncMeta) return;
  sync.autoSyncMeta = meta;
  await saveAutoSyncMetadataAsync(meta).catch(() => undefined);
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
