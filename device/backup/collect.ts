/*
 * Gathers everything that a plain device backup holds, and counts what it could not get. Records
 * come first, because their ids select the presentation drafts, and the drafts in turn name images
 * that have to be included. Gaps in the images do not stop the backup; they are returned beside it
 * for the caller to report.
 */
import type { Core } from "@velmora/model";
import {
  exportAllSavedStagesAsync,
  getAppPreferencesSnapshot,
  isNonEmptyShelf,
  loadMobileAssetsRawMapAsync,
  loadRecords,
  readPersonalMethodsAsync,
  type StageDraftRecord,
} from "@velmora/storage";
import { extractStageAssetIds, MOBILE_BACKUP_SCHEMA, type MobileDeviceBackup } from "./formats";

export interface CollectedBackup {
  backup: MobileDeviceBackup;
  /** Images that something refers to but this device does not hold. */
  missingImageCount: number;
  /** False when the engine could not tell which images the documents use. */
  imagesListed: boolean;
}

/** A backup is the way out when the library will not load or an edit will not save. */
async function newestRecords(core: Core) {
  // An edit whose save failed lives only in the unsaved reply, so that goes before the current
  // records, and the store is read only when neither is there. `??` lets an empty list stand as a
  // valid answer.
  return core.unsavedReply?.records ?? core.currentRecords ?? (await loadRecords()) ?? [];
}

async function collectImages(core: Core, drafts: readonly StageDraftRecord[]) {
  const listing = await core.runBackgroundEngineOperation("listCatalogAssetIds", {});
  const listedIds = listing.ok ? listing.reply.extras?.catalogAssetIds : undefined;
  // If the engine cannot list the images, those of the open document stand in. That may be too
  // few, which is why `imagesListed` is then false.
  const usedIds = listedIds ?? core.latestModel.document?.assets.map(({ id }) => id) ?? [];
  // An image used by both a draft and a document must count once, or the difference below would be
  // wrong: three distinct ids with two images loaded make one missing.
  const ids = [...new Set([...extractStageAssetIds(drafts), ...usedIds])].filter(Boolean);
  const assets = Object.values(await loadMobileAssetsRawMapAsync(ids));
  return {
    assets,
    missingImageCount: ids.length - assets.length,
    imagesListed: listedIds !== undefined,
  };
}

export async function collectBackup(core: Core): Promise<CollectedBackup> {
  // The startup state is awaited before the preferences and the shelf are read further down.
  const [records] = await Promise.all([newestRecords(core), core.loadStartupState()]);
  const personalMethods = await readPersonalMethodsAsync();
  const stageDrafts = await exportAllSavedStagesAsync(records.map(({ id }) => id));
  const { assets, ...gaps } = await collectImages(core, stageDrafts);
  const { themeMode, motionMode, hapticsEnabled, quickCaptureTargetId } =
    getAppPreferencesSnapshot();
  const libraryShelf = core.sync.shelfSnapshot;

  // Drafts, images and shelf are left out altogether when empty, so a reader of the backup must
  // expect these keys to be absent.
  const backup: MobileDeviceBackup = {
    schema: MOBILE_BACKUP_SCHEMA,
    exportedAt: new Date().toISOString(),
    records,
    personalMethods,
    ...(stageDrafts.length > 0 && { stageDrafts }),
    ...(assets.length > 0 && { assets }),
    ...(isNonEmptyShelf(libraryShelf) && { libraryShelf }),
    preferences: { themeMode, motionMode, hapticsEnabled, quickCaptureTargetId },
  };
  return { backup, ...gaps };
}
