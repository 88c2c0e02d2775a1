/*
 * Checks the list functions and the search grouping against one fixture of five entries that
 * differ in status, role and title. Table cases lay their overrides over `SOURCES` and
 * `DEFAULT_FILTERS` and compare ids joined by spaces. The featured cases chain the functions as
 * the library does: find the inbox, sort, then pick.
 */
import { EMPTY_JOR_LIBRARY_SHELF, type LibraryEntry } from "@velmora/model";
import { describe, expect, test } from "vitest";
import { sampleEntries, shelfOf } from "@/tests/support/libraryFixtures";
import { DEFAULT_FILTERS, type LibraryFilters } from "./filters";
import {
  countCollections,
  findFeaturedEntry,
  findInboxEntryId,
  type ListSources,
  sortEntries,
  toListItems,
} from "./listModel";
import { groupSearchResults } from "./searchResults";

/**
 * Listed newest first, from 50 down to 10, as `ListSources` asks of its entries. The entry
 * `synced` has a placeholder title, so its `rootTitle` is what the sorting and search cases see.
 */
const ENTRIES: LibraryEntry[] = [
  { id: "cloud", title: "云端", modifiedAt: 50, syncStatus: "cloud-only", cloudRole: "owner" },
  { id: "local", title: "周会", modifiedAt: 40, syncStatus: "local-only", branches: ["Plan B"] },
  { id: "synced", title: "未命名脑图", rootTitle: "产品", modifiedAt: 30, syncStatus: "synced" },
  { id: "shared", title: "共享", modifiedAt: 20, syncStatus: "synced", cloudRole: "viewer" },
  { id: "inbox", title: "收件箱", modifiedAt: 10, syncStatus: "pending" },
];

const SOURCES: ListSources = {
  unifiedEntries: ENTRIES,
  libraryShelf: EMPTY_JOR_LIBRARY_SHELF,
  signedIn: true,
  cloudRecencyTrusted: false,
  lastOpenedById: {},
};

/**
 * An empty `expected` stands for an empty list or for no featured entry.
 */
type Case = [name: string, Partial<ListSources>, Partial<LibraryFilters>, expected: string];

/**
 * The shelf knows an opening of `synced` at 5, and only this device knows one of `local` at 9. So
 * `local` leads until the shelf alone is trusted.
 */
const OPENED = { libraryShelf: shelfOf({ synced: { openedAt: 5 } }), lastOpenedById: { local: 9 } };

// The nine sample entries yield eight ids because the recent list is cut at `RECENT_LIMIT`.
test.each<Case>([
  ["mine leaves out shared maps", {}, {}, "cloud local synced inbox"],
  ["on the device", {}, { locationFilter: "local" }, "local synced inbox"],
  ["in the cloud", {}, { locationFilter: "cloud" }, "cloud synced inbox"],
  ["no cloud when signed out", { signedIn: false }, { locationFilter: "cloud" }, ""],
  ["shared", {}, { libraryScope: "shared" }, "shared"],
  ["nothing shared when signed out", { signedIn: false }, { libraryScope: "shared" }, ""],
  ["by the pinyin of the display title", {}, { sortOrder: "title" }, "synced inbox cloud local"],
  ["this device's openings count", OPENED, { sortOrder: "opened" }, "local synced cloud inbox"],
  [
    "online, recent follows the account alone",
    { ...OPENED, cloudRecencyTrusted: true },
    { libraryScope: "recent" },
    "synced cloud shared inbox",
  ],
  [
    "unless the account has nothing",
    { unifiedEntries: sampleEntries(9), cloudRecencyTrusted: true },
    { libraryScope: "recent" },
    "doc-0 doc-1 doc-2 doc-3 doc-4 doc-5 doc-6 doc-7",
  ],
  [
    "the newest pin comes first",
    { libraryShelf: shelfOf({ synced: { pinnedAt: 1 }, inbox: { pinnedAt: 2 } }) },
    {},
    "inbox synced cloud local",
  ],
  [
    "a collection looks across scopes and locations",
    { libraryShelf: shelfOf({ shared: { collectionId: "a" }, cloud: { collectionId: "a" } }) },
    { collectionFilter: "a", locationFilter: "local" },
    "cloud shared",
  ],
])("list: %s", (_, sources, filters, expected) => {
  // The spread is shallow: a case that names `libraryShelf` replaces the whole shelf.
  const sorted = sortEntries({ ...SOURCES, ...sources }, { ...DEFAULT_FILTERS, ...filters });
  expect(sorted.map(({ id }) => id).join(" ")).toBe(expected);
});

// In the first case `cloud` heads the list but is passed over as cloud-only, which leaves `local`.
// In the second the inbox has the latest time, 9, yet is left out, so `synced` wins with 5.
test.each<Case>([
  ["the first on the device when none was opened", {}, {}, "local"],
  [
    "the last opened, but never the inbox",
    { lastOpenedById: { inbox: 9, synced: 5 } },
    {},
    "synced",
  ],
  ["none among cloud-only maps", { unifiedEntries: ENTRIES.slice(0, 1) }, {}, ""],
  ["none beside a pin", { libraryShelf: shelfOf({ inbox: { pinnedAt: 1 } }) }, {}, ""],
  ["none in a narrowed view", {}, { locationFilter: "local" }, ""],
])("featured: %s", (_, someSources, someFilters, expected) => {
  const sources = { ...SOURCES, ...someSources };
  const filters = { ...DEFAULT_FILTERS, ...someFilters };
  // No entry has this id, so the inbox must be found by its title.
  const inboxId = findInboxEntryId(sources.unifiedEntries, "deleted-target");
  const featured = findFeaturedEntry(sortEntries(sources, filters), sources, filters, inboxId);
  expect(featured?.id ?? "").toBe(expected);
});

test("collections count the listed documents only", () => {
  const shelf = shelfOf({
    local: { collectionId: "a", pinnedAt: 1 },
    trashed: { collectionId: "a", pinnedAt: 1 },
  });
  // The shelf also holds `trashed`, which is not in `ENTRIES`, so neither its pin nor its
  // collection counts. Of the five entries one is in `a` and four are in no collection.
  expect(countCollections(ENTRIES, shelf)).toEqual({
    pinned: 1,
    ungrouped: 4,
    byCollection: new Map([["a", 1]]),
  });
});

test("spacers complete the last row of a grid", () => {
  // With three columns, 7 entries need two spacers, 8 need one, and 9 need none. An empty list
  // must not gain a row of spacers.
  const lengths = [0, 7, 8, 9].map((count) => toListItems(sampleEntries(count), 3).length);
  expect(lengths).toEqual([0, 9, 9, 9]);
});

describe("search results", () => {
  // The snippet defaults to the node's title, so a hit counts as found in the content unless a
  // test passes a blank one.
  const hit = (documentId: string, nodeTitle: string, snippet = nodeTitle) => ({
    documentId,
    documentTitle: "",
    sheetId: "sheet",
    sheetTitle: "图页",
    nodeId: nodeTitle,
    nodeTitle,
    snippet,
  });
  const outline = (query: string, hits: ReturnType<typeof hit>[]) =>
    groupSearchResults(query, hits, ENTRIES, new Set(["trashed", "local"])).map((group) => [
      group.documentTitle,
      ...group.hits.map(({ nodeTitle }) => nodeTitle),
    ]);

  test("title matches come first, and documents that the library hides stay hidden", () => {
    // `local` is in the hidden set too, but stays visible because it is listed. It leads although
    // its hit comes last, since `plan` matches its branch.
    const hits = [hit("trashed", "x"), hit("inbox", "a"), hit("unknown", "b"), hit("local", "c")];
    expect(outline("plan", hits)).toEqual([
      ["周会", "c"],
      ["收件箱", "a"],
      ["未命名文档", "b"],
    ]);
  });

  test("a hit that only repeats the matched title is dropped", () => {
    // The hit is dropped for its blank snippet, while the group remains because the title itself
    // matched.
    expect(outline("产品", [hit("synced", "产品", "")])).toEqual([["产品"]]);
    expect(outline("产品", [hit("synced", "产品", "产品的备注")])).toEqual([["产品", "产品"]]);
  });
});
