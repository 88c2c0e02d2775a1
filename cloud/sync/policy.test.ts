import {
  type AutoSyncMetadata,
  BUILTIN_SEED_DOCUMENT_ID,
  type CloudDocumentRow,
  EMPTY_AUTO_SYNC_METADATA as EMPTY,
  type LibraryEntry,
  type SyncMark,
} from "@velmora/model";
import { describe, expect, test } from "vitest";
import { buildUnifiedLibraryEntries, buildUnifiedTrashEntries } from "./libraryLists";
import {
  bindSyncedDocumentToAccount,
  migrateLegacySyncMarks,
  recordCreatedDocuments,
  setDocumentAutoSyncPaused,
  setDocumentGlobalLocalOnly,
  setLocalCopyDeletedForAccount,
  setLocalDocumentTrashed,
  setPendingCloudTrash,
} from "./metadata";
import {
  canAutoUploadDocument,
  deriveDocumentSyncStatus,
  shouldAutoPullCloudDocument,
  shouldSyncTrashToAccountCloud,
} from "./policy";
import {
  selectCleanAccountBoundIdsForLogoutCleanup,
  selectRemoteDeletedCleanDocumentIds,
} from "./removal";

const me = { accountId: "me", apiBase: "https://a.test" };
const other = { ...me, accountId: "other" };
const legacyMark: SyncMark = { syncedUpdatedAt: 10, durableVersion: "3" };
const mark: SyncMark = { ...legacyMark, ...me };
const row = (id: string, rest?: Partial<CloudDocumentRow>): CloudDocumentRow => ({
  id,
  title: id,
  updatedAt: "2026-01-01T00:00:00.000Z",
  deletedAt: null,
  ownerId: "me",
  ...rest,
});
const trashed = (id: string, meta = EMPTY) =>
  setLocalDocumentTrashed(meta, id, { deletedAt: "2026-03-01T00:00:00.000Z" }).meta;

describe("one document", () => {
  const cloudRow = row("d");
  const synced = { mark, cloudRow };
  const paused = setDocumentAutoSyncPaused(EMPTY, me, "d", true).meta;
  const seed = BUILTIN_SEED_DOCUMENT_ID;
  type Facts = Partial<Parameters<typeof deriveDocumentSyncStatus>[0]>;
  const factsOf = (facts: Facts) => ({
    documentId: "d",
    updatedAt: 10,
    account: me,
    meta: EMPTY,
    ...facts,
  });

  // biome-ignore format: a table
  test.each<[string, Facts, status: string, uploads: boolean, trashesCloudCopy: boolean]>([
    ["signed out", { ...synced, account: null }, "local-only", false, false],
    ["new", {}, "pending", true, true],
    ["named like a member of every object", { documentId: "constructor" }, "pending", true, true],
    ["clean", synced, "synced", false, true],
    ["edited", { ...synced, updatedAt: 11 }, "pending", true, true],
    ["edited, sign-in expired", { ...synced, updatedAt: 11, authExpired: true }, "error", true, true],
    ["empty in the cloud", { mark, cloudRow: row("d", { contentStatus: "empty" }) }, "pending", true, true],
    ["pushed after a failure", { syncingDocumentId: "d", erroredDocumentIds: new Set("d") }, "syncing", true, true],
    ["failed", { ...synced, erroredDocumentIds: new Set("d") }, "error", false, true],
    ["read-only", { mark: { ...mark, role: "viewer" } }, "local-only", false, false],
    ["read-only since its last edit", { mark: { ...mark, role: "viewer" }, updatedAt: 11 }, "error", false, false],
    ["in the cloud trash", { mark, inCloudTrash: true, updatedAt: 11 }, "local-only", false, true],
    ["gone from the directory", { mark, catalogLoaded: true }, "local-only", false, true],
    ["synced with another account", { mark: { ...mark, ...other } }, "local-only", false, false],
    ["synced with another service", { mark: { ...mark, apiBase: "https://b.test" } }, "local-only", false, false],
    ["created by another account", { meta: recordCreatedDocuments(EMPTY, ["d"], other).meta }, "local-only", false, false],
    ["with an unbound mark", { mark: legacyMark, updatedAt: 11 }, "local-only", false, false],
    ["with an unbound mark and a row", { mark: legacyMark, cloudRow }, "synced", false, true],
    ["paused", { meta: paused }, "local-only", false, false],
    ["paused for another account", { meta: paused, account: other }, "pending", true, true],
    ["kept on the device", { meta: setDocumentGlobalLocalOnly(EMPTY, "d", true).meta }, "local-only", false, false],
    ["in the local trash", { meta: trashed("d") }, "local-only", false, true],
    ["owed to the cloud trash", { meta: setPendingCloudTrash(EMPTY, me, "d", true).meta }, "local-only", false, true],
    ["the seed", { documentId: seed }, "local-only", false, false],
    ["the seed, already in the cloud", { documentId: seed, cloudRow }, "pending", true, true],
    ["a seed that is shared with this account", { documentId: `${seed}-1`, cloudRow: row("d", { ownerId: "other" }) }, "pending", true, true],
  ])("%s", (_, given, status, uploads, trashesCloudCopy) => {
    const facts = factsOf(given);
    expect(deriveDocumentSyncStatus(facts).syncStatus).toBe(status);
    expect(canAutoUploadDocument(facts)).toBe(uploads);
    expect(shouldSyncTrashToAccountCloud(facts)).toBe(trashesCloudCopy);
  });

  test("its role comes from its mark, else its row, else who owns it", () => {
    const foreign = row("d", { ownerId: "other" });
    const cases: Facts[] = [
      { cloudRow },
      { cloudRow: foreign },
      { cloudRow: { ...foreign, role: "viewer" } },
      { cloudRow: { ...foreign, role: "editor" }, mark: { ...mark, role: "viewer" } },
    ];
    const roles = cases.map((facts) => deriveDocumentSyncStatus(factsOf(facts)).cloudRole);
    expect(roles).toEqual([undefined, "editor", "viewer", "viewer"]);
  });

  test("it is pulled unless the user removed it or the device is full", () => {
    const pulls = (meta: AutoSyncMetadata, localCount = 119) =>
      shouldAutoPullCloudDocument({
        row: cloudRow,
        account: me,
        meta,
        hasLocalCopy: false,
        localCount,
      });
    const removed = setLocalCopyDeletedForAccount(EMPTY, me, "d", true).meta;
    expect(pulls(EMPTY)).toBe(true);
    expect([pulls(EMPTY, 120), pulls(removed), pulls(trashed("d"))]).not.toContain(true);
  });

  test("binding it clears every obstacle, and records the account without its token", () => {
    let meta = trashed("d", setDocumentGlobalLocalOnly(paused, "d", true).meta);
    meta = setLocalCopyDeletedForAccount(meta, me, "d", true).meta;
    meta = setPendingCloudTrash(meta, me, "d", true).meta;
    const signedIn = { ...me, token: "secret" };

    const bound = bindSyncedDocumentToAccount(meta, signedIn, "d");
    expect(bound).toEqual({ changed: true, meta: { ...EMPTY, creators: { d: me } } });
    expect(bindSyncedDocumentToAccount(bound.meta, other, "d").changed).toBe(false);
    expect(migrateLegacySyncMarks({ d: legacyMark }, signedIn).marks).toEqual({ d: mark });
  });
});

describe("removing local copies", () => {
  const records = (...ids: string[]) =>
    ids.map((id) => ({ id, updatedAt: id.startsWith("edited") ? 11 : 10 }));
  const marksOf = (...ids: string[]) => Object.fromEntries(ids.map((id) => [id, mark]));

  test("signing out removes only what the account's cloud holds in full", () => {
    const created = recordCreatedDocuments(EMPTY, ["unsent"], me).meta;
    const selection = selectCleanAccountBoundIdsForLogoutCleanup({
      records: records("clean", "edited", "edited-reader", "unsent", "paused", "foreign", "stray"),
      marks: {
        ...marksOf("clean", "edited", "paused"),
        "edited-reader": { ...mark, role: "viewer" },
        foreign: { ...mark, ...other },
      },
      meta: setDocumentAutoSyncPaused(created, me, "paused", true).meta,
      account: me,
      cloudDocuments: [],
    });
    expect(selection).toEqual({
      cleanIdsToRemove: ["clean"],
      unsyncedBoundIds: ["edited", "unsent"],
    });
  });

  const purged = ["purged", "edited-purged", "binned-purged", "pushed", "overtaken", "pushing"];
  const inTrash = ["trashed", "edited-trashed", "binned-trashed"];
  const ids = ["live", ...purged, ...inTrash];
  const catalog = {
    records: records(...ids),
    account: me,
    meta: trashed("binned-purged", trashed("binned-trashed")),
    marksBeforeFetch: marksOf(...ids),
    currentMarks: {
      ...marksOf(...ids),
      pushed: { ...mark, durableVersion: "4" },
      // Sent after an update that has not arrived here yet, which the version still waits for.
      overtaken: { ...mark, syncedUpdatedAt: 11 },
    },
    syncingDocumentId: "pushing",
    cloudDocuments: { rows: [row("live")], complete: true },
    cloudTrash: { rows: inTrash.map((id) => row(id)), complete: true },
  };

  test("a deletion elsewhere takes clean copies, and detaches edited ones", () => {
    expect(selectRemoteDeletedCleanDocumentIds(catalog)).toEqual({
      cleanRecordIdsToRemove: ["purged", "binned-purged", "trashed"],
      dirtyPurgedIdsToDetach: ["edited-purged"],
      purgedLocalTrashIdsToClear: ["binned-purged"],
    });
  });

  test.each([
    [{ cloudDocuments: undefined }, ["trashed"]],
    [{ cloudTrash: undefined }, []],
    [{ cloudDocuments: { ...catalog.cloudDocuments, complete: false } }, []],
    [{ cloudTrash: { ...catalog.cloudTrash, complete: false } }, []],
  ])("nothing counts as purged when a list is missing or incomplete (%#)", (lists, selected) => {
    const selection = selectRemoteDeletedCleanDocumentIds({ ...catalog, ...lists });
    expect(Object.values(selection).flat()).toEqual(selected);
  });
});

describe("the library and its trash", () => {
  const entry = (id: string, modifiedAt: number, rest?: Partial<LibraryEntry>): LibraryEntry => ({
    id,
    title: id,
    modifiedAt,
    ...rest,
  });
  const sources = {
    entries: [
      entry("synced", 1),
      entry("binned", 2, { title: "未命名脑图", rootTitle: "旅行" }),
      entry("purged", 3),
      entry("trashed", 4),
      entry("trashed-with-edits", 5, { syncStatus: "pending" }),
    ],
    cloudDocuments: [
      row("synced"),
      row("binned"),
      row("shared", { ownerId: "other" }),
      row("odd", { title: "", updatedAt: "?" }),
    ],
    cloudTrash: [
      row("trashed", { deletedAt: "2026-04-01T00:00:00.000Z" }),
      row("trashed-with-edits"),
      row("far", { title: " " }),
    ],
    cleanSyncedIds: ["synced", "binned", "purged", "trashed"],
    localTrash: trashed("binned").localTrash,
    cloudCatalogLoaded: true,
    accountId: "me",
  };

  test("signed in, each document shows once, and unsent edits stay in the library", () => {
    const signedIn = { ...sources, signedIn: true };
    expect(buildUnifiedLibraryEntries(signedIn)).toMatchObject([
      { id: "shared", syncStatus: "cloud-only", cloudRole: "editor" },
      { id: "trashed-with-edits" },
      { id: "synced" },
      { id: "odd", title: "未命名文档", modifiedAt: 0, cloudRole: "owner" },
    ]);
    expect(buildUnifiedTrashEntries(signedIn)).toMatchObject([
      { id: "trashed", hasLocalCopy: true, inCloudTrash: true },
      { id: "binned", title: "旅行", inCloudTrash: false },
      { id: "far", title: "未命名文档", hasLocalCopy: false },
    ]);
  });

  test("signed out, the cloud's lists count for nothing", () => {
    const listed = buildUnifiedLibraryEntries(sources).map(({ id }) => id);
    expect(listed).toEqual(["trashed-with-edits", "trashed", "purged", "synced"]);
    expect(buildUnifiedTrashEntries(sources)).toMatchObject([{ id: "binned" }]);
  });
});
