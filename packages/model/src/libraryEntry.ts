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
}

export const UNTITLED_DOCUMENT = "未命名文档";
const PLACEHOLDER_TITLES = ["", "未命名脑图", UNTITLED_DOCUMENT];
const PLACEHOLDER_ROOT_TITLES = [...PLACEHOLDER_TITLES, "中心主题"];

/** The title to show: a document that was never named goes by its root topic. */
export function resolveEffectiveDocumentTitle(title: string, rootTitle = ""): string {
  const own = title.trim();
  if (!PLACEHOLDER_TITLES.includes(own)) return own;
  const root = rootTitle.trim();
  return PLACEHOLDER_ROOT_TITLES.includes(root) ? own || UNTITLED_DOCUMENT : root;
}
