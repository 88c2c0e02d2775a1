import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { sliceWhole } from "./texts";

// A text too long for one entry is stored as numbered chunks behind a small manifest.

export const MAX_CHUNKS = 64;
export const CHUNK_MARK = ":chunk:";
export const CHUNK_SUFFIX = /:chunk:\d+$/;

export const ChunkCountSchema = v.pipe(
  v.number(),
  v.integer(),
  v.minValue(1),
  v.maxValue(MAX_CHUNKS),
);

export type Entry = readonly [key: string, value: string];

export function splitIntoChunks(stem: string, text: string, chunkChars: number): Entry[] {
  const chunks: Entry[] = [];
  for (let start = 0; start < text.length; ) {
    // The store keeps UTF-8, in which half a surrogate pair does not survive.
    const chunk = sliceWhole(text, start, chunkChars);
    chunks.push([stem + CHUNK_MARK + chunks.length, chunk]);
    start += chunk.length;
  }
  return chunks;
}

/** The joined text, or null when a chunk is missing. */
export async function readChunks(stem: string, count: number): Promise<string | null> {
  let text = "";
  for (let index = 0; index < count; index++) {
    const chunk = await keyValueStore.getItem(stem + CHUNK_MARK + index);
    if (chunk === null) return null;
    text += chunk;
  }
  return text;
}

/** Writes chunks under unused keys, then their manifest. A failure takes the chunks back. */
export async function writeNewChunks(chunks: readonly Entry[], manifest: Entry): Promise<void> {
  const written: string[] = [];
  try {
    for (const [key, chunk] of chunks) {
      written.push(key);
      await keyValueStore.setItem(key, chunk);
    }
    await keyValueStore.setItem(...manifest);
  } catch (failure) {
    await discardEntries(written);
    throw failure;
  }
}

/** Removes what it can. What stays behind only takes up room. */
export async function discardEntries(keys: readonly string[]): Promise<void> {
  for (const key of keys) await keyValueStore.removeItem(key).catch(() => {});
}

/** Removes the stale chunks, as far as the store allows. */
export async function sweepChunks(isStale: (key: string) => boolean): Promise<void> {
  const keys = await keyValueStore.getAllKeys().catch(() => []);
  await discardEntries(keys.filter(isStale));
}
