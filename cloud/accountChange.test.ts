/*
 * Follows maps, shelves and unsent edits through a change of account on one device. Each test
 * signs out and in on a simulated device and runs sync passes by hand, so it decides which edits
 * have gone up before the next account arrives. The outcome is then read on both sides, from the
 * device's library and from the state of the simulated service. Several tests drop requests for a
 * while to leave work unsent.
 */
import { describe, expect, test } from "vitest";
import {
  ANNA,
  addTopic,
  BEN,
  entryOf,
  giveRole,
  libraryOn,
  runPass,
  signIn,
  steppedDevice,
  syncedMap,
  topicsInCloud,
  topicsOn,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { startDevice, succeeds } from "@/tests/support/device";
import { openEditor } from "@/tests/support/editor";

// Two separate services stand for the two clouds, so whatever arrives at the second can be told
// from what the first already held.
test("a map that was moved to another account goes on syncing there, with its pin", async () => {
  const { service, phone, id } = await syncedMap();
  await succeeds(phone.actions.logoutCloud());
  const other = await serviceForTest();
  await signIn(phone, other, BEN);
  await runPass(phone);
  // Signing in and running a pass uploads nothing by itself: the map came from another account and
  // has to be moved on purpose.
  expect(other.state.documents.size).toBe(0);

  // The move fails while requests are dropped, yet the choice is kept: once traffic flows again,
  // an ordinary pass uploads the map without a second request.
  other.traffic.on(/documents/, { drop: "before", times: 3 });
  expect(await phone.actions.setDocumentLocalOnly(id, false)).toMatchObject({ ok: false });
  other.traffic.reset();
  await runPass(phone);
  expect(topicsInCloud(other, id)).toEqual(["设计"]);
  await succeeds(phone.actions.openDocument(id));
  await addTopic(phone, "后来");
  await succeeds(phone.actions.toggleDocumentPin(id));
  expect(entryOf(phone, id)?.syncStatus).toBe("pending");
  await runPass(phone);
  expect(entryOf(phone, id)?.syncStatus).toBe("synced");
  expect(topicsInCloud(other, id)).toEqual(["后来", "设计"]);
  const tablet = await steppedDevice(other, BEN);
  // The pin is read on a second device of the same account, which shows that it travelled through
  // the service and was not just kept on the phone.
  expect(tablet.model.libraryShelf.documents[id]?.pinnedAt).toBeTruthy();
  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));

  expect(entryOf(phone, id)).toBeUndefined();
  // The first cloud still has its single topic, so neither the later edit nor the clearing of the
  // phone's copy reached it.
  expect(topicsInCloud(service, id)).toEqual(["设计"]);
});

test("a copy of a shared map syncs for whoever is signed in, but another's words only when asked", async () => {
  const { service, phone, id } = await syncedMap();
  await steppedDevice(service, BEN);
  giveRole(service, id, BEN, "editor");
  // A turn ends with the new topic unsent. Whether a pass runs before the next turn decides
  // whether the copy changes hands with unsent words in it.
  const takeTurn = async (email: string, topic: string) => {
    await succeeds(phone.actions.logoutCloud());
    await signIn(phone, service, email);
    await addTopic(phone, topic);
  };
  await takeTurn(BEN, "本写的");
  await runPass(phone);
  await takeTurn(ANNA, "安娜写的");
  await runPass(phone);
  expect(topicsInCloud(service, id)).toEqual(["安娜写的", "本写的", "设计"]);

  // No pass runs between these two turns, so Ben's topic is still unsent when Anna signs in. The
  // copy is held back as a whole: her own topic stays on the phone too, and the cloud remains at 3
  // topics.
  await takeTurn(BEN, "本没发出的");
  await takeTurn(ANNA, "安娜又写的");
  await runPass(phone);
  expect(entryOf(phone, id)?.syncStatus).toBe("local-only");
  expect(topicsInCloud(service, id)).toHaveLength(3);
  expect(phone.model.cloudSyncMessage).toBe("「计划」含其他账户未同步的改动，可从菜单开启同步。");

  // Turning sync on by hand is the consent that was lacking. It sends both held topics at once, 3
  // + 2 = 5, with no pass in between.
  await succeeds(phone.actions.setDocumentLocalOnly(id, false));
  expect(topicsInCloud(service, id)).toHaveLength(5);
  expect(phone.model.cloudSyncState).not.toBe("error");
});

// A viewer cannot upload the words that the copy contains, so the way out is to remove the copy
// and download the map again.
test("who may only read a map gets out of a copy with another's unsent words", async () => {
  const { service, phone, id } = await syncedMap();
  await steppedDevice(service, BEN);
  giveRole(service, id, BEN, "viewer");
  await addTopic(phone, "安娜没发出的");
  await succeeds(phone.actions.logoutCloud());
  await signIn(phone, service, BEN);
  expect(phone.model.cloudSyncMessage).toContain("可移除后重新下载");

  await succeeds(phone.actions.removeLocalCloudCopy(id));
  await succeeds(phone.actions.pullCloudDocument(id));
  expect(await topicsOn(phone, id)).toEqual(["设计"]);
  // Removing the copy does not lose the unsent topic: it lives on in a separate map under a title
  // that marks it as local.
  const copy = libraryOn(phone).find(({ title }) => title === "计划（仅本机）");
  expect(copy && (await topicsOn(phone, copy.id))).toContain("安娜没发出的");
});

describe("on a device that two members of a map have used", () => {
  /** Their tablet, on which `first` had the map open before `second` signed in. */
  async function usedBy(first: string, second: string) {
    const map = await syncedMap();
    await steppedDevice(map.service, BEN);
    giveRole(map.service, map.id, BEN, "editor");
    const tablet = await steppedDevice(map.service, first);
    await succeeds(tablet.actions.pullCloudDocument(map.id));
    // Signs out without clearing the local copies, so the next account finds what the last one
    // left on the tablet. The pass lets the tablet learn at once what the service holds for the
    // new account.
    const changeTo = async (email: string) => {
      await succeeds(tablet.actions.logoutCloud());
      await signIn(tablet, map.service, email);
      await runPass(tablet);
    };
    return { ...map, tablet, changeTo, handOver: () => changeTo(second) };
  }

  // In the first row the phone purges the map while the tablet is Ben's. In the second the tablet,
  // by then Anna's, purges it itself.
  test.each([
    { first: ANNA, second: BEN, purgedOn: "phone" },
    { first: BEN, second: ANNA, purgedOn: "tablet" },
  ] as const)(
    "what the second had edited when it was purged stays off the first's cloud",
    async (row) => {
      const devices = await usedBy(row.first, row.second);
      const { service, phone, tablet, id } = devices;
      await devices.handOver();
      // No pass follows this edit before the purge, so the tablet holds a change to a map that the
      // cloud no longer has. Neither the pass after the purge nor the one at the change of account
      // may create the map anew, and the topic must still be on the tablet.
      await addTopic(tablet, "开发");
      await succeeds(phone.actions.trashCloudDocument(id));
      await succeeds(devices[row.purgedOn].actions.purgeCloudDocument(id));
      await runPass(tablet);
      await devices.changeTo(row.first);
      expect(service.state.documents.has(id)).toBe(false);
      expect(await topicsOn(tablet, id)).toContain("开发");
    },
  );

  test("what the first was typing when it was purged is there when they return", async () => {
    const { phone, tablet, id, ...devices } = await usedBy(BEN, ANNA);
    const { editor, typeInto } = await openEditor(tablet);
    await typeInto("设计", "产品设计");
    // The typed text has not been committed to the map. Flushing the journal stores it on the
    // tablet before the account changes, and the editor opened at the end offers it for recovery.
    await editor.host.journal.flush();
    await devices.handOver();
    await succeeds(phone.actions.deleteDocument(id));
    await succeeds(phone.actions.purgeTrashDocument(id));
    await runPass(tablet);
    // The map has left the library for the second account, yet it can be opened again once the
    // first returns.
    expect(libraryOn(tablet).map((row) => row.id)).not.toContain(id);

    await devices.changeTo(BEN);
    await succeeds(tablet.actions.openDocument(id));
    expect((await openEditor(tablet)).editor.now.recovery).toMatchObject({ text: "产品设计" });
  });

  test("what the second had deleted offline, and the first then restored, stays", async () => {
    const { service, tablet, id, ...devices } = await usedBy(BEN, ANNA);
    await devices.handOver();
    // The deletion succeeds on the tablet while its requests are dropped, so it is still owed to
    // the service when the account changes.
    service.traffic.on(/^DELETE/, { drop: "before", times: 3 });
    await succeeds(tablet.actions.deleteDocument(id));
    service.traffic.reset();
    await devices.changeTo(BEN);
    await succeeds(tablet.actions.restoreTrashDocument(id));
    // On Anna's return the owed deletion must not be carried out, because the map has been
    // restored in the meantime.
    await devices.changeTo(ANNA);
    expect(entryOf(tablet, id)?.syncStatus).toBe("synced");
    expect(service.state.documents.get(id)?.deletedAt).toBeNull();
  });
});

// One map was kept local from the start, the other only after it had been uploaded. The service
// therefore ends with just the second, and Ben's pass must add nothing.
test("what one account keeps off the cloud does not go up to the next", async () => {
  const service = await serviceForTest();
  const phone = await startDevice();
  phone.modules.foreground.setForeground(false);
  const madeSignedOut = await phone.createMap("日记");
  await signIn(phone, service, ANNA);
  await succeeds(phone.actions.setDocumentLocalOnly(madeSignedOut, true));
  const synced = await phone.createMap("计划");
  await runPass(phone);
  await succeeds(phone.actions.setDocumentLocalOnly(synced, true));
  await succeeds(phone.actions.logoutCloud());
  await signIn(phone, service, BEN);
  await runPass(phone);
  expect([...service.state.documents.keys()]).toEqual([synced]);
});

test("collections and pins from before the first sign-in reach that account, and no other", async () => {
  const service = await serviceForTest();
  const phone = await startDevice();
  phone.modules.foreground.setForeground(false);
  const id = await phone.createMap("计划");
  const { collectionId } = await succeeds(phone.actions.createCollection("工作"));
  await succeeds(phone.actions.assignDocumentCollection(id, collectionId));
  await succeeds(phone.actions.toggleDocumentPin(id));
  // An empty collection has no map to carry it, so it shows that collections are sent for their
  // own sake.
  await succeeds(phone.actions.createCollection("还没有脑图"));
  await signIn(phone, service, ANNA);
  await runPass(phone, "login");

  const tablet = await steppedDevice(service, ANNA);
  expect(tablet.model.libraryShelf).toMatchObject({
    collections: [{ name: "工作" }, { name: "还没有脑图" }],
    documents: { [id]: { collectionId, pinnedAt: expect.any(String) } },
  });
  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));
  await signIn(phone, service, BEN);
  expect(phone.model.libraryShelf).toMatchObject({ collections: [], documents: {} });
  // A shelf that was never stored counts as null, so this fails if Ben's sign-in uploads any shelf
  // at all.
  expect(service.state.accountByEmail(BEN)?.shelf ?? null).toBeNull();
});

// The sample map stays on the device, so its pin and collection are known only there. The first
// sign-in must not drop them while the shelf is brought in line with the account's.
test("a map that no cloud takes keeps its place on the shelf at the first sign-in", async () => {
  const service = await serviceForTest();
  const phone = await startDevice();
  phone.modules.foreground.setForeground(false);
  const { collectionId } = await succeeds(phone.actions.createCollection("入门"));
  await succeeds(phone.actions.assignDocumentCollection(phone.sampleId, collectionId));
  await succeeds(phone.actions.toggleDocumentPin(phone.sampleId));
  await signIn(phone, service, ANNA);
  await runPass(phone, "login");
  expect(phone.model.libraryShelf).toMatchObject({
    collections: [{ name: "入门" }],
    documents: { [phone.sampleId]: { collectionId, pinnedAt: expect.any(String) } },
  });
  expect(service.state.accountByEmail(ANNA)?.shelf).toMatchObject({ documents: {} });
});
