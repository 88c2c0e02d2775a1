import {
  type CloudAccount,
  type CoreState,
  keepIdentity,
  type LibraryShelfSnapshot,
} from "@velmora/model";
import {
  mergeLibraryShelfSnapshots,
  parseLibraryShelfSnapshot,
  saveLibraryShelfAsync,
} from "@velmora/storage";

interface ShelfCommitOptions {
  /** Whose shelf it is: the signed-in account's by default, the device's own for null. */
  account?: CloudAccount | null;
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

/** The one way to change the shelf. It shows at once, and is stored without being waited for. */
export function commitLibraryShelf(
  core: CoreState,
  value: LibraryShelfSnapshot,
  { account = core.sync.accountSession }: ShelfCommitOptions = {},
): LibraryShelfSnapshot {
  const shelf = parseLibraryShelfSnapshot(value);
  showShelf(core, shelf);
  void storeShelf(core, shelf, account);
  return shelf;
}
