import { getRandomValues } from "expo-crypto";

export { randomUUID } from "expo-crypto";

/** Bytes from the system's strong random source. */
export function randomBytes(count: number): Uint8Array {
  return getRandomValues(new Uint8Array(count));
}
