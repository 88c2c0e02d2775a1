import { findById, ownValue } from "@velmora/format";
import { BUILTIN_SEED_DOCUMENT_ID, type CoreState, isSeedMap } from "@velmora/model";
import { isSyncBookkeepingUnread } from "@velmora/storage";
import {
  type AccountScope,
  belongsToAnother,
  isDocumentLocalOnly,
  isTrashedOrOwedToTrash,
  matchesAccountBinding,
} from "./metadata";

export function isListedInCloud({ sync }: CoreState, documentId: string): boolean {
  return sync.cloudRows.some(({ id }) => id === documentId);
}

/**
 * The mark also answers offline, when the directory has not been loaded. A document whose first
 * upload was refused is listed too, without any content.
 */
export function isHeldByCloud(core: CoreState, documentId: string): boolean {
  const { syncMarks, accountSession, cloudRows } = core.sync;
  return (
    cloudRows.some(({ id, contentStatus }) => id === documentId && contentStatus !== "empty") ||
    matchesAccountBinding(ownValue(syncMarks, documentId), accountSession)
  );
}

/** A seed map as every device has one: no cloud knows it, so it leaves no trace there. */
export function isUnsyncedSeed(core: CoreState, documentId: string): boolean {
  return (
    isSeedMap(documentId) &&
    !isListedInCloud(core, documentId) &&
    !ownValue(core.sync.syncMarks, documentId)
  );
}

/** Another person's seed map, when both are of an earlier build: they have one id and one first history. */
export function isSeedOfAnother(
  { sync }: CoreState,
  documentId: string,
  { accountId }: AccountScope,
): boolean {
  if (documentId !== BUILTIN_SEED_DOCUMENT_ID || ownValue(sync.syncMarks, documentId)) return false;
  const ownerId = findById(sync.cloudRows, documentId)?.ownerId;
  return Boolean(ownerId) && ownerId !== accountId;
}

export function isExcludedFromAccountCloud(
  core: CoreState,
  documentId: string,
  account: AccountScope,
): boolean {
  const { autoSyncMeta: meta, syncMarks } = core.sync;
  return (
    isUnsyncedSeed(core, documentId) ||
    isDocumentLocalOnly(meta, account, documentId) ||
    (!isListedInCloud(core, documentId) &&
      belongsToAnother(meta, ownValue(syncMarks, documentId), account, documentId))
  );
}

export function isCloudBoundForAccount(
  core: CoreState,
  documentId: string,
  account: AccountScope | null,
): boolean {
  const { authExpired, autoSyncMeta, syncMarks } = core.sync;
  if (authExpired || isSyncBookkeepingUnread()) return false;
  if (isDocumentLocalOnly(autoSyncMeta, account, documentId)) return false;
  const mark = ownValue(syncMarks, documentId);
  return matchesAccountBinding(mark, account, isListedInCloud(core, documentId));
}

export function isTrashedOrPendingTrash(
  { sync }: CoreState,
  documentId: string,
  account: AccountScope | null,
): boolean {
  return isTrashedOrOwedToTrash(sync.autoSyncMeta, account, documentId);
}
