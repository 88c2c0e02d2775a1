import { sha256Hex } from "@velmora/format";
import type { BackupOptions } from "@velmora/model";
import type { MobileDeviceBackup } from "@/device/backup/formats";
import { type Device, startDevice, succeeds } from "./device";

export const BACKUP_PASSWORD = "十二个字符的口令-1234";
/** Large enough to be stored in chunks. */
export const BACKUP_PHOTO = Buffer.alloc(400_000, "photo");

/** A device whose open map 计划 has a picture, a presentation and a collection, and gave a method. */
export async function furnishedDevice() {
  const device = await startDevice();
  const { actions } = device;
  const id = await device.createMap("计划", ["设计", "开发"]);
  device.modules.files.deviceFiles.willPick("照片.png", BACKUP_PHOTO);
  await succeeds(actions.attachNodeImage(device.topic("设计").id));
  await succeeds(actions.harvestCurrentAsMethod("我的方法"));
  await succeeds(actions.openOrCreateStage());
  const { collectionId } = await succeeds(actions.createCollection("工作"));
  await succeeds(actions.assignDocumentCollection(id, collectionId));
  await device.modules.storage.updateAppPreferences({
    themeMode: "dark",
    quickCaptureTargetId: id,
  });
  await device.settle();
  return { device, id, assetId: device.document.assets[0]?.id ?? "" };
}

/** Stores a picture, older than any grace period, that only a presentation of the map uses. */
export async function addPresentationPicture({ modules: { storage } }: Device, id: string) {
  const bytes = Buffer.from("slide");
  const assetId = `sha256:${sha256Hex(bytes)}`;
  const picture = { id: assetId, mimeType: "image/png", bytesBase64: bytes.toString("base64") };
  await storage.saveMobileAssetAsync({ ...picture, byteLength: bytes.length, savedAt: 1 });
  const scenes = [{ blocks: [{ type: "image", assetId }] }];
  await storage.saveStageAsync(id, JSON.stringify({ scenes }));
  return assetId;
}

/** Exports a backup, and gives the file that was shared with the message that was shown. */
export async function backUp(device: Device, options?: BackupOptions) {
  const { message } = await succeeds(device.actions.exportDeviceBackup(options));
  const { fileName = "", text = "" } = device.modules.files.deviceFiles.shared.at(-1) ?? {};
  return { message, fileName, text };
}

export async function plainBackupOf(device: Device): Promise<MobileDeviceBackup> {
  return JSON.parse((await backUp(device)).text);
}

export function restore(device: Device, backup: object | string, options?: BackupOptions) {
  const text = typeof backup === "string" ? backup : JSON.stringify(backup);
  return device.actions.restoreDeviceBackupFromJson(text, options);
}
