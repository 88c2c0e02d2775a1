import { createSerialQueue } from "@velmora/format";
import { credentialStore } from "@velmora/platform/credentialStore";
import { keyValueStore } from "@velmora/platform/keyValueStore";

// Earlier versions kept credentials in the plain key-value store, under the same keys. Operations
// take turns, so that moving such a leftover cannot bring back what was just removed.
const inTurn = createSerialQueue();

/** The credential under a key, as `accept` reads it. A leftover that it accepts is moved. */
export function readCredential<T>(key: string, accept: (text: string) => T | undefined) {
  return inTurn(async (): Promise<T | undefined> => {
    const stored = await credentialStore.getItem(key);
    if (stored) {
      await removeLeftover(key).catch(() => undefined);
      return accept(stored);
    }

    const leftover = await keyValueStore.getItem(key);
    const credential = leftover ? accept(leftover) : undefined;
    if (leftover && credential !== undefined) {
      // After a failure the next read tries again.
      await credentialStore
        .setItem(key, leftover)
        .then(() => keyValueStore.removeItem(key))
        .catch(() => undefined);
    }
    return credential;
  });
}

async function removeLeftover(key: string): Promise<void> {
  if ((await keyValueStore.getItem(key)) !== null) await keyValueStore.removeItem(key);
}

export function writeCredential(key: string, text: string): Promise<void> {
  return inTurn(() => credentialStore.setItem(key, text));
}

export function removeCredential(key: string): Promise<void> {
  return inTurn(async () => {
    await Promise.all([credentialStore.removeItem(key), keyValueStore.removeItem(key)]);
  });
}

/** The keys with this prefix, leftovers included. A store that cannot be listed adds none. */
export function listCredentialKeys(prefix: string): Promise<string[]> {
  return inTurn(async () => {
    const listings = await Promise.all(
      [credentialStore, keyValueStore].map((store) => store.getAllKeys().catch(() => [])),
    );
    return [...new Set(listings.flat())].filter((key) => key.startsWith(prefix));
  });
}
