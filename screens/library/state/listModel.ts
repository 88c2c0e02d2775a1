/*
 * Turns the unified entries into the lists that the library shows, without reordering the caller's
 * arrays. `sortEntries` filters, orders and moves pins to the front; `findFeaturedEntry` expects
 * that result and picks one map from it, passing over the id from `findInboxEntryId`;
 * `toListItems` pads a list for a grid. Sorting by opening and the choice of the featured map
 * share one rule for when a map was last opened.
 */
import { ownValue } from "@velmora/format";
import {
  INBOX_TITLE,
  type LibraryEntry,
  type LibraryShelfSnapshot,
  resolveEffectiveDocumentTitle,
} from "@velmora/model";
import {
  documentLastOpenedMs,
  effectiveDocumentCollectionId,
  isDocumentPinned,
  matchesCollectionFilter,
  sortWithPinnedFirst,
} from "@velmora/storage";
import { isHomeView, type LibraryFilters } from "./filters";

/** What the lists are made from. */
export interface ListSources {
  /** Newest first. */
  unifiedEntries: readonly LibraryEntry[];
  libraryShelf: LibraryShelfSnapshot;
  signedIn: boolean;
  /** The account's shelf is up to date, so it alone tells what was opened last. */
  cloudRecencyTrusted: boolean;
  /** This device's own openings. */
  lastOpenedById: Readonly<Record<string, number>>;
}

export interface CollectionCounts {
  pinned: number;
  ungrouped: number;
  byCollection: Map<string, number>;
}

export type ListItem = { kind: "entry"; entry: LibraryEntry } | { kind: "spacer"; id: string };

type Order = (a: LibraryEntry, b: LibraryEntry) => number;

const RECENT_LIMIT = 8;

export function resolveDisplayTitle({ title, rootTitle }: LibraryEntry): string {
  return resolveEffectiveDocumentTitle(title, rootTitle);
}

export const isCloudOnly = ({ syncStatus }: LibraryEntry) => syncStatus === "cloud-only";

/**
 * An owner's entry, or one without a role, counts as the user's own.
 */
const isShared = ({ cloudRole }: LibraryEntry) => cloudRole === "editor" || cloudRole === "viewer";

/**
 * With 5 on the shelf and 9 on the device the result is 9, or 5 once the shelf is trusted. Zero
 * stands for a map with no known opening.
 */
function resolveLastOpenedMs(sources: ListSources, id: string): number {
  const onShelf = documentLastOpenedMs(sources.libraryShelf, id) ?? 0;
  if (sources.cloudRecencyTrusted) return onShelf;
  return Math.max(onShelf, ownValue(sources.lastOpenedById, id) ?? 0);
}

/**
 * The preferred id wins whatever the entry's title, even if it is cloud-only. When it is null or
 * not listed, the first entry on the device with the inbox title serves.
 */
export function findInboxEntryId(entries: readonly LibraryEntry[], preferredId: string | null) {
  const inbox =
    entries.find(({ id }) => id === preferredId) ??
    entries.find((entry) => !isCloudOnly(entry) && resolveDisplayTitle(entry) === INBOX_TITLE);
  return inbox?.id ?? null;
}

export function countCollections(
  entries: readonly LibraryEntry[],
  shelf: LibraryShelfSnapshot,
): CollectionCounts {
  // `pinned` overlaps the other counts: a pinned entry also counts as ungrouped or in its
  // collection. Those two kinds together add up to the number of entries.
  const counts: CollectionCounts = { pinned: 0, ungrouped: 0, byCollection: new Map() };
  for (const { id } of entries) {
    if (isDocumentPinned(shelf, id)) counts.pinned += 1;
    const collectionId = effectiveDocumentCollectionId(shelf, id);
    if (collectionId === null) counts.ungrouped += 1;
    else counts.byCollection.set(collectionId, (counts.byCollection.get(collectionId) ?? 0) + 1);
  }
  return counts;
}

function recentCandidates({ unifiedEntries, cloudRecencyTrusted }: ListSources): LibraryEntry[] {
  // A `local-only` entry that carries a cloud role still belongs to the account.
  const ofAccount = unifiedEntries.filter(
    ({ syncStatus, cloudRole }) => syncStatus !== "local-only" || cloudRole,
  );
  // Copied because the caller sorts in place, and `unifiedEntries` must keep its order.
  return cloudRecencyTrusted && ofAccount.length > 0 ? ofAccount : [...unifiedEntries];
}

function filterEntries(sources: ListSources, filters: LibraryFilters): LibraryEntry[] {
  const { unifiedEntries, libraryShelf, signedIn } = sources;
  const { libraryScope, locationFilter, collectionFilter } = filters;
  // Returns before scope, location or sign-in is looked at, so a collection shows shared maps too.
  if (collectionFilter !== "all") {
    return unifiedEntries.filter(({ id }) =>
      matchesCollectionFilter(libraryShelf, id, collectionFilter),
    );
  }
  if (libraryScope === "shared") return signedIn ? unifiedEntries.filter(isShared) : [];

  const mine = unifiedEntries.filter((entry) => !isShared(entry));
  if (locationFilter === "all") return mine;
  if (locationFilter === "local") return mine.filter((entry) => !isCloudOnly(entry));
  // A missing status is read as `local-only`, so such an entry passes the local filter and fails
  // this one. A `synced` entry passes both.
  return mine.filter(({ syncStatus = "local-only" }) => signedIn && syncStatus !== "local-only");
}

const byUpdated: Order = (a, b) => (b.modifiedAt ?? 0) - (a.modifiedAt ?? 0);
const byId: Order = (a, b) => Number(a.id > b.id) - Number(a.id < b.id);

function orderOf(sortOrder: LibraryFilters["sortOrder"], sources: ListSources): Order {
  if (sortOrder === "updated") return byUpdated;
  if (sortOrder === "opened") {
    const openedAt = ({ id }: LibraryEntry) => resolveLastOpenedMs(sources, id);
    // Equal times, as for two maps without a known opening, give 0, and `||` then moves on to the
    // date of change.
    return (a, b) => openedAt(b) - openedAt(a) || byUpdated(a, b);
  }
  // One collator for the whole sort: Hermes builds a new one for every `localeCompare`.
  const collator = new Intl.Collator("zh-CN");
  return (a, b) =>
    collator.compare(resolveDisplayTitle(a), resolveDisplayTitle(b)) || byUpdated(a, b);
}

export function sortEntries(sources: ListSources, filters: LibraryFilters): LibraryEntry[] {
  if (filters.libraryScope === "trash") return [];
  // This list ignores pins, location and the chosen sort order. The id settles the last ties, so
  // what falls beyond the limit does not depend on the order of the input.
  if (filters.libraryScope === "recent" && filters.collectionFilter === "all") {
    const byOpened = orderOf("opened", sources);
    return recentCandidates(sources)
      .sort((a, b) => byOpened(a, b) || byId(a, b))
      .slice(0, RECENT_LIMIT);
  }
  // Every branch of `filterEntries` returns a new array, which makes sorting in place harmless to
  // the shared entries.
  const sorted = filterEntries(sources, filters).sort(orderOf(filters.sortOrder, sources));
  return sortWithPinnedFirst(sorted, ({ id }) => id, sources.libraryShelf);
}

/** The map that the user most likely wants to go on with. Pins say that better, so they win. */
export function findFeaturedEntry(
  sortedEntries: readonly LibraryEntry[],
  sources: ListSources,
  filters: LibraryFilters,
  inboxEntryId: string | null,
): LibraryEntry | undefined {
  if (!isHomeView(filters)) return undefined;
  if (sortedEntries.some(({ id }) => isDocumentPinned(sources.libraryShelf, id))) return undefined;

  const candidates = sortedEntries.filter(({ id }) => id !== inboxEntryId);
  // `times` and `candidates` share their indexes, so the inbox has to be filtered out before the
  // times are taken.
  const times = candidates.map(({ id }) => resolveLastOpenedMs(sources, id));
  // The 0 keeps an empty list from giving `-Infinity`. On a tie, `indexOf` finds the map that
  // stands higher in the list.
  const latest = Math.max(0, ...times);
  return latest > 0
    ? candidates[times.indexOf(latest)]
    : candidates.find((entry) => !isCloudOnly(entry));
}

/** Spacers fill the last row of a grid, so that its cells keep their width. */
export function toListItems(entries: readonly LibraryEntry[], columns: number): ListItem[] {
  // Seven entries in three columns: 7 % 3 is 1, so 3 - 1 = 2 spacers. The outer remainder turns 3
  // into 0 when the last row is already full.
  const missing = (columns - (entries.length % columns)) % columns;
  return [
    ...entries.map((entry): ListItem => ({ kind: "entry", entry })),
    ...Array.from(
      { length: missing },
      (_, i): ListItem => ({ kind: "spacer", id: `__spacer_${i}` }),
    ),
  ];
}
