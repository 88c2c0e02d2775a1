/*
 * Exports device backups, plain and encrypted, and checks the message, the file name and the
 * content. Most tests then break one thing, such as the engine, the store or an image, and expect
 * the backup to rescue what it can and to say what it lacks. Where nothing can be exported, the
 * reason must be reported.
 */
import { utf8ByteLength } from "@velmora/format";
import { expect, test } from "vitest";
import {
  addPresentationPicture,
  BACKUP_PASSWORD,
  backUp,
  furnishedDevice,
  plainBackupOf,
  restore,
} from "@/tests/support/backups";
import { startDevice, succeeds } from "@/tests/support/device";

const password = BACKUP_PASSWORD;

test("sizes are counted as UTF-8 would write them", () => {
  // A lone surrogate is written as a replacement character of three bytes, so the fifth text has 3
  // + 3 + 1 = 7. In the last one the leading letter puts every pair at an odd index, so counting
  // in pieces of even length would cut pairs in two; its size is 1 + 4 × 200,000 = 800,001.
  for (const text of ["", "abc", "é图🌊", "\ud83c", "\udf0a\ud83cx", `a${"🌊".repeat(200_000)}`]) {
    expect(utf8ByteLength(text)).toBe(Buffer.byteLength(text));
  }
});

test("a backup says what it holds, and changes nothing on the device", async () => {
  const { device } = await furnishedDevice();
  // A copy, since comparing the live map with itself would show no change.
  const before = new Map(device.store.entries);
  const plain = await backUp(device);
  expect(plain.message).toBe("已导出完整本机备份（含 2 份脑图、1 个素材与 1 个个人方法）");
  expect(plain.fileName).toMatch(/^velmora-backup-\d{4}-\d\d-\d\d\.json$/);

  const encrypted = await backUp(device, { password });
  expect(encrypted.message).toContain("1 个个人方法（与网页端互通））");
  expect(encrypted.fileName).toMatch(/^velmora-device-.{10}\.velmora-backup$/);
  expect(encrypted.text).not.toContain("计划");
  expect(device.store.entries).toEqual(before);
});

// No document uses this picture, so it can get into the backup only through the ids found in the
// drafts.
test("a picture that only a presentation uses is in the backup", async () => {
  const device = await startDevice();
  const id = await addPresentationPicture(device, await device.createMap("计划"));
  expect((await plainBackupOf(device)).assets).toMatchObject([{ id }]);
});

test("an encrypted backup names what it leaves out, of what the device has", async () => {
  // An empty device has nothing to leave out, so the message must not warn of it.
  expect((await backUp(await startDevice(), { password })).message).not.toContain("不包含");
  const { device, id } = await furnishedDevice();
  // The closing "；" belongs to the check: it shows that the list ends with the preferences, and
  // names no pins or drafts yet.
  expect((await backUp(device, { password })).message).toContain("不包含分组、偏好设置；");

  // A pin and a draft on a second sheet are both things that the encrypted form leaves out, so the
  // list must now grow by these two.
  await succeeds(device.actions.toggleDocumentPin(id));
  await succeeds(device.actions.createSheet());
  await succeeds(device.actions.openOrCreateStage({ sheetId: device.document.activeSheetId }));
  expect((await backUp(device, { password })).message).toContain(
    "不包含分组、置顶、偏好设置、其他图页的 1 份演说稿；",
  );
});

test("images that are missing or could not be listed are owned up to", async () => {
  const { device, assetId } = await furnishedDevice();
  // The image is still counted in this message, because ids from the drafts and the open document
  // do not depend on the engine's list.
  device.page.refuse("listCatalogAssetIds");
  expect((await backUp(device)).message).toBe(
    "已导出本机备份（含 2 份脑图、1 个素材与 1 个个人方法；未能读取图片清单，部分图片可能未包含）",
  );
  device.page.intercept = undefined;
  // Only the stored image goes; the document still refers to it, which is what makes it missing.
  await device.modules.storage.removeMobileAssetAsync(assetId);
  expect((await backUp(device)).message).toContain("另有 1 个未缓存到本地的图片素材未包含");
});

// The engine crashes in the background and the backup starts right after the return. The word for
// "complete" appears only if the image list was obtained, so the export must have waited for the
// new engine.
test("a backup that begins while the engine is being replaced is complete", async () => {
  const { device } = await furnishedDevice();
  const { setForeground } = device.modules.foreground;
  setForeground(false);
  device.page.crash();
  setForeground(true);
  expect((await backUp(device)).message).toContain("已导出完整本机备份");
});

test("a library that will not load is rescued from the store, unless that is unreadable", async () => {
  const { device, id } = await furnishedDevice();
  device.stop();
  // The engine refuses to restore the library, but the stored records are intact, so the export
  // can still read them.
  device.page.refuse("restore");
  await device.start();
  expect(device.model.libraryPhase).toBe("error");
  expect((await plainBackupOf(device)).records.map((record) => record.id)).toContain(id);

  device.stop();
  // Now reading the records fails as well. The export must pass on the store's error and not
  // produce a backup without maps.
  device.store.failWhen = ({ keys }) => keys.some((key) => key.includes("document-records"));
  await device.start();
  expect(await device.actions.exportDeviceBackup()).toEqual({ ok: false, message: "存储不可用" });
});

test("an edit that will not save is rescued too", async () => {
  const device = await startDevice();
  await device.createMap("计划");
  // From here on no write succeeds, so the new title exists only in memory.
  device.store.failWhen = ({ kind }) => kind === "write";
  await device.actions.renameDocument("未保存");
  expect((await plainBackupOf(device)).records.map(({ title }) => title)).toContain("未保存");
});

test("without a portable form the envelope holds the device's own", async () => {
  const { device } = await furnishedDevice();
  // Without the engine's portable form, the device's own backup is encrypted instead. The message
  // says so, and a fresh device must be able to restore from it.
  device.page.refuse("buildPortableDeviceBackup");
  const { message, text } = await backUp(device, { password });
  expect(message).toContain("（本机扩展格式）");
  expect((await restore(await startDevice(), text, { password })).message).toContain(
    "已从备份恢复 1 份",
  );
});

test("a short password and an oversized library are refused, and nothing is shared", async () => {
  const { device, assetId } = await furnishedDevice();
  const refusal = async (password?: string) =>
    (await device.actions.exportDeviceBackup({ password })).message;
  // The second password has 11 characters, one too few. The empty one must be refused as well, and
  // not be taken for a wish to export without encryption.
  for (const short of ["", "12345678901"]) {
    expect(await refusal(short)).toBe("加密备份口令至少需要 12 个字符。");
  }
  // The image text alone is exactly 32 MB, so whatever else the backup holds takes it over the
  // limit. The stated `byteLength` of 1 shows that the text itself is measured.
  const bytesBase64 = "A".repeat(32 * 1024 * 1024);
  await device.modules.storage.saveMobileAssetAsync({
    id: assetId,
    mimeType: "image/png",
    bytesBase64,
    byteLength: 1,
  });
  expect(await refusal()).toContain("约 32.0MB，超过 32MB");
  // This forces the device's own form into the envelope, for which the lower limit of 22 MB
  // applies.
  device.page.refuse("buildPortableDeviceBackup");
  expect(await refusal(password)).toContain("约 32.0MB，超过 22MB");
  expect(device.modules.files.deviceFiles.shared).toEqual([]);
});

// The export still counts as a success, with `canceled` set so that a caller can tell it from a
// backup that was handed over.
test("dismissing the share sheet is no failure", async () => {
  const device = await startDevice();
  device.modules.files.resetFileBridge({ shareFile: async () => ({ status: "canceled" }) });
  expect(await succeeds(device.actions.exportDeviceBackup())).toMatchObject({ canceled: true });
});
