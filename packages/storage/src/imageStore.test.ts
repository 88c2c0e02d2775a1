/*
 * Drives saving, loading and collection of images against a test store whose raw entries can be
 * read and altered. Its `failWhen` hook makes a chosen store call fail, and `holdWhen` makes one
 * wait while other work runs, which reproduces interrupted saves and overlapping collections. One
 * store serves the whole file, so it is reset before each test.
 */
import { bytesToBase64, sha256Hex } from "@velmora/format";
import { beforeEach, describe, expect, test } from "vitest";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import {
  garbageCollectMobileAssetsAsync as collect,
  listStoredMobileAssetInventoryAsync,
  loadMobileAssetAsync as load,
  loadMobileAssetsDataUrisAsync,
  saveMobileAssetAsync as save,
  saveReceivedAssetAsync,
} from "./imageStore";

/**
 * Equals the store's chunk size and also its inline limit: a text of this length stays in the
 * record, and one character more takes two chunks.
 */
const CHUNK = 524288;
const keyOf = (id: string) => `@velmora/native-renderer-jor/v1:asset:${id}`;
const image = (id: string, chars = 4, fill = "A") => ({
  id,
  mimeType: "image/png",
  bytesBase64: fill.repeat(chars),
  byteLength: chars,
});

beforeEach(() => store.reset());

test("an image takes the chunks that it needs, and gives up those of a larger copy", async () => {
  // Sizes shrink under one id, so each save must sweep its predecessor's surplus: 6 entries, then
  // 3, then the record alone.
  for (const [chars, chunks] of [
    [5 * CHUNK, 5],
    [CHUNK + 1, 2],
    [CHUNK, 0],
  ] as const) {
    const asset = { ...image("a", chars), width: 3 };
    // The newline is stripped before the length is measured, otherwise the last size would spill
    // into chunks.
    await save({ ...asset, bytesBase64: `${asset.bytesBase64}\n` });
    expect(await load("a")).toStrictEqual(asset);
    expect(store.entries.size).toBe(chunks + 1);
  }
  // This would need 65 chunks and is refused before anything is written, so only the record of "a"
  // remains.
  await expect(save(image("b", 64 * CHUNK + 1))).rejects.toThrow("图片体积超过本机缓存上限。");
  expect(store.entries.size).toBe(1);
});

test("damaged images are left out of a load", async () => {
  await Promise.all([save(image("good")), save(image("torn", CHUNK + 1))]);
  store.entries.delete(`${keyOf("torn")}:chunk:1`);
  store.entries.set(keyOf("list"), "[]");
  expect(await loadMobileAssetsDataUrisAsync(["good", "torn", "list", "absent", ""])).toEqual({
    good: "data:image/png;base64,AAAA",
  });
});

test.each([
  ["the first save", null],
  ["the same bytes again", image("sha256:a", 2 * CHUNK + 1)],
  ["other bytes", image("sha256:a", 2 * CHUNK, "B")],
])("whichever step fails in %s, the old image or the new one is whole", async (_, before) => {
  const after = image("sha256:a", 2 * CHUNK + 1);
  // Fails the first store call, then the second, and so on. Where a save makes fewer calls than
  // `step`, nothing fails and the new image is expected.
  for (let step = 1; step <= 8; step++) {
    store.reset();
    if (before) await save(before);
    let count = 0;
    store.failWhen = () => ++count === step;
    const saved = await save(after).then(
      () => true,
      () => false,
    );
    store.failWhen = undefined;
    expect(await load(after.id)).toEqual(saved ? after : before);
    expect((await listStoredMobileAssetInventoryAsync()).danglingChunkKeys).toEqual([]);
  }
});

test("the same bytes under a digest only renew the record", async () => {
  // The `sha256:` prefix alone makes a save compare the stored text first; the digest is not
  // checked here.
  const asset = image("sha256:a", CHUNK + 1);
  await save({ ...asset, savedAt: 1 });
  store.operations.length = 0;
  await save({ ...asset, savedAt: 2 });
  expect(store.writtenKeys()).toEqual([keyOf(asset.id)]);
  expect((await listStoredMobileAssetInventoryAsync()).manifests[0]?.savedAt).toBe(2);
});

test("an image from outside cannot replace a good one", async () => {
  const bytes = Uint8Array.of(1, 2, 3);
  const good = { ...image(`sha256:${sha256Hex(bytes)}`), bytesBase64: bytesToBase64(bytes) };
  await saveReceivedAssetAsync(good);
  await saveReceivedAssetAsync(image("asset-1"));
  // The id is the digest of other bytes than "AAAA".
  await expect(saveReceivedAssetAsync(image(good.id))).rejects.toThrow("不符");
  await expect(saveReceivedAssetAsync(image(`${good.id}:chunk:0`))).rejects.toThrow("无效");
  expect(await load(good.id)).toEqual(good);
  expect(store.entries.size).toBe(2);
});

describe("the collection", () => {
  test("removes only what is unused and past its grace", async () => {
    for (const id of ["used", "shown"]) await save({ ...image(id), savedAt: 0 });
    await save({ ...image("young"), savedAt: 1 });
    await save({ ...image("old", CHUNK + 1), savedAt: 0 });
    store.entries.set(keyOf("corrupt"), "[]");
    for (const id of ["corrupt", "awaited"]) store.entries.set(`${keyOf(id)}:chunk:0`, "A");

    // At the default grace of 600,000 ms, an image saved at 0 is just old enough to go, while one
    // saved at 1 is a millisecond too young.
    const options = { referencedIds: ["used", "awaited"], protectedIds: ["shown"], nowMs: 600_000 };
    // The three chunks are two of "old" and the one beside the corrupt record. That record itself
    // stays but is not counted.
    expect(await collect(options)).toEqual({
      removedAssetCount: 1,
      removedChunkCount: 3,
      freedBytes: CHUNK + 1,
      remainingCount: 3,
      remainingBytes: 12,
    });
    expect([...store.entries.keys()]).toEqual(
      ["used", "shown", "young", "corrupt", "awaited:chunk:0"].map(keyOf),
    );
  });

  test("spares an image saved again after it was listed", async () => {
    for (const id of ["again", "last"]) await save({ ...image(id), savedAt: 0 });
    // "again" has already been listed with its old time when this save runs, so only the note of
    // saves made since can spare it.
    store.holdWhen = ({ kind, keys }) =>
      kind === "read" && keys[0] === keyOf("last") ? save(image("again")) : undefined;
    expect(await collect({ referencedIds: [] })).toMatchObject({ removedAssetCount: 1 });
    expect(await load("again")).toEqual(image("again"));
  });

  test("spares the chunks of a save under way", async () => {
    const asset = image("a", CHUNK + 1);
    let collecting: Promise<unknown> | undefined;
    // The record is written after its chunks, so a collection started here lists chunks without an
    // owner. It must then wait in the image's lane until the save ends.
    store.holdWhen = ({ kind, keys }) => {
      if (kind !== "write" || keys[0] !== keyOf("a")) return undefined;
      collecting = collect({ referencedIds: [] });
      return new Promise((resolve) => setImmediate(resolve));
    };
    await save(asset);
    expect(await collecting).toMatchObject({ removedChunkCount: 0 });
    expect(await load("a")).toEqual(asset);
  });

  test("spares the chunks of a record that the store failed to read", async () => {
    await save(image("a", CHUNK + 1));
    // An unreadable record still counts as the owner of its chunks, so both chunks and the record
    // stay.
    store.failWhen = ({ kind }) => kind === "read";
    await collect({ referencedIds: [] });
    expect(store.entries.size).toBe(3);
  });
});
