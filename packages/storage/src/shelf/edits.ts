/*
 * Computes new library shelves from old ones: creating, renaming and dissolving collections, and
 * setting a document's collection, pin and last opening. Collection edits replace one entry by id,
 * and document edits go through a shared helper that starts from a blank entry where none exists.
 * Changes are stamped through nextMonotonicIso with the time they replace, so that an edit can
 * beat the copy it was made from in a merge. Collection, pin and opening have separate stamps, so
 * changing one leaves the others as they were.
 */
import type { LibraryShelfSnapshot, ShelfCollection, ShelfDocumentMeta } from "@velmora/model";
import { randomUUID } from "@velmora/platform/random";
import { activeCollections, findActiveCollection, findDocumentMeta } from "./queries";
import {
  assembleShelf,
  isAcceptableCollectionId,
  isAcceptableShelfDocumentId,
  MAX_ACTIVE_COLLECTIONS,
  normalizeCollectionArray,
  normalizeCollectionName,
  normalizeDocumentsRecord,
} from "./snapshot";
import { EPOCH_SHELF_TIMESTAMP, isoTextOf, nextMonotonicIso } from "./timestamps";

// Edits are pure. Those that return a plain shelf refuse by returning the one they were given.

type Shelf = LibraryShelfSnapshot;
/** `nowIso` stands in for the clock. */
type Edit<Fields> = Fields & { nowIso?: string };

export type CollectionEditResult =
  { ok: true; collection: ShelfCollection; shelf: Shelf } | { ok: false; message: string };

export const COLLECTION_GONE_MESSAGE = "分组不存在或已解散";
const INVALID_NAME_MESSAGE = "分组名称不能为空（最多 60 个字符）";
const NAME_TAKEN_MESSAGE = "已存在同名分组";

const refuse = (message: string): CollectionEditResult => ({ ok: false, message });
const generateCollectionId = () => `col_${randomUUID().replace(/-/g, "")}`;

/**
 * Compares without regard to case and looks at active collections, so a dissolved one frees its
 * name. A rename passes its own id as `exceptId`, or changing "work" to "WORK" would clash with
 * itself.
 */
function isNameTaken(shelf: Shelf, name: string, exceptId?: string): boolean {
  const wanted = name.toLocaleLowerCase();
  return activeCollections(shelf).some(
    (other) => other.id !== exceptId && other.name.toLocaleLowerCase() === wanted,
  );
}

/**
 * Drops an entry of the same id before adding the new one, so it serves for adding as well as
 * replacing.
 */
function withCollection(shelf: Shelf, collection: ShelfCollection): Shelf {
  const others = shelf.collections.filter(({ id }) => id !== collection.id);
  return { ...shelf, collections: normalizeCollectionArray([...others, collection]) };
}

export function createShelfCollection(
  shelf: Shelf,
  edit: Edit<{ name: string; id?: string }>,
): CollectionEditResult {
  const name = normalizeCollectionName(edit.name);
  if (name === null) return refuse(INVALID_NAME_MESSAGE);
  const active = activeCollections(shelf);
  // Tombstones do not count towards the limit.
  if (active.length >= MAX_ACTIVE_COLLECTIONS) return refuse("分组数量已达上限（200 个）");
  if (isNameTaken(shelf, name)) return refuse(NAME_TAKEN_MESSAGE);
  const id = isAcceptableCollectionId(edit.id) ? edit.id : generateCollectionId();
  // Looks through all collections, tombstones included. Reusing a dissolved id would make
  // withCollection replace its tombstone.
  if (shelf.collections.some((other) => other.id === id)) return refuse("分组标识已存在，请重试");

  // The -1 gives the first collection order 0. Gaps are not filled: orders 0 and 2 lead to 3.
  const order = Math.max(-1, ...active.map((other) => other.order)) + 1;
  const createdAt = nextMonotonicIso(undefined, edit.nowIso);
  const collection = { id, name, order, createdAt, updatedAt: createdAt, deletedAt: null };
  return { ok: true, collection, shelf: withCollection(shelf, collection) };
}

export function renameShelfCollection(
  shelf: Shelf,
  edit: Edit<{ collectionId: string; name: string }>,
): CollectionEditResult {
  // A dissolved collection counts as gone here, so a rename cannot bring it back.
  const current = findActiveCollection(shelf, edit.collectionId);
  if (!current) return refuse(COLLECTION_GONE_MESSAGE);
  const name = normalizeCollectionName(edit.name);
  if (name === null) return refuse(INVALID_NAME_MESSAGE);
  if (isNameTaken(shelf, name, current.id)) return refuse(NAME_TAKEN_MESSAGE);

  const updatedAt = nextMonotonicIso(current.updatedAt, edit.nowIso);
  const collection = { ...current, name, updatedAt };
  return { ok: true, collection, shelf: withCollection(shelf, collection) };
}

/** Leaves a tombstone; the collection's documents become ungrouped. */
export function dissolveShelfCollection(
  shelf: Shelf,
  { collectionId, nowIso }: Edit<{ collectionId: string }>,
): Shelf {
  const current = findActiveCollection(shelf, collectionId);
  if (!current) return shelf;
  const time = nextMonotonicIso(current.updatedAt, nowIso);
  // The documents move with the tombstone's time as their clock, but each stamp also takes account
  // of the document's own last move, so it can differ from the tombstone's.
  const metas = Object.values(shelf.documents).map((meta) =>
    meta.collectionId === collectionId ? movedTo(null, meta, time) : meta,
  );
  // Tombstone and moved documents go into one returned shelf, so no caller sees documents that
  // still point to the dissolved collection.
  return {
    ...withCollection(shelf, { ...current, updatedAt: time, deletedAt: time }),
    documents: normalizeDocumentsRecord(metas),
  };
}

/**
 * Moving to null is stamped like any other move, so ungrouping is a dated change and not just a
 * missing value.
 */
function movedTo(collectionId: string | null, meta: ShelfDocumentMeta, nowIso?: string) {
  const collectionUpdatedAt = nextMonotonicIso(meta.collectionUpdatedAt, nowIso);
  return { ...meta, collectionId, collectionUpdatedAt };
}

/**
 * Both stamps start at the epoch constant, not at the current time, so an entry made for one
 * change does not claim that the other fields were just edited.
 */
function blankMeta(documentId: string): ShelfDocumentMeta {
  return {
    documentId,
    collectionId: null,
    collectionUpdatedAt: EPOCH_SHELF_TIMESTAMP,
    pinnedAt: null,
    pinUpdatedAt: EPOCH_SHELF_TIMESTAMP,
  };
}

/**
 * The common path for assigning, pinning and opening. An unacceptable id returns the given shelf
 * itself, which callers can detect by identity.
 */
function changeMeta(
  shelf: Shelf,
  documentId: string,
  change: (meta: ShelfDocumentMeta) => ShelfDocumentMeta,
): Shelf {
  if (!isAcceptableShelfDocumentId(documentId)) return shelf;
  const changed = change(findDocumentMeta(shelf, documentId) ?? blankMeta(documentId));
  // The old entry must go, or the document would be handed to the normalizer twice.
  const others = Object.values(shelf.documents).filter((meta) => meta.documentId !== documentId);
  return { ...shelf, documents: normalizeDocumentsRecord([...others, changed]) };
}

export function assignDocumentCollection(
  shelf: Shelf,
  { documentId, collectionId, nowIso }: Edit<{ documentId: string; collectionId: string | null }>,
): Shelf {
  // null skips the lookup because it means "no collection"; any other id must name an active one.
  if (collectionId !== null && !findActiveCollection(shelf, collectionId)) return shelf;
  return changeMeta(shelf, documentId, (meta) => movedTo(collectionId, meta, nowIso));
}

export function setDocumentPinned(
  shelf: Shelf,
  { documentId, pinned, nowIso }: Edit<{ documentId: string; pinned: boolean }>,
): Shelf {
  return changeMeta(shelf, documentId, (meta) => {
    // Pinning uses one time for both fields, while unpinning clears pinnedAt but still advances
    // pinUpdatedAt. Pinning a pinned document again gives it a new time and so moves it up among
    // the pins.
    const time = nextMonotonicIso(meta.pinUpdatedAt, nowIso);
    return { ...meta, pinnedAt: pinned ? time : null, pinUpdatedAt: time };
  });
}

export function recordShelfDocumentOpened(
  shelf: Shelf,
  { documentId, nowIso }: Edit<{ documentId: string }>,
): Shelf {
  // Touches nothing but the opening time, so a document first seen here gets an entry that is
  // neither pinned nor grouped.
  return changeMeta(shelf, documentId, (meta) => ({
    ...meta,
    lastOpenedAt: nextMonotonicIso(meta.lastOpenedAt, nowIso),
  }));
}

/** Takes in opening times, in milliseconds, that are later than those on the shelf. */
export function adoptShelfOpenedTimestamps(
  shelf: Shelf,
  openedAtById: Readonly<Record<string, number>>,
): Shelf {
  // An unacceptable id, a time below 1 or NaN, or a time without ISO text is skipped; the rest are
  // still taken in.
  const openings = Object.entries(openedAtById).flatMap(([documentId, time]) => {
    const lastOpenedAt = isAcceptableShelfDocumentId(documentId) && time >= 1 && isoTextOf(time);
    return lastOpenedAt ? [{ ...blankMeta(documentId), lastOpenedAt }] : [];
  });
  if (openings.length === 0) return shelf;
  // A document can be in this list twice, once from the shelf and once as a blank entry with an
  // opening. assembleShelf has to join the two, and the blank one's epoch stamps keep it from
  // overriding a real pin or collection.
  return assembleShelf(shelf.collections, [...Object.values(shelf.documents), ...openings]);
}

export function stripExcludedDocumentsFromShelf(
  shelf: Shelf,
  isExcluded: (documentId: string) => boolean,
): Shelf {
  // Collections stay as they are, even when they lose their last document. A new shelf is returned
  // even if nothing was excluded.
  const kept = Object.entries(shelf.documents).filter(([documentId]) => !isExcluded(documentId));
  return { ...shelf, documents: Object.fromEntries(kept) };
}

export function removeDocumentFromShelf(shelf: Shelf, documentId: string): Shelf {
  // Checked first so that an unknown id gives back the same shelf object. Unlike a dissolved
  // collection, a removed document leaves no tombstone.
  if (!findDocumentMeta(shelf, documentId)) return shelf;
  return stripExcludedDocumentsFromShelf(shelf, (id) => id === documentId);
}
