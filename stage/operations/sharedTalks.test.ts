/*
 * Checks how talks on several devices are merged, mostly with two devices of one account on a
 * shared map. The tests follow one pattern: cut the devices off through `cloudOnline`, edit on
 * each, reconnect, run sync passes by hand and compare the routes that each device presents. The
 * passes run one after another, and their order decides who meets whose draft, so it belongs to
 * the scenario. First-scene notes serve as the mark of who wrote a version.
 */
import type { StageCommand, StagePayload } from "@velmora/format";
import { expect, test } from "vitest";
import { backUp, restore } from "@/tests/support/backups";
import {
  BEN,
  eventually,
  giveRole,
  liveDevice,
  mapWithMember,
  restartStepped,
  runPass,
  sharedMap,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, succeeds } from "@/tests/support/device";
import { ONE_PIXEL_PNG } from "@/tests/support/foreignFiles";

const present = async (device: Device) =>
  (await succeeds(device.actions.openOrCreateStage({ entering: true }))).stage;

/**
 * Presents first, so the edit falls on the current talk, and as a note it makes the talk one that
 * was written and not merely built.
 */
async function noteOnFirstScene(device: Device, notes: string): Promise<StagePayload> {
  const sceneId = (await present(device)).routes?.[0]?.sceneIds[0] ?? "";
  const command = { type: "scene.setNotes", sceneId, notes } as const;
  return (await succeeds(device.actions.applyStageCommand(command))).stage;
}

/**
 * Works on the talk that is already open, so callers present it first.
 */
const recolour = (device: Device) =>
  succeeds(device.actions.applyStageCommand({ type: "theme.set", themeId: "stage-dark" }));

/**
 * Reduces each route to its name and the notes of its first scene, enough to tell versions apart.
 */
const notesIn = ({ routes = [], scenes }: StagePayload) =>
  routes.map(({ name, sceneIds }) => [
    name,
    scenes.find(({ id }) => id === sceneIds[0])?.speakerNotes,
  ]);

/** Whatever the network does, a stepped device learns of it only here. */
const connect = (device: Device, cloudOnline: boolean) => device.core.setModel({ cloudOnline });

test("a talk that was prepared offline goes up, past one that was only built and recoloured", async () => {
  const { phone, tablet, id } = await sharedMap();
  connect(phone, false);
  await noteOnFirstScene(phone, "先讲一个故事");
  // The tablet's talk reaches the cloud first and is newer than the phone's, but a new colour does
  // not count as writing. The phone's story must replace it without a second route.
  await present(tablet);
  await recolour(tablet);
  await runPass(tablet);

  connect(phone, true);
  // The restart shows that the offline talk and its claim to go up are kept in storage and not
  // just in memory.
  await restartStepped(phone);
  await runPass(phone);
  await succeeds(phone.actions.openDocument(id));
  for (const device of [tablet, phone])
    expect(notesIn(await present(device))).toEqual([["主线", "先讲一个故事"]]);
});

test("two talks written apart stand side by side, each author is told once, and edits add no copies", async () => {
  const { phone, tablet } = await sharedMap();
  const devices = [phone, tablet];
  for (const device of devices) connect(device, false);
  await noteOnFirstScene(phone, "手机上写的");
  await noteOnFirstScene(tablet, "平板上写的");
  for (const device of devices) connect(device, true);
  for (const device of devices) await runPass(device);

  const versions = { phone: "手机上写的", tablet: "平板上写的" };
  for (const [device, own, other] of [
    [phone, versions.phone, versions.tablet],
    [tablet, versions.tablet, versions.phone],
  ] as const) {
    // Each device lists its own version first and the other one second, so the two see the same
    // pair in opposite order.
    const stage = await present(device);
    expect(stage.syncNotice).toContain("两个版本都已保留");
    expect(notesIn(stage)).toEqual([
      ["主线", own],
      ["主线（另一版本）", other],
    ]);
    // The notice belongs to the merge and not to the talk, so the second presentation no longer
    // carries it.
    expect((await present(device)).syncNotice).toBeUndefined();
  }

  // After the merge both devices go on writing between passes. Without a memory of what was
  // already merged, these rounds would add further copies; there must still be two routes.
  for (let round = 0; round < 3; round++) {
    for (const device of devices)
      await noteOnFirstScene(device, `${round} ${device === phone ? "手机" : "平板"}`);
    for (const device of devices) await runPass(device);
  }
  for (const device of devices) expect((await present(device)).routes).toHaveLength(2);
});

test("a version that is deleted again leaves only the scenes that it alone has", async () => {
  const { phone, tablet } = await sharedMap();
  // Gives the talk enough scenes for the third one to be changed below while the first carries the
  // note.
  await succeeds(
    phone.actions.pasteOutlineText(phone.document.rootId, "预算\n  三百万\n发布\n  上线"),
  );
  for (const device of [phone, tablet]) await runPass(device);
  for (const device of [phone, tablet]) connect(device, false);
  // Skips two and takes the third scene of the route.
  const [, , reshaped = ""] =
    (await noteOnFirstScene(phone, "手机上写的")).routes?.[0]?.sceneIds ?? [];
  const reshape = { type: "scene.setLayout", sceneId: reshaped, layout: "contrast" } as const;
  await succeeds(phone.actions.applyStageCommand(reshape));
  await noteOnFirstScene(tablet, "平板上写的");
  for (const device of [phone, tablet]) connect(device, true);
  for (const device of [phone, tablet]) await runPass(device);

  const [own, other] = (await present(tablet)).routes ?? [];
  const routeId = other?.id ?? "";
  const deletion = tablet.actions.applyStageCommand({ type: "route.delete", routeId });
  const { routes = [], scenes } = (await succeeds(deletion)).stage;
  expect(routes).toMatchObject([{ id: own?.id, sceneIds: own?.sceneIds }]);
  // The deleted version differed in two scenes, the first by its note and the third by its layout.
  // These two remain as extra scenes to explore; the ones that both versions had alike leave no
  // duplicate behind.
  const spares = scenes.filter(({ id }) => routes[0]?.exploreSceneIds?.includes(id));
  expect(spares.map(({ speakerNotes, layout }) => [speakerNotes, layout])).toEqual([
    ["手机上写的", "sequence"],
    ["", "contrast"],
  ]);
  // Undoing the deletion must restore the route with the same id and the same scenes in order.
  const { stage } = await succeeds(tablet.actions.stageUndo());
  expect(stage.routes?.[1]).toEqual(other);
});

test("devices that each edit or copy another route end with every route once", async () => {
  const { phone, tablet } = await sharedMap();
  const devices = [phone, tablet];
  const apply = (device: Device, command: StageCommand) =>
    succeeds(device.actions.applyStageCommand(command));
  const main = (await present(phone)).routes?.[0]?.id ?? "";
  await apply(phone, { type: "route.duplicate", routeId: main, name: "短版" });
  // Goes back to the first route before the pass, so that both devices start from the same state
  // with two routes.
  await apply(phone, { type: "route.activate", routeId: main });
  for (const device of devices) await runPass(device);
  await present(tablet);

  for (const device of devices) connect(device, false);
  // Copied before the note is written, so this route must end with an empty one, while the phone's
  // note goes to route 0 and the tablet's to route 1.
  await apply(phone, { type: "route.duplicate", routeId: main, name: "路演" });
  for (const [device, index] of [
    [phone, 0],
    [tablet, 1],
  ] as const) {
    const sceneId = (await present(device)).routes?.[index]?.sceneIds[0] ?? "";
    await apply(device, { type: "scene.setNotes", sceneId, notes: `第${index}条` });
  }
  for (const device of devices) connect(device, true);
  // The phone goes twice: its first pass precedes the tablet's upload, so it needs another to
  // fetch the tablet's note.
  for (const device of [...devices, phone]) await runPass(device);
  for (const device of devices)
    expect(notesIn(await present(device)).sort()).toEqual([
      ["主线", "第0条"],
      ["短版", "第1条"],
      ["路演", ""],
    ]);
});

test("who may only read now is told that the talk's own changes stay on the device", async () => {
  const { service, phone, ben, id } = await mapWithMember();
  await noteOnFirstScene(ben, "先讲故事");
  // The role changes after the talk was written, so the member holds an edit that can no longer go
  // up.
  giveRole(service, id, BEN, "viewer");
  await noteOnFirstScene(phone, "先提问");
  for (const device of [phone, ben]) await runPass(device);
  // The notices come one at a time: first the merge is reported, then on the next presentation
  // that the member's changes are not visible to others. The phone, which may still write, hears
  // of neither.
  expect((await present(ben)).syncNotice).toContain("两个版本都已保留");
  const stage = await present(ben);
  expect(stage.syncNotice).toContain("其他人看不到");
  expect(notesIn(stage)).toContainEqual(["主线", "先讲故事"]);
  expect((await present(phone)).syncNotice).toBeUndefined();
});

test("a backup's talk that was written apart comes beside the device's own", async () => {
  const { phone, tablet } = await sharedMap();
  for (const device of [phone, tablet]) connect(device, false);
  await noteOnFirstScene(phone, "备份里的");
  // The backup is taken while both devices are offline, so the tablet learns of the phone's
  // version from the backup alone.
  const { text } = await backUp(phone);
  await noteOnFirstScene(tablet, "平板上的");
  expect((await restore(tablet, text)).message).toContain("两个版本已并列为演说路线");
  expect(notesIn(await present(tablet)).map(([, notes]) => notes)).toEqual([
    "平板上的",
    "备份里的",
  ]);
  // The same backup again brings nothing new; its draft now counts as older and is skipped, so no
  // third route appears.
  expect((await restore(tablet, text)).message).toContain("跳过 1 份较旧演说稿");
});

test("a sheet keeps its talk when the sheets before it are deleted", async () => {
  const { phone, tablet, id } = await sharedMap();
  await noteOnFirstScene(phone, "第一页的");
  await succeeds(phone.actions.createSheet("第二页"));
  await noteOnFirstScene(phone, "第二页的");
  await runPass(phone);
  // Deleting the first sheet moves the second to the front. If drafts were matched by position,
  // the tablet would now show the talk of the deleted sheet.
  await succeeds(phone.actions.deleteSheet(phone.document.sheets[0]?.id ?? ""));
  await runPass(phone);

  await runPass(tablet);
  await succeeds(tablet.actions.openDocument(id));
  expect(notesIn(await present(tablet))).toEqual([["主线", "第二页的"]]);
  // An edit in the other direction shows that the phone, too, still links the talk with the
  // remaining sheet.
  await noteOnFirstScene(tablet, "改过的");
  await runPass(tablet);
  expect(notesIn(await present(phone))).toEqual([["主线", "改过的"]]);
});

test("branches that are added later join a talk that was only recoloured or rebuilt", async () => {
  const { phone } = await sharedMap();
  // Adds a branch and presents again, and also checks that bringing the talk up to date has not
  // reset the chosen theme.
  const titlesAfterAdding = async (branch: string) => {
    await succeeds(phone.actions.pasteOutlineText(phone.document.rootId, `${branch}\n  细节`));
    const { themeId, scenes } = await present(phone);
    expect(themeId).toBe("stage-dark");
    return scenes.map(({ title }) => title);
  };
  await present(phone);
  await recolour(phone);
  expect(await titlesAfterAdding("发布")).toContain("发布");
  // Undo and redo end at the same recoloured talk and must not mark it as written.
  await succeeds(phone.actions.stageUndo());
  await succeeds(phone.actions.stageRedo());
  expect(await titlesAfterAdding("验收")).toContain("验收");

  // A note does mark it, so the next branch stays out until the author asks for a rebuild. After
  // that branches join again, and the written talk can still be reached by undo.
  await noteOnFirstScene(phone, "写好的稿子");
  expect(await titlesAfterAdding("推广")).not.toContain("推广");
  await succeeds(phone.actions.openOrCreateStage({ forceRecreate: true }));
  expect(await titlesAfterAdding("复盘")).toContain("复盘");
  expect((await succeeds(phone.actions.stageUndo())).stage.serialized).toContain("写好的稿子");
});

test("a talk's own pictures reach the other device", async () => {
  const { phone, tablet } = await sharedMap();
  phone.modules.files.deviceFiles.willPick("草图.png", ONE_PIXEL_PNG);
  const picked = await succeeds(phone.actions.pickAndRegisterStageImage());
  // A cancelled pick is also reported as a success, so this check is needed before `assetId` can
  // be read.
  if (picked.canceled) throw new Error("No picture was picked");
  const { assetId, name, mimeType } = picked;
  const [scene] = (await present(phone)).scenes;
  await succeeds(
    phone.actions.applyStageCommand({
      type: "block.setAsset",
      sceneId: scene?.id ?? "",
      blockId: scene?.blocks.at(-1)?.id ?? "",
      ...{ assetId, name, mimeType, cached: true },
    }),
  );
  await runPass(phone);
  await present(tablet);
  // Presenting does not wait for the exchange of pictures, so the tablet's model fills some time
  // later.
  await eventually(() => expect(Object.keys(tablet.model.assetDataUris ?? {})).toEqual([assetId]));
});

test("on a network that swallows requests, presenting waits briefly, once, and edits not at all", async () => {
  const service = await serviceForTest();
  const phone = await liveDevice(service);
  await phone.createMap("计划", ["设计"]);
  await succeeds(phone.actions.syncDocumentToCloud());
  await noteOnFirstScene(phone, "开场");

  const { promise: delay, resolve: release } = Promise.withResolvers<void>();
  // Requests for drafts now hang until `release` is called, however many there are, so only a time
  // limit in the app can end the wait.
  service.traffic.on(/stage\/drafts/, { delay, times: Infinity });
  const started = performance.now();
  expect((await present(phone)).syncNotice).toContain("暂时无法拉取");
  // Each round presents and edits, which makes four presentations in all with the one above. If
  // each waited as long as the first, or the edits waited for their upload, the time would add up.
  for (const notes of ["一", "二", "三"]) await noteOnFirstScene(phone, notes);
  // To wait out a single request would take that long.
  expect(performance.now() - started).toBeLessThan(30_000);
  // Lets the hanging requests finish, so that none outlives the test.
  release();
});
