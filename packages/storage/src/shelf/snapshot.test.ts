/*
 * Checks parsing and merging of shelves, first with random shelves and then with small fixed
 * cases. The random test builds three shelves per seed and compares merges as JSON text, so a
 * difference in key or array order fails as well as a difference in content. The fixed cases pin
 * down the tie rules, what parsing discards, the limit on remembered openings and the clean-up of
 * names.
 */
import { EMPTY_JOR_LIBRARY_SHELF as EMPTY } from "@velmora/model";
import { expect, test } from "vitest";
import { type SeededRandom, seededRandom } from "@/tests/support/random";
import {
  mergeLibraryShelfSnapshots as merge,
  normalizeCollectionName,
  parseLibraryShelfSnapshot as parse,
} from "./snapshot";
import { EPOCH_SHELF_TIMESTAMP as EPOCH } from "./timestamps";

/**
 * The first three are also names on Object.prototype, and "7" is a key that objects list before
 * other text keys, whatever the insertion order. Both could upset a merge that relied on plain
 * objects carelessly.
 */
const IDS = ["__proto__", "constructor", "toString", "7", "a", "b"];
// Few times, two of them the same instant, so that ties are common.
const TIMES = [
  EPOCH,
  "2025-01-01T00:00:00.000Z",
  "2025-01-01T08:00:00+08:00",
  "2025-06-01T00:00:00.000Z",
];

const blank = { collectionUpdatedAt: EPOCH, pinUpdatedAt: EPOCH };
const collection = { id: "a", name: "工作", createdAt: EPOCH, updatedAt: EPOCH };

/**
 * Every value drawn here is acceptable to the parser, so nothing is lost on the way in and the
 * merges work on full shelves.
 */
function randomShelf({ pick, chance, int }: SeededRandom) {
  const someIds = () => IDS.filter(() => chance(0.6));
  const maybe = (values: string[]) => (chance(0.5) ? pick(values) : null);
  const collections = someIds().map((id) => ({
    id,
    name: pick(["工作", "生活"]),
    order: int(0, 1),
    createdAt: pick(TIMES),
    updatedAt: pick(TIMES),
    deletedAt: maybe(TIMES),
  }));
  const metas = someIds().map((id) => [
    id,
    {
      collectionId: maybe(IDS),
      collectionUpdatedAt: pick(TIMES),
      pinnedAt: maybe(TIMES),
      pinUpdatedAt: pick(TIMES),
      lastOpenedAt: maybe(TIMES),
    },
  ]);
  const shelf = parse({ version: 1, collections, documents: Object.fromEntries(metas) });
  // Fails if an id such as "__proto__" vanished instead of becoming an entry of its own.
  expect(Object.keys(shelf.documents)).toHaveLength(metas.length);
  return shelf;
}

test("merging is commutative, associative and idempotent, down to the stored text", () => {
  const text = JSON.stringify;
  for (let seed = 1; seed <= 1000; seed++) {
    const random = seededRandom(seed);
    const [a, b, c] = [randomShelf(random), randomShelf(random), randomShelf(random)];
    const merged = text(merge(a, b));
    expect(text(merge(b, a)), `seed ${seed}`).toBe(merged);
    expect(text(merge(merge(a, b), c)), `seed ${seed}`).toBe(text(merge(a, merge(b, c))));
    expect(text(merge(a, a)), `seed ${seed}`).toBe(text(a));
    // A stored merge must read back unchanged, or each load would alter the shelf.
    expect(text(parse(JSON.parse(merged))), `seed ${seed}`).toBe(merged);
  }
});

test("each field merges by its own time; at a tie a tombstone and a pin win", () => {
  // Takes the second and the fourth time, January and June 2025.
  const [, earlier, , later] = TIMES;
  const merged = merge(
    parse({
      version: 1,
      collections: [collection],
      documents: {
        map: { ...blank, collectionId: "new", collectionUpdatedAt: later, lastOpenedAt: earlier },
      },
    }),
    parse({
      version: 1,
      collections: [{ ...collection, deletedAt: EPOCH }],
      documents: { map: { ...blank, collectionId: "old", pinnedAt: EPOCH, lastOpenedAt: later } },
    }),
  );
  // "new" wins with June against the epoch, although the other side has the later opening. The pin
  // and the tombstone each meet a null with equal update times, and win.
  expect(merged).toMatchObject({
    collections: [{ deletedAt: EPOCH }],
    documents: { map: { collectionId: "new", pinnedAt: EPOCH, lastOpenedAt: later } },
  });
});

test("parsing drops what does not fit, entry by entry", () => {
  expect(parse({ version: "1", collections: [collection] })).toEqual(EMPTY);
  const shelf = parse({
    version: 1,
    collections: [
      { ...collection, order: -3.5 },
      { ...collection, id: "b", deletedAt: "never" },
      { ...collection, id: "c", name: " " },
    ],
    documents: {
      kept: { ...blank, lastOpenedAt: "never" },
      "a/b": blank,
      renamed: { ...blank, documentId: "other" },
      pinned: { ...blank, pinnedAt: 1 },
    },
  });
  // Only "kept" survives among the documents: a bad opening time costs just that field, while a
  // bad pin time, a slash in the key or a differing documentId costs the entry. The strict
  // comparison also rejects a lastOpenedAt key that holds undefined.
  expect(shelf).toStrictEqual({
    version: 1,
    collections: [{ ...collection, order: -3, deletedAt: null }],
    documents: { kept: { ...blank, documentId: "kept", collectionId: null, pinnedAt: null } },
  });
});

test("beyond the 200 latest openings only organised documents stay", () => {
  // Document n was opened n milliseconds after the epoch, so the 200 latest are 201 down to 2.
  // Number 0 is pinned and loses only its opening time; number 1 has nothing else and goes.
  const metas = Array.from({ length: 202 }, (_, index) => [
    `map-${index}`,
    { ...blank, pinnedAt: index === 0 ? EPOCH : null, lastOpenedAt: new Date(index).toISOString() },
  ]);
  const { documents } = parse({ version: 1, documents: Object.fromEntries(metas) });
  expect(Object.keys(documents).slice(0, 2)).toEqual(["map-0", "map-201"]);
  expect(documents["map-0"]).not.toHaveProperty("lastOpenedAt");
  expect(documents).not.toHaveProperty("map-1");
  expect(documents).toHaveProperty("map-2.lastOpenedAt");
});

// Sixty of these Chinese characters are 60 UTF-16 units and 180 bytes of UTF-8, exactly at the
// limit.
test.each([
  [" 读书\t\u0000\u3000笔记😀 ", "读书 笔记😀"],
  ["字".repeat(60), "字".repeat(60)],
  ["a".repeat(61), null],
  ["\u007f", null],
])("the name %j becomes %j", (name, expected) => {
  expect(normalizeCollectionName(name)).toBe(expected);
});
