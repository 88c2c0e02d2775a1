import type { CloudRole } from "./cloudDocuments";
import type { DocumentSyncStatus } from "./cloudSync";

/** One row of the library: a document on the device, or one that is only in the cloud. */
export interface LibraryEntry {
  id: string;
  title: string;
  rootTitle?: string;
  branches?: string[];
  modifiedAt?: number;
  nodeCount?: number;
  sheetCount?: number;
  /** Absent counts as "local-only". */
  syncStatus?: DocumentSyncStatus;
  cloudRole?: CloudRole;
}

/** One row of the trash, which joins the device's and the account's. */
export interface TrashEntry {
  id: string;
  title: string;
  deletedAt: string;
  hasLocalCopy: boolean;
  inCloudTrash: boolean;
  /** Its deletion has yet to reach the cloud. Purging it takes the cloud copy along. */
  owedToCloudTrash?: boolean;
}

export { INBOX_TITLE, resolveEffectiveDocumentTitle, UNTITLED_DOCUMENT } from "@velmora/format";
