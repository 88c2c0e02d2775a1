/*
 * Tests the shelf edits together with the queries that read their results and the merge that joins
 * two copies of a shelf. The cases cover refused collection edits, edits made with a slow clock,
 * and the sort order of pins. Edits return new shelves, so a test can keep an earlier one and
 * merge or compare it with a later one.
 */
import { EMPTY_JOR_LIBRARY_SHELF as EMPTY, type LibraryShelfSnapshot } from "@velmora/model";
import { expect, test } from "vitest";
import {
  assignDocumentCollection,
  createShelfCollection,
  dissolveShelfCollection,
  recordShelfDocumentOpened,
  removeDocumentFromShelf,
  renameShelfCollection,
  setDocumentPinned,
} from "./edits";
import {
  activeCollections,
  documentLastOpenedMs,
  isDocumentPinned,
  matchesCollectionFilter,
  sortWithPinnedFirst,
} from "./queries";
import { mergeLibraryShelfSnapshots as merge } from "./snapshot";

/**
 * Passed as nowIso to act as a clock far behind the times already on the shelf.
 */
const BEHIND = "2001-01-01T00:00:00.000Z";

/**
 * Uses each name as the id too, and throws on a refusal so that no test goes on with fewer
 * collections than it asked for.
 */
function withCollections(...names: string[]): LibraryShelfSnapshot {
  return names.reduce((shelf, name) => {
    const result = createShelfCollection(shelf, { name, id: name });
    if (!result.ok) throw new Error(result.message);
    return result.shelf;
  }, EMPTY);
}

test("collections refuse bad names, taken names and ids, and the 201st", () => {
  // Two active collections and one dissolved. The name "gone" is free again, but its id is still
  // taken.
  const shelf = dissolveShelfCollection(withCollections("work", "home", "gone"), {
    collectionId: "gone",
  });
  const full = withCollections(...Array.from({ length: 200 }, (_, index) => `c${index}`));
  // "Work" clashes with "work" because case is ignored, yet work itself may become "WORK". The
  // collection newly named "gone" gets order 2, after work at 0 and home at 1; the dissolved one
  // does not count.
  const results = [
    createShelfCollection(shelf, { name: " " }),
    createShelfCollection(shelf, { name: "Work" }),
    createShelfCollection(shelf, { name: "new", id: "gone" }),
    createShelfCollection(full, { name: "new" }),
    createShelfCollection(shelf, { name: "gone" }),
    renameShelfCollection(shelf, { collectionId: "gone", name: "new" }),
    renameShelfCollection(shelf, { collectionId: "home", name: "WORK" }),
    renameShelfCollection(shelf, { collectionId: "work", name: "WORK" }),
  ];
  expect(results.map((result) => (result.ok ? result.collection : result.message))).toMatchObject([
    "分组名称不能为空（最多 60 个字符）",
    "已存在同名分组",
    "分组标识已存在，请重试",
    "分组数量已达上限（200 个）",
    { id: expect.stringMatching(/^col_[0-9a-f]{32}$/), order: 2 },
    "分组不存在或已解散",
    "已存在同名分组",
    { name: "WORK", order: 0 },
  ]);
});

test("an edit beats the copy that it was made from, even when the clock is behind", () => {
  // Plain assignment under this key would set an object's prototype instead of adding an entry, so
  // the id shows whether documents are stored as own properties.
  const documentId = "__proto__";
  const grouped = assignDocumentCollection(withCollections("work"), {
    documentId,
    collectionId: "work",
  });
  const before = setDocumentPinned(grouped, { documentId, pinned: true });
  expect(matchesCollectionFilter(before, documentId, "work")).toBe(true);

  const unpinned = setDocumentPinned(before, { documentId, pinned: false, nowIso: BEHIND });
  // The older copy still has the pin and the group. They would come back if the edits had simply
  // taken the 2001 time.
  const after = merge(
    before,
    dissolveShelfCollection(unpinned, { collectionId: "work", nowIso: BEHIND }),
  );
  expect(activeCollections(after)).toEqual([]);
  expect(Object.values(after.documents)).toMatchObject([{ collectionId: null, pinnedAt: null }]);
  expect(matchesCollectionFilter(after, documentId, "ungrouped")).toBe(true);

  // Refused edits must return the very same object, hence toBe. The reasons are a dissolved
  // collection, an unacceptable id, and a name that plain objects inherit but no document has.
  expect(assignDocumentCollection(after, { documentId, collectionId: "work" })).toBe(after);
  expect(setDocumentPinned(after, { documentId: "a#b", pinned: true })).toBe(after);
  expect(removeDocumentFromShelf(after, "constructor")).toBe(after);
  expect(Object.keys(removeDocumentFromShelf(after, documentId).documents)).toEqual([]);
});

test("pins sort first, the latest on top; an opening pins nothing", () => {
  let shelf = setDocumentPinned(EMPTY, { documentId: "b", pinned: true, nowIso: BEHIND });
  shelf = setDocumentPinned(shelf, { documentId: "d", pinned: true });
  shelf = recordShelfDocumentOpened(shelf, { documentId: "c", nowIso: BEHIND });
  // d was pinned now and b in 2001, so d leads. c was merely opened, so it keeps its place after
  // a.
  expect(sortWithPinnedFirst(["a", "b", "c", "d"], (id) => id, shelf)).toEqual([
    "d",
    "b",
    "a",
    "c",
  ]);
  expect(isDocumentPinned(shelf, "c")).toBe(false);
  expect(documentLastOpenedMs(shelf, "c")).toBe(Date.parse(BEHIND));
});
