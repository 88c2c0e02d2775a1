import type { ContentSearchHit } from "@velmora/format";
import type { Outcome } from "../actionResult";

/** Where a captured thought went. */
export interface CaptureLocation {
  documentId?: string;
  documentTitle?: string;
  sheetId?: string;
}

export interface ContentSearchResult {
  hits: ContentSearchHit[];
  /** There were more hits than the engine lists. */
  truncated: boolean;
}

export interface LibraryActions {
  quickCapture(
    text: string,
    detail?: string,
    openAfter?: boolean,
    url?: string,
  ): Outcome<CaptureLocation>;
  startPersonalMethod(methodId: string, documentTitle?: string): Outcome;
  harvestCurrentAsMethod(title: string): Outcome;
  deletePersonalMethod(methodId: string): Outcome;
  /** The one operation that rejects when it fails. */
  searchLibraryContent(query: string, skipDocumentIds?: string[]): Promise<ContentSearchResult>;
}

export interface ShelfActions {
  createCollection(name: string): Outcome<{ collectionId: string }>;
  renameCollection(collectionId: string, name: string): Outcome;
  dissolveCollection(collectionId: string): Outcome;
  assignDocumentCollection(documentId: string, collectionId: string | null): Outcome;
  toggleDocumentPin(documentId: string): Outcome;
}

export interface TrashActions {
  /** Moves the document to the trash. Its record stays until it is purged. */
  deleteDocument(documentId: string): Outcome;
  restoreTrashDocument(documentId: string): Outcome;
  purgeTrashDocument(documentId: string): Outcome;
}
