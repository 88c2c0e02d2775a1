import { createSerialQueue, parseJson, readMembers } from "@velmora/format";
import { EMPTY_JOR_LIBRARY_SHELF, type LibraryShelfSnapshot } from "@velmora/model";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import {
  canonicalizeHostedApiBase,
  DEFAULT_CLOUD_API_BASE,
  LEGACY_HOSTED_API_BASES,
} from "../apiBase";
import { discardEntries } from "../chunks";
import { APP_PREFERENCES_STORAGE_KEY, extractLastOpenedMapFromPrefs } from "../preferences";
import { adoptShelfOpenedTimestamps, stripExcludedDocumentsFromShelf } from "./edits";
import { isNonEmptyShelf } from "./queries";
import { mergeLibraryShelfSnapshots, parseLibraryShelfSnapshot } from "./snapshot";

const LOCAL_SHELF_STORAGE_KEY = "@velmora/library-shelf/v1/local";
const ACCOUNT_SHELF_STORAGE_PREFIX = "@velmora/library-shelf/v1/account/";
const ACCOUNT_SHELF_ADOPTED_PREFIX = "@velmora/library-shelf/v1/adopted/";
const ACCOUNT_SHELF_OPENED_ADOPTED_PREFIX = "@velmora/library-shelf/v1/opened-adopted/";
/** Which account took over a collection that was made signed out: its shelf's key, by collection. */
const COLLECTION_OWNERS_KEY = "@velmora/library-shelf/v1/collection-owners";

interface ShelfAccount {
  apiBase: string;
  accountId: string;
}

/** The two markers hold what was last adopted, so that the same content is adopted only once. */
function keysUnder(apiBase: string, accountId: string) {
  const accountScopeToken = encodeURIComponent(`${apiBase}|${accountId}`);
  return {
    shelf: ACCOUNT_SHELF_STORAGE_PREFIX + accountScopeToken,
    adopted: ACCOUNT_SHELF_ADOPTED_PREFIX + accountScopeToken,
    openedAdopted: ACCOUNT_SHELF_OPENED_ADOPTED_PREFIX + accountScopeToken,
  };
}

function accountKeys({ apiBase, accountId }: ShelfAccount) {
  return keysUnder(canonicalizeHostedApiBase(apiBase), accountId);
}

function shelfKeyOf(account: ShelfAccount | null): string {
  return account ? accountKeys(account).shelf : LOCAL_SHELF_STORAGE_KEY;
}

const inTurn = createSerialQueue();
/** Shelves whose last load failed: the caller's copy lacks what is stored. */
const unreadKeys = new Set<string>();

const parseRawJsonShelf = (text: string | null) => parseLibraryShelfSnapshot(parseJson(text));
const readShelf = async (key: string) => parseRawJsonShelf(await keyValueStore.getItem(key));

/** An account's shelf while it takes in what the device knew before. */
interface Adoption {
  account: ShelfAccount;
  canAdoptDocument: (documentId: string) => boolean;
  shelf: LibraryShelfSnapshot;
}

/** The shelf changes before the write, so it is the load's result even when the write fails. */
function adopt(adoption: Adoption, shelf: LibraryShelfSnapshot): Promise<void> {
  adoption.shelf = shelf;
  return keyValueStore.setItem(shelfKeyOf(adoption.account), JSON.stringify(shelf));
}

async function adoptFormerBases(adoption: Adoption): Promise<void> {
  const { apiBase, accountId } = adoption.account;
  if (canonicalizeHostedApiBase(apiBase) !== DEFAULT_CLOUD_API_BASE) return;

  for (const base of LEGACY_HOSTED_API_BASES.filter((base) => base !== DEFAULT_CLOUD_API_BASE)) {
    const keys = keysUnder(base, accountId);
    const text = await keyValueStore.getItem(keys.shelf);
    if (text === null) continue;
    const former = parseRawJsonShelf(text);
    if (isNonEmptyShelf(former)) {
      await adopt(adoption, mergeLibraryShelfSnapshots(adoption.shelf, former));
    }
    await discardEntries(Object.values(keys));
  }
}

/** A collection goes with its maps, and without any to the first account that signs in. */
function leaveOthersBehind(
  local: LibraryShelfSnapshot,
  isOthersDocument: (documentId: string) => boolean,
  isOthersCollection: (collectionId: string) => boolean,
) {
  const shelf = stripExcludedDocumentsFromShelf(local, isOthersDocument);
  const collectionIdsOn = ({ documents }: LibraryShelfSnapshot) =>
    new Set(Object.values(documents).map(({ collectionId }) => collectionId));
  const [before, after] = [collectionIdsOn(local), collectionIdsOn(shelf)];
  return {
    ...shelf,
    collections: local.collections.filter(
      ({ id }) => after.has(id) || !(before.has(id) || isOthersCollection(id)),
    ),
  };
}

async function adoptLocalShelf(adoption: Adoption): Promise<void> {
  const { shelf: shelfKey, adopted: markerKey } = accountKeys(adoption.account);
  const [text, marker] = await Promise.all([
    keyValueStore.getItem(LOCAL_SHELF_STORAGE_KEY),
    keyValueStore.getItem(markerKey),
  ]);
  if (!text || text === marker) return;
  const local = parseRawJsonShelf(text);
  if (!isNonEmptyShelf(local)) return;

  const ownersText = await keyValueStore.getItem(COLLECTION_OWNERS_KEY);
  const owners = new Map(readMembers(v.string(), parseJson(ownersText)));
  const adoptable = leaveOthersBehind(
    local,
    (id) => !adoption.canAdoptDocument(id),
    (id) => (owners.get(id) ?? shelfKey) !== shelfKey,
  );
  await adopt(adoption, mergeLibraryShelfSnapshots(adoption.shelf, adoptable));
  const taken = adoptable.collections.filter(({ id }) => !owners.has(id));
  if (taken.length > 0) {
    for (const { id } of taken) owners.set(id, shelfKey);
    await keyValueStore.setItem(COLLECTION_OWNERS_KEY, JSON.stringify(Object.fromEntries(owners)));
  }
  await keyValueStore.setItem(markerKey, text);
}

async function adoptOpenings(adoption: Adoption): Promise<void> {
  const markerKey = accountKeys(adoption.account).openedAdopted;
  const [preferences, marker] = await Promise.all([
    keyValueStore.getItem(APP_PREFERENCES_STORAGE_KEY),
    keyValueStore.getItem(markerKey),
  ]);
  const openings = extractLastOpenedMapFromPrefs(preferences);
  const mark = JSON.stringify(openings);
  if (Object.keys(openings).length === 0 || mark === marker) return;

  const adoptable = Object.entries(openings).filter(([id]) => adoption.canAdoptDocument(id));
  const shelf = adoptShelfOpenedTimestamps(adoption.shelf, Object.fromEntries(adoptable));
  if (isNonEmptyShelf(shelf)) await adopt(adoption, shelf);
  await keyValueStore.setItem(markerKey, mark);
}

/** The account's shelf, or the signed-out device's. Never fails. */
export function loadLibraryShelfAsync(
  account: ShelfAccount | null = null,
  { canAdoptDocument = () => true }: Partial<Pick<Adoption, "canAdoptDocument">> = {},
): Promise<LibraryShelfSnapshot> {
  const key = shelfKeyOf(account);
  return inTurn(async () => {
    const shelf = await readShelf(key).catch(() => null);
    if (shelf) unreadKeys.delete(key);
    else unreadKeys.add(key);
    if (!shelf || !account) return shelf ?? EMPTY_JOR_LIBRARY_SHELF;

    const adoption = { account, canAdoptDocument, shelf };
    try {
      await adoptFormerBases(adoption);
      await adoptLocalShelf(adoption);
      await adoptOpenings(adoption);
    } catch {
      // Sources and markers change only after the shelf is written; the next load carries on.
    }
    return adoption.shelf;
  });
}

function writeShelf(edited: LibraryShelfSnapshot, account: ShelfAccount | null) {
  const key = shelfKeyOf(account);
  return inTurn(async () => {
    let shelf = parseLibraryShelfSnapshot(edited);
    try {
      if (unreadKeys.has(key)) shelf = mergeLibraryShelfSnapshots(await readShelf(key), shelf);
      await keyValueStore.setItem(key, JSON.stringify(shelf));
      return { shelf };
    } catch (failure) {
      return { shelf, failure };
    }
  });
}

/**
 * Never fails: the caller goes on with the shelf in memory, and its next save writes all of it.
 * Returns the normalised shelf; after a failed load that is the given one merged with what is
 * stored, which the caller should take over.
 */
export async function saveLibraryShelfAsync(
  edited: LibraryShelfSnapshot,
  account: ShelfAccount | null = null,
): Promise<LibraryShelfSnapshot> {
  return (await writeShelf(edited, account)).shelf;
}

/** The same, but rejects when the device does not hold the shelf. */
export async function secureLibraryShelfAsync(
  edited: LibraryShelfSnapshot,
  account: ShelfAccount | null,
): Promise<LibraryShelfSnapshot> {
  const { shelf, failure } = await writeShelf(edited, account);
  if (failure !== undefined) throw failure;
  return shelf;
}

export function clearAccountShelfAsync(account: ShelfAccount): Promise<void> {
  return inTurn(() => discardEntries(Object.values(accountKeys(account))));
}
