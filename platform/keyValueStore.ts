import { createSerialQueue } from "@velmora/format";
import { Storage } from "expo-sqlite/kv-store";
import { isDiskFull, storageFailure } from "./storageFailure";

/** The device's persistent store of texts. */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  /** Writes all entries or none. */
  setItems(entries: readonly (readonly [key: string, value: string])[]): Promise<void>;
  removeItem(key: string): Promise<void>;
  getAllKeys(): Promise<string[]>;
}

// A transaction runs on a connection of its own, and anything that meets it fails with
// "database is locked". So the operations take turns.
const queue = createSerialQueue();

/** Failures are shown to the user, and SQLite's are in English. */
const inTurn = <Result>(operation: () => Promise<Result>) =>
  queue(operation).catch((cause: unknown) => {
    throw storageFailure(isDiskFull(cause), cause);
  });

export const keyValueStore: KeyValueStore = {
  getItem: (key) => inTurn(() => Storage.getItem(key)),
  setItem: (key, value) => inTurn(() => Storage.setItem(key, value)),
  setItems: (entries) =>
    inTurn(() => Storage.multiSet(entries.map(([key, value]) => [key, value]))),
  removeItem: (key) => inTurn(() => Storage.removeItem(key)),
  getAllKeys: () => inTurn(() => Storage.getAllKeys()),
};
