import { sha256Hex } from "@velmora/format";

/** Not `crypto.subtle`, which a page that is served without TLS does not get. */
export async function digestOf(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return sha256Hex(bytes);
}
