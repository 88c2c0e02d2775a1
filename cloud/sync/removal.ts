import { type DocumentRecord, idsOf, ownValue } from "@velmora/format";
import {
  type AutoSyncMetadata,
  BUILTIN_SEED_DOCUMENT_ID,
  type CloudDocumentRow,
  type CloudListing,
  type SyncMarks,
} from "@velmora/model";
import {
  type AccountScope,
  isDocumentLocalOnly,
  isInLocalTrash,
  matchesAccountBinding,
  scopedIds,
} from "./metadata";

// Which copies may leave the device. A copy with edits that the cloud lacks never does.

interface Library {
  records: readonly Pick<DocumentRecord, "id" | "updatedAt">[];
  account: AccountScope;
  meta: AutoSyncMetadata;
}

export const activeIdsOf = (rows: readonly CloudDocumentRow[]) =>
  idsOf(rows.filter(({ deletedAt }) => !deletedAt));

export function selectCleanAccountBoundIdsForLogoutCleanup({
  records,
  account,
  meta,
  marks,
  cloudDocuments,
}: Library & { marks: SyncMarks; cloudDocuments: readonly CloudDocumentRow[] }) {
  const directoryIds = idsOf(cloudDocuments);
  const emptyIds = idsOf(cloudDocuments.filter(({ contentStatus }) => contentStatus === "empty"));
  const cleanIdsToRemove: string[] = [];
  const unsyncedBoundIds: string[] = [];

  for (const { id, updatedAt } of records) {
    if (id === BUILTIN_SEED_DOCUMENT_ID || isDocumentLocalOnly(meta, account, id)) continue;
    const mark = ownValue(marks, id);
    if (mark && matchesAccountBinding(mark, account, directoryIds.has(id))) {
      const clean = updatedAt <= mark.syncedUpdatedAt && !emptyIds.has(id);
      // A reader's edits can never go up, so signing out does not wait for them.
      if (!clean && mark.role === "viewer") continue;
      (clean ? cleanIdsToRemove : unsyncedBoundIds).push(id);
    } else if (matchesAccountBinding(ownValue(meta.creators, id), account)) {
      unsyncedBoundIds.push(id);
    }
  }
  return { cleanIdsToRemove, unsyncedBoundIds };
}

interface FetchedCatalog extends Library {
  marksBeforeFetch: SyncMarks;
  currentMarks: SyncMarks;
  /** Each list is absent when it failed to load. */
  cloudDocuments?: CloudListing;
  cloudTrash?: CloudListing;
  syncingDocumentId?: string | null;
}

/** The account's mark, unless the document synced during the fetch: the lists may predate that. */
export function settledMark(
  {
    marksBeforeFetch,
    currentMarks,
    account,
  }: Pick<FetchedCatalog, "marksBeforeFetch" | "currentMarks" | "account">,
  id: string,
) {
  const [before, now] = [ownValue(marksBeforeFetch, id), ownValue(currentMarks, id)];
  const settled =
    matchesAccountBinding(before, account) &&
    matchesAccountBinding(now, account) &&
    before?.durableVersion === now?.durableVersion &&
    before?.syncedUpdatedAt === now?.syncedUpdatedAt;
  return settled ? now : undefined;
}

/** The local copies of documents that were trashed or purged elsewhere. */
export function selectRemoteDeletedCleanDocumentIds(catalog: FetchedCatalog) {
  const { records, account, meta, cloudDocuments, cloudTrash, syncingDocumentId } = catalog;
  const cleanRecordIdsToRemove: string[] = [];
  const dirtyPurgedIdsToDetach: string[] = [];
  const purgedLocalTrashIdsToClear: string[] = [];
  const selection = { cleanRecordIdsToRemove, dirtyPurgedIdsToDetach, purgedLocalTrashIdsToClear };
  // A row that could not be read would make its document look purged.
  if (!cloudTrash?.complete || cloudDocuments?.complete === false) return selection;

  const activeIds = activeIdsOf(cloudDocuments?.rows ?? []);
  const trashIds = idsOf(cloudTrash.rows);
  const exempt = [
    BUILTIN_SEED_DOCUMENT_ID,
    syncingDocumentId,
    ...scopedIds(meta, "pendingCloudTrashByAccount", account),
  ];

  for (const { id, updatedAt } of records) {
    const mark = settledMark(catalog, id);
    if (!mark || exempt.includes(id) || activeIds.has(id)) continue;
    const clean = updatedAt <= mark.syncedUpdatedAt && !meta.unsentTalkIds.includes(id);
    if (trashIds.has(id)) {
      if (clean && !isInLocalTrash(meta, id)) cleanRecordIdsToRemove.push(id);
    } else if (cloudDocuments) {
      (clean ? cleanRecordIdsToRemove : dirtyPurgedIdsToDetach).push(id);
      if (clean && isInLocalTrash(meta, id)) purgedLocalTrashIdsToClear.push(id);
    }
  }
  return selection;
}
