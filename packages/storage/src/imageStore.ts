import {
  ASSET_ID_PATTERN,
  buildAssetDataUri,
  isFiniteNumber,
  orAbsent,
  parseJson,
  stripWhitespace,
} from "@velmora/format";
import { digestOfBase64 } from "@velmora/platform/bytes";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import {
  CHUNK_MARK,
  CHUNK_SUFFIX,
  ChunkCountSchema,
  discardEntries,
  type Entry,
  MAX_CHUNKS,
  readChunks,
  splitIntoChunks,
  sweepChunks,
  writeNewChunks,
} from "./chunks";
import { createLanes } from "./lanes";

const ASSET_KEY_PREFIX = "@velmora/native-renderer-jor/v1:asset:";
const ASSET_CHUNK_CHARS = 512 * 1024;
const MAX_INLINE_ASSET_CHARS = ASSET_CHUNK_CHARS;
const DEFAULT_GRACE_MS = 600_000;

export interface MobileAsset {
  id: string;
  mimeType: string;
  bytesBase64: string;
  /** As the caller states it. */
  byteLength: number;
  width?: number;
  height?: number;
}

const description = {
  id: v.string(),
  mimeType: v.string(),
  byteLength: v.number(),
  width: orAbsent(v.number()),
  height: orAbsent(v.number()),
};

const RecordSchema = v.union([
  v.object({ ...description, bytesBase64: v.string() }),
  v.object({ v: v.literal(2), ...description, chunkCount: ChunkCountSchema }),
]);

const ListingSchema = v.object({
  id: v.pipe(v.string(), v.nonEmpty()),
  mimeType: v.string(),
  byteLength: v.pipe(v.number(), v.finite(), v.minValue(0)),
  savedAt: orAbsent(v.pipe(v.number(), v.finite())),
});

export interface MobileAssetInventory {
  manifests: v.InferOutput<typeof ListingSchema>[];
  /** Chunks whose image has no readable record. */
  danglingChunkKeys: string[];
  corruptManifestCount: number;
  totalBytes: number;
}

export interface MobileAssetGcResult {
  removedAssetCount: number;
  removedChunkCount: number;
  freedBytes: number;
  remainingCount: number;
  remainingBytes: number;
}

/** Saves and removals of one image never overlap. */
const inStorageLane = createLanes();
/** For each collection under way, the images saved since it listed the store. */
const runningCollections = new Set<Set<string>>();

const recordKeyOf = (id: string) => ASSET_KEY_PREFIX + id;
const isChunkOf = (id: string, key: string) => key.startsWith(recordKeyOf(id) + CHUNK_MARK);
const idOfChunk = (key: string) => key.slice(ASSET_KEY_PREFIX.length).replace(CHUNK_SUFFIX, "");

async function readStored(id: string) {
  const key = recordKeyOf(id);
  try {
    const record = v.parse(RecordSchema, parseJson(await keyValueStore.getItem(key)));
    const text =
      "bytesBase64" in record ? record.bytesBase64 : await readChunks(key, record.chunkCount);
    return text === null ? null : { record, text };
  } catch {
    return null;
  }
}

/** Null when the image is absent or cannot be read. */
export async function loadMobileAssetAsync(id: string): Promise<MobileAsset | null> {
  const stored = await readStored(id);
  if (!stored) return null;
  const { mimeType, byteLength, width, height } = stored.record;
  return {
    id: stored.record.id,
    mimeType,
    bytesBase64: stored.text,
    byteLength,
    ...(width !== undefined && { width }),
    ...(height !== undefined && { height }),
  };
}

async function loadEach<T>(ids: readonly string[], present: (asset: MobileAsset) => T) {
  const found = await Promise.all(
    [...new Set(ids)].filter(Boolean).map(async (id) => {
      const asset = await loadMobileAssetAsync(id);
      return asset ? [[id, present(asset)] as const] : [];
    }),
  );
  return Object.fromEntries(found.flat());
}

export function loadMobileAssetsRawMapAsync(ids: readonly string[]) {
  return loadEach(ids, (asset) => asset);
}

export function loadMobileAssetsDataUrisAsync(ids: readonly string[]) {
  return loadEach(ids, (asset) => buildAssetDataUri(asset.mimeType, asset.bytesBase64));
}

/** Returns the chunks that now belong to the image. */
async function writeImage(asset: MobileAsset, savedAt: number): Promise<Entry[]> {
  const { id, mimeType, bytesBase64, byteLength, width, height } = asset;
  const key = recordKeyOf(id);
  if (bytesBase64.length <= MAX_INLINE_ASSET_CHARS) {
    await keyValueStore.setItem(key, JSON.stringify({ ...asset, savedAt }));
    return [];
  }

  const chunks = splitIntoChunks(key, bytesBase64, ASSET_CHUNK_CHARS);
  const chunkCount = chunks.length;
  if (chunkCount > MAX_CHUNKS) throw new Error("图片体积超过本机缓存上限。");
  const manifest: Entry = [
    key,
    JSON.stringify({ v: 2, id, mimeType, byteLength, chunkCount, savedAt, width, height }),
  ];

  // An earlier copy has the same keys. Replaced in one transaction, it survives a failure whole.
  const hasPredecessor = (await keyValueStore.getAllKeys()).some((key) => isChunkOf(id, key));
  if (hasPredecessor) await keyValueStore.setItems([...chunks, manifest]);
  else await writeNewChunks(chunks, manifest);
  return chunks;
}

async function storeImage(asset: MobileAsset, savedAt: number): Promise<void> {
  const { id } = asset;
  const stored = id.startsWith("sha256:") ? await readStored(id) : null;
  if (stored?.text === asset.bytesBase64) {
    await keyValueStore.setItem(recordKeyOf(id), JSON.stringify({ ...stored.record, savedAt }));
    return;
  }
  const current = new Set((await writeImage(asset, savedAt)).map(([key]) => key));
  await sweepChunks((key) => isChunkOf(id, key) && !current.has(key));
}

/** For images whose id was made on this device. Others go through `saveReceivedAssetAsync`. */
export function saveMobileAssetAsync(asset: MobileAsset & { savedAt?: number }): Promise<void> {
  const savedAt = isFiniteNumber(asset.savedAt) ? asset.savedAt : Date.now();
  return inStorageLane(asset.id, () => {
    const saving = storeImage(
      { ...asset, bytesBase64: stripWhitespace(asset.bytesBase64) },
      savedAt,
    );
    return saving.finally(() => {
      for (const savedSince of runningCollections) savedSince.add(asset.id);
    });
  });
}

/**
 * Stores an image from a download, an import or a backup. Rejects one whose id belongs to other
 * bytes or could name a chunk, since it would replace a good image.
 */
export async function saveReceivedAssetAsync(asset: MobileAsset): Promise<void> {
  const { id, bytesBase64 } = asset;
  if (id === "" || id.includes(CHUNK_MARK)) throw new Error("图片标识无效，已拒绝保存。");
  if (ASSET_ID_PATTERN.test(id) && id !== `sha256:${await digestOfBase64(bytesBase64)}`) {
    throw new Error("图片内容与标识不符，已拒绝保存。");
  }
  await saveMobileAssetAsync(asset);
}

async function removeImage(id: string, allKeys: readonly string[]): Promise<number> {
  const chunkKeys = allKeys.filter((key) => isChunkOf(id, key));
  await discardEntries([...chunkKeys, recordKeyOf(id)]);
  return chunkKeys.length;
}

/** Returns the number of chunks removed. */
export async function removeMobileAssetAsync(id: string, allKeys?: readonly string[]) {
  if (id === "") return 0;
  return inStorageLane(id, async () =>
    removeImage(id, allKeys ?? (await keyValueStore.getAllKeys())),
  );
}

async function takeInventory(allKeys: readonly string[]): Promise<MobileAssetInventory> {
  const keys = allKeys.filter((key) => key.startsWith(ASSET_KEY_PREFIX));
  const manifests: MobileAssetInventory["manifests"] = [];
  const owners = new Set<string>();
  let corruptManifestCount = 0;

  // One at a time: a record can hold a whole image.
  for (const key of keys.filter((key) => !CHUNK_SUFFIX.test(key))) {
    const text = await keyValueStore.getItem(key).catch(() => undefined);
    if (text === null || text === "") continue;
    const { success, output } = v.safeParse(ListingSchema, parseJson(text));
    if (success) manifests.push(output);
    else corruptManifestCount++;
    // A record that the store failed to hand over may be sound, and keeps its chunks.
    if (success || text === undefined) owners.add(key.slice(ASSET_KEY_PREFIX.length));
  }

  return {
    manifests,
    danglingChunkKeys: keys.filter((key) => CHUNK_SUFFIX.test(key) && !owners.has(idOfChunk(key))),
    corruptManifestCount,
    totalBytes: manifests.reduce((sum, { byteLength }) => sum + byteLength, 0),
  };
}

export async function listStoredMobileAssetInventoryAsync(): Promise<MobileAssetInventory> {
  return takeInventory(await keyValueStore.getAllKeys());
}

interface CollectionOptions {
  referencedIds: Iterable<string>;
  protectedIds?: Iterable<string>;
  nowMs?: number;
  /** An image is stored before the edit that refers to it, so young images stay. */
  graceMs?: number;
}

async function collect(options: CollectionOptions, savedSince: ReadonlySet<string>) {
  const { nowMs = Date.now(), graceMs = DEFAULT_GRACE_MS } = options;
  const keep = new Set([...options.referencedIds, ...(options.protectedIds ?? [])]);
  const keys = await keyValueStore.getAllKeys();
  const inventory = await takeInventory(keys);
  const result: MobileAssetGcResult = {
    removedAssetCount: 0,
    removedChunkCount: 0,
    freedBytes: 0,
    remainingCount: inventory.manifests.length,
    remainingBytes: inventory.totalBytes,
  };

  // In the image's lane a save under way has ended, and so has left its mark.
  const ifUnused = (id: string, remove: () => Promise<void>) =>
    keep.has(id) ? undefined : inStorageLane(id, async () => savedSince.has(id) || remove());

  for (const { id, byteLength, savedAt } of inventory.manifests) {
    if (savedAt !== undefined && nowMs - savedAt < graceMs) continue;
    await ifUnused(id, async () => {
      result.removedChunkCount += await removeImage(id, keys);
      result.removedAssetCount++;
      result.freedBytes += byteLength;
      result.remainingCount--;
      result.remainingBytes -= byteLength;
    });
  }
  for (const key of inventory.danglingChunkKeys) {
    await ifUnused(idOfChunk(key), async () => {
      await discardEntries([key]);
      result.removedChunkCount++;
    });
  }
  return result;
}

/** Removes the images that nothing refers to, and the chunks that belong to no image. */
export function garbageCollectMobileAssetsAsync(
  options: CollectionOptions,
): Promise<MobileAssetGcResult> {
  const savedSince = new Set<string>();
  runningCollections.add(savedSince);
  return collect(options, savedSince).finally(() => runningCollections.delete(savedSince));
}
