import { expect, test } from "vitest";
import {
  ANNA,
  BEN,
  eventually,
  giveRole,
  runPass,
  signIn,
  steppedDevice,
  syncedMap,
} from "@/tests/support/cloudDevices";
import { serviceForTest } from "@/tests/support/cloudService";
import { type Device, startDevice, succeeds } from "@/tests/support/device";

const thought = (title: string) => ({ title, note: "", link: "" });

function cellsOn({ modules: { storage } }: Device, mapId: string) {
  return {
    capture: storage.getOrCreateCaptureCell(storage.QUICK_CAPTURE),
    title: storage.getOrCreateJournalCell(mapId),
    fields: storage.getOrCreateFieldsCell(mapId),
    slides: storage.getOrCreateStageTextsCell(mapId),
  };
}

async function type(device: Device, mapId: string, text: string) {
  const { capture, title, fields, slides } = cellsOn(device, mapId);
  capture.write(thought(text));
  title.write({ kind: "title", title: text, initial: "" });
  fields.write([{ kind: "speakerNote", id: "topic", text }]);
  slides.write([{ sheetId: "sheet", sceneId: "scene", text }]);
  await Promise.all([capture, title, fields, slides].map((cell) => cell.flush()));
}

/** What the sheets, the editor and the studio would show of it. */
async function found(device: Device, mapId: string) {
  const { capture, title, fields, slides } = cellsOn(device, mapId);
  await Promise.all([capture, title, fields, slides].map((cell) => cell.start()));
  const draft = title.getSnapshot().value;
  return [
    capture.getSnapshot().value.title,
    draft?.kind === "title" ? draft.title : "",
    ...fields.getSnapshot().value.map(({ text }) => text),
    ...slides.getSnapshot().value.map(({ text }) => text),
  ].filter(Boolean);
}

const four = (text: string) => Array(4).fill(text);

test("half-typed text waits for the account under which it was typed", async () => {
  const { service, phone, id } = await syncedMap();
  const inbox = await phone.createMap("收件箱");
  await runPass(phone);
  await type(phone, id, "安娜的话");

  await succeeds(phone.actions.logoutCloud());
  expect(await found(phone, id)).toEqual([]);
  await signIn(phone, service, BEN);
  expect(await found(phone, id)).toEqual([]);
  await type(phone, id, "本的话");
  await phone.restart();
  expect(await found(phone, id)).toEqual(four("本的话"));

  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("安娜的话"));
  expect(await found(phone, inbox)).toEqual(["安娜的话"]);
});

test("cleaning up takes it along, except from a map that stays on the device", async () => {
  const { service, phone, id } = await syncedMap();
  giveRole(
    service,
    id,
    (await steppedDevice(service, BEN)).model.cloudAccount?.email ?? "",
    "editor",
  );
  await succeeds(phone.actions.setDocumentLocalOnly(id, true));
  const copyId = phone.model.entries.find(({ title }) => title.includes("仅本机"))?.id ?? "";
  await type(phone, id, "共享脑图里的");
  await type(phone, copyId, "本机脑图里的");

  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));
  expect([...phone.store.entries.values()].join()).not.toContain("共享脑图里的");
  await signIn(phone, service, BEN);
  await eventually(() => runPass(phone, "login"));
  expect(await found(phone, id)).toEqual([]);
  await succeeds(phone.actions.logoutCloud());

  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual([]);
  expect(await found(phone, copyId)).toEqual(["本机脑图里的", "本机脑图里的", "本机脑图里的"]);
});

test("what was typed signed out is there for whoever signs in, until they go on with it", async () => {
  const service = await serviceForTest();
  const phone = await startDevice();
  phone.modules.foreground.setForeground(false);
  const id = await phone.createMap("计划");
  await type(phone, id, "未登录");
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("未登录"));
  await succeeds(phone.actions.logoutCloud());
  await signIn(phone, service, BEN);
  expect(await found(phone, id)).toEqual(four("未登录"));

  await type(phone, id, "本接着写");
  await succeeds(phone.actions.logoutCloud());
  expect(await found(phone, id)).toEqual([]);
  await type(phone, id, "又写了");
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("又写了"));
});

test("text from before its owners were noted belongs to the account that was signed in", async () => {
  const { service, phone, id } = await syncedMap();
  await succeeds(phone.actions.logoutCloud());
  await type(phone, id, "升级前");
  await signIn(phone, service, ANNA);
  phone.store.entries.delete("@velmora/typed-text-owners/v1");
  await phone.restart();

  expect(await found(phone, id)).toEqual(four("升级前"));
  await succeeds(phone.actions.logoutCloud());
  expect(await found(phone, id)).toEqual([]);
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("升级前"));
});
