/*
 * Exercises the library through a test device: captures, the example map, the trash, collections,
 * personal methods, list order, search and the capture draft. Each test starts its own device,
 * acts through `device.actions`, and then reads the model or the storage. Several restart the
 * device to show that a result was stored and not just held in memory. `store.failWhen` stages
 * storage failures and `page.refuse` stages refused requests.
 */
import { resolveCaptureTarget } from "@velmora/model";
import { expect, test } from "vitest";
import { type Device, startDevice, succeeds } from "@/tests/support/device";

const entryOf = (device: Device, id?: string) => device.model.entries.find((row) => row.id === id);

test("captures collect in the inbox without disturbing the open map", async () => {
  const device = await startDevice();
  const open = await device.createMap("计划");
  const first = await succeeds(
    device.actions.quickCapture(" 买牛奶 ", " 两盒 ", false, " a.test "),
  );
  expect(device.document.id).toBe(open);

  // The first capture passed `false` and left 计划 open. This one passes `true`, so the topic lookup
  // below reads from the inbox.
  const second = await succeeds(device.actions.quickCapture("回电话", undefined, true));
  expect(second).toMatchObject({ documentId: first.documentId, documentTitle: "收件箱" });
  // Text and detail travel as one string, `买牛奶\n两盒`, and come back as title and note, without the
  // outer spaces.
  expect(device.topic("买牛奶")).toMatchObject({
    id: first.nodeId,
    note: "两盒",
    links: [{ href: expect.stringContaining("https://a.test") }],
  });
});

test.each<[string, (device: Device, id: string) => unknown]>([
  ["trashed", (device, id) => device.actions.deleteDocument(id)],
  [
    "read-only",
    async (device, id) => {
      const account = { token: "t", email: "a@b.test", accountId: "a", apiBase: "https://b.test" };
      const { saveCloudAccountAsync, saveSyncMarksAsync } = device.modules.storage;
      await saveCloudAccountAsync(account);
      // The viewer role in the stored marks is what makes the map read-only.
      await saveSyncMarksAsync({
        [id]: { syncedUpdatedAt: 0, durableVersion: "1", role: "viewer" },
      });
      // The account and the marks were written straight to storage, so the device is restarted to
      // take them up.
      await device.restart();
    },
  ],
])("a capture passes over a %s map and goes where the sheet says", async (_, close) => {
  const device = await startDevice();
  const { documentId: preferred = "" } = await succeeds(device.actions.quickCapture("一"));
  await close(device, preferred);
  // Confirms that the preferred map no longer counts as a target before the next capture is sent.
  expect(resolveCaptureTarget(device.model, preferred)).toBeUndefined();

  const { documentId } = await succeeds(device.actions.quickCapture("二"));
  // The second capture lands in another map with the same title, so the maps are told apart by id.
  // The old one still holds just 一, and the preference has moved to the new one.
  expect(entryOf(device, documentId)).toMatchObject({ title: "收件箱", branches: ["二"] });
  expect(entryOf(device, preferred)?.branches).toEqual(["一"]);
  expect(device.modules.storage.getAppPreferencesSnapshot().quickCaptureTargetId).toBe(documentId);
});

test("the example is reused, but not from the trash", async () => {
  const device = await startDevice();
  const openExample = () =>
    succeeds(device.actions.createExampleDocument()).then(() => device.document.id);
  const first = await openExample();
  expect(await openExample()).toBe(first);
  await succeeds(device.actions.deleteDocument(first));
  // The trashed example must be passed over, so a different id comes back.
  expect(await openExample()).not.toBe(first);
});

test("the trash closes a map, gives it back, and at last forgets all about it", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  // The pin and the saved stage give the purge something to clear away. Both are checked to be
  // gone at the end.
  await succeeds(device.actions.toggleDocumentPin(id));
  await device.modules.storage.saveStageAsync(id, "{}", device.document.activeSheetId);

  await succeeds(device.actions.deleteDocument(id));
  expect(device.model.document).toBeNull();
  // The restart shows that the trash itself was stored.
  await device.restart();
  expect(device.model.localTrash).toMatchObject({ [id]: { title: "计划" } });
  await succeeds(device.actions.restoreTrashDocument(id));
  expect(device.model.localTrash).toEqual({});

  await succeeds(device.actions.deleteDocument(id));
  await succeeds(device.actions.purgeTrashDocument(id));
  // Lets outstanding work finish before the restart, so that the checks see the final state.
  await device.settle();
  await device.restart();
  expect(entryOf(device, id)).toBeUndefined();
  expect(device.model.localTrash).toEqual({});
  expect(device.model.libraryShelf.documents).toEqual({});
  expect(await device.modules.storage.exportAllSavedStagesAsync([id])).toEqual([]);
});

test("collections are named, filled and dissolved, and a dissolved one takes no map", async () => {
  const device = await startDevice();
  const { actions } = device;
  const id = await device.createMap("计划");
  const { collectionId } = await succeeds(actions.createCollection("Work"));
  // Differs from the existing name only in case, and still counts as the same name.
  expect(await actions.createCollection("work")).toEqual({ ok: false, message: "已存在同名分组" });

  // The array awaits its members in order, so each step builds on the one before: the map enters
  // and leaves the collection, is pinned and unpinned, and then the collection is dissolved.
  const results = [
    await actions.renameCollection(collectionId, " 工作 "),
    await actions.assignDocumentCollection(id, collectionId),
    await actions.assignDocumentCollection(id, null),
    await actions.toggleDocumentPin(id),
    await actions.toggleDocumentPin(id),
    await actions.dissolveCollection(collectionId),
  ];
  // A failed step would put `false` in the list in place of its message.
  expect(results.map(({ ok, message }) => ok && message)).toEqual([
    "已重命名为「工作」",
    "已移入分组",
    "已移出分组（未分组）",
    "已置顶脑图",
    "已取消置顶",
    "已解散分组，脑图已退回未分组",
  ]);
  expect(await actions.assignDocumentCollection(id, collectionId)).toEqual({
    ok: false,
    message: "分组不存在或已解散",
  });
});

test("what the device cannot store is reported as failed, and has not happened", async () => {
  const device = await startDevice();
  const { actions } = device;
  const id = await device.createMap("计划");
  const trashed = await device.createMap("旧稿");
  await succeeds(actions.deleteDocument(trashed));
  const { collectionId } = await succeeds(actions.createCollection("工作"));
  await succeeds(actions.assignDocumentCollection(id, collectionId));
  await succeeds(actions.closeDocument());
  // Gathers what the operations below could change, so that one comparison covers the trash, the
  // shelf and the list of maps.
  const organised = () => {
    const { localTrash, libraryShelf, entries } = device.model;
    return { localTrash, libraryShelf, ids: entries.map((entry) => entry.id) };
  };
  const before = organised();

  // Only writes fail. Reads go on working, so an operation gets as far as its attempt to save.
  device.store.failWhen = ({ kind }) => kind === "write";
  // These are functions and not promises, so each operation starts only after the one before it
  // has been checked.
  for (const operation of [
    () => actions.deleteDocument(id),
    () => actions.restoreTrashDocument(trashed),
    () => actions.toggleDocumentPin(id),
    () => actions.createCollection("生活"),
    () => actions.renameCollection(collectionId, "副业"),
    () => actions.assignDocumentCollection(id, null),
    () => actions.dissolveCollection(collectionId),
  ]) {
    expect(await operation()).toEqual({ ok: false, message: "未能保存到本机：存储不可用" });
    expect(organised()).toEqual(before);
  }

  // Unlike those, it stays on screen as an unsaved change.
  expect(await actions.purgeTrashDocument(trashed)).toMatchObject({ ok: false });
  device.store.failWhen = undefined;
  // With storage working again, the retry completes the purge that was left unsaved.
  await succeeds(actions.retry());
  await device.settle();
  expect(device.model.localTrash).toEqual({});
});

test("a shelf that could not be read at the start comes back with the next change", async () => {
  const device = await startDevice();
  await succeeds(device.actions.createCollection("工作"));
  // The first collection must be stored before the device stops, or there would be nothing to come
  // back.
  await device.settle();
  device.stop();
  // Set between stop and start, so that loading the shelf is what fails.
  device.store.failWhen = ({ keys }) => keys.some((key) => key.includes("library-shelf"));
  await device.start();

  device.store.failWhen = undefined;
  await succeeds(device.actions.createCollection("生活"));
  await device.settle();
  // Two collections show that 生活 was added to the stored shelf. An edit based on an empty shelf
  // would have left one.
  expect(device.model.libraryShelf.collections).toHaveLength(2);
});

test("a harvested method starts new maps, also after a restart, until it is deleted", async () => {
  const device = await startDevice();
  await device.createMap("计划", ["设计", "开发"]);
  expect(await device.actions.harvestCurrentAsMethod(" 立项 ")).toEqual({
    ok: true,
    message: "已收成个人方法「立项」",
  });
  await device.restart();
  const methodId = device.model.personalMethods[0]?.id ?? "";

  await succeeds(device.actions.startPersonalMethod(methodId, " 新项目 "));
  // The given name, trimmed, serves both as the map's title and as its root topic. The branches
  // come from the method.
  expect(entryOf(device, device.document.id)).toMatchObject({
    title: "新项目",
    rootTitle: "新项目",
    branches: ["设计", "开发"],
  });
  await succeeds(device.actions.deletePersonalMethod(methodId));
  expect(await device.actions.startPersonalMethod(methodId)).toEqual({
    ok: false,
    message: "找不到这个个人方法。",
  });
});

test("maps are started, copied and renamed from the library, newest first", async () => {
  const device = await startDevice();
  const { actions } = device;
  await succeeds(actions.startOfficialMethod(device.model.officialMethods[0]?.id ?? "", " 复盘 "));
  const { id } = device.document;
  await succeeds(actions.duplicateDocument(id));
  // The sample is a map the device already holds. Together with 复盘 and its copy it makes the three
  // entries counted below.
  await succeeds(actions.renameLibraryDocument(device.sampleId, "旧项目"));
  await device.restart();

  const { entries } = device.model;
  expect(entries.map(({ title }) => title)).toEqual(expect.arrayContaining(["复盘", "旧项目"]));
  // An entry without a time counts as 0 and so belongs at the end.
  const times = entries.map(({ modifiedAt = 0 }) => modifiedAt);
  expect(times).toHaveLength(3);
  expect(times).toEqual(times.toSorted((a, b) => b - a));
});

test("the search finds topics, asks nothing for a blank query, and rejects a refusal", async () => {
  const device = await startDevice();
  const documentId = await device.createMap("计划", ["火星基地"]);
  const search = device.actions.searchLibraryContent;
  expect(await search(" 火星 ")).toMatchObject({ hits: [{ documentId }], truncated: false });

  device.page.refuse("searchContent");
  // The refusal is already in place, so an empty result here shows that a blank query sends no
  // request.
  expect(await search("  ")).toEqual({ hits: [], truncated: false });
  await expect(search("火星")).rejects.toThrow("正文搜索未完成，请重试。");
});

test("a thought stays in the capture sheet, also over a restart, until it is saved", async () => {
  const device = await startDevice();
  // Looked up anew on each call, so that after a restart it reads from the modules then in use.
  const cell = () => device.modules.storage.getOrCreateCaptureCell("quick-capture");
  const typed = { title: "想法 ", note: "出处", link: "" };
  cell().write(typed);
  // The draft must be written out before the restart, and `start()` then loads it into the new
  // cell.
  await cell().flush();
  await device.restart();
  await cell().start();

  device.store.failWhen = ({ kind }) => kind === "write";
  // The outcome is left unchecked. What matters is that a capture which could not be saved leaves
  // the draft as typed.
  await device.actions.quickCapture("想法", "出处");
  expect(cell().getSnapshot().value).toEqual(typed);
  cell().write({ ...typed, note: "下一条的出处" });
  device.store.failWhen = undefined;
  await succeeds(device.actions.retry());
  // The late save clears only what was sent. The title `想法 ` matches `想法` apart from its space and
  // is emptied, while the note was changed in the meantime and stays.
  expect(cell().getSnapshot().value).toEqual({ title: "", note: "下一条的出处", link: "" });
});
