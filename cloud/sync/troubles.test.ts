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
import { openEditor } from "@/tests/support/editor";

test("a check that failed for want of a connection is forgotten once all is synced", async () => {
  const service = await serviceForTest();
  const phone = await liveDevice(service);
  const id = await phone.createMap("计划", ["设计"]);
  await isSynced(phone, id);
  const reconnect = service.traffic.on(/./, { times: Infinity, drop: "before" });
  service.dropSockets();
  const { editor } = await openEditor(phone);
  expect(await editor.step(phone.actions.syncDocumentToCloud())).toBe(false);
  expect([phone.model.cloudSyncState, editor.now.notice]).toEqual([
    "error",
    expect.stringMatching(/./),
  ]);
  reconnect();
  await eventually(() => expect(phone.model.cloudSyncState).not.toBe("error"));
  expect(editor.now.notice).toBe("");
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

test("the reason of a refusal outlasts what others write to the map", async () => {
  const service = await serviceForTest();
  const [phone, tablet] = [await liveDevice(service), await liveDevice(service)];
  const id = await phone.createMap("计划", ["设计"]);
  await isSynced(phone, id);
  await eventually(() => expect(entryOf(tablet, id)).toBeDefined());
  await succeeds(tablet.actions.openDocument(id));

  const refusal = { status: 413, error: "图片过大。" };
  service.traffic.on(/^(PUT|POST) .*assets/, { refuse: refusal, times: Infinity });
  phone.modules.files.deviceFiles.willPick("照片.png", "photo");
  await succeeds(phone.actions.attachNodeImage(phone.document.rootId));
  const told = { cloudSyncState: "error", cloudSyncMessage: "「计划」未能同步：图片过大。" };
  await eventually(() => expect(phone.model).toMatchObject(told));
  await addTopic(tablet, "开发");
  await eventually(() => phone.topic("开发"));
  await phone.settle();
  expect(phone.model).toMatchObject(told);
});

test("what was refused for good is sent again by the user's check alone, also after a restart", async () => {
  const { service, phone, id } = await syncedMap();
  await addTopic(phone, "开发");
  service.traffic.on("IN UPDATE", { refuse: { code: "QUOTA_EXCEEDED" } });
  await runPass(phone);
  await restartStepped(phone);
  await runPass(phone);
  expect([topicsInCloud(service, id), entryOf(phone, id)?.syncStatus]).toEqual([["设计"], "error"]);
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

test("a talk that was refused is told of, and sent again with the next check", async () => {
  const { service, phone, tablet, id } = await sharedMap();
  const { stage } = await succeeds(phone.actions.openOrCreateStage());
  const write = (notes: string) => {
    const sceneId = stage.scenes[0]?.id ?? "";
    return succeeds(phone.actions.applyStageCommand({ type: "scene.setNotes", sceneId, notes }));
  };
  const isInCloud = (notes: string) =>
    JSON.stringify([...(service.state.documents.get(id)?.drafts ?? [])]).includes(notes);
  const refuse = () =>
    service.traffic.on(/^PUT .*drafts/, {
      refuse: { status: 413, error: "草稿过大。" },
      times: Infinity,
    });
  const refusal = {
    cloudSyncState: "error",
    cloudSyncMessage: "「计划」的演说未能同步：草稿过大。",
  };

  const accept = refuse();
  await write("先讲故事");
  for (let passes = 0; passes < 3; passes++) await runPass(phone);
  expect([phone.model, entryOf(phone, id)]).toMatchObject([refusal, { syncStatus: "synced" }]);
  accept();
  await succeeds(phone.actions.refreshCloudCatalog());
  await runPass(phone);
  expect([phone.model.cloudSyncState, isInCloud("先讲故事")]).toEqual(["idle", true]);

  refuse();
  await write("再提问");
  await runPass(phone);
  expect(phone.model).toMatchObject(refusal);
  await restartStepped(phone);
  await succeeds(tablet.actions.deleteDocument(id));
  await succeeds(tablet.actions.purgeTrashDocument(id));
  await runPass(phone);
  expect(entryOf(phone, id)?.syncStatus).toBe("local-only");
  await succeeds(phone.actions.openDocument(id));
  const kept = (await succeeds(phone.actions.openOrCreateStage())).stage;
  expect(kept.scenes[0]?.speakerNotes).toBe("再提问");
});
