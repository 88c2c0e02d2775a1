/*
 * Settles on one voter id for the whole run, reusing the stored one when it fits the pattern and
 * creating one otherwise.
 */
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { STAGE_VOTER_ID_KEY } from "./formerDevice";
import { randomUrlSafeString } from "./randomText";

const VOTER_ID_PATTERN = /^[\w-]{16,128}$/;

let voterId: Promise<string> | undefined;

async function loadOrCreateVoterId(): Promise<string> {
  const stored = await keyValueStore.getItem(STAGE_VOTER_ID_KEY).catch(() => null);
  if (stored && VOTER_ID_PATTERN.test(stored)) return stored;
  const created = `mobv_${randomUrlSafeString(20)}`;
  await keyValueStore.setItem(STAGE_VOTER_ID_KEY, created).catch(() => undefined);
  return created;
}

/** What this installation votes under. When the store fails, it holds for this run. */
export function getOrCreateStageVoterIdAsync(): Promise<string> {
  // The promise itself is kept, so calls that overlap on first use share one lookup and cannot
  // create two ids.
  voterId ??= loadOrCreateVoterId();
  return voterId;
}
