import { expect, type Page } from "@playwright/test";
import { createTitledMap, leaveMap, openMap } from "../support/app";
import { openAppSignedIn, test } from "../support/cloudApp";
import { onStage, openStage, pressOnStage } from "../support/stage";

const TITLE = "年会演讲";

async function showNotes(page: Page) {
  await pressOnStage(page, "mode-studio");
  // The button toggles, so pressing it while the notes are already showing would hide them.
  if (!(await onStage(page, "notes-input").isVisible())) await pressOnStage(page, "toggle-notes");
}

async function writeNotes(page: Page, notes: string) {
  await openStage(page);
  await showNotes(page);
  await onStage(page, "notes-input").fill(notes);
  await pressOnStage(page, "close");
  // Waits until the stage is really gone, so that the caller's next step does not land on it.
  await expect(onStage(page, "modal")).toHaveCount(0);
}

test("a talk prepared offline is there on the other device, and nobody's version is lost", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  await openAppSignedIn(phone, service);
  await createTitledMap(phone, TITLE);
  await leaveMap(phone);
  await openAppSignedIn(tablet, service);
  await openMap(tablet, TITLE);
  // Both devices have the map open before the first disconnection; neither could fetch it for the
  // first time while offline.
  await openMap(phone, TITLE);

  // This cuts off the whole browser context, not just one page.
  await phone.context().setOffline(true);
  await writeNotes(phone, "先讲一个故事");
  await openStage(tablet);
  // The tablet acts on the same map while the phone is away, so the phone's notes do not return to
  // an untouched situation.
  await pressOnStage(tablet, "theme-toggle", "close");
  await phone.context().setOffline(false);

  // Looks for the notes in the drafts of every document on the service. The drafts are spread into
  // an array first, since JSON.stringify turns a collection such as a Map into an empty object.
  const arrived = (notes: string) =>
    expect
      .poll(() =>
        [...service.state.documents.values()].some(({ drafts }) =>
          JSON.stringify([...drafts]).includes(notes),
        ),
      )
      .toBe(true);
  await arrived("先讲一个故事");
  await openStage(tablet);
  await showNotes(tablet);
  await expect(onStage(tablet, "notes-input")).toHaveValue("先讲一个故事");
  await pressOnStage(tablet, "close");

  const versions = [
    [phone, "手机上改的"],
    [tablet, "平板上改的"],
  ] as const;
  // Both devices finish writing before either reconnects, so neither can have seen the other's
  // text: a true conflict.
  for (const [device, notes] of versions) {
    await device.context().setOffline(true);
    await writeNotes(device, notes);
  }
  // Reconnecting one at a time and waiting for arrival fixes the order: the phone's notes come
  // first and the tablet's meet them there.
  for (const [device, notes] of versions) {
    await device.context().setOffline(false);
    await arrived(notes);
  }
  await openStage(phone);
  await expect(onStage(phone, "notice-banner")).toContainText("两个版本都已保留");
  await showNotes(phone);
  // The phone goes on showing its own text; the tablet's is reached through the entry for the
  // other version.
  await expect(onStage(phone, "notes-input")).toHaveValue("手机上改的");
  await phone.getByText(/^主线（另一版本）/).click();
  await expect(onStage(phone, "notes-input")).toHaveValue("平板上改的");
});
