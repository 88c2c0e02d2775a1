/*
 * Checks whose half-typed text a device shows as accounts sign in and out. The tests write one
 * text into four kinds of cell with `type`, change the account or restart the device, and read the
 * cells back with `found`. All four texts, or none, is the usual answer, so a kind of cell that
 * ignores the account makes a test fail.
 */
import { expect, test } from "vitest";
import { TEST_PASSWORD } from "@/tests/service/service";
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

/**
 * Only the quick capture belongs to no map; the other three cells are kept for each map id. Hence
 * a second map on the same device shares one text with the first, not four.
 */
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
  // Without the flush, a sign-out or restart right after `type` could come before the text is
  // stored.
  await Promise.all([capture, title, fields, slides].map((cell) => cell.flush()));
}

/** What the sheets, the editor and the studio would show of it. */
async function found(device: Device, mapId: string) {
  const { capture, title, fields, slides } = cellsOn(device, mapId);
  // The cells are started before any snapshot is read, so the values below are those that starting
  // has brought in.
  await Promise.all([capture, title, fields, slides].map((cell) => cell.start()));
  const draft = title.getSnapshot().value;
  return [
    capture.getSnapshot().value.title,
    draft?.kind === "title" ? draft.title : "",
    ...fields.getSnapshot().value.map(({ text }) => text),
    ...slides.getSnapshot().value.map(({ text }) => text),
  ].filter(Boolean);
}

/**
 * One text for each cell that `type` writes: capture, title, speaker note and slide.
 */
const four = (text: string) => Array(4).fill(text);

// Both accounts write in the same places of the same map. Anna's text must be hidden while she is
// signed out and while Ben is signed in, and must survive Ben's writing over those places.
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

  // This sign-out also clears the synced copies, and Anna's unsent text has to come through that
  // as well.
  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("安娜的话"));
  // Nothing was typed into the inbox map itself, so only the shared quick capture shows up: one
  // text where the synced map has four.
  expect(await found(phone, inbox)).toEqual(["安娜的话"]);
});

test("it outlasts a clean-up of the device, and stays there when the account is closed", async () => {
  const { service, phone, id } = await syncedMap();
  await steppedDevice(service, BEN);
  // With a role on the map Ben's sign-in can bring the same map id to this phone, so the empty
  // result below is due to the account and not to a map he cannot have.
  giveRole(service, id, BEN, "editor");
  await type(phone, id, "安娜的话");

  await succeeds(phone.actions.logoutCloud({ clearSyncedLocalCopies: true }));
  await signIn(phone, service, BEN);
  await eventually(() => runPass(phone, "login"));
  expect(await found(phone, id)).toEqual([]);
  await succeeds(phone.actions.logoutCloud());
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("安娜的话"));

  // Closing the account is a different way out from signing out: the text typed under it has to
  // remain readable on this device, in all four cells.
  const closure = { email: ANNA, currentPassword: TEST_PASSWORD, acknowledge: true };
  await succeeds(phone.actions.closeCloudAccount(closure));
  expect(await found(phone, id)).toEqual(four("安娜的话"));
  expect([...phone.store.entries.keys()].join()).not.toContain('"@');
});

// Text typed signed out has no owner, so Anna and then Ben see it, as long as neither writes. Once
// Ben writes on, it is his: signing him out leaves nothing to find, and what is typed next is
// ownerless again and shows for Anna.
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
  // Without the stored owners the restarted device is in the state of one that never noted any,
  // while the text itself is still there.
  phone.store.entries.delete("@velmora/typed-text-owners/v1");
  await phone.restart();

  expect(await found(phone, id)).toEqual(four("升级前"));
  // Signing out is what proves the ownership: text without an owner would still be found here, and
  // this must not be.
  await succeeds(phone.actions.logoutCloud());
  expect(await found(phone, id)).toEqual([]);
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("升级前"));
});

// Two texts compete for one place. The account's own is shown first, and the ownerless one must
// come into view when the account's own has been emptied.
test("what was typed signed out outlasts an account's own text in the same place", async () => {
  const { service, phone, id } = await syncedMap();
  await type(phone, id, "安娜的话");
  await succeeds(phone.actions.logoutCloud());
  await found(phone, id);
  await type(phone, id, "未登录");
  await signIn(phone, service, ANNA);
  expect(await found(phone, id)).toEqual(four("安娜的话"));

  const { title } = cellsOn(phone, id);
  // The title is emptied, written and emptied again, so the ownerless title has to outlast a new
  // text of the account and not just the first clearing.
  for (const draft of [null, { kind: "title", title: "又写", initial: "" }, null] as const) {
    title.write(draft);
    await title.flush();
    await title.flush();
  }
  // Only the title was emptied. The other three cells were not written to, so the check looks for
  // one text among the results and not for four.
  expect(await found(phone, id)).toContain("未登录");
});
