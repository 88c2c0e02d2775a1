import { ownValue } from "@velmora/format";
import {
  type CloudAccount,
  type CoreState,
  keepIdentity,
  type LibraryShelfSnapshot,
} from "@velmora/model";
import {
  isNonEmptyShelf,
  loadLibraryShelfAsync,
  mergeLibraryShelfSnapshots,
  parseLibraryShelfSnapshot,
  saveLibraryShelfAsync,
  secureLibraryShelfAsync,
  stripExcludedDocumentsFromShelf,
} from "@velmora/storage";
import { fetchCloudShelf, syncCloudShelf } from "../service/documents";
import { isExcludedFromAccountCloud } from "./accountBinding";
import { failToStore, requireSyncBookkeeping } from "./bookkeeping";
import { belongsToAnother } from "./metadata";
import { handleCloudError, isSameAccount, isSameSignIn, mayPass, requestPassLater } from "./signIn";

interface ShelfCommitOptions {
  /** Whose shelf it is: the signed-in account's by default, the device's own for null. */
  account?: CloudAccount | null;
  /** False keeps the change on the device until the next exchange with the cloud. */
  push?: boolean;
}

/** An account goes on with the signed-out device's shelf, except for another account's maps. */
export function loadShelf({ sync }: CoreState, account: CloudAccount | null) {
  return loadLibraryShelfAsync(account, {
    canAdoptDocument: (id) =>
      !belongsToAnother(sync.autoSyncMeta, ownValue(sync.syncMarks, id), account, id),
  });
}

function showShelf(core: CoreState, shelf: LibraryShelfSnapshot): void {
  core.sync.shelfSnapshot = shelf;
  core.setModel({ libraryShelf: shelf });
}

async function storeShelf(
  core: CoreState,
  shelf: LibraryShelfSnapshot,
  account: CloudAccount | null,
): Promise<void> {
  const stored = await saveLibraryShelfAsync(shelf, account);
  // When the shelf could not be read at start-up, saving brings back what was stored before.
  if (keepIdentity(shelf, stored) !== shelf && account === core.sync.accountSession) {
    showShelf(core, mergeLibraryShelfSnapshots(core.sync.shelfSnapshot, stored));
  }
}

const sameShelf = (a: LibraryShelfSnapshot, b: LibraryShelfSnapshot) =>
  JSON.stringify(a) === JSON.stringify(b);

/** No answer replaces the shelf, so the order in which answers arrive does not matter. */
async function mergeCloudShelf(core: CoreState, account: CloudAccount, answer: unknown) {
  const current = core.sync.shelfSnapshot;
  const merged = mergeLibraryShelfSnapshots(current, parseLibraryShelfSnapshot(answer));
  if (sameShelf(merged, current)) return;
  showShelf(core, merged);
  await storeShelf(core, merged, account);
}

async function outgoingShelf(core: CoreState, account: CloudAccount, shelf: LibraryShelfSnapshot) {
  await requireSyncBookkeeping(core);
  return stripExcludedDocumentsFromShelf(shelf, (id) =>
    isExcludedFromAccountCloud(core, id, account),
  );
}

/** A commit made since `generation` was noted keeps the shelf dirty. */
function noteAccepted({ sync }: CoreState, generation: number): void {
  if (sync.shelfPushSequence === generation) sync.shelfDirty = false;
}

async function pushShelf(core: CoreState, account: CloudAccount, shelf: LibraryShelfSnapshot) {
  const generation = ++core.sync.shelfPushSequence;
  core.sync.shelfDirty = true;
  try {
    const answer = await syncCloudShelf(account, await outgoingShelf(core, account, shelf));
    if (answer === null || !isSameAccount(core, account)) return;
    noteAccepted(core, generation);
    await mergeCloudShelf(core, account, answer);
  } catch (error) {
    handleCloudError(core, account, error);
    if (mayPass(error)) requestPassLater(core, "edit");
  }
}

/** The one way to change the shelf. It shows at once; storing and pushing are not waited for. */
export function commitLibraryShelf(
  core: CoreState,
  value: LibraryShelfSnapshot,
  { account = core.sync.accountSession, push = true }: ShelfCommitOptions = {},
): LibraryShelfSnapshot {
  const shelf = parseLibraryShelfSnapshot(value);
  showShelf(core, shelf);
  void storeShelf(core, shelf, account);
  if (push && account) void pushShelf(core, account, shelf);
  return shelf;
}

/**
 * For a change that the user is told of, which has not happened unless the device could store it.
 * Rejects with a text for the user.
 */
export async function changeLibraryShelf(
  core: CoreState,
  edited: LibraryShelfSnapshot,
): Promise<void> {
  const { shelfSnapshot: before, accountSession: account } = core.sync;
  const stored = await secureLibraryShelfAsync(edited, account).catch(failToStore);
  const { shelfSnapshot: current, accountSession } = core.sync;
  const isItsOwner = account ? isSameAccount(core, account) : accountSession === null;
  if (!isItsOwner) throw new Error("登录账户已变更，请重试。");
  commitLibraryShelf(
    core,
    current === before ? stored : mergeLibraryShelfSnapshots(current, stored),
  );
}

async function runPullCycle(core: CoreState, account: CloudAccount): Promise<void> {
  const generation = core.sync.shelfPushSequence;
  const remote = await fetchCloudShelf(account);
  if (remote === null || !isSameSignIn(core, account)) return;
  await mergeCloudShelf(core, account, remote);

  const outgoing = await outgoingShelf(core, account, core.sync.shelfSnapshot);
  if (!isSameSignIn(core, account)) return;
  const worthSending = core.sync.shelfDirty || isNonEmptyShelf(outgoing);
  if (!worthSending || sameShelf(outgoing, parseLibraryShelfSnapshot(remote))) {
    return noteAccepted(core, generation);
  }
  const answer = await syncCloudShelf(account, outgoing);
  if (answer === null || !isSameSignIn(core, account)) return;
  noteAccepted(core, generation);
  await mergeCloudShelf(core, account, answer);
}

async function runPullLoop(core: CoreState, first: CloudAccount): Promise<void> {
  const { sync } = core;
  let next: CloudAccount | null = first;
  do {
    const account: CloudAccount = next;
    await runPullCycle(core, account).catch((error) => handleCloudError(core, account, error));
    next = sync.queuedShelfPullAccount;
    sync.queuedShelfPullAccount = null;
  } while (next && isSameSignIn(core, next));
  sync.shelfPullLoop = null;
}

/** Exchanges the shelf with the cloud. Requests during a cycle fold into one more. Never fails. */
export function pullCloudShelf(core: CoreState, account: CloudAccount): Promise<void> {
  const { sync } = core;
  if (sync.shelfPullLoop) sync.queuedShelfPullAccount = account;
  sync.shelfPullLoop ??= runPullLoop(core, account);
  return sync.shelfPullLoop;
}
