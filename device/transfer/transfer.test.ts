/*
 * Exercises importing, exporting and cloud backups through the public actions of simulated
 * devices. Stored images are compared with the original bytes, and write failures are provoked
 * through `failWhen` on a device's store. Cloud cases use a test service with devices that sync
 * when `runPass` is called, and link imports talk to a real local HTTP server. Where refusals are
 * tested, the exact message matters, as it is what tells one cause from another.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { BACKUP_PASSWORD, backUp } from "@/tests/support/backups";
import { runPass, signIn, steppedDevice, syncedMap } from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, startDevice, succeeds } from "@/tests/support/device";
import { ONE_PIXEL_PNG, XMIND_JSON } from "@/tests/support/foreignFiles";

/**
 * The file must be queued before the import starts, since the picker takes what `willPick` has
 * prepared.
 */
function pickAndImport(device: Device, fileName: string, bytes: Uint8Array) {
  device.modules.files.deviceFiles.willPick(fileName, bytes);
  return succeeds(device.actions.importFromNativeFile());
}

/**
 * Looks up the first image of the topic that carries one in the sample map. The result is
 * undefined if the topic has no image or its bytes were never stored.
 */
async function storedImage(device: Device) {
  const [id = ""] = device.topic("设计").assetIds ?? [];
  return (await device.modules.storage.loadMobileAssetsRawMapAsync([id]))[id]?.bytesBase64;
}

test("a map travels with its image from a foreign file through a package to another device", async () => {
  const phone = await startDevice();
  // With no file queued the picker reports a cancellation, which must come back as success with a
  // flag.
  expect(await phone.actions.importFromNativeFile()).toEqual({ ok: true, canceled: true });
  let imageAtCommit: boolean | undefined;
  // The listener looks into the store at the moment of the commit. `??=` keeps the first
  // observation, so a later commit cannot hide that the image came too late.
  phone.core.on("editCommitted", () => {
    const values = [...phone.store.entries.values()];
    imageAtCommit ??= values.join().includes(ONE_PIXEL_PNG.toString("base64"));
  });
  await pickAndImport(phone, "计划.xmind", XMIND_JSON);
  expect(imageAtCommit).toBe(true);

  const { id } = phone.document;
  // After a restart the export has to rely on what was really stored, not on what the import left
  // in memory.
  await phone.restart();
  const request = { id, format: "tessun", scope: "document" } as const;
  const { payload } = await succeeds(phone.actions.exportDocument(request));
  expect(payload.omissions).toBeUndefined();
  await succeeds(phone.actions.shareExportPayload(payload));

  // A new device has no copy of the image, so finding it there proves that the package carried it.
  const tablet = await startDevice();
  const { fileName = "", bytesBase64 = "" } = phone.modules.files.deviceFiles.shared[0] ?? {};
  await succeeds(tablet.actions.importFromNativeBytes(fileName, bytesBase64));
  expect(await storedImage(tablet)).toBe(ONE_PIXEL_PNG.toString("base64"));
});

test.each([
  ["brings its image", false, undefined],
  ["says when its image still does not fit", true, "1 张图片未能保存到本机。"],
])("an import that is saved by a retry %s", async (_, imageFails, message) => {
  const device = await startDevice();
  // Every write fails at first, so neither the import nor the first retry can save the document.
  device.store.failWhen = ({ kind }) => kind === "write";
  device.modules.files.deviceFiles.willPick("计划.xmind", XMIND_JSON);
  expect(await device.actions.importFromNativeFile()).toMatchObject({ ok: false });
  expect(await device.actions.retry()).toMatchObject({ ok: false });

  // Now only operations on image keys fail, and only in the second case. The document itself can
  // be saved, which is what triggers the late message.
  device.store.failWhen = ({ keys }) => imageFails && keys.join().includes("sha256:");
  expect((await succeeds(device.actions.retry())).message).toBe(message);
  // The condition does not look at the kind of operation, so it would hit the reading below too
  // and has to be lifted first.
  device.store.failWhen = undefined;
  expect(await storedImage(device)).toBe(imageFails ? undefined : ONE_PIXEL_PNG.toString("base64"));
});

test("an image that cannot be stored is reported, by the import and by the package", async () => {
  const device = await startDevice();
  // Only image writes fail, so the map is saved and the loss has to show up as a warning, not as a
  // failed import.
  device.store.failWhen = ({ kind, keys }) => kind === "write" && keys.join().includes("sha256:");
  const { report } = await pickAndImport(device, "计划.xmind", XMIND_JSON);
  expect(report?.warnings.at(-1)).toBe("1 张图片未能保存到本机。");

  // No `id` is given, which makes the export take its image IDs from the open document.
  const request = { format: "tessun", scope: "document" } as const;
  const { payload } = await succeeds(device.actions.exportDocument(request));
  expect(payload.omissions).toEqual(["1 张图片未能从本机读取，未包含在文件中。"]);
});

test("the package of a map that was never opened here has the images that only the cloud holds", async () => {
  const { service, phone, id } = await syncedMap();
  phone.modules.files.deviceFiles.willPick("照片.png", ONE_PIXEL_PNG);
  await succeeds(phone.actions.attachNodeImage(phone.document.rootId));
  // The first pass sends the map and its image to the service, the one on the tablet brings the
  // map. The tablet never opens it, so its image IDs come from the engine's catalog and the bytes
  // from the cloud.
  await runPass(phone);
  const tablet = await steppedDevice(service);
  await runPass(tablet);
  const request = { id, format: "tessun", scope: "document" } as const;
  const { payload } = await succeeds(tablet.actions.exportDocument(request));
  expect(payload.omissions).toBeUndefined();
});

test("a backup that is chosen as a map is named for what it is", async () => {
  const device = await startDevice();
  const plain = await backUp(device);
  const encrypted = await backUp(device, { password: BACKUP_PASSWORD });
  const refusal = { ok: false, message: expect.stringContaining("这是备份文件") };
  // Both kinds of backup go in as a file and as text, which covers the two branches of `isBackup`.
  // The name "imported.md" shows that text is judged by its content.
  for (const { fileName, text } of [plain, encrypted]) {
    device.modules.files.deviceFiles.willPick(fileName, Buffer.from(text));
    expect(await device.actions.importFromNativeFile()).toEqual(refusal);
    expect(await device.actions.importFromText(text, "imported.md")).toEqual(refusal);
  }
});

test("a link is imported under its name, and an endless one is given up", async () => {
  const server = createServer(({ url = "" }, response) => {
    // Each finished write starts the next 1 MiB, so the response never ends by itself. Once the
    // client hangs up, the write reports an error and the chain stops.
    const pour = () => response.write(Buffer.alloc(2 ** 20), (error) => error || pour());
    if (url === "/endless") pour();
    else if (url === "/missing") response.writeHead(404).end("not found");
    else response.end(url === "/empty" ? "" : "- 甲\n- 乙");
  });
  // Port 0 lets the system pick a free port, which is read back for `origin`.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  // A plain `close` waits for open connections, so these are cut as well.
  onTestFinished(() => void server.close().closeAllConnections());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const device = await startDevice();

  for (const [link, message] of [
    ["ftp://example.com/a.md", "请输入完整的 https:// 或 http:// 文件链接。"],
    [`${origin}/missing`, "下载文件失败（HTTP 404）"],
    [`${origin}/empty`, "下载到的文件内容为空。"],
    [`${origin}/endless`, "文件超过 32MB 导入上限。"],
  ] as const) {
    expect(await device.actions.importFromUrl(link)).toEqual({ ok: false, message });
  }
  // The trailing slash and the query must not reach the title, and the encoded name has to be
  // decoded.
  await succeeds(device.actions.importFromUrl(`${origin}/files/${encodeURI("周计划")}.md/?v=2`));
  expect(device.document.title).toBe("周计划");
});

test("a cloud backup needs an account and a document, and is shared as it came", async () => {
  const stranger = await startDevice();
  expect(await stranger.actions.downloadCloudDocumentBackup("any")).toMatchObject({
    message: "请先登录云账户后再下载云端备份。",
  });
  // Signing in without opening a map moves the refusal on to the next check, the missing document.
  await signIn(stranger, await serviceForTest());
  expect(await stranger.actions.downloadCloudDocumentBackup()).toMatchObject({
    message: "请先打开或选择一份云端文档。",
  });

  const { phone: device, id } = await syncedMap();
  await succeeds(device.actions.downloadCloudDocumentBackup(id));
  const [file] = device.modules.files.deviceFiles.shared;
  // Only the shape of the date in the name is checked, so the test does not depend on the day it
  // runs.
  expect(file?.fileName).toMatch(/^velmora-cloud-backup-\d{4}-\d\d-\d\d\.json$/);
  expect(JSON.parse(file?.text ?? "")).toMatchObject({ documents: [{ document: { id } }] });
});
