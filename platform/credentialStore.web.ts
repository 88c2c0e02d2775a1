import { createSerialQueue, isRecord } from "@velmora/format";
import type { CredentialStore } from "./credentialStore";
import { openObjectStore } from "./indexedDb.web";

const entries = openObjectStore("velmora-credentials");
const keyring = openObjectStore("velmora-keyring");
const CIPHER_KEY = "credentials";

// Enciphering is asynchronous: without turns a removal could overtake the write before it.
const inTurn = createSerialQueue();

/** The browser stores this key for us, but lets no script read its bytes. */
async function cipherKey(): Promise<CryptoKey> {
  const stored = await keyring<unknown>("readonly", (store) => store.get(CIPHER_KEY));
  if (stored instanceof CryptoKey) return stored;
  const created = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
    "encrypt",
    "decrypt",
  ]);
  await keyring("readwrite", (store) => store.put(created, CIPHER_KEY));
  return created;
}

const utf8 = (text: string) => new TextEncoder().encode(text);

/** The entry's key is authenticated too, so a value cannot be moved under another. */
const cipher = (key: string, iv: ArrayBuffer) => ({
  name: "AES-GCM",
  iv,
  additionalData: utf8(key),
});

export const credentialStore: CredentialStore = {
  getItem: (key) =>
    inTurn(async () => {
      const entry = await entries<unknown>("readonly", (store) => store.get(key));
      const { iv, sealed } = isRecord(entry) ? entry : {};
      if (!(iv instanceof ArrayBuffer && sealed instanceof ArrayBuffer)) return null;
      const plain = await crypto.subtle.decrypt(cipher(key, iv), await cipherKey(), sealed);
      return new TextDecoder().decode(plain);
    }),
  setItem: (key, value) =>
    inTurn(async () => {
      const iv = crypto.getRandomValues(new Uint8Array(12)).buffer;
      const sealed = await crypto.subtle.encrypt(cipher(key, iv), await cipherKey(), utf8(value));
      await entries("readwrite", (store) => store.put({ iv, sealed }, key));
    }),
  removeItem: (key) =>
    inTurn(async () => {
      await entries("readwrite", (store) => store.delete(key));
    }),
  getAllKeys: () =>
    inTurn(async () => {
      const keys = await entries("readonly", (store) => store.getAllKeys());
      return keys?.map(String) ?? [];
    }),
};
