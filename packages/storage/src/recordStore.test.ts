/*
 * Checks loading and persisting of document records against a test store that logs its operations
 * and can fail on demand. Each test starts with records a, b and c on the device and an empty log.
 * The cases follow what is written and removed, how a failed write is made good, and how damage to
 * the index differs from damage to one record.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import { loadRecords, persistRecords } from "./recordStore";

const INDEX = "@velmora/document-records/v1:index";
const keyOf = (id: string) => `@velmora/document-records/v1:record:${id}`;
const record = (id: string, updatedAt = 1) => ({
  id,
  title: `图 ${id}`,
  snapshot: `快照 ${updatedAt}`,
  updatedAt,
});

beforeEach(async () => {
  store.reset();
  // This load also clears what the module remembers of the device, which would otherwise carry
  // over from the previous test.
  expect(await loadRecords()).toBeNull();
  await persistRecords([record("a"), record("b"), record("c")]);
  store.operations.length = 0;
});

test("one transaction writes what changed; what is gone is removed after it", async () => {
  // b is changed, a is merely moved and c is gone. So b and the index are written, a is not, and c
  // is removed.
  const next = [record("b", 2), record("a")];
  await persistRecords(next);
  expect(store.operations).toEqual([
    { kind: "write", keys: [keyOf("b"), INDEX] },
    { kind: "remove", keys: [keyOf("c")] },
  ]);
  expect(await loadRecords()).toEqual(next);
});

test("a failed write leaves the old list, and the next write makes up for it", async () => {
  const before = new Map(store.entries);
  store.failWhen = ({ kind }) => kind === "write";
  await expect(persistRecords([record("a", 2)])).rejects.toThrow();
  // The second argument makes this call throw before it reaches the store, so the failure set here
  // matters first for the next persist.
  store.failWhen = ({ kind }) => kind === "remove";
  await expect(persistRecords([record("a", 2)], true)).rejects.toThrow();
  expect(store.entries).toEqual(before);

  await persistRecords([record("a", 2)]);
  store.failWhen = undefined;
  expect(await loadRecords()).toEqual([record("a", 2)]);
  // Writes no record again, but retries the removal of b and c, whose keys were left behind when
  // removing failed.
  await persistRecords([record("a", 2)]);
  expect([...store.entries.keys()].sort()).toEqual([INDEX, keyOf("a")]);
});

test("a write that landed although it reported failure is undone by going back", async () => {
  // Stores the entries and then throws, like a write whose success was never reported.
  const landing = vi.spyOn(store, "setItems").mockImplementationOnce(async (entries) => {
    for (const [key, value] of entries) store.entries.set(key, value);
    throw new Error("存储不可用");
  });
  await expect(persistRecords([record("a", 2)])).rejects.toThrow();
  landing.mockRestore();
  // This equals the record from before the failed write. Were it still compared with that old
  // copy, it would be skipped and the landed version would stay.
  await persistRecords([record("a")]);
  expect(await loadRecords()).toEqual([record("a")]);
});

test.each<[string, () => unknown]>([
  ["a cut-off index", () => store.entries.set(INDEX, '{"version":1,"rec')],
  ["a missing index", () => store.entries.delete(INDEX)],
  ["a failing read", () => (store.failWhen = ({ keys }) => keys.includes(keyOf("b")))],
])("%s rejects instead of reading as an empty library", async (_, damage) => {
  damage();
  // Copied after the damage, to show that the failed load changes nothing on the device.
  const damaged = new Map(store.entries);
  await expect(loadRecords()).rejects.toThrow();
  expect(store.entries).toEqual(damaged);
});

test("an unreadable record stays listed and untouched, and locks no other", async () => {
  store.entries.set(keyOf("b"), "{");
  const unreadable = { ...record("b"), snapshot: "" };
  expect(await loadRecords()).toEqual([record("a"), unreadable, record("c")]);

  // The empty snapshot is passed back in as it was loaded; it must not replace the damaged text,
  // which might still be recoverable.
  await persistRecords([record("a", 2), unreadable, record("c")]);
  expect(store.entries.get(keyOf("b"))).toBe("{");
  expect(await loadRecords()).toEqual([record("a", 2), unreadable, record("c")]);
});
