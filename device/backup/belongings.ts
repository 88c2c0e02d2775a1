// What a backup holds besides documents. The forms differ in where they keep it, not in what it is.
import {
  estimateBase64ByteLength,
  FiniteNumber,
  NonEmptyText,
  orAbsent,
  readEach,
  TrimmedText,
} from "@velmora/format";
import type { Core } from "@velmora/model";
import {
  isNonEmptyShelf,
  type MobileAsset,
  mergeLibraryShelfSnapshots,
  mergePersonalMethodsAsync,
  parseLibraryShelfSnapshot,
  readSavedStageAsync,
  readStageSerializedUpdatedAtMs,
  type StageDraftRecord,
  saveReceivedAssetAsync,
  saveStageAsync,
  sheetOfStageDraft,
} from "@velmora/storage";
import * as v from "valibot";
import { joinWithDraft, noteDraftSaved } from "@/cloud/sync/draftUploads";
import { commitLibraryShelf } from "@/cloud/sync/shelf";
import type { Tally } from "./tally";

/**
 * Only the id has neither a fallback nor `orAbsent`. An image without a usable type is taken for a
 * PNG, and the absent bytes and sizes are dealt with in `readBackupAssets`.
 */
const BackupAssetSchema = v.object({
  id: TrimmedText,
  mimeType: v.fallback(NonEmptyText, "image/png"),
  bytesBase64: orAbsent(NonEmptyText),
  /** The web edition's name for `bytesBase64`. */
  bytes: orAbsent(NonEmptyText),
  byteLength: orAbsent(FiniteNumber),
  width: orAbsent(FiniteNumber),
  height: orAbsent(FiniteNumber),
});

/** One at a time, since measuring an image reads all of its text. */
export function* readBackupAssets(list: unknown): Generator<MobileAsset> {
  // `bytes` is split off here so that the yielded asset carries its content under one name only.
  for (const { bytes, ...asset } of readEach(BackupAssetSchema, list)) {
    const bytesBase64 = asset.bytesBase64 ?? bytes;
    // An entry without content is passed over silently: it counts neither as restored nor as
    // failed.
    if (!bytesBase64) continue;
    const byteLength = asset.byteLength ?? estimateBase64ByteLength(bytesBase64);
    yield { ...asset, bytesBase64, byteLength };
  }
}

/**
 * Each image is saved in its own `try`, so one that fails is counted and the rest still follow.
 */
export async function restoreAssetsList(list: unknown, tally: Tally): Promise<void> {
  for (const asset of readBackupAssets(list)) {
    try {
      await saveReceivedAssetAsync(asset);
      tally.restoredAssets++;
    } catch {
      tally.failedAssets++;
    }
  }
}

const timeOf = ({ serialized, updatedAt }: StageDraftRecord) =>
  readStageSerializedUpdatedAtMs(serialized, updatedAt);

/**
 * Ends in exactly one count of the tally. Where a draft is saved already, the two are joined if
 * possible; if not, the later one wins.
 */
export async function restoreStageDraft(core: Core, draft: StageDraftRecord, tally: Tally) {
  const { documentId, serialized } = draft;
  // The web edition names no sheet. Kept without one, its draft would lie hidden under the sheet's own.
  const sheetId = sheetOfStageDraft(draft);
  try {
    const saved = await readSavedStageAsync(documentId, sheetId);
    const joined = saved && (await joinWithDraft(core, saved, serialized));
    // A join that equals the saved text means that the backup adds nothing. Without a join the
    // times decide, and a tie keeps the saved draft: 500 against 500 counts as older, 501 against
    // 500 does not. With nothing saved the result is falsy, and the draft is stored.
    const isOlder = joined
      ? joined.serialized === saved.serialized
      : saved && timeOf(draft) <= timeOf(saved);
    if (isOlder) {
      tally.olderDrafts++;
      return;
    }
    await saveStageAsync(documentId, joined?.serialized ?? serialized, sheetId);
    // Comes after the save, so a draft that could not be stored is never noted as saved.
    noteDraftSaved(core, documentId);
    tally[joined?.hasNews ? "joinedDrafts" : "restoredDrafts"]++;
  } catch {
    tally.failedDrafts++;
  }
}

/**
 * Anything but a list is ignored, and the methods in the model stay as they are.
 */
export async function restoreMethods(core: Core, list: unknown): Promise<void> {
  if (!Array.isArray(list)) return;
  core.setModel({ personalMethods: await mergePersonalMethodsAsync(list) });
}

export function restoreShelf(core: Core, value: unknown): void {
  const shelf = parseLibraryShelfSnapshot(value);
  // An empty or unusable shelf stops here, so restoring it causes no commit.
  if (!isNonEmptyShelf(shelf)) return;
  const merged = mergeLibraryShelfSnapshots(core.sync.shelfSnapshot, shelf);
  commitLibraryShelf(core, merged, { push: false });
}
