import { expect, type Page } from "@playwright/test";
import { chooseFromTopicMenu, createMap, openMap, press, topic, typeTitle } from "../support/app";
import { fill, openAppSignedIn, test } from "../support/cloudApp";

const TITLE = "发布计划";

const noteChip = (page: Page) => page.getByTestId(/^jor-node-note-chip-/);

async function inspect(page: Page) {
  await noteChip(page).click();
  await press(page, "jor-inspector-tab-content");
}

async function done(page: Page) {
  await press(page, "jor-sheet-done");
  await expect(page.getByTestId("jor-sheet-done")).toHaveCount(0);
}

const synced = (page: Page) =>
  expect(page.getByTestId("jor-save-status")).toHaveAccessibleName(/已同步/);

test("two devices keep each other's words, links and private mark", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  const devices = [phone, tablet];
  await openAppSignedIn(phone, service);
  await createMap(phone);
  await press(phone, "jor-edit-node");
  await typeTitle(phone, TITLE);
  await chooseFromTopicMenu(phone, "jor-properties");
  await press(phone, "jor-inspector-tab-content");
  await fill(phone, { "jor-note-input": "周五发布" });
  await done(phone);
  await synced(phone);
  await openAppSignedIn(tablet, service);
  await openMap(tablet, TITLE);

  await test.step("undo leaves a rewritten note alone", async () => {
    await inspect(tablet);
    await press(tablet, "jor-note-tab-edit");
    await fill(tablet, { "jor-note-input": "改为下周一内部发布" });
    await done(tablet);
    await synced(tablet);
    await expect(noteChip(phone)).toContainText("改为下周一内部发布");
    // The note has nothing left to take back, so the step before it is undone.
    await press(phone, "jor-undo");
    await expect(topic(tablet, TITLE)).toHaveCount(0);
    await expect(noteChip(tablet)).toContainText("改为下周一内部发布");
    await expect(noteChip(phone)).toContainText("改为下周一内部发布");
    await synced(phone);
  });

  await test.step("what each sets while offline merges", async () => {
    for (const [i, device] of devices.entries()) {
      await device.context().setOffline(true);
      await inspect(device);
      await fill(device, { "jor-node-link-href": `https://example.com/${i}` });
      await press(device, "jor-node-link-add");
      await expect(device.getByText("外部链接 (1)")).toBeVisible();
      await press(device, "jor-inspector-tab-stage");
    }
    await press(phone, "jor-stage-privacy-private");
    await fill(tablet, { "jor-stage-private-note-input": "先讲故事" });
    for (const device of devices) await done(device);
    for (const device of devices) await device.context().setOffline(false);

    for (const device of devices) {
      await inspect(device);
      await expect(device.getByText("外部链接 (2)")).toBeVisible({ timeout: 60_000 });
      await press(device, "jor-inspector-tab-stage");
      await expect(device.getByTestId("jor-stage-private-note-input")).toHaveValue("先讲故事");
      await expect(device.getByText("都会自动跳过")).toBeVisible();
    }
  });
});
