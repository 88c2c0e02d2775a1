/*
 * Turns untrusted JSON or two existing shelves into one normalised shelf. Parsing validates entry
 * by entry and merging joins the entries of both sides; both then pass through the same assembly,
 * which first reduces entries with the same id to one and then sorts and caps them. Since the
 * choices and sort orders depend on content and not on which side came first, devices that merge
 * the same small shelves end with the same text. Nothing here keeps state or changes its input.
 */
import { isRecord, orAbsent, readEach } from "@velmora/format";
import {
  EMPTY_JOR_LIBRARY_SHELF,
  type LibraryShelfSnapshot,
  type ShelfCollection,
  type ShelfDocumentMeta,
} from "@velmora/model";
import * as v from "valibot";
import { compareStrings } from "../texts";
import {
  compareTimestamps,
  EPOCH_SHELF_TIMESTAMP,
  isIsoTimestamp,
  laterTimestamp,
} from "./timestamps";

export const MAX_ACTIVE_COLLECTIONS = 200;
/**
 * Tombstones have a cap of their own, so they never take a place from an active collection.
 */
const MAX_TOMBSTONE_COLLECTIONS = 100;
const MAX_SHELF_DOCUMENTS = 5000;
const MAX_RECENT_OPENED_DOCUMENTS = 200;
/** In UTF-16 units, which also keeps a name within the service's 180 bytes of UTF-8. */
export const MAX_COLLECTION_NAME_CHARS = 60;

export function isAcceptableCollectionId(value: unknown): value is string {
  return typeof value === "string" && /^[A-Za-z0-9_-]{1,80}$/.test(value);
}

export function isAcceptableShelfDocumentId(value: unknown): value is string {
  // Whitespace and the characters / ? # % and backslash are refused, so "a/b" is no document id.
  return typeof value === "string" && /^[^\s/?#%\\]{1,200}$/.test(value);
}

/** The name on one line with single spaces, or null when it is empty or too long. */
export function normalizeCollectionName(value: unknown): string | null {
  if (typeof value !== "string") return null;
  // Everything below the space, and U+007F, becomes a space. Without the u flag the pattern sees
  // UTF-16 units, and surrogate halves lie within the kept range, so emoji survive.
  const withoutControls = value.replace(/[^ -~\u0080-\uffff]/g, " ");
  const name = withoutControls.replace(/\s+/g, " ").trim();
  return name !== "" && name.length <= MAX_COLLECTION_NAME_CHARS ? name : null;
}

/** The active collections in their order, then the newest tombstones. */
export function normalizeCollectionArray(collections: readonly ShelfCollection[]) {
  // The id settles what order and creation time leave equal, so the result does not depend on the
  // order of the input. The filter has already made a new array, so sorting leaves the caller's
  // alone.
  const active = collections
    .filter(({ deletedAt }) => deletedAt === null)
    .sort(
      (a, b) =>
        a.order - b.order ||
        compareTimestamps(a.createdAt, b.createdAt) ||
        compareStrings(a.id, b.id),
    );
  const tombstones = collections
    .filter(({ deletedAt }) => deletedAt !== null)
    .sort(
      (a, b) =>
        compareTimestamps(b.deletedAt ?? "", a.deletedAt ?? "") ||
        compareTimestamps(b.updatedAt, a.updatedAt) ||
        compareStrings(a.id, b.id),
    );
  return [
    ...active.slice(0, MAX_ACTIVE_COLLECTIONS),
    ...tombstones.slice(0, MAX_TOMBSTONE_COLLECTIONS),
  ];
}

const isOrganised = (meta: ShelfDocumentMeta) =>
  meta.collectionId !== null || meta.pinnedAt !== null;

/**
 * A meta whose collection or pin was changed and then cleared is not one of these: its update time
 * must survive to beat an older value from another device in a merge.
 */
function isPureOpenedOnlyMeta(meta: ShelfDocumentMeta): boolean {
  return (
    !isOrganised(meta) &&
    meta.collectionUpdatedAt === EPOCH_SHELF_TIMESTAMP &&
    meta.pinUpdatedAt === EPOCH_SHELF_TIMESTAMP
  );
}

function latestMetaTimestamp(meta: ShelfDocumentMeta): string {
  const changed = laterTimestamp(meta.collectionUpdatedAt, meta.pinUpdatedAt);
  return laterTimestamp(changed, meta.lastOpenedAt);
}

/** The order of `compareTimestamps`, with each time parsed once: every edit sorts all metas. */
function newestFirst(metas: ShelfDocumentMeta[], timeOf: (meta: ShelfDocumentMeta) => string) {
  return metas
    .map((meta) => {
      const time = timeOf(meta);
      return { meta, time, instant: Date.parse(time) };
    })
    .sort(
      (a, b) =>
        b.instant - a.instant ||
        compareStrings(b.time, a.time) ||
        compareStrings(a.meta.documentId, b.meta.documentId),
    )
    .map(({ meta }) => meta);
}

function forgetOldOpenings(metas: readonly ShelfDocumentMeta[]): ShelfDocumentMeta[] {
  const opened = metas.filter((meta) => meta.lastOpenedAt !== undefined);
  // The set holds the meta objects themselves, which works because the sort hands back the same
  // objects and not copies.
  const old = new Set(
    newestFirst(opened, (meta) => meta.lastOpenedAt ?? "").slice(MAX_RECENT_OPENED_DOCUMENTS),
  );
  return metas.flatMap((meta) => {
    // Three outcomes: a recent or never opened meta stays as it is, an old one with nothing else
    // to tell goes, and any other old one loses just its opening time.
    if (!old.has(meta)) return [meta];
    const { lastOpenedAt: _forgotten, ...rest } = meta;
    return isPureOpenedOnlyMeta(meta) ? [] : [rest];
  });
}

/** Organised documents come first, so the cap drops the others before them. */
export function normalizeDocumentsRecord(metas: readonly ShelfDocumentMeta[]) {
  // Openings are forgotten before sorting, because a dropped opening time must not influence the
  // order. Otherwise parsing the stored result again could order it differently.
  const sorted = newestFirst(forgetOldOpenings(metas), latestMetaTimestamp);
  const kept = [...sorted.filter(isOrganised), ...sorted.filter((meta) => !isOrganised(meta))];
  // Unlike an assignment, this makes a plain entry of an id such as "__proto__".
  return Object.fromEntries(
    kept.slice(0, MAX_SHELF_DOCUMENTS).map((meta) => [meta.documentId, meta]),
  );
}

/** A total order on the versions of a collection, so every device picks the same one. */
function pickWinningCollection(a: ShelfCollection, b: ShelfCollection): ShelfCollection {
  // At equal update times a tombstone wins, as its time sorts after the empty string; then the
  // greater name, the smaller order and the greater creation time decide. With orders 0 and 1 the
  // lead of the first is 1 - 0 = 1, so it wins.
  const lead =
    compareTimestamps(a.updatedAt, b.updatedAt) ||
    compareStrings(a.deletedAt ?? "", b.deletedAt ?? "") ||
    compareStrings(a.name, b.name) ||
    b.order - a.order ||
    compareStrings(a.createdAt, b.createdAt);
  // At 0 the two agree in all that was compared, so either will do.
  return lead >= 0 ? a : b;
}

function pickWinningDocumentMeta(a: ShelfDocumentMeta, b: ShelfDocumentMeta): ShelfDocumentMeta {
  // A value and its update time are always taken from the same side. At equal times the greater
  // text wins and null counts as empty, so null against "b" gives "b": filing or pinning beats
  // clearing.
  const winner = (value: "collectionId" | "pinnedAt", time: `${"collection" | "pin"}UpdatedAt`) =>
    (compareTimestamps(b[time], a[time]) || compareStrings(b[value] ?? "", a[value] ?? "")) > 0
      ? b
      : a;
  // The two pairs are settled separately, so a move on one device and a pin on another both
  // survive.
  const { collectionId, collectionUpdatedAt } = winner("collectionId", "collectionUpdatedAt");
  const { pinnedAt, pinUpdatedAt } = winner("pinnedAt", "pinUpdatedAt");
  const lastOpenedAt = a.lastOpenedAt
    ? laterTimestamp(a.lastOpenedAt, b.lastOpenedAt)
    : b.lastOpenedAt;
  return {
    documentId: a.documentId,
    collectionId,
    collectionUpdatedAt,
    pinnedAt,
    pinUpdatedAt,
    ...(lastOpenedAt && { lastOpenedAt }),
  };
}

/**
 * Folds duplicates in pairs, so three entries become pick(pick(x, y), z). A Map is used because
 * ids such as "__proto__" are ordinary keys in it.
 */
function combineBy<T>(items: readonly T[], idOf: (item: T) => string, pick: (a: T, b: T) => T) {
  const byId = new Map<string, T>();
  for (const item of items) {
    const earlier = byId.get(idOf(item));
    byId.set(idOf(item), earlier ? pick(earlier, item) : item);
  }
  return [...byId.values()];
}

/** The normalised shelf of these entries, among which an id may occur more than once. */
export function assembleShelf(
  collections: readonly ShelfCollection[],
  metas: readonly ShelfDocumentMeta[],
): LibraryShelfSnapshot {
  // Duplicates are combined before the caps apply, so two versions of one collection do not use up
  // two places.
  return {
    version: 1,
    collections: normalizeCollectionArray(
      combineBy(collections, ({ id }) => id, pickWinningCollection),
    ),
    documents: normalizeDocumentsRecord(
      combineBy(metas, ({ documentId }) => documentId, pickWinningDocumentMeta),
    ),
  };
}

/** What one side lacks is never a deletion: a dissolution travels as a tombstone. */
export function mergeLibraryShelfSnapshots(a: LibraryShelfSnapshot, b: LibraryShelfSnapshot) {
  return assembleShelf(
    [...a.collections, ...b.collections],
    [...Object.values(a.documents), ...Object.values(b.documents)],
  );
}

const TimeSchema = v.custom<string>(isIsoTimestamp);
const CollectionIdSchema = v.custom<string>(isAcceptableCollectionId);

/**
 * An unusable order falls back to 0 and -3.5 becomes -3, but a bad id, name or time rejects the
 * collection. A refused name arrives as null, which the closing string check turns away.
 */
const CollectionSchema = v.object({
  id: CollectionIdSchema,
  name: v.pipe(v.unknown(), v.transform(normalizeCollectionName), v.string()),
  order: v.fallback(v.pipe(v.number(), v.finite(), v.transform(Math.trunc)), 0),
  createdAt: TimeSchema,
  updatedAt: TimeSchema,
  deletedAt: v.nullish(TimeSchema, null),
});

/**
 * A missing collection or pin reads as null, while one of the wrong form fails the whole entry.
 * The update times are required.
 */
const MetaSchema = v.object({
  collectionId: v.nullish(CollectionIdSchema, null),
  collectionUpdatedAt: TimeSchema,
  pinnedAt: v.nullish(TimeSchema, null),
  pinUpdatedAt: TimeSchema,
  lastOpenedAt: orAbsent(TimeSchema),
  documentId: orAbsent(v.string()),
});

function readMeta([key, value]: [string, unknown]): ShelfDocumentMeta[] {
  const { success, output } = v.safeParse(MetaSchema, value);
  if (!success || !isAcceptableShelfDocumentId(key)) return [];
  const { documentId = key, lastOpenedAt, ...pairs } = output;
  // The key is the document's identity. An entry without a documentId takes it from the key, and
  // one that names another document is dropped.
  if (documentId !== key) return [];
  // The opening time is left out when absent, not set to undefined, since forgetOldOpenings tests
  // for undefined and the stored text should hold no trace of it.
  return [{ documentId, ...pairs, ...(lastOpenedAt && { lastOpenedAt }) }];
}

/** Never fails: entries that do not fit are dropped one by one. */
export function parseLibraryShelfSnapshot(value: unknown): LibraryShelfSnapshot {
  // The version must be the number 1; the text "1" gives the empty shelf too.
  if (!isRecord(value) || value.version !== 1) return EMPTY_JOR_LIBRARY_SHELF;
  return assembleShelf(
    readEach(CollectionSchema, value.collections),
    Object.entries(isRecord(value.documents) ? value.documents : {}).flatMap(readMeta),
  );
}
