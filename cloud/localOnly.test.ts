/*
 * Checks that a map meant to stay on the device is not uploaded by a sync pass or followed by the
 * live channel, even when the choice collides with other work. The tests start from `syncedMap`, a
 * signed-in phone with one map in the cloud, and then bring about a purge, a restore, a held
 * upload, a conflict or a failed write. They judge by the service's recorded traffic and stored
 * documents as well as by the phone's own model. `lastHello` reads which document the latest
 * socket greeting named, where "#catalog" means that no map is followed.
 */
import { expect, test } from "vitest";
import { plainBackupOf, restore } from "@/tests/support/backups";
import {
  addTopic,
  entryOf,
  eventually,
  portableOn,
  runPass,
  signIn,
  steppedDevice,
  syncedMap,
  topicsInCloud,
  topicsOn,
} from "@/tests/support/cloudDevices";
import { succeeds } from "@/tests/support/device";

// Whatever goes wrong around it, what is kept on the device does not go up by itself.

const lastHello = ({ service }: Awaited<ReturnType<typeof syncedMap>>) =>
  Object(service.traffic.sent("IN HELLO").at(-1)?.body).documentId;

test("an open map whose cloud copy was purged is no longer followed, so no edit brings it back", async () => {
  const map = await syncedMap();
  const { service, phone, id } = map;
  phone.modules.foreground.setForeground(true);
  // A presence frame shows that the live channel has joined the map. Without this wait, the check
  // for "#catalog" below could pass although the map had never been followed.
  await eventually(() => expect(service.traffic.sent("IN PRESENCE")).not.toEqual([]));
  phone.core.sync.syncController?.pauseForAuth();
  // The service may purge a map without a word to those who follow it.
  service.traffic.on(/purge$/, { refuse: { status: 200 }, garble: () => ({ ok: true }) });
  // The purge request is answered by the rule above and never reaches the service's own handling,
  // so the document is taken out of its state by hand.
  service.state.documents.delete(id);
  await succeeds(phone.actions.purgeCloudDocument(id));
  await addTopic(phone, "私事");

  await eventually(() => expect(lastHello(map)).toBe("#catalog"));
  await runPass(phone);
  expect([service.state.documents.size, phone.model.pausedLocalOnlyIds]).toEqual([0, [id]]);
});

test("a synced map restored from a backup while signed out stays off the live channel", async () => {
  const map = await syncedMap();
  const { service, phone, id } = map;
  await succeeds(phone.actions.logoutCloud());
  const { records, ...backup } = await plainBackupOf(phone);
  // One is added to each time so that the backup's records are newer than those the device still
  // has.
  const newer = records.map((record) => ({ ...record, updatedAt: record.updatedAt + 1 }));
  await succeeds(restore(phone, { ...backup, records: newer }));
  // Forgets the greetings sent before the logout, so `lastHello` stays undefined until the new
  // sign-in opens a socket.
  service.traffic.reset();
  phone.modules.foreground.setForeground(true);
  await signIn(phone, service);
  await eventually(() => expect(lastHello(map)).toBeDefined());
  expect([phone.document.id, lastHello(map)]).toEqual([id, "#catalog"]);
});

test("no further image goes up once the user keeps a map local during its first upload", async () => {
  const { service, phone } = await syncedMap();
  const titles = ["一", "二", "三", "四", "五", "六"];
  const id = await phone.createMap("相册", titles);
  for (const title of titles) {
    phone.modules.files.deviceFiles.willPick("照片.png", `photo ${titles.indexOf(title)}`);
    await succeeds(phone.actions.attachNodeImage(phone.topic(title).id));
  }
  // One hold for each of the six images. Four requests arrive and wait, which is as many as the
  // phone sends at once, so two images are still to come when the user decides.
  const releases = titles.map(() => service.traffic.hold(/upload-url/));
  const pass = runPass(phone);
  await eventually(() => expect(service.traffic.sent(/upload-url/)).toHaveLength(4));
  await succeeds(phone.actions.setDocumentLocalOnly(id, true));
  for (const release of releases) release();
  await pass;
  // The four held requests were already out and may finish. The count staying at four shows that
  // the fifth and sixth image were never asked for.
  expect(service.traffic.sent(/upload-url/)).toHaveLength(4);
});

test("the second try after a conflict does not send a map that was made local meanwhile", async () => {
  const { service, phone } = await syncedMap();
  const id = await phone.createMap("日记", ["私事"]);
  // Holds back the service's answer, so the user's choice falls between the refused first try and
  // the second.
  const { promise: delay, resolve: answer } = Promise.withResolvers<void>();
  service.traffic.reset();
  service.traffic.on("IN UPDATE", { delay, refuse: { code: "VERSION_CONFLICT" } });
  const pass = runPass(phone);
  await eventually(() => expect(service.traffic.sent("IN UPDATE")).toHaveLength(1));
  await succeeds(phone.actions.setDocumentLocalOnly(id, true));
  answer();
  await pass;
  // `undefined` means that the cloud has no such map at all, not that it has an empty one.
  expect([topicsInCloud(service, id), phone.model.pausedLocalOnlyIds]).toEqual([undefined, [id]]);
});

test("a choice to stay local that could not be stored is not reported as made", async () => {
  const { phone } = await syncedMap();
  const id = await phone.createMap("日记");
  const key = phone.modules.storage.AUTO_SYNC_META_STORAGE_KEY;
  // Just the writes that touch the sync metadata fail, so the failure comes from storing the
  // choice and from nothing else.
  phone.store.failWhen = ({ keys }) => keys.includes(key);
  expect(await phone.actions.setDocumentLocalOnly(id, true)).toMatchObject({ ok: false });
  phone.store.failWhen = undefined;
  await succeeds(phone.actions.setDocumentLocalOnly(id, true));
  // A restart loses what was merely in memory, so the paused id read afterwards must have come
  // from storage. This also shows that the second try really wrote it.
  await phone.restart();
  expect(phone.model.pausedLocalOnlyIds).toEqual([id]);
});

test("what a pull displaces lives on as a copy on the device only", async () => {
  const { service, phone, id } = await syncedMap();
  const tablet = await steppedDevice(service);
  // Without its history the same map starts another, which cannot be merged with the cloud's.
  const documents = [{ document: await portableOn(phone, id) }];
  await succeeds(restore(tablet, { format: "velmora-device-backup", documents }));
  await succeeds(tablet.actions.openDocument(id));
  // This topic exists on the tablet alone, in a history that cannot merge with the cloud's, so the
  // pull has to put it somewhere before replacing the map.
  await addTopic(tablet, "私事");
  await succeeds(tablet.actions.pullCloudDocument(id));
  await runPass(tablet);

  const copyId = tablet.model.entries.find(({ title }) => title.includes("本机副本"))?.id ?? "";
  expect(await topicsOn(tablet, copyId)).toContain("私事");
  expect(entryOf(tablet, copyId)?.syncStatus).toBe("local-only");
  // Checked after a full pass, which would have uploaded the copy if it counted as an ordinary new
  // map.
  expect(service.state.documents.has(copyId)).toBe(false);
});
