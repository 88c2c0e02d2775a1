// Every device starts with the same map, and many people make it their first real one.
import { describe, expect, test } from "vitest";
import { BACKUP_PASSWORD, backUp, restore } from "@/tests/support/backups";
import {
  ANNA,
  addTopic,
  BEN,
  giveRole,
  restartStepped,
  runPass,
  signIn,
  steppedDevice,
  topicsInCloud,
  topicsOn,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { Device, startDevice, succeeds } from "@/tests/support/device";
import { LEGACY_RECORDS } from "./seed";

/**
 * Pairs of a name and the options for both backing up and restoring. The plain backup passes
 * undefined.
 */
const BACKUPS = Object.entries({ plain: undefined, encrypted: { password: BACKUP_PASSWORD } });
/**
 * Order does not matter and further topics are allowed, because planSchool leaves the seed's own
 * topics in place.
 */
const BOTH_PLANS = expect.arrayContaining(["瓷砖", "周六看学校"]);

/** Makes the seed map an empty one, and fills it anew. */
async function planKitchen(device: Device): Promise<void> {
  await succeeds(device.actions.openDocument(device.sampleId));
  const { rootId, nodes } = device.document;
  // The filter builds its own list before the first deletion, so the loop does not walk one that
  // changes. The sharing test below relies on "瓷砖" being the only topic left afterwards.
  for (const { id } of nodes.filter(({ parentId }) => parentId === rootId))
    await succeeds(device.actions.deleteNode(id));
  await addTopic(device, "瓷砖");
}

/**
 * Unlike planKitchen this keeps what the seed holds and only adds a topic below one of its own.
 */
async function planSchool(device: Device): Promise<void> {
  await succeeds(device.actions.openDocument(device.sampleId));
  await succeeds(device.actions.pasteOutlineText(device.topic("调研与设计").id, "周六看学校"));
}

/**
 * Joins the topics of all listed maps, so a test need not know whether a plan ended up in the seed
 * map or in a copy beside it.
 */
async function allTopicsOn(device: Device): Promise<string[]> {
  const lists = await Promise.all(device.model.entries.map(({ id }) => topicsOn(device, id)));
  return lists.flat();
}

test("a device keeps the map of its first start, although the engine never came up then", async () => {
  const device = new Device();
  // A promise that never settles leaves each request to the engine unanswered, so the id that
  // start returns cannot depend on a reply.
  device.page.intercept = () => new Promise(() => {});
  const { sampleId } = await device.start();
  await succeeds(device.actions.toggleDocumentPin(sampleId));
  await device.restart();
  // The array must match in length too. Hydration draws a random id for its first records, so
  // finding the same single id again shows that it was stored during the first start.
  expect(device.model).toMatchObject({ libraryPhase: "ready", entries: [{ id: sampleId }] });
});

describe.each(BACKUPS)("a %s backup", (_, options) => {
  test("leaves the plans that the map of the next phone holds", async () => {
    // Each device gives its seed map an id of its own. With one id for both, the restore would
    // take the two plans for copies of one map.
    const [former, phone] = [await startDevice(), await startDevice()];
    await planKitchen(former);
    await planSchool(phone);
    await succeeds(restore(phone, (await backUp(former, options)).text, options));
    expect(await allTopicsOn(phone)).toEqual(BOTH_PLANS);
  });

  // The number is how many maps the phone lists in the end. An untouched seed map adds nothing to
  // the phone's own, which makes 1, while one with a new topic or a talk comes in beside it, which
  // makes 2.
  test.each<[string, number, (device: Device) => Promise<unknown> | undefined]>([
    ["nobody has touched", 1, async () => {}],
    ["has a topic more", 2, (device) => addTopic(device, "瓷砖")],
    ["has a talk", 2, ({ actions }) => succeeds(actions.openOrCreateStage())],
  ])("brings a map that %s: %i in the end", async (_, count, touch) => {
    const [former, phone] = [await startDevice(), await startDevice()];
    await succeeds(former.actions.openDocument(former.sampleId));
    await touch(former);
    await former.settle();
    const { text } = await backUp(former, options);
    // The second restore of the same backup must not add another copy, so the count is taken after
    // both.
    for (const _ of ["once", "again"]) await succeeds(restore(phone, text, options));
    expect(phone.model.entries).toHaveLength(count);
  });
});

test("a map that syncs leaves the plans on the account's other device", async () => {
  const service = await serviceForTest();
  const [phone, tablet] = [await steppedDevice(service), await steppedDevice(service)];
  await planKitchen(phone);
  await planSchool(tablet);
  await succeeds(phone.actions.syncDocumentToCloud(phone.sampleId));
  await runPass(tablet, "manual");
  expect(await allTopicsOn(tablet)).toEqual(BOTH_PLANS);
});

test("who restores their own map beside another person's shared one tells them nothing", async () => {
  const service = await serviceForTest();
  const [anna, former] = [await steppedDevice(service), await startDevice()];
  await planKitchen(anna);
  const id = anna.sampleId;
  await succeeds(anna.actions.syncDocumentToCloud(id));
  await planSchool(former);

  const ben = await steppedDevice(service, BEN);
  // The role must be there before the pass, which is to bring Anna's map to Ben's device.
  giveRole(service, id, BEN, "editor");
  await runPass(ben, "manual");
  await succeeds(restore(ben, (await backUp(former)).text));
  // The restart and another pass give a wrongly merged plan the chance to reach the cloud before
  // it is looked at there.
  await restartStepped(ben);
  await runPass(ben, "startup");
  expect(await allTopicsOn(ben)).toEqual(BOTH_PLANS);
  // An exact comparison: nothing of the restored map, neither "周六看学校" nor a topic of the seed, may
  // have been added to Anna's.
  expect(topicsInCloud(service, id)).toEqual(["瓷砖"]);
});

test.each(["editor", "viewer"] as const)(
  "of two people whose maps are from an earlier build, under one id, the new %s keeps their own apart",
  async (role) => {
    const service = await serviceForTest();
    async function earlierDevice(email: string) {
      const device = await startDevice();
      const records = LEGACY_RECORDS;
      // The records are stored with their ids unchanged, whereas a first start adds a random part
      // to each. That is how both devices come to hold different maps under one id.
      await device.modules.storage.persistRecords(records);
      await restartStepped(device);
      await signIn(device, service, email);
      await succeeds(device.actions.openDocument(records[0]?.id ?? ""));
      return device;
    }
    const [anna, ben] = [await earlierDevice(ANNA), await earlierDevice(BEN)];
    const id = anna.sampleId;
    await addTopic(anna, "春游");
    await succeeds(anna.actions.syncDocumentToCloud(id));
    await addTopic(ben, "体检");
    const { stage } = await succeeds(ben.actions.openOrCreateStage());
    const note = { sceneId: stage.scenes[0]?.id ?? "", notes: "先讲体检" };
    await succeeds(ben.actions.applyStageCommand({ type: "scene.setNotes", ...note }));
    giveRole(service, id, BEN, role);
    // Ben's second pass comes after Anna's, so that the result also holds once both devices have
    // met the other's state.
    for (const device of [ben, anna, ben]) await runPass(device, "manual");

    const shared = topicsInCloud(service, id);
    expect(shared).toContain("春游");
    expect(shared).not.toContain("体检");
    // Under the shared id Ben sees exactly what the cloud holds. His own topic lives on only in
    // the local copy that is looked up next.
    expect(await topicsOn(ben, id)).toEqual(shared);
    const kept = ben.model.entries.find(({ title }) => title === "项目梳理（本机副本）");
    expect(kept?.syncStatus).toBe("local-only");
    expect(await topicsOn(ben, kept?.id ?? "")).toContain("体检");

    // The notes belong to the talk and not to a topic, so the topic lists above would not show it
    // if they had been sent.
    expect(JSON.stringify(service.traffic.sent(/drafts/))).not.toContain(note.notes);
    await succeeds(ben.actions.openDocument(kept?.id ?? ""));
    expect((await succeeds(ben.actions.openOrCreateStage())).stage.serialized).toContain(
      note.notes,
    );
  },
);
