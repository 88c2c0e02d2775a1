import { randomBytes } from "@velmora/platform/random";

const URL_SAFE_ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-";

/** Tokens are made of this, so there is no weaker source to fall back on. */
export function randomUrlSafeString(length: number): string {
  return Array.from(randomBytes(length), (byte) => URL_SAFE_ALPHABET[byte % 64]).join("");
}
