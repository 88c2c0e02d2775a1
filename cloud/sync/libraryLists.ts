/*
 * Merges the device's documents and trash with the account's cloud lists into one library list and
 * one trash list. Both builders only read the sources handed to them and return new arrays. They
 * share one rule for whether a local copy outlives the trashing of its cloud copy, so a document
 * that the library drops for that reason turns up in the trash list. Signed out, only the device's
 * own data counts.
 */
import { idsOf, ownValue } from "@velmora/format";
import {
  type CloudDocumentRow,
  type CloudRole,
  type LibraryEntry,
  type LocalTrash,
  resolveEffectiveDocumentTitle,
  type TrashEntry,
  UNTITLED_DOCUMENT,
} from "@velmora/model";
import { activeIdsOf } from "./removal";

/** The model's fields of the same names. The cloud's lists count only while `signedIn`. */
interface LibrarySources {
  entries?: readonly LibraryEntry[];
  localTrash?: LocalTrash;
  owedToCloudTrashIds?: readonly string[];
  signedIn?: boolean;
  accountId?: string;
  cloudDocuments?: readonly CloudDocumentRow[];
  cloudTrash?: readonly CloudDocumentRow[];
  cloudCatalogLoaded?: boolean;
  cleanSyncedIds?: readonly string[];
  pausedLocalOnlyIds?: readonly string[];
}

const UNKNOWN_TIME = "1970-01-01T00:00:00.000Z";

/**
 * An unreadable date counts as 0, since NaN would make the order of a sort meaningless.
 */
const timeOf = (dateTime: string) => Date.parse(dateTime) || 0;

/** A copy with content that the cloud lacks stays in the library when its cloud copy is trashed. */
function outlivesCloudCopy({ id, syncStatus }: LibraryEntry, sources: LibrarySources): boolean {
  // Being clean outweighs the other signs: such a copy goes with its cloud copy even if its status
  // still says pending.
  if (sources.cleanSyncedIds?.includes(id)) return false;
  return syncStatus === "pending" || sources.pausedLocalOnlyIds?.includes(id) === true;
}

/**
 * No role is claimed unless both ids are known.
 */
function roleByOwner({ ownerId }: CloudDocumentRow, accountId?: string): CloudRole | undefined {
  if (!ownerId || !accountId) return undefined;
  return ownerId === accountId ? "owner" : "editor";
}

function cloudOnlyEntry(row: CloudDocumentRow, accountId?: string): LibraryEntry {
  const cloudRole = row.role ?? roleByOwner(row, accountId);
  return {
    id: row.id,
    title: row.title || UNTITLED_DOCUMENT,
    modifiedAt: timeOf(row.updatedAt),
    syncStatus: "cloud-only",
    ...(cloudRole && { cloudRole }),
  };
}

function joinWithCloud(sources: LibrarySources): LibraryEntry[] {
  const { entries = [], cloudDocuments = [], cloudTrash = [], cleanSyncedIds = [] } = sources;
  const [localIds, trashIds] = [idsOf(entries), idsOf(cloudTrash)];
  const activeIds = activeIdsOf(cloudDocuments);
  // Holds for a clean copy that the loaded catalogue no longer lists. Before the catalogue is
  // loaded its list may be empty, and every clean copy would look purged.
  const isPurged = (id: string) =>
    sources.cloudCatalogLoaded && !activeIds.has(id) && cleanSyncedIds.includes(id);

  return [
    ...entries.filter((entry) =>
      trashIds.has(entry.id) ? outlivesCloudCopy(entry, sources) : !isPurged(entry.id),
    ),
    ...cloudDocuments
      .filter(({ id, deletedAt }) => !deletedAt && !localIds.has(id) && !trashIds.has(id))
      .map((row) => cloudOnlyEntry(row, sources.accountId)),
  ];
}

/** The device's documents and the account's cloud-only ones, newest first. */
export function buildUnifiedLibraryEntries(sources: LibrarySources): LibraryEntry[] {
  const { entries = [], localTrash = {}, signedIn } = sources;
  // The filter makes a new array, so the sort leaves the caller's entries in their order. It also
  // hides cloud-only rows of documents that are in the local trash.
  return (signedIn ? joinWithCloud(sources) : entries)
    .filter(({ id }) => !Object.hasOwn(localTrash, id))
    .sort((a, b) => (b.modifiedAt ?? 0) - (a.modifiedAt ?? 0));
}

/** The device's trash and the account's as one list, last deleted first. */
export function buildUnifiedTrashEntries(sources: LibrarySources): TrashEntry[] {
  const { entries = [], localTrash = {}, cloudTrash = [], signedIn } = sources;
  const entriesById = new Map(entries.map((entry) => [entry.id, entry]));
  // Signed out this map is empty, so cloud rows add neither ids nor titles nor dates below.
  const rowsById = new Map(signedIn ? cloudTrash.map((row) => [row.id, row]) : []);
  const trashedInCloud = [...rowsById.keys()].filter((id) => {
    const entry = entriesById.get(id);
    return !entry || !outlivesCloudCopy(entry, sources);
  });

  // The set gives a document that is in both trashes a single entry.
  return [...new Set([...Object.keys(localTrash), ...trashedInCloud])]
    .map((id): TrashEntry => {
      // Each may be undefined, though an id without a row has an entry in the local trash. What
      // the local trash recorded wins over the row for the deletion time.
      const [entry, row] = [entriesById.get(id), rowsById.get(id)];
      const trashed = ownValue(localTrash, id);
      return {
        id,
        title: entry
          ? resolveEffectiveDocumentTitle(entry.title, entry.rootTitle)
          : trashed?.title?.trim() || row?.title.trim() || UNTITLED_DOCUMENT,
        deletedAt: trashed?.deletedAt ?? row?.deletedAt ?? row?.updatedAt ?? UNKNOWN_TIME,
        hasLocalCopy: entry !== undefined,
        inCloudTrash: row !== undefined,
        ...(sources.owedToCloudTrashIds?.includes(id) && { owedToCloudTrash: true }),
      };
    })
    .sort((a, b) => timeOf(b.deletedAt) - timeOf(a.deletedAt));
}
