/*
 * Checks how long a cut branch stays available: across restarts, through paste and undo, and when
 * the account changes. The device keeps a cut branch in storage, whereas a copied one lives in the
 * model alone, which is why the tests restart the device to tell the two apart.
 */
import { afterEach, expect, test, vi } from "vitest";
import { BEN, signIn } from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, startDevice, succeeds } from "@/tests/support/device";

afterEach(() => void vi.useRealTimers());

const cut = (device: Device, title: string) =>
  succeeds(device.actions.cutSubtree(device.topic(title).id));

async function restart(device: Device, id: string) {
  await device.restart();
  await succeeds(device.actions.openDocument(id));
}

test("a branch that was cut can be pasted after a new start, with its pictures, until it was", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划", ["设计", "开发"]);
  device.modules.files.deviceFiles.willPick("草图.png", "sketch");
  await succeeds(device.actions.attachNodeImage(device.topic("设计").id));
  await cut(device, "设计");
  await restart(device, id);
  await succeeds(device.actions.deleteNode(device.topic("开发").id));

  const inAnHour = Date.now() + 3_600_000;
  // The clock jumps past the grace period, so the clean-up below has to spare the picture because
  // of the cut branch and not because of its age.
  vi.setSystemTime(inAnHour);
  expect(device.model.copiedSubtree?.cutFrom).toMatchObject({ documentId: id });
  await succeeds(device.actions.gcOrphanAssets());
  await succeeds(device.actions.pasteSubtree(device.document.rootId));
  // Undo takes the pasted branch out of the map again, so it has to be stored once more to survive
  // the restart that follows.
  await succeeds(device.actions.undo());
  await restart(device, id);
  await succeeds(device.actions.pasteSubtree(device.document.rootId));
  await device.settle();
  expect(Object.values(device.model.assetDataUris ?? {})).toHaveLength(1);

  await restart(device, id);
  expect(device.topic("设计").assetIds).toHaveLength(1);
  // This time the paste was not undone: the branch is in the map, and the stored copy has been
  // forgotten.
  expect(device.model.copiedSubtree).toBeNull();
});

test("a cut branch is offered to the account that cut it, and not after a copy has replaced it", async () => {
  const service = await serviceForTest();
  const device = await signIn(await startDevice(), service);
  const id = await device.createMap("计划", ["设计", "开发"]);
  await cut(device, "设计");
  await succeeds(device.actions.logoutCloud());
  await device.settle();
  // The branch is not lost at this point; it stays stored for its owner and is merely no longer
  // offered.
  expect(device.model.copiedSubtree).toBeNull();
  await signIn(device, service, BEN);
  await restart(device, id);
  expect(device.model.copiedSubtree).toBeNull();

  await succeeds(device.actions.logoutCloud());
  await signIn(device, service);
  await device.settle();
  expect(device.model.copiedSubtree?.nodes).toMatchObject([{ title: "设计" }]);
  await succeeds(device.actions.openDocument(id));
  await succeeds(device.actions.copySubtree(device.topic("开发").id));
  await device.settle();
  await device.restart();
  // The copy replaced the stored branch but was not stored itself, so nothing is left after the
  // restart.
  expect(device.model.copiedSubtree).toBeNull();
});
