import { MemoryStore } from "../memoryStore";

export let keyValueStore = new MemoryStore();

/** Gives freshly imported modules the store of a device that has run before. */
export function attachKeyValueStore(store: MemoryStore): void {
  keyValueStore = store;
}
