import { expect, test } from "vitest";
import { capacityFor, planDeviceBackupMerge } from "./mergePlan";

const record = (id: string, updatedAt: number, title = "") => ({
  id,
  title,
  snapshot: "",
  updatedAt,
});

test("newer copies replace, and the newest new documents take the free places", () => {
  const plan = planDeviceBackupMerge(
    [record("same", 5, "local"), record("stale", 1)],
    [
      record("same", 5),
      record("old", 2),
      record("stale", 3, "first"),
      record("stale", 3),
      record("new", 1),
      record("new", 9),
    ],
    3,
  );
  expect(plan).toEqual({
    mergedRecords: [record("new", 9), record("same", 5, "local"), record("stale", 3, "first")],
    addedIds: ["new"],
    updatedIds: ["stale"],
    skippedOlderIds: ["same"],
    skippedCapacityIds: ["old"],
  });
});

test("a library that is over its capacity loses nothing and gains nothing", () => {
  const local = [record("a", 3), record("b", 2), record("c", 1)];
  const plan = planDeviceBackupMerge(local, [record("d", 9), record("e", 8)], 2);
  expect(plan).toMatchObject({ mergedRecords: local, skippedCapacityIds: ["d", "e"] });
});

test.each([
  ["a new phone", 5, 0, 118, Number.POSITIVE_INFINITY],
  ["a new phone with as many maps as the limit allows", 1, 0, 120, Number.POSITIVE_INFINITY],
  ["two full devices", 140, 0, 130, Number.POSITIVE_INFINITY],
  ["a device that has lost a map", 300, 99, 100, Number.POSITIVE_INFINITY],
  ["a few foreign maps", 118, 0, 5, 120],
  ["a few foreign maps beside one of our own", 120, 1, 3, 120],
])("the capacity for %s", (_, ownCount, sharedCount, broughtCount, capacity) => {
  const maps = Array.from({ length: 500 }, (_, i) => record(String(i), 1));
  const brought = maps.slice(ownCount - sharedCount, ownCount - sharedCount + broughtCount);
  expect(capacityFor(maps.slice(0, ownCount), brought, 120)).toBe(capacity);
});
