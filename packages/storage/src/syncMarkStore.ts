/*
 * Gives the shared SyncRecord a key, a parser and a merge rule for sync marks. Stored data passes
 * through MarkSchema before its apiBase and lineage are worked out.
 */
import { NonEmptyText, orAbsent, readLineageOf, readMembers } from "@velmora/format";
import { CLOUD_ROLES, type SyncMark, type SyncMarks } from "@velmora/model";
import * as v from "valibot";
import { type Rebase, SyncRecord } from "./SyncRecord";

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

function parse(stored: unknown, rebase: Rebase): SyncMarks {
  return Object.fromEntries(
    readMembers(MarkSchema, stored).map(([id, mark]): [string, SyncMark] => {
      // An absent apiBase stays absent and never reaches rebase.
      const apiBase = mark.apiBase && rebase(mark.apiBase);
      return [id, { ...mark, apiBase, lineage: readLineageOf(id, mark.lineage) }];
    }),
  );
}

export const syncMarksRecord = new SyncRecord({
  key: CLOUD_SYNC_MARKS_STORAGE_KEY,
  parse,
  // The later spread wins, so for an id in both maps the noted mark replaces the stored one whole,
  // without merging their fields.
  layOver: (stored, noted) => ({ ...stored, ...noted }),
});
export const loadSyncMarksAsync = syncMarksRecord.load;
export const saveSyncMarksAsync = syncMarksRecord.save;
