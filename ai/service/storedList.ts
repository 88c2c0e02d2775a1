import { createSerialQueue, parseJson, readEach } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import type * as v from "valibot";

const MAX_ENTRIES = 100;

const inTurn = createSerialQueue();

/** A list in the key-value store that keeps its newest entries. */
export function storedList<Entry>(key: string, schema: v.GenericSchema<unknown, Entry>) {
  const read = async () => readEach(schema, parseJson(await keyValueStore.getItem(key)));
  return {
    load: (): Promise<Entry[]> => inTurn(read).catch(() => []),

    /** Rejects when the store fails: a list that could not be read must not be written over. */
    change: (edit: (entries: Entry[]) => Entry[]): Promise<void> =>
      inTurn(async () => {
        const entries = edit(await read()).slice(-MAX_ENTRIES);
        if (entries.length === 0) await keyValueStore.removeItem(key);
        else await keyValueStore.setItem(key, JSON.stringify(entries));
      }),
  };
}
