/*
 * Answers questions about the sync metadata of documents, such as who owns one and whether it may
 * sync, and computes changes to it. Nothing is modified in place: a setter returns the metadata to
 * use from then on, and the same object when nothing had to change. The composed changes feed the
 * result of one setter into the next and compare the first object with the last to learn whether
 * anything happened. Lists that belong to one account are stored under a key made of its service
 * and its id.
 */
import { ownValue, withoutKey } from "@velmora/format";
import {
  type AccountBinding,
  type AutoSyncMetadata,
  isSeedMap,
  type LocalTrashEntry,
  type SyncMarks,
} from "@velmora/model";

/** One account on one service. */
export type AccountScope = Required<AccountBinding>;

/** Every change gives the same record back when there was nothing to change. */
export interface MetadataChange {
  meta: AutoSyncMetadata;
  changed: boolean;
}

/**
 * The fields that map an account's key to a list of document ids, and so can differ between
 * accounts on one device.
 */
type ScopedList =
  | "pausedByAccount"
  | "awaitingAccessByAccount"
  | "createdInCloudByAccount"
  | "removedLocalByAccount"
  | "pendingCloudTrashByAccount";

export function buildAccountScopeKey({ apiBase, accountId }: AccountScope): string {
  return `${apiBase}::${accountId}`;
}

function parseAccountScopeKey(key: string): AccountScope {
  // The last separator is taken, so a base may contain one itself: "a::b::7" gives the base "a::b"
  // and the account "7". An account id must not contain it.
  const end = key.lastIndexOf("::");
  return { apiBase: key.slice(0, end), accountId: key.slice(end + 2) };
}

/** `unboundCounts` decides for a mark from before accounts were recorded. */
export function matchesAccountBinding(
  binding: AccountBinding | null | undefined,
  account: AccountScope | null | undefined,
  unboundCounts = false,
): boolean {
  // A missing mark matches nobody, even when `unboundCounts` is set.
  if (!binding || !account) return false;
  if (binding.accountId === undefined) return unboundCounts;
  // A binding without a service is compared by account id alone.
  const sameBase = !binding.apiBase || binding.apiBase === account.apiBase;
  return binding.accountId === account.accountId && sameBase;
}

/** Where a document syncs now counts for more than where it was created. */
export function belongsToAnother(
  meta: AutoSyncMetadata,
  mark: AccountBinding | undefined,
  account: AccountScope | null,
  documentId: string,
): boolean {
  // A mark that names no account is passed over, and the recorded creator decides instead.
  const binding = mark?.accountId ? mark : ownValue(meta.creators, documentId);
  // A document bound to nobody is not another's. While nobody is signed in, one with a binding is.
  return binding !== undefined && !matchesAccountBinding(binding, account);
}

/** The account's ids in one of the per-account lists; none when nobody is signed in. */
export function scopedIds(meta: AutoSyncMetadata, list: ScopedList, account: AccountScope | null) {
  return (account && meta[list]?.[buildAccountScopeKey(account)]) ?? [];
}

/** The accounts, signed in or not, whose cloud trash the document is owed to. */
export function accountsOwedTrash(meta: AutoSyncMetadata, documentId: string): AccountScope[] {
  return Object.entries(meta.pendingCloudTrashByAccount)
    .filter(([, ids]) => ids.includes(documentId))
    .map(([key]) => parseAccountScopeKey(key));
}

/**
 * The global list holds for whoever is signed in, while a pause holds only for the account that it
 * was set for.
 */
export function isDocumentLocalOnly(
  meta: AutoSyncMetadata,
  account: AccountScope | null,
  documentId: string,
): boolean {
  return (
    meta.localOnlyDocumentIds.includes(documentId) ||
    scopedIds(meta, "pausedByAccount", account).includes(documentId)
  );
}

export function isInLocalTrash(meta: AutoSyncMetadata, documentId: string): boolean {
  return Object.hasOwn(meta.localTrash, documentId);
}

/** In the local trash, or owed to the account's cloud trash. Such a document is never synced. */
export function isTrashedOrOwedToTrash(
  meta: AutoSyncMetadata,
  account: AccountScope | null,
  documentId: string,
): boolean {
  return (
    isInLocalTrash(meta, documentId) ||
    scopedIds(meta, "pendingCloudTrashByAccount", account).includes(documentId)
  );
}

const unchanged = (meta: AutoSyncMetadata): MetadataChange => ({ meta, changed: false });

function patched(meta: AutoSyncMetadata, patch: Partial<AutoSyncMetadata>): MetadataChange {
  return { meta: { ...meta, ...patch }, changed: true };
}

/**
 * Gives the same array back when the id is already as wanted, because callers detect a change by
 * identity. With ["a"], adding "b" gives ["a", "b"], and adding "a" gives the array itself.
 */
function withMembership(ids: readonly string[], id: string, present: boolean): readonly string[] {
  if (ids.includes(id) === present) return ids;
  return present ? [...ids, id] : ids.filter((other) => other !== id);
}

function scopedListSetter(list: ScopedList) {
  return (meta: AutoSyncMetadata, account: AccountScope, documentId: string, present: boolean) => {
    const before = scopedIds(meta, list, account);
    const ids = withMembership(before, documentId, present);
    // `before` must be the array that was read above: for an account without a list, a second
    // lookup would make a new empty array and look like a change.
    if (ids === before) return unchanged(meta);
    const key = buildAccountScopeKey(account);
    // When the last id leaves, the account's key goes too, so no empty lists pile up.
    return patched(meta, {
      [list]: ids.length > 0 ? { ...meta[list], [key]: ids } : withoutKey(meta[list] ?? {}, key),
    });
  };
}

const setPaused = scopedListSetter("pausedByAccount");
const setAwaitingAccess = scopedListSetter("awaitingAccessByAccount");
export const setCreatedInCloud = scopedListSetter("createdInCloudByAccount");
export const setLocalCopyDeletedForAccount = scopedListSetter("removedLocalByAccount");
export const setPendingCloudTrash = scopedListSetter("pendingCloudTrashByAccount");

export function setDocumentAutoSyncPaused(
  before: AutoSyncMetadata,
  account: AccountScope,
  documentId: string,
  paused: boolean,
): MetadataChange {
  let { meta } = setPaused(before, account, documentId, paused);
  // Ending a pause also ends the wait for write access. Setting one leaves that wait as it was.
  if (!paused) ({ meta } = setAwaitingAccess(meta, account, documentId, false));
  return { meta, changed: meta !== before };
}

/** A pause that ends by itself with `untilWritable`, and else only when the user says so. */
export function pauseDocument(
  before: AutoSyncMetadata,
  account: AccountScope,
  documentId: string,
  { untilWritable = false } = {},
): MetadataChange {
  let { meta } = setPaused(before, account, documentId, true);
  // Written in both cases, so a pause without `untilWritable` also replaces an earlier one that
  // would have ended by itself.
  ({ meta } = setAwaitingAccess(meta, account, documentId, untilWritable));
  return { meta, changed: meta !== before };
}

/**
 * Takes no account, because the choice holds for all of them.
 */
export function setDocumentGlobalLocalOnly(
  meta: AutoSyncMetadata,
  documentId: string,
  localOnly: boolean,
): MetadataChange {
  const ids = withMembership(meta.localOnlyDocumentIds, documentId, localOnly);
  if (ids === meta.localOnlyDocumentIds) return unchanged(meta);
  return patched(meta, { localOnlyDocumentIds: ids });
}

export function setTalkUnsent(
  meta: AutoSyncMetadata,
  documentId: string,
  unsent: boolean,
): MetadataChange {
  const ids = withMembership(meta.unsentTalkIds, documentId, unsent);
  return ids === meta.unsentTalkIds ? unchanged(meta) : patched(meta, { unsentTalkIds: ids });
}

export function setLocalDocumentTrashed(
  meta: AutoSyncMetadata,
  documentId: string,
  entry: LocalTrashEntry | null,
): MetadataChange {
  const before = ownValue(meta.localTrash, documentId);
  const fields = ["deletedAt", "title", "trashedInCloud"] as const;
  // Compared field by field, since an equal entry is usually a new object. Passing null for a
  // document without an entry compares undefined with undefined and changes nothing.
  if (fields.every((field) => before?.[field] === entry?.[field])) return unchanged(meta);
  return patched(meta, {
    localTrash: entry
      ? { ...meta.localTrash, [documentId]: entry }
      : withoutKey(meta.localTrash, documentId),
  });
}

export function noteTrashedInCloud(meta: AutoSyncMetadata, documentId: string): MetadataChange {
  const entry = ownValue(meta.localTrash, documentId);
  // The document may have left the local trash while the request ran. Writing an entry now would
  // put it back.
  if (!entry) return unchanged(meta);
  return setLocalDocumentTrashed(meta, documentId, { ...entry, trashedInCloud: true });
}

/** A creator is never replaced, and a seed map has none. */
export function recordCreatedDocuments(
  meta: AutoSyncMetadata,
  documentIds: readonly string[],
  account: AccountScope | null,
): MetadataChange {
  const fresh = documentIds.filter(
    (id) => id && !isSeedMap(id) && !Object.hasOwn(meta.creators, id),
  );
  if (!account || fresh.length === 0) return unchanged(meta);
  // Picked by name: the account that callers pass also holds the token.
  const creator = { accountId: account.accountId, apiBase: account.apiBase };
  // An id that was passed twice ends up as one key.
  const added = Object.fromEntries(fresh.map((id) => [id, creator]));
  return patched(meta, { creators: { ...meta.creators, ...added } });
}

export function forgetCreator(meta: AutoSyncMetadata, documentId: string): MetadataChange {
  if (!Object.hasOwn(meta.creators, documentId)) return unchanged(meta);
  return patched(meta, { creators: withoutKey(meta.creators, documentId) });
}

/** The document is the account's from now on, whoever created it: for when no mark will say so. */
export function handOverDocument(
  meta: AutoSyncMetadata,
  account: AccountScope,
  documentId: string,
): MetadataChange {
  if (matchesAccountBinding(ownValue(meta.creators, documentId), account)) return unchanged(meta);
  // The old creator has to go first, because recording skips a document that already has one.
  return recordCreatedDocuments(forgetCreator(meta, documentId).meta, [documentId], account);
}

/** Clears everything that would keep the document from syncing with the account. */
export function bindSyncedDocumentToAccount(
  before: AutoSyncMetadata,
  account: AccountScope,
  documentId: string,
): MetadataChange {
  // Each step works on the result of the one before, so dropping a reassignment would lose the
  // earlier changes. A creator that is already recorded stays, even if it is another account; the
  // mark then outweighs it in `belongsToAnother`.
  let { meta } = recordCreatedDocuments(before, [documentId], account);
  ({ meta } = setDocumentAutoSyncPaused(meta, account, documentId, false));
  ({ meta } = setDocumentGlobalLocalOnly(meta, documentId, false));
  ({ meta } = setLocalCopyDeletedForAccount(meta, account, documentId, false));
  ({ meta } = setLocalDocumentTrashed(meta, documentId, null));
  ({ meta } = setPendingCloudTrash(meta, account, documentId, false));
  return { meta, changed: meta !== before };
}

/** Binds the marks from before accounts were recorded to the signed-in account. */
export function migrateLegacySyncMarks(
  marks: SyncMarks,
  account: AccountScope | null,
): { marks: SyncMarks; migrated: boolean } {
  const unbound = Object.entries(marks).filter(([, mark]) => mark.accountId === undefined);
  if (!account || unbound.length === 0) return { marks, migrated: false };
  const { accountId, apiBase } = account;
  const bound = unbound.map(([id, mark]) => [id, { ...mark, accountId, apiBase }] as const);
  // The bound marks are spread last so that they replace their unbound originals. Marks that
  // already name an account are carried over untouched.
  return { marks: { ...marks, ...Object.fromEntries(bound) }, migrated: true };
}
