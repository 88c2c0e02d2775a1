import type { SyncState } from "@velmora/model";
import { autoSyncMetadataRecord } from "./autoSyncMetadataStore";
import { syncMarksRecord } from "./syncMarkStore";

/** A load failed, so the application does not know what is synced, trashed or local only. */
export function isSyncBookkeepingUnread(): boolean {
  return autoSyncMetadataRecord.isUnread || syncMarksRecord.isUnread;
}

/** Adds what failed loads missed. Rejects while the store still fails. */
export async function completeSyncBookkeepingAsync(sync: SyncState): Promise<void> {
  await autoSyncMetadataRecord.complete(sync, "autoSyncMeta");
  await syncMarksRecord.complete(sync, "syncMarks");
}
