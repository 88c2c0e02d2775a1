import { parseJson } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { discardEntries } from "../chunks";
import {
  DOCUMENT_TEXTS,
  getOrCreateCaptureCell,
  getOrCreateCutCell,
  holdsTypedText,
  warmDocumentLocalState,
} from "./documentCells";
import { cellKeyPrefix } from "./localCell";
import {
  type AccountScope,
  accountOwner,
  DEVICE_OWNER,
  ownerOf,
  type TextOwner,
} from "./textOwner";

const OWNERS_NOTED_KEY = "@velmora/typed-text-owners/v1";

const CELLS = [
  ...DOCUMENT_TEXTS,
  ["capture", getOrCreateCaptureCell],
  ["cut", getOrCreateCutCell],
] as const;

async function listStoredTexts({ suffix }: TextOwner) {
  const keys = await keyValueStore.getAllKeys();
  return CELLS.flatMap(([kind, cellOf]) => {
    const prefix = cellKeyPrefix(kind);
    return keys
      .filter((key) => key.startsWith(prefix) && key.endsWith(`"${suffix}`))
      .map((key) => {
        const documentId = String(parseJson(key.slice(prefix.length, key.length - suffix.length)));
        return { key, documentId, cellOf };
      });
  });
}

/** Whether somebody who is not signed in now has left text that is not in the document yet. */
export async function holdsTextOfOthers(documentId: string): Promise<boolean> {
  const starts = DOCUMENT_TEXTS.map(([kind]) => cellKeyPrefix(kind) + JSON.stringify(documentId));
  const keys = await keyValueStore.getAllKeys();
  const suffixes = starts.flatMap((start) =>
    keys.filter((key) => key.startsWith(start)).map((key) => key.slice(start.length)),
  );
  for (const owner of new Set(suffixes.map(ownerOf))) {
    await warmDocumentLocalState(documentId, owner);
    if (holdsTypedText(documentId, owner)) return true;
  }
  return false;
}

/**
 * Texts from before their owners were noted go to the account that is signed in at the first start
 * since. Nobody else can have typed the newest of them. Never fails: the next start tries again.
 */
export async function claimEarlierTexts(account: AccountScope | null): Promise<void> {
  try {
    if ((await keyValueStore.getItem(OWNERS_NOTED_KEY)) !== null) return;
    for (const { documentId, cellOf } of account ? await listStoredTexts(DEVICE_OWNER) : []) {
      await cellOf(documentId).takeOver();
    }
    await keyValueStore.setItem(OWNERS_NOTED_KEY, "1");
  } catch {}
}

/**
 * For an account that nobody can sign in to any more: its texts stay with the device, as its maps do.
 * Never fails.
 */
export async function releaseTypedTexts(account: AccountScope): Promise<void> {
  try {
    const owner = accountOwner(account);
    const texts = await listStoredTexts(owner);
    for (const { documentId, cellOf } of texts) await cellOf(documentId, owner).handBack();
    await discardEntries(texts.map(({ key }) => key));
  } catch {}
}
