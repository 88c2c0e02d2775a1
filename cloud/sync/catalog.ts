import { idsOf, ownValue } from "@velmora/format";
import type { CloudAccount, CloudDocumentRow, CloudListing, Core } from "@velmora/model";
import { listCloudDirectory, listCloudTrash } from "../service/documents";
import { classifyCloudError } from "../service/errors";
import { patchSyncMark } from "./bookkeeping";
import { publishCloudState } from "./cloudState";
import { boundMarkOf, hasUnsentEdits, recordOf } from "./localCopy";
import { isInLocalTrash } from "./metadata";
import { type FetchedLists, removeRemoteDeletedCleanCopies } from "./remoteDeletions";
import { followReturns } from "./returns";
import { pullCloudShelf } from "./shelf";
import { handleCloudError, isSameSignIn, noteSignInAccepted } from "./signIn";
import { clearPassingTrouble, showEditsOfAnother } from "./troubles";

/** What an answer will be judged against. Comes right before the lists are requested. */
export function noteCatalogRequest({ sync }: Core) {
  return {
    requestNumber: ++sync.catalogRequests.latest,
    marksBeforeFetch: sync.syncMarks,
    metaBeforeFetch: sync.autoSyncMeta,
  };
}

/**
 * Accounts that share a map may also share a device, and its copy. It belongs to whoever is signed in,
 * unless another has left words in it that the cloud lacks. Its user is told, once in each sign-in.
 */
function takeOverSharedCopies(core: Core, account: CloudAccount, rows: CloudDocumentRow[]): void {
  const { accountId, apiBase } = account;
  const { autoSyncMeta, catalogLoaded, syncMarks } = core.sync;
  for (const { id, deletedAt, role } of rows) {
    const mark = ownValue(syncMarks, id);
    const isAnothers = mark?.accountId && mark.accountId !== accountId && mark.apiBase === apiBase;
    if (!isAnothers || deletedAt || !recordOf(core, id)) continue;
    if (!hasUnsentEdits(core, id, mark))
      void patchSyncMark(core, id, { accountId, role, remoteUpdatedAt: undefined });
    else if (!catalogLoaded && !isInLocalTrash(autoSyncMeta, id))
      showEditsOfAnother(core, id, role);
  }
}

/** The mark decides whether a map is read-only, so it must learn of a right given or taken. */
function adoptRoles(core: Core, account: CloudAccount, lists: FetchedLists): void {
  for (const { id, role } of lists.cloudDocuments?.rows ?? []) {
    const mark = boundMarkOf(core, id, account);
    const isNewer = mark?.role !== ownValue(lists.marksBeforeFetch, id)?.role;
    if (role && mark && mark.role !== role && !isNewer) void patchSyncMark(core, id, { role });
  }
}

/**
 * Makes the fetched lists the current ones. False when a later request was answered first: these
 * may then show as deleted what has been restored. Rows of `pushedIds` stay even if not listed yet.
 */
export function adoptCatalog(
  core: Core,
  account: CloudAccount,
  lists: FetchedLists,
  pushedIds: ReadonlySet<string> = new Set(),
): boolean {
  const { sync } = core;
  const { cloudDocuments, cloudTrash, marksBeforeFetch, requestNumber } = lists;
  if (requestNumber < sync.catalogRequests.adopted) return false;
  if (cloudDocuments && cloudTrash) sync.catalogRequests.adopted = requestNumber;
  const listedIds = idsOf([...(cloudDocuments?.rows ?? []), ...(cloudTrash?.rows ?? [])]);
  const isTooNew = (id: string) =>
    pushedIds.has(id) || (!ownValue(marksBeforeFetch, id) && ownValue(sync.syncMarks, id));

  // A document that has no row counts as purged, so a doubtful absence keeps the old row.
  const renewed = (old: CloudDocumentRow[], { rows, complete }: CloudListing) => [
    ...old.filter(({ id }) => !listedIds.has(id) && (!complete || isTooNew(id))),
    ...rows,
  ];
  if (cloudTrash) sync.cloudTrashRows = renewed(sync.cloudTrashRows, cloudTrash);
  if (cloudDocuments) {
    sync.cloudRows = renewed(sync.cloudRows, cloudDocuments);
    takeOverSharedCopies(core, account, cloudDocuments.rows);
    adoptRoles(core, account, lists);
    noteSignInAccepted(core);
    clearPassingTrouble(core);
    followReturns(core, account, lists);
  }
  sync.catalogLoaded ||= Boolean(cloudDocuments?.complete && cloudTrash?.complete);
  publishCloudState(core, {
    cloudDocuments: sync.cloudRows,
    cloudTrash: sync.cloudTrashRows,
    ...(cloudDocuments && { cloudOnline: true }),
  });
  return true;
}

/** Fetches directory, trash and shelf, and follows the deletions they show. Rejects when a list fails. */
export async function refreshCatalog(
  core: Core,
  account: CloudAccount,
  { trashMayFail = false } = {},
) {
  const request = noteCatalogRequest(core);
  const [cloudDocuments, cloudTrash] = await Promise.all([
    listCloudDirectory(account),
    listCloudTrash(account).catch((error) => {
      if (trashMayFail && classifyCloudError(error) !== "auth") return undefined;
      throw error;
    }),
    pullCloudShelf(core, account),
  ]);
  if (!isSameSignIn(core, account)) return;
  const lists = { ...request, cloudDocuments, cloudTrash };
  if (adoptCatalog(core, account, lists))
    await removeRemoteDeletedCleanCopies(core, account, lists);
}

const listingOf = (result: PromiseSettledResult<CloudListing>) =>
  result.status === "fulfilled" ? result.value : undefined;

/** Brings up to date whatever of the account can be fetched. Never fails. */
export async function refreshCloudOverview(
  core: Core,
  account: CloudAccount | null,
): Promise<void> {
  if (!account) return;
  const request = noteCatalogRequest(core);
  const others: Promise<unknown>[] = [pullCloudShelf(core, account)];
  core.emit("overviewRefreshing", account, (work) => others.push(work));
  const [directory, trash] = await Promise.allSettled([
    listCloudDirectory(account),
    listCloudTrash(account),
    ...others,
  ]);
  if (!isSameSignIn(core, account)) return;
  if (directory.status === "rejected" && handleCloudError(core, account, directory.reason)) return;

  const lists = { ...request, cloudDocuments: listingOf(directory), cloudTrash: listingOf(trash) };
  if (adoptCatalog(core, account, lists)) {
    await removeRemoteDeletedCleanCopies(core, account, lists).catch(() => undefined);
  }
  if (isSameSignIn(core, account)) core.emit("overviewRefreshed", account);
}
