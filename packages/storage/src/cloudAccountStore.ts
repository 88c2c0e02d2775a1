/*
 * Keeps the signed-in account as a credential and the service base as a plain entry, which
 * outlives a sign-out. Loading reads both, lets the account's base win, and repairs what differs
 * in the background, while saving lets failures reach the caller.
 */
import { NonEmptyText, parseJson, readAs } from "@velmora/format";
import type { CloudAccount } from "@velmora/model";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import {
  DEFAULT_CLOUD_API_BASE,
  normalizeApiBase,
  trimApiBase,
  tryNormalizeApiBase,
} from "./apiBase";
import { readCredential, removeCredential, writeCredential } from "./credentials";

export const CLOUD_ACCOUNT_STORAGE_KEY = "@velmora/cloud-account/v1";
export const CLOUD_API_BASE_STORAGE_KEY = "@velmora/cloud-api-base/v1";

const AccountSchema = v.object({
  token: NonEmptyText,
  email: NonEmptyText,
  accountId: NonEmptyText,
  apiBase: NonEmptyText,
});

const ignoreFailure = (write: Promise<unknown>) => write.catch(() => undefined);
const writeApiBase = (base: string) => keyValueStore.setItem(CLOUD_API_BASE_STORAGE_KEY, base);

function writeAccount({ token, email, accountId, apiBase }: CloudAccount): Promise<void> {
  // Naming the four members keeps anything else the object carries out of the store.
  const text = JSON.stringify({ token, email, accountId, apiBase });
  return writeCredential(CLOUD_ACCOUNT_STORAGE_KEY, text);
}

async function loadApiBase(): Promise<string> {
  const stored = await keyValueStore.getItem(CLOUD_API_BASE_STORAGE_KEY).catch(() => null);
  const base = stored && tryNormalizeApiBase(stored);
  if (!base) return DEFAULT_CLOUD_API_BASE;
  if (base !== trimApiBase(stored)) ignoreFailure(writeApiBase(base));
  return base;
}

/** The signed-in account, if any, and the service base to use. Never fails. */
export async function loadCloudAccountAsync(): Promise<{
  account: CloudAccount | null;
  apiBase: string;
}> {
  const chosenBase = await loadApiBase();
  const stored = await readCredential(CLOUD_ACCOUNT_STORAGE_KEY, (text) =>
    readAs(AccountSchema, parseJson(text)),
  ).catch(() => undefined);
  // An account whose base cannot be normalised counts as signed out, but its entry is not erased.
  const apiBase = stored && tryNormalizeApiBase(stored.apiBase);
  if (!apiBase) return { account: null, apiBase: chosenBase };

  // A signed-in account decides the base.
  const account = { ...stored, apiBase };
  if (apiBase !== stored.apiBase || apiBase !== chosenBase) {
    // The result does not wait for these writes. If they fail, the next load finds the same
    // difference and tries again.
    ignoreFailure(Promise.all([writeApiBase(apiBase), writeAccount(account)]));
  }
  return { account, apiBase };
}

/** Stores the account and its base. Null signs out and leaves the base. */
export async function saveCloudAccountAsync(account: CloudAccount | null): Promise<void> {
  if (!account) return removeCredential(CLOUD_ACCOUNT_STORAGE_KEY);
  // The base goes first: if this write fails, the account is not stored either.
  await writeApiBase(account.apiBase);
  await writeAccount(account);
}

export async function saveCloudApiBaseAsync(text: string): Promise<string> {
  // An invalid text throws here, before the stored base is touched.
  const base = normalizeApiBase(text);
  await writeApiBase(base);
  return base;
}
