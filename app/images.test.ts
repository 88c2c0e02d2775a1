/*
 * Follows pictures through a simulated device: how they are attached and shown, and when the
 * clean-up may remove them. Most clean-up tests start from deviceWithImage, whose picture is made
 * old so that the grace period cannot be what saves it. A picture must survive while a map, an
 * undo step or a presentation can still need it, and go afterwards. Where the references cannot be
 * established, the clean-up has to refuse and leave the store alone.
 */
import { expect, test } from "vitest";
import { addPresentationPicture } from "@/tests/support/backups";
import { type Device, startDevice, succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";

const ASSET_PREFIX = "@velmora/native-renderer-jor/v1:asset:";

const storedImages = (device: Device) =>
  [...device.store.entries.keys()].filter((key) => key.startsWith(ASSET_PREFIX));

/** Makes every stored image older than any grace period. */
function ageImages(device: Device) {
  const { entries } = device.store;
  for (const key of storedImages(device)) {
    // The rest of the entry is kept; a savedAt of 1 is one millisecond after the start of 1970.
    entries.set(key, JSON.stringify({ ...JSON.parse(entries.get(key) ?? ""), savedAt: 1 }));
  }
}

async function deviceWithImage() {
  const device = await startDevice();
  const id = await device.createMap("计划", ["设计"]);
  device.modules.files.deviceFiles.willPick("草图.png", "sketch");
  await succeeds(device.actions.attachNodeImage(device.topic("设计").id));
  // Attaching leaves work running in the background, which has to end before the stored entries
  // are rewritten.
  await device.settle();
  ageImages(device);
  return { device, id };
}

test("the open document's images are shown, stay still through edits, and go when it closes", async () => {
  const { device } = await deviceWithImage();
  // The object itself is kept, because the test later asks for the same reference and not merely
  // equal content.
  const shown = device.model.assetDataUris;
  expect(Object.values(shown ?? {})).toEqual([`data:image/png;base64,${btoa("sketch")}`]);

  await succeeds(device.actions.renameDocument("新计划"));
  await device.settle();
  // A rename leaves the assets alone, so a new object here would make the views redraw pictures
  // for nothing.
  expect(device.model.assetDataUris).toBe(shown);
  await succeeds(device.actions.closeDocument());
  expect(device.model.assetDataUris).toEqual({});
});

test("images that arrive after their document was closed are not shown", async () => {
  const { device, id } = await deviceWithImage();
  // After the restart no picture is in memory, so opening the map has to read it from the store.
  await device.restart();
  const gate = createGate();
  // Reads of pictures wait at the gate while other storage goes on, which lets the map open and
  // close before its picture arrives.
  device.store.holdWhen = ({ keys }) =>
    keys[0]?.startsWith(ASSET_PREFIX) ? gate.opened : undefined;
  await succeeds(device.actions.openDocument(id));
  await succeeds(device.actions.closeDocument());
  gate.open();
  await device.settle();
  expect(device.model.assetDataUris ?? {}).toEqual({});
});

test("an image of 5,000,000 bytes is attached; one more byte, or a cancelled pick, stores nothing", async () => {
  const device = await startDevice();
  await device.createMap("计划");
  const { rootId } = device.document;
  const { deviceFiles } = device.modules.files;

  // No file has been lined up for the picker, which counts as a cancelled pick: the action
  // succeeds and stores nothing.
  expect(await device.actions.attachNodeImage(rootId)).toEqual({ ok: true, nodeId: rootId });
  // The limit itself is allowed, so 5,000,001 bytes is the smallest size that is refused.
  deviceFiles.willPick("大图.jpg", new Uint8Array(5_000_001));
  expect(await device.actions.attachNodeImage(rootId)).toEqual({
    ok: false,
    message: "图片超过 5MB 上传上限，请压缩后再添加。",
  });
  expect(storedImages(device)).toEqual([]);

  deviceFiles.willPick("大图.jpg", new Uint8Array(5_000_000));
  await succeeds(device.actions.attachNodeImage(rootId));
  expect(device.document.assets).toMatchObject([{ mimeType: "image/jpeg" }]);
});

test("the clean-up keeps an image that undo can bring back, and removes it after its map", async () => {
  const { device, id } = await deviceWithImage();
  // No topic shows the picture now, but undo would bring the topic back, and so the first clean-up
  // finds nothing to remove.
  await succeeds(device.actions.deleteNode(device.topic("设计").id));
  await device.settle();
  expect(await device.actions.gcOrphanAssets()).toEqual({
    ok: true,
    message: "未发现可清理的孤立图片缓存。",
  });

  // Deleting the record takes the map away for good, and with it the last reference to the
  // picture.
  await succeeds(device.core.runDocumentOperation("deleteRecord", { id }));
  // The picture holds six bytes; 1 KB is the smallest amount that the message gives.
  expect(await device.actions.gcOrphanAssets()).toEqual({
    ok: true,
    message: "已清理 1 份孤立图片缓存，释放约 1 KB。",
  });
  expect(device.model.localStorageSummary).toMatchObject({ assetCount: 0, assetBytes: 0 });
});

test("the clean-up keeps a picture for as long as a presentation uses it", async () => {
  const { device, id } = await deviceWithImage();
  const { loadMobileAssetAsync, clearSavedStageAsync } = device.modules.storage;
  const assetId = await addPresentationPicture(device, id);
  await succeeds(device.actions.gcOrphanAssets());
  expect(await loadMobileAssetAsync(assetId)).not.toBeNull();

  // With the saved presentation gone, nothing refers to the picture, although the map itself still
  // exists.
  await clearSavedStageAsync(id);
  await succeeds(device.actions.gcOrphanAssets());
  expect(await loadMobileAssetAsync(assetId)).toBeNull();
});

test("the clean-up keeps a picture that a talk's undo or redo can bring back, until its map goes", async () => {
  const { device, id } = await deviceWithImage();
  const { actions, modules } = device;
  modules.files.deviceFiles.willPick("讲稿.png", "slide");
  const picked = await succeeds(actions.pickAndRegisterStageImage());
  // Besides stopping a test that picked nothing, this narrows the type, so that the asset fields
  // can be read below.
  if (picked.canceled) throw new Error("No picture was picked");
  const { assetId, name, mimeType } = picked;
  const [scene] = (await succeeds(actions.openOrCreateStage())).stage.scenes;
  const [sceneId, blockId] = [scene?.id ?? "", scene?.blocks.at(-1)?.id ?? ""];
  const asset = { assetId, name, mimeType, cached: true };
  await succeeds(actions.applyStageCommand({ type: "block.setAsset", sceneId, blockId, ...asset }));
  // Closing the map takes its pictures off the screen, where they would be protected anyway, and
  // ageing rules out the grace period. What is left to save the picture is the history of the
  // talk. Map and talk are then opened again for the next step.
  const expectKept = async () => {
    await succeeds(actions.closeDocument());
    ageImages(device);
    await succeeds(actions.gcOrphanAssets());
    expect(await modules.storage.loadMobileAssetAsync(assetId)).not.toBeNull();
    await succeeds(actions.openDocument(id));
    await succeeds(actions.openOrCreateStage());
  };

  // The recreated talk no longer has the picture; it can be reached by undo alone.
  await succeeds(actions.openOrCreateStage({ forceRecreate: true }));
  await expectKept();
  expect((await succeeds(actions.stageUndo())).stage.serialized).toContain(assetId);
  // The first undo brought back the talk with the picture, and this one takes back the placing of
  // it, so from here it is redo that leads to the picture.
  await succeeds(actions.stageUndo());
  await expectKept();
  expect((await succeeds(actions.stageRedo())).stage.serialized).toContain(assetId);

  await succeeds(device.core.runDocumentOperation("deleteRecord", { id }));
  // The saved talk is stored apart from the map, so both have to go before the picture is an
  // orphan.
  await modules.storage.clearSavedStageAsync(id);
  await succeeds(actions.gcOrphanAssets());
  expect(await modules.storage.loadMobileAssetAsync(assetId)).toBeNull();
});

const NOT_READY = "本地文档尚未就绪，为保护图片数据已跳过清理。";

test.each<[string, string, (device: Device) => unknown]>([
  [
    "the restore is under way",
    NOT_READY,
    ({ page }) => {
      // Nobody holds this gate, so it never opens and the restore stays under way for the whole
      // test.
      page.intercept = ({ action }) => (action === "restore" ? createGate().opened : undefined);
    },
  ],
  ["the restore was refused", NOT_READY, ({ page }) => page.refuse("restore")],
  [
    "the references cannot be listed",
    "未能完整扫描脑图引用清单，为保护图片数据已跳过清理。",
    ({ page }) => page.refuse("listCatalogAssetIds"),
  ],
])("the clean-up removes nothing while %s", async (_, message, prepare) => {
  const { device } = await deviceWithImage();
  // The fault has to be in place before the start, because the restore is part of starting.
  device.stop();
  prepare(device);
  await device.start();
  expect(await device.actions.gcOrphanAssets()).toEqual({ ok: false, message });
  expect(storedImages(device)).toHaveLength(1);
});

test("the clean-up keeps the images of a map whose deletion could not be written", async () => {
  const { device, id } = await deviceWithImage();
  await succeeds(device.actions.deleteDocument(id));
  // The map is already in the trash when writing begins to fail, so it is the final removal that
  // cannot be stored.
  device.store.failWhen = ({ kind }) => kind === "write";
  expect(await device.actions.purgeTrashDocument(id)).toMatchObject({ ok: false });
  // The failed write leaves a save error behind. The engine may then no longer list pictures of a
  // map that the device still holds, so the clean-up refuses.
  expect(await device.actions.gcOrphanAssets()).toEqual({ ok: false, message: NOT_READY });
});

test("the clean-up stops at a presentation draft that it cannot read", async () => {
  const { device, id } = await deviceWithImage();
  // A single brace is not valid JSON, so the pictures this draft may use cannot be known.
  await device.modules.storage.saveStageAsync(id, "{", device.document.activeSheetId);
  expect(await device.actions.gcOrphanAssets()).toEqual({
    ok: false,
    message: "检测到异常演说草稿，为保护图片数据已跳过清理。",
  });
});
