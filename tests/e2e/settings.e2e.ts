/*
 * Tests the settings dialog, mainly by carrying a library through backup and restore. One page is
 * furnished with a bit of everything, exported plain and encrypted, and restored into browser
 * contexts that start empty; the same checks then run on each copy. The picture's source, read
 * while furnishing, is handed along to prove that the image came through unchanged. Shorter tests
 * cover preferences and the announcement of a new release.
 */
import { readFile } from "node:fs/promises";
import { expect, type Page, test } from "@playwright/test";
import {
  chooseFromDocumentMenu,
  chooseFromTopicMenu,
  createMap,
  leaveMap,
  libraryEntry,
  openApp,
  openMap,
  press,
  pressTopic,
  SEED_TITLE,
  TABLET,
  topic,
} from "../support/app";
import { RELEASE } from "../support/updateManifest";

const PASSWORD = "十二个字符的口令-1234";
const notice = (page: Page) => page.getByTestId("jor-settings-notice");
const picture = (page: Page) => topic(page, "目标").locator("img");

const openSettings = (page: Page, tab: string) =>
  press(page, "jor-library-settings-btn", `jor-settings-tab-${tab}`);

async function closeSettings(page: Page) {
  await press(page, "jor-settings-modal-close");
  await expect(page.getByTestId("jor-settings-modal")).toHaveCount(0);
}

/** Gives the seed map a note, a picture, a second sheet, a collection and a method; adds a map. */
async function furnishLibrary(page: Page) {
  await openMap(page);
  await pressTopic(page, "目标");
  await chooseFromTopicMenu(page, "jor-properties");
  await page.getByTestId("jor-note-input").fill("备份里的备注");
  // The listener must be in place before the press that opens the file chooser.
  page.once("filechooser", (chooser) => chooser.setFiles("assets/icon.png"));
  await press(page, "jor-node-image-attach");
  // Closing the sheet before the preview appears could lose the picture.
  await expect(page.getByTestId("jor-image-preview-open")).toBeVisible();
  await press(page, "jor-sheet-done");
  const pictureSource = await picture(page).getAttribute("src");
  await chooseFromDocumentMenu(page, "jor-doc-harvest");
  await page.getByTestId("jor-harvest-title-input").fill("我的拆解");
  await press(page, "jor-harvest-confirm", "jor-header-sheets", "jor-create-sheet-btn");
  // Creating a sheet may leave the new one selected. Going back to the first keeps the goal topic,
  // with its note and picture, in view when the map is reopened.
  await press(page, "jor-sheet-select-sheet-1", "jor-sheets-layout-modal-close");
  await leaveMap(page);

  await page.getByRole("button", { name: `更多操作，${SEED_TITLE}`, exact: true }).click();
  await press(page, "jor-library-sheet-collection");
  await page.getByTestId("jor-collection-quick-input").fill("工作");
  await press(page, "jor-collection-quick-create");
  // With the seed map this makes the two maps that the backup notices count.
  await createMap(page);
  await leaveMap(page);
  return pictureSource;
}

async function downloadWith(page: Page, testId: string): Promise<string> {
  // The wait is set up together with the press, so that a quick download is not missed.
  const [download] = await Promise.all([page.waitForEvent("download"), press(page, testId)]);
  // Resolves once the download is complete. Playwright deletes the file when the page's context
  // closes, so that page must stay open while the backups are in use.
  return download.path();
}

async function restoreFile(page: Page, path: string) {
  await openApp(page);
  await openSettings(page, "storage");
  page.once("filechooser", (chooser) => chooser.setFiles(path));
  await press(page, "jor-settings-backup-restore");
}

async function decryptWith(page: Page, password: string) {
  await page.getByTestId("jor-settings-backup-decrypt-password").fill(password);
  await press(page, "jor-settings-backup-decrypt-submit");
}

async function expectFurnished(page: Page, pictureSource: string | null) {
  await press(page, "jor-start-more", "jor-quick-methods", "jor-methods-tab-personal");
  await expect(page.getByText("我的拆解", { exact: true })).toBeVisible();
  // Clears the open dialogs and makes sure that what follows is read from the store.
  await page.reload();
  await openMap(page);
  await expect(page.getByTestId(/^jor-sheet-pill-/)).toHaveCount(2);
  // Comparing to a boolean keeps a failure from printing two whole pictures as data URLs.
  expect((await picture(page).getAttribute("src")) === pictureSource).toBe(true);
  await press(page, "jor-node-note-chip-seed-1", "jor-note-tab-edit");
  await expect(page.getByTestId("jor-note-input")).toHaveValue("备份里的备注");
}

test.describe("backups", () => {
  test.use({ viewport: TABLET });

  test("a library moves to fresh devices, plain and encrypted", async ({ page, browser }) => {
    test.slow();
    await openApp(page);
    const pictureSource = await furnishLibrary(page);
    // The picture is embedded in its source, so its text can be compared between separate browser
    // contexts.
    expect(pictureSource).toMatch(/^data:image\/png/);
    await openSettings(page, "storage");
    const plain = await downloadWith(page, "jor-settings-backup-export");
    await expect(notice(page)).toContainText("含 2 份脑图、1 个素材与 1 个个人方法");

    await press(page, "jor-settings-backup-encrypted-toggle");
    await page.getByTestId("jor-settings-backup-export-password").fill(PASSWORD);
    // The password alone is not enough: export stays disabled until it has been repeated.
    await expect(page.getByTestId("jor-settings-backup-export-encrypted")).toBeDisabled();
    await page.getByTestId("jor-settings-backup-export-confirm").fill(PASSWORD);
    const encrypted = await downloadWith(page, "jor-settings-backup-export-encrypted");
    await expect(page.getByTestId("jor-settings-backup-encrypted-panel")).toHaveCount(0);

    // A page made directly from the browser gets a context of its own, hence an empty store like
    // that of a new device.
    const second = await browser.newPage();
    await restoreFile(second, plain);
    await expect(notice(second)).toContainText("已从备份恢复 2 份本机脑图");
    await closeSettings(second);
    await expect(libraryEntry(second, SEED_TITLE)).toContainText("工作");
    await expectFurnished(second, pictureSource);
    await second.close();

    const third = await browser.newPage();
    await restoreFile(third, encrypted);
    // A wrong password first: it must give an error and leave the prompt usable for the next
    // attempt.
    await decryptWith(third, "不是这个口令");
    await expect(third.getByRole("alert")).toHaveText("口令不正确或备份文件已损坏。");
    await decryptWith(third, PASSWORD);
    await expect(notice(third)).toContainText("已从网页端备份恢复 2 份脑图");
    await closeSettings(third);
    await expectFurnished(third, pictureSource);
    await third.close();

    // Handed over by another application, it asks for its password wherever the user is.
    await closeSettings(page);
    // The page cannot read the disk, so the test passes the file's text in and builds the drop
    // event there.
    await page.evaluate(
      (text) => {
        const dataTransfer = new DataTransfer();
        dataTransfer.items.add(new File([text], "备份.velmora-backup"));
        dispatchEvent(new DragEvent("drop", { dataTransfer }));
      },
      await readFile(encrypted, "utf8"),
    );
    await decryptWith(page, PASSWORD);
    // This library already holds both maps, so the restore keeps them and does not overwrite them.
    await expect(page.getByTestId("jor-library-notice")).toContainText("本机已保留 2 份较新脑图");
  });
});

test("preferences take effect at once", async ({ page }) => {
  await openApp(page);
  await openSettings(page, "general");
  const background = () =>
    page.getByTestId("jor-library").evaluate((view) => getComputedStyle(view).backgroundColor);
  const light = await background();
  await press(page, "jor-settings-theme-dark", "jor-settings-haptics-toggle");
  // Polled, because the new colour may take a moment to show.
  await expect.poll(background).not.toBe(light);
  // A single press has to turn this from on to off.
  await expect(page.getByTestId("jor-settings-haptics-toggle")).toContainText("已关闭");
});

test("a release that a check finds is announced in the library until it is dismissed", async ({
  page,
}) => {
  // Set before the app opens, so that even a check made at startup would get this answer. 30 ×
  // 2^20 bytes is what the dialog must show as 30.0 MB.
  await page.route("**/android/latest.json", (route) =>
    route.fulfill({ json: { ...RELEASE, versionName: "99.0.0", sizeBytes: 30 * 2 ** 20 } }),
  );
  await openApp(page);
  await openSettings(page, "about");
  await press(page, "jor-settings-check-update");
  await expect(page.getByTestId("jor-settings-update-download")).toHaveText("下载更新 v99.0.0");
  await closeSettings(page);

  await press(page, "jor-home-update-open");
  await expect(page.getByTestId("jor-update-modal")).toContainText("安装包约 30.0 MB");
  await press(page, "jor-update-dismiss-btn");
  await expect(page.getByTestId("jor-home-update-banner")).toHaveCount(0);
});
