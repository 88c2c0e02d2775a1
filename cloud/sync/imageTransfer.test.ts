/*
 * Tests how a map's images reach other devices, using a test service and simulated devices. One
 * helper prepares a map whose single image is already in the cloud. The first test makes the image
 * downloads fail and watches a later sync fetch the image after all, while the second checks the
 * warning on a device that lacks it.
 */
import { expect, test } from "vitest";
import {
  addTopic,
  eventually,
  isSynced,
  liveDevice,
  portableOn,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { startDevice, succeeds } from "@/tests/support/device";

async function sharedAlbum() {
  const service = await serviceForTest();
  const phone = await liveDevice(service);
  const id = await phone.createMap("相册", ["海边"]);
  phone.modules.files.deviceFiles.willPick("照片.png", "photo");
  await succeeds(phone.actions.attachNodeImage(phone.topic("海边").id));
  // Without this wait a second device could ask for the map before the cloud has it.
  await isSynced(phone, id);
  return { service, phone, id };
}

test("an open map gets the images that could not come when it was opened", async () => {
  const { service, phone, id } = await sharedAlbum();
  const tablet = await liveDevice(service);
  await isSynced(tablet, id);
  const { online } = tablet.modules;
  const images = () => Object.keys(tablet.model.assetDataUris ?? {});
  service.traffic.on(/^GET .*\/assets\//, { refuse: { status: 500 }, times: 2 });
  online.setOnline(false);
  await succeeds(tablet.actions.openDocument(id));
  await tablet.settle();
  expect(images()).toEqual([]);

  online.setOnline(true);
  // The rule above refuses two requests, so both refusals are spent once two were sent, and the
  // next download can succeed.
  await eventually(() => expect(service.traffic.sent(/^GET .*\/assets\//)).toHaveLength(2));
  // Any later pass tries again, here for a change in another map.
  await phone.createMap("别的");
  await addTopic(phone, "新的");
  await eventually(() => expect(images()).toHaveLength(1));
});

test("a map that comes without its images says so", async () => {
  const { phone, id } = await sharedAlbum();
  const guest = await startDevice();
  const { url } = await succeeds(phone.actions.createShareLink());
  const file = JSON.stringify(await portableOn(phone, id));
  const report = { warnings: ["1 张图片未包含在内，无法在本机显示。"] };
  expect(await guest.actions.openSharedLink(url)).toMatchObject({ ok: true, report });
  expect(await guest.actions.importFromText(file, "相册.json")).toMatchObject({ ok: true, report });
  // The phone attached the image itself and still holds it, so the same file gives no warning
  // here.
  expect(await phone.actions.importFromText(file, "相册.json")).toMatchObject({
    ok: true,
    report: { warnings: [] },
  });
});
