import { MemoryStore } from "../memoryStore";

export let credentialStore = new MemoryStore();

/** Gives freshly imported modules the credentials of a device that has run before. */
export function attachCredentialStore(store: MemoryStore): void {
  credentialStore = store;
}
