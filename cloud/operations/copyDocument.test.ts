/*
 * Checks that copying a map whose images were never downloaded still gives a complete copy, or one
 * that says what it lacks. `unopenedAlbum` prepares the case with two devices, and the same two
 * tests run for a duplicate and for a local copy. They differ in whether the copy's images reach
 * the cloud.
 */
import { describe, expect, test } from "vitest";
import { portableOn, runPass, steppedDevice, syncedMap } from "@/tests/support/cloudDevices";
import { type Device, succeeds } from "@/tests/support/device";

/** A tablet that got a map with two images by automatic sync, and has never opened it. */
async function unopenedAlbum() {
  const { service, phone, id } = await syncedMap();
  // The index goes into the content, so the two topics get different images and not one image used
  // twice.
  for (const [index, nodeId] of [phone.document.rootId, phone.topic("设计").id].entries()) {
    phone.modules.files.deviceFiles.willPick("照片.png", `photo ${index}`);
    await succeeds(phone.actions.attachNodeImage(nodeId));
  }
  await runPass(phone);
  const tablet = await steppedDevice(service);
  await runPass(tablet);
  return { service, tablet, id };
}

describe.each([
  {
    kind: "a duplicate",
    inCloud: 2,
    copy: (d: Device, id: string) => d.actions.duplicateDocument(id),
  },
  {
    kind: "a local copy",
    copy: (d: Device, id: string) => d.actions.setDocumentLocalOnly(id, true),
  },
])("$kind of a map that was never opened", ({ copy, inCloud }) => {
  test("has its images when the original is gone", async () => {
    const { service, tablet, id } = await unopenedAlbum();
    expect(await succeeds(copy(tablet, id))).not.toHaveProperty("incomplete");
    // With the original gone from the service, its images can no longer be fetched under its id.
    // What the copy has must have been downloaded earlier.
    service.state.documents.delete(id);
    await runPass(tablet);

    const copyId = tablet.model.entries.find(({ title }) => title.startsWith("计划"))?.id ?? "";
    const ids = (await portableOn(tablet, copyId)).assets.map((asset) => asset.id);
    const held = await tablet.modules.storage.loadMobileAssetsRawMapAsync(ids);
    expect(Object.keys(held)).toHaveLength(2);
    // A duplicate syncs like any map and brings both images up. A local copy has no document in
    // the cloud, so the lookup gives `undefined`, as does the missing `inCloud`.
    expect(service.state.documents.get(copyId)?.images.size).toBe(inCloud);
  });

  test("says how many could not be fetched", async () => {
    const { service, tablet, id } = await unopenedAlbum();
    // The refusal is used up by one request. One of the two downloads fails and the other
    // succeeds, hence the 1 in the message.
    service.traffic.on(/^GET .*\/assets\//, { refuse: { status: 500 } });
    expect(await copy(tablet, id)).toMatchObject({
      ok: true,
      incomplete: true,
      message: expect.stringContaining("1 张图片未能下载到本机，未包含在副本中。"),
    });
  });
});
