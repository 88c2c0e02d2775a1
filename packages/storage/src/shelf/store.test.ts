/*
 * Runs the shelf store against a fake key-value store whose operations can be made to fail. Before
 * each test the device is given an account shelf, a shelf under a former service address, a
 * signed-out shelf and old opening times, and the tests check what a load gathers from them. They
 * then fail each storage step in turn and check that a later load still finds everything.
 */
import { EMPTY_JOR_LIBRARY_SHELF as EMPTY, type LibraryShelfSnapshot } from "@velmora/model";
import { beforeEach, expect, test } from "vitest";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import { DEFAULT_CLOUD_API_BASE, LEGACY_HOSTED_API_BASES } from "../apiBase";
import { APP_PREFERENCES_STORAGE_KEY } from "../preferences";
import { setDocumentPinned } from "./edits";
import {
  clearAccountShelfAsync,
  loadLibraryShelfAsync as load,
  saveLibraryShelfAsync as save,
} from "./store";

const account = { apiBase: DEFAULT_CLOUD_API_BASE, accountId: "me" };
const [formerBase = ""] = LEGACY_HOSTED_API_BASES;
const LOCAL = "@velmora/library-shelf/v1/local";
/**
 * Must match the keys the store builds, since the tests plant and look up entries directly.
 */
const keyUnder = (base: string) =>
  `@velmora/library-shelf/v1/account/${encodeURIComponent(`${base}|me`)}`;

const pinning = (...ids: string[]) =>
  ids.reduce((shelf, documentId) => setDocumentPinned(shelf, { documentId, pinned: true }), EMPTY);
const idsOn = (shelf: LibraryShelfSnapshot) => Object.keys(shelf.documents).sort();

const EVERYTHING = ["former", "local", "opened", "own"];
const loadAccount = () => load(account, { canAdoptDocument: (id) => id !== "private" });

function useDeviceWithHistory() {
  store.reset();
  // "private" is refused by the load's filter, and 1e99 is beyond what a date can hold, so neither
  // "private" nor "far" is expected on the account's shelf.
  store.entries
    .set(keyUnder(account.apiBase), JSON.stringify(pinning("own")))
    .set(keyUnder(formerBase), JSON.stringify(pinning("former")))
    .set(LOCAL, JSON.stringify(pinning("local", "private")))
    .set(APP_PREFERENCES_STORAGE_KEY, '{"lastOpenedById":{"opened":5,"private":6,"far":1e99}}');
}

beforeEach(useDeviceWithHistory);

test("an account adopts what the device knew, once", async () => {
  expect(idsOn(await loadAccount())).toEqual(EVERYTHING);
  expect(store.entries.has(keyUnder(formerBase))).toBe(false);

  // The former address in capitals and with a slash must lead to the account's present key. This
  // save replaces the adopted shelf, and the next load stays at "own" because the markers show
  // that the rest was already taken in.
  await save(pinning("own"), { ...account, apiBase: `${formerBase.toUpperCase()}/` });
  expect(idsOn(await loadAccount())).toEqual(["own"]);

  await clearAccountShelfAsync(account);
  // The account's shelf and both markers are gone, while what belongs to the device stays.
  expect([...store.entries.keys()]).toEqual([LOCAL, APP_PREFERENCES_STORAGE_KEY]);
  expect(idsOn(await load())).toEqual(["local", "private"]);
});

test.each(["once", "for good"])("nothing is lost when any step fails %s", async (mode) => {
  await save(await loadAccount(), account);
  // The count from an undisturbed load and save sets how many failure points the loop tries.
  const steps = store.operations.length;
  for (let step = 1; step <= steps; step++) {
    useDeviceWithHistory();
    let count = 0;
    // "once" fails only the chosen operation; the other mode fails it and all that follow.
    store.failWhen = () => (mode === "once" ? ++count === step : ++count >= step);
    await save(await loadAccount(), account);
    store.failWhen = undefined;
    expect(idsOn(await loadAccount()), `step ${step}`).toEqual(EVERYTHING);
  }
});

test("a failed write still yields the shelf so far", async () => {
  store.failWhen = ({ kind }) => kind === "write";
  // The former shelf is merged in memory before its write fails, and that failure ends the
  // adoption before the signed-out shelf is reached.
  expect(idsOn(await loadAccount())).toEqual(["former", "own"]);
});

test("after a failed read, saves merge with the stored shelf or write nothing", async () => {
  store.failWhen = ({ kind }) => kind === "read";
  expect(await load()).toEqual(EMPTY);
  expect(idsOn(await save(pinning("a")))).toEqual(["a"]);
  // The save has to read before it may write, and that read fails as well, so the stored shelf is
  // not overwritten.
  expect(store.writtenKeys()).toEqual([]);

  store.failWhen = undefined;
  // No load has succeeded in between, so both saves still merge with the stored shelf, one after
  // the other.
  const [, saved] = await Promise.all([save(pinning("a")), save(pinning("a", "b"))]);
  expect(idsOn(saved)).toEqual(["a", "b", "local", "private"]);
  expect(await load()).toEqual(saved);
});
