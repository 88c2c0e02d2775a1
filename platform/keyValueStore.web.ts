/*
 * Keeps texts in the browser's IndexedDB: every method runs one transaction on a shared object
 * store, and a single write goes through the batch write.
 */
import { openObjectStore } from "./indexedDb.web";
import type { KeyValueStore } from "./keyValueStore";

const transact = openObjectStore("velmora");

export const keyValueStore: KeyValueStore = {
  async getItem(key) {
    const value = await transact<unknown>("readonly", (store) => store.get(key));
    // An absent key reads as undefined, which callers must get as null.
    return typeof value === "string" ? value : null;
  },
  setItem: (key, value) => keyValueStore.setItems([[key, value]]),
  async setItems(entries) {
    await transact("readwrite", (store) => {
      for (const [key, value] of entries) store.put(value, key);
      return undefined;
    });
  },
  async removeItem(key) {
    await transact("readwrite", (store) => store.delete(key));
  },
  async getAllKeys() {
    const keys = await transact("readonly", (store) => store.getAllKeys());
    return keys?.map(String) ?? [];
  },
};
