import { expect, test } from "vitest";
import { planDeviceBackupMerge } from "./mergePlan";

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
