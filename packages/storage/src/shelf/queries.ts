/*
 * Answers questions about a shelf held in memory without changing it. Lookups of a document go
 * through its meta, and a lookup of its collection then goes on to the collection list, where a
 * tombstone counts as no collection at all. The filter and the pinned-first sort build on these
 * lookups, so a document that still names a dissolved collection is treated as ungrouped
 * everywhere here.
 */
import type { LibraryShelfSnapshot, ShelfCollection, ShelfDocumentMeta } from "@velmora/model";
import { compareTimestamps } from "./timestamps";

type Shelf = LibraryShelfSnapshot;

export function findDocumentMeta(shelf: Shelf, documentId: string): ShelfDocumentMeta | undefined {
  // An id such as "constructor" would otherwise find a member that every object inherits.
  return Object.hasOwn(shelf.documents, documentId) ? shelf.documents[documentId] : undefined;
}

export function isNonEmptyShelf(shelf: Shelf): boolean {
  return shelf.collections.length > 0 || Object.keys(shelf.documents).length > 0;
}

/** In display order, which is the order that a shelf keeps them in. */
export function activeCollections(shelf: Shelf): ShelfCollection[] {
  return shelf.collections.filter(({ deletedAt }) => deletedAt === null);
}

export function findActiveCollection(shelf: Shelf, collectionId: string): ShelfCollection | null {
  const found = shelf.collections.find(({ id }) => id === collectionId);
  // With no match the left side is undefined, which is not null, so a missing collection and a
  // tombstone both give null.
  return found?.deletedAt === null ? found : null;
}

export function findDocumentCollection(shelf: Shelf, documentId: string): ShelfCollection | null {
  const collectionId = findDocumentMeta(shelf, documentId)?.collectionId;
  return collectionId ? findActiveCollection(shelf, collectionId) : null;
}

export function effectiveDocumentCollectionId(shelf: Shelf, documentId: string): string | null {
  return findDocumentCollection(shelf, documentId)?.id ?? null;
}

function documentPinnedAt(shelf: Shelf, documentId: string): string | null {
  return findDocumentMeta(shelf, documentId)?.pinnedAt ?? null;
}

export function isDocumentPinned(shelf: Shelf, documentId: string): boolean {
  return documentPinnedAt(shelf, documentId) !== null;
}

function documentLastOpenedAt(shelf: Shelf, documentId: string): string | null {
  return findDocumentMeta(shelf, documentId)?.lastOpenedAt ?? null;
}

export function documentLastOpenedMs(shelf: Shelf, documentId: string): number | null {
  const openedAt = documentLastOpenedAt(shelf, documentId);
  return openedAt === null ? null : Date.parse(openedAt);
}

/** The filter is "all", "pinned", "ungrouped" or a collection's id. */
export function matchesCollectionFilter(shelf: Shelf, documentId: string, filter: string): boolean {
  if (filter === "all") return true;
  if (filter === "pinned") return isDocumentPinned(shelf, documentId);
  const collectionId = effectiveDocumentCollectionId(shelf, documentId);
  // The id of a dissolved collection matches nothing, because its documents now have null here.
  return collectionId === (filter === "ungrouped" ? null : filter);
}

/** The most recently pinned first; otherwise the given order holds. */
export function sortWithPinnedFirst<T>(
  items: readonly T[],
  documentIdOf: (item: T) => string,
  shelf: Shelf,
): T[] {
  const pinOf = (item: T) => documentPinnedAt(shelf, documentIdOf(item)) ?? "";
  // The empty string that stands for "not pinned" is falsy, so the filter drops it before any
  // times are compared.
  const pinned = items.filter(pinOf).sort((a, b) => compareTimestamps(pinOf(b), pinOf(a)));
  return [...pinned, ...items.filter((item) => !pinOf(item))];
}
