import type { DocumentLineage } from "@velmora/format";
import type { CloudRole } from "./cloudDocuments";

/**
 * The id that the seed map once had on every device, so that what a cloud tells of it need not be about
 * this device's. Each now has one of its own that begins with it.
 */
export const BUILTIN_SEED_DOCUMENT_ID = "jor-doc-seed";
/** The time of a seed map that nobody has edited: every edit gives a record a later one. */
export const SEED_UPDATED_AT = Date.UTC(2026, 10, 5);
/** A seed map belongs to no account unless that account's cloud already has it. */
export const isSeedMap = (documentId: string) => documentId.startsWith(BUILTIN_SEED_DOCUMENT_ID);
export const MAX_LOCAL_DOCUMENTS = 120;
/** The user is warned this many documents before the device is full. */
export const STORAGE_WARNING_MARGIN = 10;

export type CloudSyncState = "idle" | "syncing" | "synced" | "error";

/** The sync badge of a library row. */
export type DocumentSyncStatus =
  "local-only" | "pending" | "syncing" | "error" | "synced" | "cloud-only";

/** Ties something to an account. Marks from before accounts were recorded have neither field. */
export interface AccountBinding {
  accountId?: string;
  apiBase?: string;
}

/** The last durable state that a local document shares with the cloud. */
export interface SyncMark extends AccountBinding {
  /** A record whose `updatedAt` is not after this is clean. */
  syncedUpdatedAt: number;
  /** Decimal text, "0" for a document that has no durable version yet. */
  durableVersion: string;
  role?: CloudRole;
  versionVectorBase64?: string;
  lineage?: DocumentLineage;
  /** The time of the directory row that was last seen or pulled. */
  remoteUpdatedAt?: string;
}

export type SyncMarks = Readonly<Record<string, SyncMark>>;

export interface LocalTrashEntry {
  deletedAt: string;
  title?: string;
  /** This device has moved the cloud copy to the cloud trash too. Older entries do not say. */
  trashedInCloud?: boolean;
}

export type LocalTrash = Readonly<Record<string, LocalTrashEntry>>;

/** Document ids by account scope key. A list is never empty and holds no id twice. */
export type IdsByAccount = Readonly<Record<string, readonly string[]>>;

/** The device's bookkeeping of automatic sync. It outlives every sign-in. */
export interface AutoSyncMetadata {
  /** The account under which a document was created, or to which it was bound. */
  creators: Readonly<Record<string, Required<AccountBinding>>>;
  /**
   * A pause of one map for one account: by the user's "local only", by a deletion, or because the
   * service has refused the map. Nothing goes up; what a shared map's others write still comes in.
   */
  pausedByAccount: IdsByAccount;
  /** Those of the paused that only wait until the account may write to them again. */
  awaitingAccessByAccount?: IdsByAccount;
  /** Known to have been in the account's cloud. It tells of a cloud copy for as long as there is no mark. */
  createdInCloudByAccount?: IdsByAccount;
  /** Removed from the device by the user, so not pulled back. */
  removedLocalByAccount: IdsByAccount;
  localTrash: LocalTrash;
  /** Still to be moved to the cloud trash. */
  pendingCloudTrashByAccount: IdsByAccount;
  /** A pause of one map for every account: a restore or a merge has put it here, and nobody has agreed to upload it. */
  localOnlyDocumentIds: readonly string[];
  /** Maps whose presentations the cloud may lack, or has refused. They outlive their cloud copy. */
  unsentTalkIds: readonly string[];
}

export const EMPTY_AUTO_SYNC_METADATA: AutoSyncMetadata = {
  creators: {},
  pausedByAccount: {},
  removedLocalByAccount: {},
  localTrash: {},
  pendingCloudTrashByAccount: {},
  localOnlyDocumentIds: [],
  unsentTalkIds: [],
};

export interface SyncRequest {
  immediate?: boolean;
  forceCatalogRefresh?: boolean;
  reason?: SyncReason;
}

export type SyncReason =
  "edit" | "startup" | "login" | "manual" | "foreground" | "online" | "poll" | "retry";

export interface SyncPassResult {
  status: "synced" | "idle" | "offline" | "transient-error" | "auth-error";
  message?: string;
}
