/*
 * Opens one map on two devices signed in to the same account and checks how their edits combine.
 * The tests control the timing: texts are typed and left unsaved while the other device saves, or
 * both devices are taken offline first. After that both must show one merged result, without
 * losing either side's words, ticks or links. Helpers therefore keep typing and saving apart, and
 * waiting for the sync state or for the other device's text fixes the order in which changes meet.
 */
import { expect, type Page } from "@playwright/test";
import type { CloudService } from "../service/service";
import {
  chooseFromTopicMenu,
  createTitledMap,
  openMap,
  press,
  pressTopic,
  topic,
  typeTitle,
} from "../support/app";
import { fill, openAppSignedIn, test } from "../support/cloudApp";

const TITLE = "发布计划";

/**
 * Matches any note chip, and clicking it needs a single match, so the maps here keep to one topic
 * with a note.
 */
const noteChip = (page: Page) => page.getByTestId(/^jor-node-note-chip-/);

async function inspect(page: Page) {
  await noteChip(page).click();
  await press(page, "jor-inspector-tab-content");
}

async function done(page: Page) {
  await press(page, "jor-sheet-done");
  // Waits for the sheet to close before the map behind it is used again.
  await expect(page.getByTestId("jor-sheet-done")).toHaveCount(0);
}

/**
 * Leaves the sheet open with the text unsaved. The caller decides when done() saves it, and the
 * other device's change can arrive in between.
 */
async function typeNote(page: Page, note: string) {
  await inspect(page);
  await press(page, "jor-note-tab-edit");
  await fill(page, { "jor-note-input": note });
}

const synced = (page: Page) =>
  expect(page.getByTestId("jor-save-status")).toHaveAccessibleName(/已同步/);

/** Both have the map open, whose one topic has a note. */
async function shareMap(phone: Page, tablet: Page, service: CloudService) {
  await openAppSignedIn(phone, service);
  await createTitledMap(phone, TITLE);
  await chooseFromTopicMenu(phone, "jor-properties");
  await press(phone, "jor-inspector-tab-content");
  await fill(phone, { "jor-note-input": "周五发布" });
  await done(phone);
  // The map must be in the cloud before the second device signs in and looks for it.
  await synced(phone);
  await openAppSignedIn(tablet, service);
  await openMap(tablet, TITLE);
}

test("two devices keep each other's words, links and private mark", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  const devices = [phone, tablet];
  await shareMap(phone, tablet, service);

  await test.step("undo leaves a rewritten note alone", async () => {
    await typeNote(tablet, "改为下周一内部发布");
    await done(tablet);
    await synced(tablet);
    await expect(noteChip(phone)).toContainText("改为下周一内部发布");
    // The note has nothing left to take back, so the step before it is undone.
    await press(phone, "jor-undo");
    // The step taken back is the title from shareMap, and its undo reaches the tablet too. The
    // tablet's note has to survive on both.
    await expect(topic(tablet, TITLE)).toHaveCount(0);
    await expect(noteChip(tablet)).toContainText("改为下周一内部发布");
    await expect(noteChip(phone)).toContainText("改为下周一内部发布");
    await synced(phone);
  });

  await test.step("what each sets while offline merges", async () => {
    for (const [i, device] of devices.entries()) {
      await device.context().setOffline(true);
      await inspect(device);
      // The addresses differ by device, 0 and 1, so the merged list must hold two links.
      await fill(device, { "jor-node-link-href": `https://example.com/${i}` });
      await press(device, "jor-node-link-add");
      await expect(device.getByText("外部链接 (1)")).toBeVisible();
      await press(device, "jor-inspector-tab-stage");
    }
    await press(phone, "jor-stage-privacy-private");
    await fill(tablet, { "jor-stage-private-note-input": "先讲故事" });
    // Both save while still offline, so neither has seen the other's change when they reconnect.
    for (const device of devices) await done(device);
    for (const device of devices) await device.context().setOffline(false);

    for (const device of devices) {
      await inspect(device);
      // Allows extra time, since the devices first have to reconnect and exchange their changes.
      await expect(device.getByText("外部链接 (2)")).toBeVisible({ timeout: 60_000 });
      await press(device, "jor-inspector-tab-stage");
      await expect(device.getByTestId("jor-stage-private-note-input")).toHaveValue("先讲故事");
      await expect(device.getByText("都会自动跳过")).toBeVisible();
    }
  });
});

test("what arrives while a text is being typed stays when that is saved", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  await shareMap(phone, tablet, service);
  async function typeNotes(device: Page, note: string, speakerNote: string) {
    await typeNote(device, note);
    await press(device, "jor-inspector-tab-stage");
    await fill(device, { "jor-stage-private-note-input": speakerNote });
  }
  await typeNotes(phone, "周五发布，周一复盘", "再提问");
  await typeNotes(tablet, "周四评审，周五发布", "先讲故事");
  await done(tablet);
  // The tablet's note has reached the phone while the phone's sheet still holds text typed from
  // the older one. Saving now must merge, not overwrite.
  await expect(noteChip(phone)).toContainText("周四评审");
  await done(phone);
  // From "周五发布" the tablet added words in front and the phone behind, and both additions are kept.
  await expect(noteChip(tablet)).toContainText("周四评审，周五发布，周一复盘");

  await press(phone, "jor-edit-node");
  await fill(phone, { "jor-node-input": `${TITLE}草案` });
  await press(tablet, "jor-edit-node");
  await typeTitle(tablet, `秋季${TITLE}`);
  await press(tablet, "jor-add-child");
  await typeTitle(tablet, "议程");
  // The tablet sent its new title before this topic, so seeing the topic means that the title has
  // arrived while the phone is still editing.
  await expect(topic(phone, "议程")).toBeAttached();
  await press(phone, "jor-node-done");
  // The tablet put "秋季" in front and the phone "草案" behind. The undo below takes back the phone's
  // part alone.
  await expect(topic(tablet, `秋季${TITLE}草案`)).toBeAttached();
  await press(phone, "jor-undo");
  await expect(topic(tablet, `秋季${TITLE}`)).toBeAttached();

  await inspect(phone);
  await press(phone, "jor-inspector-tab-stage");
  // Both wrote into an empty field, so the two texts are joined, with the one saved first in
  // front.
  await expect(phone.getByTestId("jor-stage-private-note-input")).toHaveValue("先讲故事，再提问");
});

test("two people in one checklist and price list keep each other's ticks and amounts", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  const devices = [phone, tablet];
  await shareMap(phone, tablet, service);
  async function expectNote(note: string) {
    for (const device of devices) {
      // Reopens the sheet on every try to read the current note, and closes it before comparing,
      // so a failed try leaves nothing in the way of the next.
      await expect(async () => {
        await inspect(device);
        await press(device, "jor-note-tab-edit");
        const field = device.getByTestId("jor-note-input");
        const shown = await field.inputValue();
        await done(device);
        expect(shown).toBe(note);
      }).toPass({ timeout: 60_000 });
    }
  }

  const list = "- [ ] 牛奶 12.5\n- [ ] 退烧药 30\n- [ ] 相机 3000";
  await typeNote(phone, list);
  await done(phone);
  await expectNote(list);

  await test.step("typed at once", async () => {
    await typeNote(phone, "- [ ] 牛奶 12.5\n- [ ] 体温计 25\n- [ ] 退烧药 30\n- [ ] 相机 3500");
    await typeNote(tablet, "- [ ] 牛奶 12.5\n- [x] 退烧药 30\n- [ ] 相机 4000");
    await done(phone);
    await synced(phone);
    await expect(noteChip(tablet)).toContainText("体温计");
    await done(tablet);
    // The phone's new line and the tablet's tick both survive. Both changed the camera's price,
    // 3500 and 4000, and the tablet's, saved later, stands.
    await expectNote("- [ ] 牛奶 12.5\n- [ ] 体温计 25\n- [x] 退烧药 30\n- [ ] 相机 4000");
  });

  await test.step("while both are offline", async () => {
    for (const device of devices) await device.context().setOffline(true);
    await typeNote(phone, "- [ ] 退烧药 30\n- [ ] 牛奶 13.5\n- [ ] 相机 4000");
    await typeNote(
      tablet,
      "- [ ] 牛奶 12.5\n- [ ] 体温计 25\n- [x] 退烧药 30\n- [x] 相机 4000\n- [ ] 护照",
    );
    for (const device of devices) await done(device);
    for (const device of devices) await device.context().setOffline(false);
    // The phone moved the medicine up, unticked it, dropped the thermometer and set milk to 13.5.
    // The tablet ticked the camera and added the passport. No two of these touch the same detail,
    // so all of them hold.
    await expectNote("- [ ] 退烧药 30\n- [ ] 牛奶 13.5\n- [x] 相机 4000\n- [ ] 护照");
  });
});

test("what is being typed for a topic that the other device deletes is offered", async ({
  page: phone,
  otherPage: tablet,
  service,
}) => {
  test.slow();
  await shareMap(phone, tablet, service);
  // The same loss is tried in two different sheets, the note and the pasted outline.
  for (const [entry, field] of [
    ["jor-properties", "jor-note-input"],
    ["jor-node-paste-outline", "jor-outline-paste-input"],
  ] as const) {
    await press(phone, "jor-add-child");
    await typeTitle(phone, "风险");
    await chooseFromTopicMenu(phone, entry);
    // The text stays unsaved, so the phone's draft is its only copy when the tablet deletes the
    // topic.
    await fill(phone, { [field]: "别丢了我" });
    await pressTopic(tablet, "风险");
    await chooseFromTopicMenu(tablet, "jor-delete-node");
    await expect(phone.getByTestId("jor-recovery-banner")).toContainText("别丢了我");
    // Discarding clears the banner, so the second round cannot pass on the first one's draft.
    await press(phone, "jor-discard-draft");
  }
});
