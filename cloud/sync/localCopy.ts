import {
  type DocumentRecord,
  type EngineReply,
  findById,
  ownValue,
  recordsEqual,
} from "@velmora/format";
import type { AutoSyncMetadata, CloudAccount, Core, CoreState, SyncMark } from "@velmora/model";
import { changeAutoSyncMeta, writeSyncMark } from "./bookkeeping";
import {
  type AccountScope,
  bindSyncedDocumentToAccount,
  matchesAccountBinding,
  setDocumentGlobalLocalOnly,
} from "./metadata";
import { clearTrouble } from "./troubles";

export function recordOf(core: CoreState, documentId: string): DocumentRecord | undefined {
  return findById(core.currentRecords, documentId);
}

/** Also while the records are not loaded yet. An operation on the record is then refused anyway. */
export function mayHaveRecord(core: CoreState, documentId: string): boolean {
  return !core.currentRecords || recordOf(core, documentId) !== undefined;
}

/** The document's mark, if it is this account's. */
export function boundMarkOf(
  { sync }: CoreState,
  documentId: string,
  account: AccountScope,
  unboundCounts = false,
): SyncMark | undefined {
  const mark = ownValue(sync.syncMarks, documentId);
  return matchesAccountBinding(mark, account, unboundCounts) ? mark : undefined;
}

/** Whether the device has a copy with edits that the mark does not vouch for. */
export function hasUnsentEdits(core: CoreState, documentId: string, mark: SyncMark | undefined) {
  const record = recordOf(core, documentId);
  return record !== undefined && (!mark || record.updatedAt > mark.syncedUpdatedAt);
}

/** The cloud lists the document without content, whatever its mark remembers. */
export function isEmptyInCloud({ sync }: CoreState, documentId: string): boolean {
  return findById(sync.cloudRows, documentId)?.contentStatus === "empty";
}

/** What an import displaced lives on as a copy, which nobody has agreed to upload. */
export async function keepDisplacedCopyLocal(
  core: CoreState,
  { extras }: EngineReply<"importCloudDocument">,
): Promise<void> {
  const id = extras?.keptLocalDocumentId;
  if (id) await keepCopiesLocal(core, [id]);
}

export function keepCopiesLocal(core: CoreState, ids: readonly string[]): Promise<void> {
  const changes = ids.map(
    (id) => (meta: AutoSyncMetadata) => setDocumentGlobalLocalOnly(meta, id, true),
  );
  return changeAutoSyncMeta(core, ...changes);
}

/** Lets a save that is under way end. False when an edit is still not on the device after that. */
export async function pendingSaveEnded(core: Core): Promise<boolean> {
  if (core.unsavedReply) await core.engineQueueSettled();
  return !core.unsavedReply;
}

/** Records the state that device and cloud share after a push or a pull. */
export async function recordTransfer(
  core: CoreState,
  account: CloudAccount,
  documentId: string,
  state: SyncMark,
): Promise<void> {
  const mark = { ...state, accountId: account.accountId, apiBase: account.apiBase };
  // Binding also empties the trash of the document, so it must not wait behind the write.
  void changeAutoSyncMeta(core, (meta) => bindSyncedDocumentToAccount(meta, account, documentId));
  const written = writeSyncMark(core, documentId, mark);
  clearTrouble(core, documentId);
  core.emit("documentTransferred", documentId);
  await written;
}

/** A merge in the background may have brought images that the screen does not have yet. */
export function reloadImagesIfOpen(core: Core, documentId: string): void {
  const { document } = core.latestModel;
  if (document?.id === documentId) void core.loadDocumentAssetDataUris(document);
}

/** Shows the open document again under its current cloud role. The save state is left alone. */
export async function refreshShownDocument(core: Core): Promise<void> {
  const result = await core.runBackgroundEngineOperation("snapshot", {});
  if (result.ok && recordsEqual(core.currentRecords ?? [], result.reply.records)) {
    core.applyBackgroundEngineReply(result.reply);
  }
}
