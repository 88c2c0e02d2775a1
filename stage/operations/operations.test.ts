/*
 * Runs the stage actions on a simulated device, in places against a simulated cloud service, and
 * compares what an action returns with what the storage or the service then holds. The helpers
 * build up in steps: a device with a small map, its opened talk, then an account to which the map
 * is synced. Failures are injected through `store.failWhen` and `service.traffic`, and stay in
 * force until a test replaces or clears them, so the order of the lines within a test matters.
 */
import type { StagePayload } from "@velmora/format";
import { expect, test } from "vitest";
import { TEST_PASSWORD } from "@/tests/service/service";
import { eventually } from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, startDevice, succeeds } from "@/tests/support/device";
import { DECK } from "@/tests/support/foreignDeck";
import { ONE_PIXEL_PNG } from "@/tests/support/foreignFiles";

const open = async (device: Device) => (await succeeds(device.actions.openOrCreateStage())).stage;
const addScene = (device: Device) =>
  device.actions.applyStageCommand({ type: "scene.createBlank", afterSceneId: null });
/**
 * Reads past the actions, straight from storage, so a test can tell a stored change from one that
 * is merely shown.
 */
const savedText = async (device: Device, { documentId, sheetId }: StagePayload) =>
  (await device.modules.storage.readSavedStageAsync(documentId, sheetId))?.serialized;

async function presenter() {
  const device = await startDevice();
  await device.createMap("计划", ["设计"]);
  return { device, stage: await open(device) };
}

async function importDeck(device: Device) {
  device.modules.files.deviceFiles.willPick("路演.PPTX", DECK);
  return (await succeeds(device.actions.importStagePptx("route"))).stage;
}

/**
 * The map must be synced once before the talk's drafts have a place in the cloud, hence the fixed
 * order: address, login, sync.
 */
async function signedInPresenter() {
  const service = await serviceForTest();
  const account = await service.signIn("lin@example.com");
  const { device, stage } = await presenter();
  await succeeds(device.actions.setCloudApiBase(service.base));
  await succeeds(device.actions.loginCloud(account.email, TEST_PASSWORD));
  await succeeds(device.actions.syncDocumentToCloud(stage.documentId));
  return { service, device, stage };
}

test("a presentation survives map edits, a new engine and a restart", async () => {
  const { device, stage } = await presenter();
  await succeeds(addScene(device));
  await succeeds(device.actions.setNodeTitle(device.topic("设计").id, "产品设计"));
  expect(await open(device)).toMatchObject({
    canUndo: true,
    serialized: expect.stringContaining("产品设计"),
  });

  // The scene added before the crash must still be there when the next one is added: one before
  // and one after make the original length plus 2.
  device.page.crash();
  await device.actions.retry();
  await device.settle();
  const { stage: changed } = await succeeds(addScene(device));
  expect(changed.scenes).toHaveLength(stage.scenes.length + 2);

  await device.restart();
  await succeeds(device.actions.openDocument(stage.documentId));
  expect((await open(device)).scenes).toEqual(changed.scenes);
});

test("a talk is brought up to date when it begins, until somebody has edited it", async () => {
  const { device, stage } = await presenter();
  const enter = async () =>
    (await succeeds(device.actions.openOrCreateStage({ entering: true }))).stage;
  const grow = (outline: string) =>
    device.actions.pasteOutlineText(device.document.rootId, outline);
  const titles = ({ scenes }: StagePayload) => scenes.map(({ title }) => title);

  await succeeds(grow("开发\n  前端"));
  // A plain open leaves the talk as it was built; `entering` is what brings in the new branch.
  expect(titles(await open(device))).not.toContain("开发");
  // Every write fails here, yet entering must still present the current map, and a later plain
  // open must not fall back to the older talk.
  device.store.failWhen = ({ kind }) => kind === "write";
  expect(titles(await enter())).toContain("开发");
  device.store.failWhen = undefined;
  expect(titles(await open(device))).toContain("开发");
  await succeeds(device.actions.setNodeNote(device.topic("设计").id, "先画草图"));
  const entered = await enter();
  expect(titles(entered)).toContain("设计");
  expect((await open(device)).scenes).toEqual(entered.scenes);
  await device.restart();
  await succeeds(device.actions.openDocument(stage.documentId));
  // Nothing in the map has changed since the last entry, so entering after a restart must give
  // equal scenes.
  expect((await enter()).scenes).toEqual(entered.scenes);

  // The added scene makes this an edited talk. From here on, neither the new branch nor the new
  // title may reach it, and the stored text must stay identical to the character.
  const edited = (await succeeds(addScene(device))).stage.serialized;
  await succeeds(grow("发布\n  灰度"));
  await succeeds(device.actions.setNodeTitle(device.topic("设计").id, "草图"));
  expect(titles(await enter())).not.toContain("发布");
  expect(await savedText(device, stage)).toBe(edited);

  // Misspelling one key makes a draft that differs from what the app writes. Entering may succeed
  // or fail, so its result is not checked; what counts is that the stored text is not overwritten.
  const damaged = edited.replace('"routes"', '"routen"');
  await device.modules.storage.saveStageAsync(stage.documentId, damaged, stage.sheetId);
  await enter();
  expect(await savedText(device, stage)).toBe(damaged);
});

test("a change that cannot be stored has not happened, and costs no history", async () => {
  const { device, stage } = await presenter();
  await succeeds(addScene(device));
  // Leaves one step to redo, which the failing calls below must not use up.
  await succeeds(device.actions.stageUndo());

  // The test looks at the keys and not at the kind of access, so reads of a stage fail as well as
  // writes. The plain open further down depends on that.
  device.store.failWhen = ({ keys }) => keys.some((key) => key.includes(":stage:"));
  expect(await addScene(device)).toMatchObject({ ok: false });
  expect(await device.actions.stageRedo()).toMatchObject({ ok: false });
  expect(await device.actions.openOrCreateStage({ forceRecreate: true })).toMatchObject({
    ok: false,
  });
  // Nor is a draft that cannot be read taken for none.
  expect(await device.actions.openOrCreateStage()).toMatchObject({ ok: false });

  device.store.failWhen = undefined;
  // The redo that failed above works now and adds its one scene, so neither it nor the failed new
  // scene cost the history anything.
  const { stage: redone } = await succeeds(device.actions.stageRedo());
  expect(redone.scenes).toHaveLength(stage.scenes.length + 1);
  expect(await savedText(device, stage)).toBe(redone.serialized);
});

test("a change is saved under its own sheet while another is shown", async () => {
  const { device, stage } = await presenter();
  // The new sheet becomes the active one while the talk on hand still belongs to the first. The
  // edit must be stored under the talk's sheet, and the active sheet must have no draft.
  await succeeds(device.actions.createSheet("第二页"));
  const { stage: changed } = await succeeds(addScene(device));
  expect(await savedText(device, stage)).toBe(changed.serialized);
  expect(
    await savedText(device, { ...stage, sheetId: device.document.activeSheetId }),
  ).toBeUndefined();
});

test("a deleted sheet comes back with its presentation", async () => {
  const { device, stage } = await presenter();
  const { serialized } = (await succeeds(addScene(device))).stage;
  await succeeds(device.actions.createSheet("第二页"));
  await succeeds(device.actions.deleteSheet(stage.sheetId));
  await succeeds(device.actions.undo());
  await succeeds(device.actions.selectSheet(stage.sheetId));
  // Both are compared, because the talk could return to the screen without returning to storage.
  expect((await open(device)).serialized).toBe(serialized);
  expect(await savedText(device, stage)).toBe(serialized);
});

test("imported and picked pictures are stored, exported, and stay through edits of the map", async () => {
  const { device, stage } = await presenter();
  expect((await importDeck(device))?.routes?.[1]?.name).toBe("路演");
  // One byte more than five million is enough to be refused.
  device.modules.files.deviceFiles.willPick("大图.png", new Uint8Array(5_000_001));
  expect(await device.actions.pickAndRegisterStageImage()).toMatchObject({
    message: "图片超过 5MB 上限，请压缩后再添加。",
  });
  device.modules.files.deviceFiles.willPick("草图.png", "sketch");
  await succeeds(device.actions.pickAndRegisterStageImage());

  await succeeds(device.actions.renameDocument("新计划"));
  await device.settle();
  // One picture came with the deck and one was picked. The picked one sits in no block, so it
  // survives the renaming only because its id was recorded when it was picked.
  expect(Object.keys(device.model.assetDataUris ?? {})).toHaveLength(2);

  await device.restart();
  await succeeds(device.actions.openDocument(stage.documentId));
  await open(device);
  const dataUri = `data:image/png;base64,${ONE_PIXEL_PNG.toString("base64")}`;
  // After a restart the pictures are gathered from the blocks of the talk, so the deck's remains
  // and the picked one, which no block uses, is gone.
  expect(Object.values(device.model.assetDataUris ?? {})).toEqual([dataUri]);
  const { payload } = await succeeds(device.actions.exportStageFile("html"));
  expect(payload.text).toContain(dataUri);
  expect(payload.text).not.toContain("先问好");
});

test("the newer of the two drafts is opened, and trouble with the cloud only adds a notice", async () => {
  const { service, device, stage } = await signedInPresenter();
  expect((await succeeds(addScene(device))).stage.syncNotice).toBeUndefined();
  // This is the service's live map, taken before the upload has arrived; the wait below sees it
  // fill.
  const drafts = service.state.documents.get(stage.documentId)?.drafts;
  await eventually(() => expect(drafts?.size).toBe(1));
  const { document = {}, updatedAt = "" } = drafts?.get(stage.documentId) ?? {};
  const publishDark = (time: string) =>
    drafts?.set(stage.documentId, {
      document: { ...document, themeId: "stage-dark", updatedAt: time },
      updatedAt: time,
    });

  // With equal times the device's own draft stays, so the theme is still "paper". One millisecond
  // more, below, is enough for the cloud's draft to win and to be stored on the device too.
  publishDark(updatedAt);
  expect((await open(device)).themeId).toBe("paper");
  publishDark(new Date(Date.parse(updatedAt) + 1).toISOString());
  expect((await open(device)).themeId).toBe("stage-dark");
  expect(await savedText(device, stage)).toContain("stage-dark");

  service.traffic.on(/GET \/v0\/stage\/drafts/, { refuse: {} });
  expect((await open(device)).syncNotice).toContain("暂时无法拉取");
  // The refused upload must not undo the edit: it succeeds, it is stored, and the expired login
  // shows up later in the model, hence the wait.
  service.traffic.on(/PUT \/v0\/stage\/drafts/, { refuse: { status: 401 } });
  const { stage: changed } = await succeeds(addScene(device));
  expect(await savedText(device, stage)).toBe(changed.serialized);
  await eventually(() => expect(device.model.cloudAuthExpired).toBe(true));
});

test("a talk that was only built gives way to the one its author has edited", async () => {
  const { service, device, stage } = await signedInPresenter();
  // A day older than the device's draft, so by time alone it would lose. It wins because the
  // device's talk has not been edited.
  const updatedAt = new Date(Date.now() - 86_400_000).toISOString();
  const document = {
    ...JSON.parse(stage.serialized),
    id: "edited",
    themeId: "stage-dark",
    updatedAt,
  };
  service.state.documents
    .get(stage.documentId)
    ?.drafts.set(stage.documentId, { document, updatedAt });
  expect((await open(device)).themeId).toBe("stage-dark");

  // A rebuild that the author asks for counts for more than an automatic one, and holds against
  // the cloud's draft at the next open.
  await succeeds(device.actions.openOrCreateStage({ forceRecreate: true, themeId: "paper" }));
  expect((await open(device)).themeId).toBe("paper");
});

test("a publication whose picture fails is revoked; an issued token serves until the end", async () => {
  const { service, device } = await signedInPresenter();
  const { publications } = service.state;
  await importDeck(device);
  // The publication is created before its pictures are sent, so a refused picture leaves one
  // behind that has to be revoked.
  service.traffic.on(/PUT \/v0\/stage\/publications\/.*\/assets/, { refuse: {} });
  expect(await device.actions.startStageLiveCasting()).toMatchObject({ ok: false });
  expect([...publications.values()]).toMatchObject([{ revoked: true }]);

  const authorToken = "issued".repeat(8);
  // The token is replaced both in the service's records and in its answer, so later calls that
  // carry it still match. Starting again with the same id must return this token and not a new
  // one.
  service.traffic.on("POST /v0/stage/publications", {
    garble(answer) {
      for (const publication of publications.values()) publication.authorToken = authorToken;
      return { ...answer, authorToken };
    },
  });
  const { publicationId } = await succeeds(device.actions.startStageLiveCasting());
  expect(publications.get(publicationId)?.images.size).toBe(1);
  expect(await device.actions.startStageLiveCasting(publicationId)).toMatchObject({
    ok: true,
    authorToken,
  });
  await succeeds(device.actions.stopStageLiveCasting(publicationId, authorToken));
  expect(publications.get(publicationId)?.revoked).toBe(true);
});
