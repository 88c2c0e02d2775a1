/*
 * Keeps the dismissed version code and the time of the last successful check in the key-value
 * store as one JSON text. Neither a failed read nor a failed write reaches the caller.
 */
import { FiniteNumber, orNull, parseJson, readAs } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { VersionCode } from "./manifest";

const ANDROID_UPDATE_STORAGE_KEY = "@velmora/android-update-state/v1";

const StateSchema = v.object({
  dismissedVersionCode: orNull(VersionCode),
  lastCheckedAt: orNull(v.pipe(FiniteNumber, v.gtValue(0))),
});

export type AndroidUpdateState = v.InferOutput<typeof StateSchema>;

/**
 * Stands in for a state that can't be read, and also supplies the first values of the checker's
 * snapshot.
 */
export const NO_UPDATE_STATE: AndroidUpdateState = {
  dismissedVersionCode: null,
  lastCheckedAt: null,
};

export async function loadUpdateStateAsync(): Promise<AndroidUpdateState> {
  const text = await keyValueStore.getItem(ANDROID_UPDATE_STORAGE_KEY).catch(() => null);
  return readAs(StateSchema, parseJson(text)) ?? NO_UPDATE_STATE;
}

/** A failed write costs one more check or reminder, and is ignored. */
export async function saveUpdateStateAsync(state: AndroidUpdateState): Promise<void> {
  // Picks the two fields by name, since the type would also accept a whole snapshot.
  const { dismissedVersionCode, lastCheckedAt } = state;
  const text = JSON.stringify({ dismissedVersionCode, lastCheckedAt });
  await keyValueStore.setItem(ANDROID_UPDATE_STORAGE_KEY, text).catch(() => undefined);
}
