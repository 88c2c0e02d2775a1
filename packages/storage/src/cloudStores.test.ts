import { EMPTY_AUTO_SYNC_METADATA } from "@velmora/model";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { credentialStore } from "@/tests/support/platform/credentialStore";
import { keyValueStore } from "@/tests/support/platform/keyValueStore";
import { DEFAULT_CLOUD_API_BASE, LEGACY_HOSTED_API_BASES } from "./apiBase";
import { AUTO_SYNC_META_STORAGE_KEY, loadAutoSyncMetadataAsync } from "./autoSyncMetadataStore";
import {
  CLOUD_ACCOUNT_STORAGE_KEY as ACCOUNT_KEY,
  CLOUD_API_BASE_STORAGE_KEY as BASE_KEY,
  loadCloudAccountAsync,
  saveCloudAccountAsync,
} from "./cloudAccountStore";
import {
  clearStoredStageAuthorTokensAsync,
  getOrCreateStageAuthorTokenAsync,
  listStoredStageAuthorTokensAsync,
  STAGE_AUTHOR_TOKEN_KEY_PREFIX,
} from "./stageAuthorTokens";
import {
  CLOUD_SYNC_MARKS_STORAGE_KEY,
  loadSyncMarksAsync,
  saveSyncMarksAsync,
} from "./syncMarkStore";

const [legacyBase = ""] = LEGACY_HOSTED_API_BASES;
const account = { token: "secret", email: "a@b.cn", accountId: "a", apiBase: "https://own.test" };
/**
 * Covers the values of the plain store only, so a token found here has not been moved to the
 * credential store.
 */
const plainTexts = () => [...keyValueStore.entries.values()].join();

// Some tests end with failWhen still set, so the reset has to clear such hooks as well as the
// entries.
beforeEach(() => {
  keyValueStore.reset();
  credentialStore.reset();
});

describe("the stored account", () => {
  test("keeps its token out of the plain store, and leaves its base after signing out", async () => {
    expect(await loadCloudAccountAsync()).toEqual({
      account: null,
      apiBase: DEFAULT_CLOUD_API_BASE,
    });
    // Falling back to the default base must not store it as if it had been chosen.
    expect(keyValueStore.writtenKeys()).toEqual([]);

    await saveCloudAccountAsync(account);
    expect(await loadCloudAccountAsync()).toEqual({ account, apiBase: account.apiBase });
    expect(plainTexts()).not.toContain("secret");

    await saveCloudAccountAsync(null);
    expect(await loadCloudAccountAsync()).toEqual({ account: null, apiBase: account.apiBase });
  });

  test.each(["write", "remove"])("leaves the plain store even after a failed %s", async (step) => {
    keyValueStore.entries.set(ACCOUNT_KEY, JSON.stringify(account));
    // With the base already matching the account, the load has no base to repair, which leaves
    // only the credential's move to be tested.
    keyValueStore.entries.set(BASE_KEY, account.apiBase);
    keyValueStore.failWhen = credentialStore.failWhen = ({ kind }) => kind === step;
    expect((await loadCloudAccountAsync()).account).toEqual(account);
    // The plain entry must outlast a move that did not finish, or a failed write would lose the
    // account. The next load completes the move.
    expect(plainTexts()).toContain("secret");

    keyValueStore.failWhen = credentialStore.failWhen = undefined;
    expect((await loadCloudAccountAsync()).account).toEqual(account);
    expect(plainTexts()).not.toContain("secret");
    expect(credentialStore.entries.get(ACCOUNT_KEY)).toBe(JSON.stringify(account));
  });

  test("moves from a former hosted base, and that repair cannot undo a sign-out", async () => {
    // This base disagrees with the account's, so the load has to overwrite it as well.
    keyValueStore.entries.set(BASE_KEY, "https://other.test");
    credentialStore.entries.set(ACCOUNT_KEY, JSON.stringify({ ...account, apiBase: legacyBase }));
    const repair = Promise.withResolvers<void>();
    // Credential writes hang until the promise resolves, which keeps the repair pending while the
    // sign-out starts.
    credentialStore.holdWhen = ({ kind }) => (kind === "write" ? repair.promise : undefined);

    expect((await loadCloudAccountAsync()).account?.apiBase).toBe(DEFAULT_CLOUD_API_BASE);
    // The removal has to wait for the held write. If it overtook it, the repair would then bring
    // the account back.
    const signingOut = saveCloudAccountAsync(null);
    repair.resolve();
    await signingOut;
    expect(await loadCloudAccountAsync()).toEqual({
      account: null,
      apiBase: DEFAULT_CLOUD_API_BASE,
    });
  });

  test.each([
    "{",
    JSON.stringify({ ...account, token: "" }),
    JSON.stringify({ ...account, apiBase: "ftp://own.test" }),
  ])("%s is nobody, and is left as it is", async (text) => {
    credentialStore.entries.set(ACCOUNT_KEY, text);
    expect((await loadCloudAccountAsync()).account).toBeNull();
    // Text that cannot be used is neither erased nor rewritten by a load.
    expect(credentialStore.entries.get(ACCOUNT_KEY)).toBe(text);
  });
});

test("marks lose only what is invalid, and move once from a former hosted base", async () => {
  const mark = { syncedUpdatedAt: 5, durableVersion: "2" };
  const lineage = { documentId: "good", bootstrapId: "b" };
  keyValueStore.entries.set(
    CLOUD_SYNC_MARKS_STORAGE_KEY,
    JSON.stringify({
      good: { ...mark, role: "editor", apiBase: legacyBase, lineage, extra: 1 },
      odd: { ...mark, role: "admin", accountId: "", lineage },
      broken: { syncedUpdatedAt: 5 },
    }),
  );
  // The same lineage survives under "good" but not under "odd", whose key differs from its
  // documentId. An invalid optional member costs only itself, whereas "broken" lacks the required
  // durableVersion and is dropped whole.
  const expected = {
    good: { ...mark, role: "editor", apiBase: DEFAULT_CLOUD_API_BASE, lineage },
    odd: mark,
  };
  expect(await loadSyncMarksAsync()).toEqual(expected);
  // The load returns before its repair is written, hence the wait.
  await vi.waitFor(() => expect(plainTexts()).not.toContain(legacyBase));
  expect(await loadSyncMarksAsync()).toEqual(expected);
  // The second load found nothing left to move, so the count stays at one write.
  expect(keyValueStore.writtenKeys()).toHaveLength(1);
});

test("sync metadata joins the lists of former hosted bases, and drops what is invalid", async () => {
  const scope = `${DEFAULT_CLOUD_API_BASE}::a`;
  keyValueStore.entries.set(
    AUTO_SYNC_META_STORAGE_KEY,
    JSON.stringify({
      creators: { x: { accountId: "a", apiBase: legacyBase }, y: { accountId: "a" } },
      pausedByAccount: { [scope]: ["1", "2"], [`${legacyBase}::a`]: ["2", "3"], none: ["", 4] },
      removedLocalByAccount: { "http://[::1]:80/api::a": ["4"] },
      localTrash: { x: { deletedAt: "", title: "" }, y: {} },
      localOnlyDocumentIds: ["5", "5", null],
      unsentTalkIds: ["6", 6],
    }),
  );
  // The former base's list falls under the same scope as the current one's, and "none" disappears
  // because neither of its items is a valid id. An empty deletedAt is accepted, an empty title is
  // not. toEqual passes over the optional lists that are undefined.
  expect(await loadAutoSyncMetadataAsync()).toEqual({
    creators: { x: { accountId: "a", apiBase: DEFAULT_CLOUD_API_BASE } },
    pausedByAccount: { [scope]: ["1", "2", "3"] },
    removedLocalByAccount: { "http://[::1]:80/api::a": ["4"] },
    localTrash: { x: { deletedAt: "" } },
    pendingCloudTrashByAccount: {},
    localOnlyDocumentIds: ["5"],
    unsentTalkIds: ["6"],
  });
  expect(keyValueStore.writtenKeys()).toEqual([AUTO_SYNC_META_STORAGE_KEY]);
});

test("marks saved after a failed read join the stored ones", async () => {
  const mark = { syncedUpdatedAt: 5, durableVersion: "2" };
  keyValueStore.entries.set(CLOUD_SYNC_MARKS_STORAGE_KEY, JSON.stringify({ earlier: mark }));
  keyValueStore.failWhen = ({ kind }) => kind === "read";
  // The load itself succeeds with an empty value, so the caller cannot tell from it that stored
  // marks were missed.
  await loadSyncMarksAsync();
  // Only reads fail here, and still the save must reject: writing "later" alone would wipe out
  // "earlier".
  await expect(saveSyncMarksAsync({ later: mark })).rejects.toThrow();

  keyValueStore.failWhen = undefined;
  await saveSyncMarksAsync({ later: mark });
  expect(await loadSyncMarksAsync()).toEqual({ earlier: mark, later: mark });
});

test("stores that cannot be read do not stop the start", async () => {
  keyValueStore.failWhen = credentialStore.failWhen = () => true;
  expect((await loadCloudAccountAsync()).account).toBeNull();
  expect(await loadSyncMarksAsync()).toEqual({});
  // toBe asks for the shared constant itself, not an equal object.
  expect(await loadAutoSyncMetadataAsync()).toBe(EMPTY_AUTO_SYNC_METADATA);
});

describe("author tokens", () => {
  const keyOf = (documentId: string) => STAGE_AUTHOR_TOKEN_KEY_PREFIX + documentId;
  const earlier = "e".repeat(40);
  // Tokens are also remembered outside the stores, as the makeshift one below shows, so resetting
  // the stores alone would let them leak from test to test.
  beforeEach(clearStoredStageAuthorTokensAsync);

  test("are one per document, and are listed and cleared with their leftovers", async () => {
    credentialStore.entries.set(keyOf("a"), "too short");
    keyValueStore.entries.set(keyOf("b"), earlier);
    // Both calls start before either has stored anything, and must still agree on one token. The
    // unusable "too short" is replaced.
    const [token, again] = await Promise.all(["a", "a"].map(getOrCreateStageAuthorTokenAsync));
    expect(token).toMatch(/^[\w-]{48}$/);
    expect([again, credentialStore.entries.get(keyOf("a"))]).toEqual([token, token]);
    // The token for "b" lies only in the plain store, and is listed all the same.
    expect(await listStoredStageAuthorTokensAsync()).toEqual([token, earlier]);

    keyValueStore.entries.set(keyOf("c"), earlier);
    await clearStoredStageAuthorTokensAsync();
    expect([...credentialStore.entries, ...keyValueStore.entries]).toEqual([]);
    expect(await listStoredStageAuthorTokensAsync()).toEqual([]);
  });

  test("a failed read never replaces the stored token", async () => {
    credentialStore.entries.set(keyOf("a"), earlier);
    credentialStore.failWhen = ({ kind }) => kind === "read";
    const makeshift = await getOrCreateStageAuthorTokenAsync("a");
    // The makeshift token stays the same while reads fail, although it is not stored, so the
    // document keeps one token in the meantime.
    expect(await getOrCreateStageAuthorTokenAsync("a")).toBe(makeshift);
    // Writes would have worked here, so the earlier token survives only because none was attempted
    // on its key.
    expect(credentialStore.entries.get(keyOf("a"))).toBe(earlier);
  });
});
