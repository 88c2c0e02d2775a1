export interface ShelfCollection {
  id: string;
  name: string;
  order: number;
  createdAt: string;
  updatedAt: string;
  /** A dissolved collection stays as a tombstone, so that it wins against older copies. */
  deletedAt: string | null;
}

/** The collection, the pin and the last opening each merge by their own time. */
export interface ShelfDocumentMeta {
  documentId: string;
  /** May name a dissolved or unknown collection; the document then counts as ungrouped. */
  collectionId: string | null;
  collectionUpdatedAt: string;
  pinnedAt: string | null;
  pinUpdatedAt: string;
  lastOpenedAt?: string;
}

/** How the user has organised the library. Equal shelves serialise to equal texts. */
export interface LibraryShelfSnapshot {
  version: 1;
  collections: readonly ShelfCollection[];
  documents: Readonly<Record<string, ShelfDocumentMeta>>;
}

export const EMPTY_JOR_LIBRARY_SHELF: LibraryShelfSnapshot = {
  version: 1,
  collections: [],
  documents: {},
};
