/*
 * Checks that typed text survives failures: a full store, an engine that hangs or dies, a map that
 * refuses to open, and a page reload. Each test opens the app in working order, injects one fault,
 * tries to save, then recovers through the buttons a user would have. The result is then looked
 * for in the library or the reopened map, often after a reload so that page memory cannot supply
 * it. Where time limits matter, the fake clock is installed before the app loads and moved past
 * the limit by hand.
 */
import { expect, type Page, test } from "@playwright/test";
import {
  chooseFromTopicMenu,
  createMap,
  leaveMap,
  libraryEntry,
  openApp,
  openMap,
  PHONE,
  press,
  pressTopic,
  reopenMap,
  shareSeedReadOnly,
  stored,
  topic,
} from "../support/app";
import { failEngine, refuseToOpen, stallEngine } from "../support/engineFaults";

test.use({ viewport: PHONE });

/** Makes every write to the browser's store fail. Returns the function that makes room again. */
async function fillDisk(page: Page) {
  // A handle keeps the restoring function alive inside the page, where the original method lives.
  // Both the patch and the handle are lost on reload, so room must be made before that.
  const makeRoom = await page.evaluateHandle(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      throw new DOMException("", "QuotaExceededError");
    };
    return () => {
      IDBObjectStore.prototype.put = put;
    };
  });
  return () => makeRoom.evaluate((restore) => restore());
}

test("a thought captured on a full disk can be saved from the library", async ({ page }) => {
  await openApp(page);
  await press(page, "jor-quick-capture");
  await page.getByTestId("jor-capture-title-input").fill("别丢了我");
  // The store fails only from here on, so opening the app and its first writes are not affected.
  const makeRoom = await fillDisk(page);
  await press(page, "jor-capture-save");
  await expect(page.getByText("本机存储空间不足。")).toBeVisible();
  await page.getByTestId("jor-quick-capture-modal").getByText("关闭").click();
  await expect(page.getByTestId("jor-capture-save")).toHaveCount(0);

  await makeRoom();
  await press(page, "jor-home-save-retry");
  await expect(page.getByTestId("jor-home-save-error-banner")).toHaveCount(0);
  await press(page, "jor-quick-capture");
  // An empty field shows that the saved thought is not still waiting as a draft, which could be
  // recorded a second time.
  await expect(page.getByTestId("jor-capture-title-input")).toHaveValue("");
  // After the reload the thought can only come from the store.
  await page.reload();
  await openMap(page, "收件箱");
  await expect(topic(page, "别丢了我")).toBeVisible();
});

test("a thought that ran out of time and is sent again is recorded once", async ({ page }) => {
  await page.clock.install();
  await openApp(page);
  await press(page, "jor-quick-capture");
  await page.getByTestId("jor-capture-title-input").fill("回电话");
  const resume = await stallEngine(page);
  await press(page, "jor-capture-save");
  // The disabled button shows that the request is under way, so the 15 seconds below count against
  // it.
  await expect(page.getByTestId("jor-capture-save")).toBeDisabled();
  await page.clock.fastForward(15_000);
  await expect(page.getByText(/响应超时/)).toBeVisible();

  // The engine may now also finish the first request, which the app has given up on. That is what
  // makes a double entry possible.
  await resume();
  await press(page, "jor-capture-save");
  await expect(page.getByText("已记入「收件箱」，可继续记录下一条。")).toBeVisible();
  // The map's central topic and the one thought make 2; a thought recorded twice would make 3.
  await expect(libraryEntry(page, "收件箱")).toContainText("2 个节点");
});

test("what is being typed outlives a reload of the engine's page", async ({ page }) => {
  await openApp(page);
  await createMap(page);
  await pressTopic(page, "中心主题");
  await press(page, "jor-add-child");
  await page.getByTestId("jor-node-input").fill("正在输入");
  // Index 0 is the main frame, so this reloads the first embedded one. If there were none, nothing
  // would happen here and the wait for the retry button would fail.
  await page.frames()[1]?.evaluate(() => location.reload());
  await expect(page.getByTestId("jor-save-retry")).toBeVisible();

  await press(page, "jor-save-retry");
  await expect(page.getByTestId("jor-save-retry")).toHaveCount(0);
  await press(page, "jor-node-done");
  await expect(page.getByTestId("jor-node-input")).toHaveCount(0);
  await reopenMap(page, "中心主题");
  await expect(topic(page, "正在输入")).toBeVisible();
});

test("a new map that a retry has saved is listed", async ({ page }) => {
  await openApp(page);
  // An enabled button means that the library has finished starting, so the full store hits only
  // the creation of the map.
  await expect(page.getByTestId("jor-new")).toBeEnabled();
  const makeRoom = await fillDisk(page);
  await press(page, "jor-new");
  await expect(page.getByTestId("jor-home-save-retry")).toBeVisible();
  await makeRoom();
  await press(page, "jor-home-save-retry");
  // The map must appear without a reload: the retry itself has to update the list.
  await expect(libraryEntry(page, "中心主题")).toBeVisible();
  await openMap(page, "中心主题");
});

test("a text that a retry has imported is not offered again", async ({ page }) => {
  const text = page.getByTestId("jor-import-text-input");
  await openApp(page);
  await expect(page.getByTestId("jor-new")).toBeEnabled();
  // The test ids are pressed one after another, as a path through the menus.
  await press(page, "jor-start-more", "jor-quick-import", "jor-import-tab-text");
  await text.fill("# 只要一份");
  const makeRoom = await fillDisk(page);
  await press(page, "jor-import-submit");
  await expect(page.getByTestId("jor-import-modal")).toContainText("本机存储空间不足。");
  await makeRoom();
  await press(page, "jor-import-modal-close", "jor-home-save-retry");
  await expect(libraryEntry(page, "只要一份")).toBeVisible();
  await press(page, "jor-start-more", "jor-quick-import");
  // The field must be there to have a value, so the text tab is expected to show again without
  // being chosen.
  await expect(text).toHaveValue("");
});

async function inspectGoal(page: Page) {
  await openMap(page);
  await pressTopic(page, "目标");
  await chooseFromTopicMenu(page, "jor-properties");
}

// Two ways out of the same failure. Done saves and closes the sheet itself; retry saves but leaves
// it open.
for (const way of ["jor-sheet-done", "jor-save-retry"]) {
  test(`a note outlives the engine, by way of ${way}`, async ({ page }) => {
    await openApp(page);
    await inspectGoal(page);
    await page.getByTestId("jor-note-input").fill("别丢了我");
    await failEngine(page);
    await expect(page.getByTestId("jor-save-retry")).toBeVisible();
    await press(page, way);
    await expect(page.getByTestId("jor-save-retry")).toHaveCount(0);
    // Cancelling after a successful retry must not take back the note, which the reopened map then
    // proves.
    if (way === "jor-save-retry") await press(page, "jor-sheet-cancel");
    await expect(page.getByTestId("jor-editor-sheet")).toHaveCount(0);
    await reopenMap(page);
    await expect(topic(page, "目标")).toContainText("别丢了我");
  });
}

test("a read-only map gets a new engine, and can be left without one", async ({ page }) => {
  await openApp(page);
  await expect(page.getByTestId("jor-new")).toBeEnabled();
  await shareSeedReadOnly(page);
  // The reload makes the library read the shared map afresh.
  await page.reload();
  await page.getByRole("button", { name: "与我共享" }).click();
  await openMap(page);
  await failEngine(page);
  await press(page, "jor-save-retry");
  await expect(page.getByTestId("jor-error-banner")).toHaveCount(0);
  // The second failure is left unrepaired: leaving must work without an engine, and opening the
  // map afterwards must still succeed.
  await failEngine(page);
  await expect(page.getByTestId("jor-error-banner")).toBeVisible();
  await leaveMap(page);
  await openMap(page);
});

test("an editor whose map does not open again gives way to the library, which says why", async ({
  page,
}) => {
  await openApp(page);
  await openMap(page);
  await press(page, "jor-add-child");
  await page.getByTestId("jor-node-input").fill("写到一半");
  // The refusal is set up before the engine fails, so that it meets the attempt to open the map in
  // the replacement.
  await refuseToOpen(page, "暂时打不开");
  await failEngine(page);
  await press(page, "jor-save-retry");
  await expect(page.getByTestId("jor-error-banner")).toContainText("暂时打不开");
  // The first retry reports the error within the editor; the second gives up and returns to the
  // library, which repeats the reason.
  await press(page, "jor-save-retry");
  await expect(page.getByTestId("jor-editor")).toHaveCount(0);
  await expect(page.getByTestId("jor-library-notice")).toHaveText("暂时打不开");
  await page.reload();
  // Checked after a reload, so the half-written title must have been kept outside the page's
  // memory.
  await stored(page, "写到一半");
});

test("an engine that hangs is replaced by the retry, and the title is saved", async ({ page }) => {
  await page.clock.install();
  await openApp(page);
  await openMap(page);
  await press(page, "jor-add-child");
  await page.getByTestId("jor-node-input").fill("等到了");
  await stallEngine(page);
  // The first round runs into the hung engine and times out; the second, through the retry, has to
  // get past it.
  for (const button of ["jor-node-done", "jor-save-retry"]) {
    await press(page, button);
    // The clock may move on only once saving has begun. Moved earlier, the 15 seconds would pass
    // before there was a request to time out.
    await expect(page.getByRole("status", { name: "正在保存" })).toBeAttached();
    await page.clock.fastForward(15_000);
  }
  await expect(topic(page, "等到了")).toBeVisible();
  await leaveMap(page);
});

test("a dialog's own button replaces an engine that hangs", async ({ page }) => {
  await page.clock.install();
  await openApp(page);
  await openMap(page);
  await pressTopic(page, "目标");
  await chooseFromTopicMenu(page, "jor-node-paste-outline");
  await page.getByTestId("jor-outline-paste-input").fill("- 等到了");
  await stallEngine(page);
  // The same button is pressed twice: the first attempt times out, and the second must succeed
  // with no separate retry in between.
  for (let tries = 0; tries < 2; tries++) {
    await press(page, "jor-outline-paste-submit");
    await expect(page.getByText("正在生成…")).toBeVisible();
    await page.clock.fastForward(15_000);
  }
  await expect(topic(page, "等到了")).toBeAttached();
});

test("a speaker note outlives the process without the engine's help", async ({ page }) => {
  const note = page.getByTestId("jor-stage-private-note-input");
  await openApp(page);
  await inspectGoal(page);
  await press(page, "jor-inspector-tab-stage");
  // The engine stops answering before anything is typed, so the note has to reach the store
  // without it.
  await stallEngine(page);
  await note.fill("只给自己看");
  // Reloading sooner could cut off the write that this test depends on.
  await stored(page, "只给自己看");
  await page.reload();
  await openMap(page);
  await expect(page.getByTestId("jor-recovery-banner")).toContainText("只给自己看");
  await press(page, "jor-restore-draft");
  await expect(note).toHaveValue("只给自己看");
  await press(page, "jor-sheet-done");
  await expect(page.getByTestId("jor-editor-sheet")).toHaveCount(0);

  await reopenMap(page);
  // Once the note is saved properly, its recovery copy must not be offered again.
  await expect(page.getByTestId("jor-recovery-banner")).toHaveCount(0);
});

test("a half-typed link outlives the process, but not a cancelled sheet", async ({ page }) => {
  const address = page.getByTestId("jor-node-link-href");
  await openApp(page);
  // The order matters. The first pass saves the link, and the second, which cancels, still expects
  // exactly one: cancelling neither removes the saved link nor adds another.
  for (const leave of ["jor-sheet-done", "jor-sheet-cancel"]) {
    await inspectGoal(page);
    await address.fill("example.com/a");
    await stored(page, "example.com/a");
    await page.reload();
    await openMap(page);
    await expect(page.getByTestId("jor-recovery-banner")).toContainText("example.com/a");
    await press(page, "jor-restore-draft");
    await expect(address).toHaveValue("example.com/a");
    await press(page, leave);
    await expect(page.getByTestId("jor-editor-sheet")).toHaveCount(0);
    await expect(page.getByTestId("jor-recovery-banner")).toHaveCount(0);
    await expect(topic(page, "目标").getByText("example.com")).toHaveCount(1);
    await reopenMap(page);
    // Reopening shows that the draft was discarded for good and not merely hidden with the sheet.
    await expect(page.getByTestId("jor-recovery-banner")).toHaveCount(0);
    await leaveMap(page);
  }
});
