import { createSerialQueue, parseJson, readEach } from "@velmora/format";
import { deleteItemAsync, getItemAsync, setItemAsync } from "expo-secure-store";
import * as v from "valibot";
import type { KeyValueStore } from "./keyValueStore";

/** Texts that are encrypted at rest and private to the application. */
export type CredentialStore = Omit<KeyValueStore, "setItems">;

// The secure store cannot list its keys, so we keep an index beside the entries.
const INDEX_SLOT = "index";
const inTurn = createSerialQueue();

/** The secure store takes only letters, digits, ".", "-" and "_" in a key. */
function slotOf(key: string): string {
  const escaped = (unit: string) => `_${unit.charCodeAt(0).toString(16).padStart(4, "0")}`;
  return `entry.${key.replace(/[^A-Za-z0-9.-]/g, escaped)}`;
}

const readIndex = async () => readEach(v.string(), parseJson(await getItemAsync(INDEX_SLOT)));
const writeIndex = (keys: string[]) => setItemAsync(INDEX_SLOT, JSON.stringify(keys));

// A key enters the index before its value is written and leaves after it is removed, so a crash
// never leaves a secret that the listing cannot find.
export const credentialStore: CredentialStore = {
  getItem: (key) => inTurn(() => getItemAsync(slotOf(key))),
  setItem: (key, value) =>
    inTurn(async () => {
      const keys = await readIndex();
      if (!keys.includes(key)) await writeIndex([...keys, key]);
      await setItemAsync(slotOf(key), value);
    }),
  removeItem: (key) =>
    inTurn(async () => {
      await deleteItemAsync(slotOf(key));
      const keys = await readIndex();
      if (keys.includes(key)) await writeIndex(keys.filter((other) => other !== key));
    }),
  getAllKeys: () => inTurn(readIndex),
};
