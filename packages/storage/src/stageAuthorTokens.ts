import { createSerialQueue } from "@velmora/format";
import {
  listCredentialKeys,
  readCredential,
  removeCredential,
  writeCredential,
} from "./credentials";
import { randomUrlSafeString } from "./randomText";

// An author token is a document's own credential for its presentation drafts and publications.

export const STAGE_AUTHOR_TOKEN_KEY_PREFIX = "@velmora/stage-author-token/v1:";
const STAGE_AUTHOR_TOKEN_PATTERN = /^[A-Za-z0-9_-]{32,128}$/;

const remembered = new Map<string, string>();
// Two callers that ask at once must not each create a token.
const inTurn = createSerialQueue();

const readToken = (key: string) =>
  readCredential(key, (text) => (STAGE_AUTHOR_TOKEN_PATTERN.test(text) ? text : undefined));

const generateStageAuthorToken = () => randomUrlSafeString(48);

async function loadOrCreateToken(key: string): Promise<string> {
  let stored: string | undefined;
  try {
    stored = await readToken(key);
  } catch {
    // The store may hold a valid token that we could not read, so this one stays in memory.
    return generateStageAuthorToken();
  }
  if (stored) return stored;

  const token = generateStageAuthorToken();
  await writeCredential(key, token).catch(() => undefined);
  return token;
}

export function getOrCreateStageAuthorTokenAsync(documentId: string): Promise<string> {
  return inTurn(async () => {
    const token =
      remembered.get(documentId) ??
      (await loadOrCreateToken(STAGE_AUTHOR_TOKEN_KEY_PREFIX + documentId));
    remembered.set(documentId, token);
    return token;
  });
}

/** Every distinct token that the device can still read. */
export function listStoredStageAuthorTokensAsync(): Promise<string[]> {
  return inTurn(async () => {
    const keys = await listCredentialKeys(STAGE_AUTHOR_TOKEN_KEY_PREFIX);
    const stored = await Promise.all(keys.map((key) => readToken(key).catch(() => undefined)));
    return [...new Set([...remembered.values(), ...stored])].filter((token) => token !== undefined);
  });
}

export function clearStoredStageAuthorTokensAsync(): Promise<void> {
  return inTurn(async () => {
    remembered.clear();
    const keys = await listCredentialKeys(STAGE_AUTHOR_TOKEN_KEY_PREFIX);
    await Promise.allSettled(keys.map(removeCredential));
  });
}
