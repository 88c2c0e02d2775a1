import { expect, test } from "vitest";
import {
  addTopic,
  entryOf,
  eventually,
  isSynced,
  liveDevice,
  restartStepped,
  runPass,
  sharedMap,
  syncedMap,
  topicsInCloud,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { succeeds } from "@/tests/support/device";

test("a check that failed for want of a connection is forgotten once all is synced", async () => {
  const service = await serviceForTest();
  const phone = await liveDevice(service);
  const id = await phone.createMap("计划", ["设计"]);
  await isSynced(phone, id);
  const reconnect = service.traffic.on(/./, { times: Infinity, drop: "before" });
  service.dropSockets();
  expect(await phone.actions.syncDocumentToCloud()).toMatchObject({ ok: false });
  expect(phone.model.cloudSyncState).toBe("error");
  reconnect();
  await eventually(() => expect(phone.model.cloudSyncState).not.toBe("error"));
  expect([phone.model.cloudOnline, entryOf(phone, id)?.syncStatus]).toEqual([true, "synced"]);
});

test("a refused map shows as failed whatever the others achieve, until it is deleted or stays local", async () => {
  const { service, phone, id } = await syncedMap();
  const refuse = async (title: string) => {
    const refusedId = await phone.createMap(title, ["内容"]);
    service.traffic.on("IN UPDATE", { refuse: { code: "QUOTA_EXCEEDED" } });
    await runPass(phone);
    expect(phone.model).toMatchObject({
      cloudSyncState: "error",
      cloudSyncMessage: expect.stringContaining(`「${title}」未能同步：`),
    });
    return refusedId;
  };
  await succeeds(phone.actions.setDocumentLocalOnly(await refuse("日记"), true));
  expect(phone.model.cloudSyncState).toBe("idle");

  const refusedId = await refuse("相册");
  await succeeds(phone.actions.openDocument(id));
  await addTopic(phone, "开发");
  await runPass(phone);
  expect([entryOf(phone, id)?.syncStatus, phone.model.cloudSyncState]).toEqual(["synced", "error"]);
  await succeeds(phone.actions.deleteDocument(refusedId));
  expect(phone.model.cloudSyncState).toBe("idle");
});

test("a check tries again what was refused, also before a restart", async () => {
  const { service, phone, id } = await syncedMap();
  await addTopic(phone, "开发");
  service.traffic.on("IN UPDATE", { refuse: { code: "QUOTA_EXCEEDED" } });
  await runPass(phone);
  await restartStepped(phone);
  await runPass(phone);
  expect(entryOf(phone, id)?.syncStatus).toBe("error");
  await succeeds(phone.actions.refreshCloudCatalog());
  await runPass(phone);
  expect(topicsInCloud(service, id)).toEqual(["开发", "设计"]);
});

test("a copy whose merge failed is forgotten once it has left the device", async () => {
  const { phone, tablet, id } = await sharedMap();
  await addTopic(phone, "开发");
  await runPass(phone);
  tablet.page.refuse("importCloudDocument", "内存不足");
  await runPass(tablet);
  expect(tablet.model.cloudSyncState).toBe("error");
  tablet.page.intercept = undefined;
  await succeeds(tablet.actions.removeLocalCloudCopy(id));
  expect(tablet.model.cloudSyncState).toBe("idle");
});
