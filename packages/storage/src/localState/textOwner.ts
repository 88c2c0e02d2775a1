import { createObservable } from "@velmora/format";
import type { AccountBinding } from "@velmora/model";
import { useSyncExternalStore } from "react";
import { canonicalizeHostedApiBase } from "../apiBase";

/** Whose text is being typed on this device: an account's, or that of whoever uses it signed out. */
export interface TextOwner {
  /** Ends the owner's storage keys. Empty for the signed-out device. */
  readonly suffix: string;
}

export type AccountScope = Required<AccountBinding>;

const owners = new Map<string, TextOwner>();

export function ownerOf(suffix: string): TextOwner {
  const owner: TextOwner = owners.get(suffix) ?? { suffix };
  owners.set(suffix, owner);
  return owner;
}

export const DEVICE_OWNER = ownerOf("");

export function accountOwner({ apiBase, accountId }: AccountScope): TextOwner {
  return ownerOf(`@${encodeURIComponent(`${canonicalizeHostedApiBase(apiBase)}|${accountId}`)}`);
}

const current = createObservable(DEVICE_OWNER);

export const getTextOwner = current.get;

/** Follows every change of the account, in the same step. */
export function setTextOwner(account: AccountScope | null): void {
  current.set(account ? accountOwner(account) : DEVICE_OWNER);
}

export function useTextOwner(): TextOwner {
  return useSyncExternalStore(current.subscribe, current.get);
}
