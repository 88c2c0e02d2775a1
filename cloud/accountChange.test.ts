import { expect, test } from "vitest";
import {
  ANNA,
  addTopic,
  BEN,
  entryOf,
  giveRole,
  runPass,
  signIn,
  steppedDevice,
  syncedMap,
  topicsInCloud,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { startDevice, succeeds } from "@/tests/support/device";

test("a map that was moved to another account goes on syncing there, with its pin", async () => {
  const { service, phone, id } = await syncedMap();
  await succeeds(phone.actions.logoutCloud());
  const other = await serviceForTest();
  await signIn(phone, other, BEN);
  await runPass(phone);
  expect(other.state.documents.size).toBe(0);

  await succeeds(phone.actions.setDocumentLocalOnly(id, false));
  await succeeds(phone.actions.openDocument(id));
  await addTopic(phone, "后来");
  await succeeds(phone.actions.toggleDocumentPin(id));
  expect(entryOf(phone, id)?.syncStatus).toBe("pending");
  await runPass(phone);
  expect(entryOf(phone, id)?.syncStatus).toBe("synced");
  expect(topicsInCloud(other, id)).toEqual(["后来", "设计"]);
  const tablet = await steppedDevice(other, BEN);
  expect(tablet.model.libraryShelf.documents[id]?.pinnedAt).toBeTruthy();
  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));

  expect(entryOf(phone, id)).toBeUndefined();
  expect(topicsInCloud(service, id)).toEqual(["设计"]);
});

test("a copy of a shared map syncs for whoever is signed in, but never another's words", async () => {
  const { service, phone, id } = await syncedMap();
  await steppedDevice(service, BEN);
  giveRole(service, id, BEN, "editor");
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

  await takeTurn(BEN, "本没发出的");
  await takeTurn(ANNA, "安娜又写的");
  await runPass(phone);
  expect(entryOf(phone, id)?.syncStatus).toBe("local-only");
  expect(topicsInCloud(service, id)).toHaveLength(3);
});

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
  expect(service.state.accountByEmail(BEN)?.shelf ?? null).toBeNull();
});

test("a map that no cloud takes keeps its place on the shelf at the first sign-in", async () => {
  const service = await serviceForTest();
  const phone = await startDevice();
  phone.modules.foreground.setForeground(false);
  const { collectionId } = await succeeds(phone.actions.createCollection("入门"));
  await succeeds(phone.actions.assignDocumentCollection("jor-doc-seed", collectionId));
  await succeeds(phone.actions.toggleDocumentPin("jor-doc-seed"));
  await signIn(phone, service, ANNA);
  await runPass(phone, "login");
  expect(phone.model.libraryShelf).toMatchObject({
    collections: [{ name: "入门" }],
    documents: { "jor-doc-seed": { collectionId, pinnedAt: expect.any(String) } },
  });
  expect(service.state.accountByEmail(ANNA)?.shelf).toMatchObject({ documents: {} });
});
