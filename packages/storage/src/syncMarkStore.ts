import { NonEmptyText, orAbsent, parseJson, readLineageOf, readMembers } from "@velmora/format";
import { CLOUD_ROLES, type SyncMark, type SyncMarks } from "@velmora/model";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { canonicalizeHostedApiBase } from "./apiBase";

export const CLOUD_SYNC_MARKS_STORAGE_KEY = "@velmora/cloud-sync-marks/v1";

const MarkSchema = v.object({
  syncedUpdatedAt: v.number(),
  durableVersion: v.string(),
  role: orAbsent(v.picklist(CLOUD_ROLES)),
  accountId: orAbsent(NonEmptyText),
  apiBase: orAbsent(NonEmptyText),
  versionVectorBase64: orAbsent(v.string()),
  lineage: v.optional(v.unknown()),
  remoteUpdatedAt: orAbsent(NonEmptyText),
});

/** The valid marks. Those bound to a former hosted base move to the current one. Never fails. */
export async function loadSyncMarksAsync(): Promise<SyncMarks> {
  const text = await keyValueStore.getItem(CLOUD_SYNC_MARKS_STORAGE_KEY).catch(() => null);
  let rebased = false;
  const marks = Object.fromEntries(
    readMembers(MarkSchema, parseJson(text)).map(([id, stored]): [string, SyncMark] => {
      const apiBase = stored.apiBase && canonicalizeHostedApiBase(stored.apiBase);
      rebased ||= apiBase !== stored.apiBase;
      return [id, { ...stored, apiBase, lineage: readLineageOf(id, stored.lineage) }];
    }),
  );
  if (rebased) saveSyncMarksAsync(marks).catch(() => undefined);
  return marks;
}

export function saveSyncMarksAsync(marks: SyncMarks): Promise<void> {
  return keyValueStore.setItem(CLOUD_SYNC_MARKS_STORAGE_KEY, JSON.stringify(marks));
}
