/*
 * Tests saved drafts through the public functions and, where the layout matters, through the raw
 * entries of a fake key-value store. A short draft takes one entry, while a longer one is split
 * into chunks beside a head entry, so the number of entries shows whether old chunks were left
 * behind. Further tests cover the choice between a document's draft and a sheet's own, and what
 * happens when entries are damaged or storage fails.
 */
import { beforeEach, expect, test } from "vitest";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import {
  clearSavedStageAsync,
  exportAllSavedStagesAsync,
  inspectAllSavedStageAssetRefsAsync as inspect,
  loadSavedStageAsync as load,
  readSavedStageAsync,
  saveStageAsync as save,
} from "./stageDraftStore";

/**
 * The longest text, in UTF-16 units, that still fits in a single entry.
 */
const CHUNK = 393216;
const KEY = "@velmora/native-renderer-jor/v1:stage:doc";
const textOf = async (sheetId?: string) => (await load("doc", sheetId))?.serialized;

beforeEach(() => store.reset());

test("a draft leaves only its own chunks, and no border cuts a character", async () => {
  // Each save replaces the one before, so leftover chunks would raise the count. In the second
  // case the emoji takes two units and would straddle the border at CHUNK; the third fits exactly
  // and needs no chunks.
  for (const [text, chunks] of [
    ["a".repeat(2 * CHUNK + 1), 3],
    [`${"b".repeat(CHUNK - 1)}😀`, 2],
    ["c".repeat(CHUNK), 0],
  ] as const) {
    await save("doc", text, " s1 ");
    expect(await textOf("s1")).toBe(text);
    expect(store.entries.size).toBe(chunks + 1);
  }
});

test("a blank, oversized or failed save keeps the draft", async () => {
  const draft = "a".repeat(CHUNK + 1);
  await save("doc", draft);
  await save("doc", " \n");
  await expect(save("doc", "b".repeat(64 * CHUNK + 1))).rejects.toThrow("体积超过");
  // Two chunks and the head make three writes, and each fails in turn. The old draft must stay
  // readable and the entries must number three again, with no remains of the failed attempts.
  for (const step of [1, 2, 3]) {
    let writes = 0;
    store.failWhen = ({ kind }) => kind === "write" && ++writes === step;
    await expect(save("doc", "b".repeat(CHUNK + 1))).rejects.toThrow("存储不可用");
  }
  expect(await textOf()).toBe(draft);
  expect(store.entries.size).toBe(3);
});

test("saves that overlap end with the last", async () => {
  // Both saves start before either ends, so chunks of the two could mix if they were not kept
  // apart.
  await Promise.all(["a", "b"].map((letter) => save("doc", letter.repeat(CHUNK + 1))));
  expect(await textOf()).toBe("b".repeat(CHUNK + 1));
});

test("the document's draft serves every sheet unless it names another", async () => {
  // An entry in the version 2 layout, whose chunk keys carry only an index, must still load.
  store.entries
    .set(KEY, '{"v":2,"chunkCount":2}')
    .set(`${KEY}:chunk:0`, "{")
    .set(`${KEY}:chunk:1`, "}");
  expect(await load("doc", "s2")).toMatchObject({
    documentId: "doc",
    sheetId: "s2",
    serialized: "{}",
  });
  // Once the draft names its source sheet, it no longer serves the others.
  await save("doc", '{"sourceSheetId":"s1"}');
  expect(await load("doc", "s2")).toBeNull();
  expect(await load("doc", "s1")).toMatchObject({ sheetId: "s1" });
});

test("export gives the draft in use for each sheet; clearing reaches no further than asked", async () => {
  await save("doc", '{"sourceSheetId":"s1"}');
  await save("doc", "newer", "s1");
  await save("doc", "x".repeat(CHUNK + 1), "s10");
  await save("doc2", "other");
  // The sheet's own draft hides the document's draft for s1, and doc2 was not asked for.
  expect(await exportAllSavedStagesAsync(["doc"])).toMatchObject([
    { sheetId: "s1", serialized: "newer" },
    { sheetId: "s10" },
  ]);

  // The key of s10 begins with that of s1, and doc2 with doc, so clearing by a bare prefix would
  // delete too much. With its own draft gone, s1 falls back to the document's.
  await clearSavedStageAsync("doc", "s1");
  expect(await textOf("s1")).toBe('{"sourceSheetId":"s1"}');
  expect(await textOf("s10")).toHaveLength(CHUNK + 1);
  await clearSavedStageAsync("doc");
  expect([...store.entries.keys()]).toEqual([`${KEY}2`]);
});

test("the inspection lists the images in use, and says when it may have missed some", async () => {
  // The padded id is trimmed, and the null scene, null id and number are passed over without
  // counting as corrupt. Ids used in blocks come before those only listed as assets.
  const scenes = [null, { blocks: [{ assetId: " b " }, { assetId: null }, 7] }];
  await save("doc", JSON.stringify({ assets: [{ id: "a" }, { id: "b" }], scenes }));
  expect(await inspect()).toEqual({ assetIds: ["b", "a"], hasCorrupt: false });

  // Broken JSON, a draft that is not an object, and a head whose chunk is not stored.
  for (const entry of ["{", '{"serialized":"[]"}', '{"v":3,"generation":"1-1","chunkCount":1}']) {
    store.entries.set(`${KEY}:s1`, entry);
    expect(await inspect()).toEqual({ assetIds: ["b", "a"], hasCorrupt: true });
  }
  store.failWhen = () => true;
  expect(await inspect()).toEqual({ assetIds: [], hasCorrupt: true });
  // Loading hides a storage failure as "no draft"; a caller that must tell the two apart uses
  // readSavedStageAsync.
  expect(await load("doc")).toBeNull();
  await expect(readSavedStageAsync("doc")).rejects.toThrow("存储不可用");
});
