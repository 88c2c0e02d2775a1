import {
  type AutoSyncMetadata,
  type CloudDocumentRow,
  type CloudRole,
  type DocumentSyncStatus,
  isSeedMap,
  MAX_LOCAL_DOCUMENTS,
  type SyncMark,
} from "@velmora/model";
import {
  type AccountScope,
  belongsToAnother,
  isDocumentLocalOnly,
  isInLocalTrash,
  isTrashedOrOwedToTrash,
  matchesAccountBinding,
  scopedIds,
} from "./metadata";

/** What the device and the account's cloud lists say about one document. */
export interface DocumentFacts {
  documentId: string;
  meta: AutoSyncMetadata;
  account: AccountScope | null;
  mark?: SyncMark;
  cloudRow?: CloudDocumentRow;
  inCloudTrash?: boolean;
}

interface RecordFacts extends DocumentFacts {
  updatedAt: number;
}

interface StatusFacts extends RecordFacts {
  syncingDocumentId?: string | null;
  erroredDocumentIds?: ReadonlySet<string>;
  authExpired?: boolean;
  catalogLoaded?: boolean;
}

/** A mark that names no account is this account's only while its directory has the document. */
function boundMark({ mark, account, cloudRow }: DocumentFacts): SyncMark | undefined {
  return matchesAccountBinding(mark, account, cloudRow !== undefined) ? mark : undefined;
}

function isViewer({ mark, cloudRow }: DocumentFacts): boolean {
  return mark?.role === "viewer" || cloudRow?.role === "viewer";
}

function cloudIsBehind(facts: RecordFacts): boolean {
  const mark = boundMark(facts);
  const clean = mark !== undefined && facts.updatedAt <= mark.syncedUpdatedAt;
  return !clean || facts.cloudRow?.contentStatus === "empty";
}

function isDocumentEligibleForAccountCloud(facts: DocumentFacts): boolean {
  const { documentId, meta, account, mark, cloudRow, inCloudTrash } = facts;
  if (!account || inCloudTrash || isTrashedOrOwedToTrash(meta, account, documentId)) return false;
  if (isDocumentLocalOnly(meta, account, documentId) || isViewer(facts)) return false;
  if ((mark && !boundMark(facts)) || belongsToAnother(meta, mark, account, documentId))
    return false;
  // Every device has a seed map. It goes up only once its user has sent it there.
  return !isSeedMap(documentId) || cloudRow !== undefined || mark !== undefined;
}

export function canAutoUploadDocument(facts: RecordFacts): boolean {
  return isDocumentEligibleForAccountCloud(facts) && cloudIsBehind(facts);
}

function cloudRoleOf(facts: DocumentFacts): CloudRole | undefined {
  const { account, cloudRow } = facts;
  if (!account) return undefined;
  const ownedByAnother = cloudRow?.ownerId && cloudRow.ownerId !== account.accountId;
  return boundMark(facts)?.role ?? cloudRow?.role ?? (ownedByAnother ? "editor" : undefined);
}

function syncStatusOf(facts: StatusFacts): DocumentSyncStatus {
  if (!facts.account) return "local-only";
  if (facts.syncingDocumentId === facts.documentId) return "syncing";
  if (facts.erroredDocumentIds?.has(facts.documentId)) return "error";

  const waiting = facts.authExpired ? "error" : "pending";
  if (!boundMark(facts)) return isDocumentEligibleForAccountCloud(facts) ? waiting : "local-only";

  const leftDirectory = facts.inCloudTrash || (facts.catalogLoaded && !facts.cloudRow);
  if (leftDirectory) return "local-only";
  // The edits of somebody who may no longer write stay on the device.
  if (isViewer(facts)) return cloudIsBehind(facts) ? "error" : "local-only";
  const { documentId, meta, account } = facts;
  if (isDocumentLocalOnly(meta, account, documentId) && !isInLocalTrash(meta, documentId)) {
    // The user cannot pause a map that the cloud holds, so the account's pause is from a refusal.
    return meta.localOnlyDocumentIds.includes(documentId) ? "local-only" : "error";
  }
  return cloudIsBehind(facts) ? waiting : "synced";
}

export function deriveDocumentSyncStatus(facts: StatusFacts): {
  syncStatus: DocumentSyncStatus;
  cloudRole?: CloudRole;
} {
  const cloudRole = cloudRoleOf(facts);
  return { syncStatus: syncStatusOf(facts), ...(cloudRole && { cloudRole }) };
}

/** Whether deleting the document must also move its cloud copy to the cloud trash. */
export function shouldSyncTrashToAccountCloud(
  facts: DocumentFacts & { isCurrentlySyncing?: boolean },
): boolean {
  const { documentId, meta, account, mark, cloudRow, isCurrentlySyncing = false } = facts;
  if (!account) return false;
  if (cloudRow) return cloudRow.role !== "viewer";
  if (mark) return matchesAccountBinding(mark, account) && mark.role !== "viewer";
  if (isSeedMap(documentId)) return false;
  if (belongsToAnother(meta, mark, account, documentId)) return false;
  // A push that is under way may be creating the cloud copy right now.
  return isCurrentlySyncing || !isDocumentLocalOnly(meta, account, documentId);
}

export function shouldAutoPullCloudDocument({
  row,
  account,
  meta,
  hasLocalCopy,
  localCount,
  maxLocalDocuments = MAX_LOCAL_DOCUMENTS,
}: {
  row: CloudDocumentRow;
  account: AccountScope;
  meta: AutoSyncMetadata;
  hasLocalCopy: boolean;
  localCount: number;
  maxLocalDocuments?: number;
}): boolean {
  if (row.deletedAt || row.contentStatus === "empty") return false;
  if (hasLocalCopy || localCount >= maxLocalDocuments) return false;
  if (isTrashedOrOwedToTrash(meta, account, row.id)) return false;
  return !scopedIds(meta, "removedLocalByAccount", account).includes(row.id);
}
