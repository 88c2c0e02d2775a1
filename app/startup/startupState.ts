/*
 * Fills the runtime's sync state and model from what the device has stored. It works in stages: a
 * cleanup whose failure is ignored, the independent loads in parallel, the steps that need the
 * account and the marks, and last the model update.
 */
import {
  claimEarlierTexts,
  forgetFormerDeviceAsync,
  loadAppPreferencesAsync,
  loadAutoSyncMetadataAsync,
  loadCloudAccountAsync,
  loadPersonalMethodsAsync,
  loadSyncMarksAsync,
  setTextOwner,
} from "@velmora/storage";
import { replaceSyncMarks } from "@/cloud/sync/bookkeeping";
import { deriveLibraryFields } from "@/cloud/sync/cloudState";
import { migrateLegacySyncMarks } from "@/cloud/sync/metadata";
import { loadShelf } from "@/cloud/sync/shelf";
import type { AppRuntimeState } from "../AppRuntimeState";

/** Reads all that the device keeps beside the documents. None of the loaders fails. */
export async function readStartupState(runtime: AppRuntimeState): Promise<void> {
  await forgetFormerDeviceAsync().catch(() => undefined);
  // Five loads run but four results are taken: the preferences are only waited for here.
  const [personalMethods, { account, apiBase }, marks, meta] = await Promise.all([
    loadPersonalMethodsAsync(),
    loadCloudAccountAsync(),
    loadSyncMarksAsync(),
    loadAutoSyncMetadataAsync(),
    loadAppPreferencesAsync(),
  ]);
  setTextOwner(account);
  await claimEarlierTexts(account);
  const { sync } = runtime;
  sync.accountSession = account;
  sync.autoSyncMeta = meta;
  sync.syncMarks = marks;
  await replaceSyncMarks(runtime, migrateLegacySyncMarks(marks, account).marks);

  sync.shelfSnapshot = await loadShelf(runtime, account);
  // A single update after all the awaits, so the account and its shelf reach the model together.
  runtime.setModel({
    personalMethods,
    libraryShelf: sync.shelfSnapshot,
    cloudAccount: account && {
      email: account.email,
      accountId: account.accountId,
      apiBase: account.apiBase,
    },
    cloudApiBase: apiBase,
    ...deriveLibraryFields(runtime, runtime.latestModel),
  });
}
