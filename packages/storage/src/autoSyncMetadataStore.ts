/*
 * Loads and saves the bookkeeping of automatic sync as one JSON record. SyncRecord does the
 * reading, writing and queueing, while parse salvages the valid entries and moves former addresses
 * to the current base, and layOver joins a stored record with one noted while the store could not
 * be read. Loading and saving go through the same instance, because a failed load has to be
 * remembered for the next save to merge instead of overwrite.
 */
import { isRecord, NonEmptyText, orAbsent, readEach, readMembers } from "@velmora/format";
import { type AutoSyncMetadata, EMPTY_AUTO_SYNC_METADATA, type IdsByAccount } from "@velmora/model";
import * as v from "valibot";
import { type Rebase, SyncRecord } from "./SyncRecord";

export const AUTO_SYNC_META_STORAGE_KEY = "@velmora/cloud-auto-sync-meta/v1";

const CreatorSchema = v.object({ accountId: NonEmptyText, apiBase: NonEmptyText });
const TrashEntrySchema = v.object({
  deletedAt: v.string(),
  title: orAbsent(NonEmptyText),
  trashedInCloud: orAbsent(v.boolean()),
});

/** A scope key's base and its "::account" ending. The base itself may hold "::" (IPv6). */
const SCOPE_KEY = /^(.+)(::[^:]+)$/;

const distinctIds = (list: unknown) => [...new Set(readEach(NonEmptyText, list))];

function readIdsByAccount(stored: unknown, rebase: Rebase): IdsByAccount {
  const lists = new Map<string, string[]>();
  for (const [storedKey, list] of readMembers(v.array(v.unknown()), stored)) {
    const ids = distinctIds(list);
    // A key whose list holds no valid id vanishes here instead of staying with an empty list.
    if (ids.length === 0) continue;
    // Only the base part is rebased; a key without an account ending passes unchanged.
    const key = storedKey.replace(SCOPE_KEY, (_, base, ending) => rebase(base) + ending);
    // Two stored keys can become the same one once rebased, so the lists are joined: ["1", "2"]
    // and ["2", "3"] give ["1", "2", "3"]. A plain set would keep just the last.
    lists.set(key, [...new Set([...(lists.get(key) ?? []), ...ids])]);
  }
  return Object.fromEntries(lists);
}

function parse(stored: unknown, rebase: Rebase): AutoSyncMetadata {
  // This is the shared constant, not a copy, so holders must replace it and not change it in
  // place.
  if (!isRecord(stored)) return EMPTY_AUTO_SYNC_METADATA;
  return {
    creators: Object.fromEntries(
      readMembers(CreatorSchema, stored.creators).map(([id, { accountId, apiBase }]) => [
        id,
        { accountId, apiBase: rebase(apiBase) },
      ]),
    ),
    pausedByAccount: readIdsByAccount(stored.pausedByAccount, rebase),
    awaitingAccessByAccount: isRecord(stored.awaitingAccessByAccount)
      ? readIdsByAccount(stored.awaitingAccessByAccount, rebase)
      : undefined,
    createdInCloudByAccount: isRecord(stored.createdInCloudByAccount)
      ? readIdsByAccount(stored.createdInCloudByAccount, rebase)
      : undefined,
    removedLocalByAccount: readIdsByAccount(stored.removedLocalByAccount, rebase),
    localTrash: Object.fromEntries(readMembers(TrashEntrySchema, stored.localTrash)),
    pendingCloudTrashByAccount: readIdsByAccount(stored.pendingCloudTrashByAccount, rebase),
    localOnlyDocumentIds: distinctIds(stored.localOnlyDocumentIds),
    unsentTalkIds: distinctIds(stored.unsentTalkIds),
  };
}

const union = (a: readonly string[] = [], b: readonly string[] = []) => [...new Set([...a, ...b])];

function unionByAccount(a: IdsByAccount = {}, b: IdsByAccount = {}): IdsByAccount {
  // The spread serves only to collect the keys of both sides; the values come from union, which
  // takes an absent list as empty.
  return Object.fromEntries(Object.keys({ ...a, ...b }).map((key) => [key, union(a[key], b[key])]));
}

/**
 * Id lists are united, so an id in either record is in the result. Where both know the same
 * document, the stored creator wins, but the newly noted trash entry does, as the spread order
 * decides.
 */
function layOver(base: AutoSyncMetadata, meta: AutoSyncMetadata): AutoSyncMetadata {
  return {
    creators: { ...meta.creators, ...base.creators },
    pausedByAccount: unionByAccount(base.pausedByAccount, meta.pausedByAccount),
    awaitingAccessByAccount: unionByAccount(
      base.awaitingAccessByAccount,
      meta.awaitingAccessByAccount,
    ),
    createdInCloudByAccount: unionByAccount(
      base.createdInCloudByAccount,
      meta.createdInCloudByAccount,
    ),
    removedLocalByAccount: unionByAccount(base.removedLocalByAccount, meta.removedLocalByAccount),
    localTrash: { ...base.localTrash, ...meta.localTrash },
    pendingCloudTrashByAccount: unionByAccount(
      base.pendingCloudTrashByAccount,
      meta.pendingCloudTrashByAccount,
    ),
    localOnlyDocumentIds: union(base.localOnlyDocumentIds, meta.localOnlyDocumentIds),
    unsentTalkIds: union(base.unsentTalkIds, meta.unsentTalkIds),
  };
}

export const autoSyncMetadataRecord = new SyncRecord({
  key: AUTO_SYNC_META_STORAGE_KEY,
  parse,
  layOver,
});
/**
 * Both are arrow functions held by the instance, so they still work when detached from it like
 * this.
 */
export const loadAutoSyncMetadataAsync = autoSyncMetadataRecord.load;
export const saveAutoSyncMetadataAsync = autoSyncMetadataRecord.save;
