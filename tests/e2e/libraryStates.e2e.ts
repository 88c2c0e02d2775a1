import { expect, type Page, test } from "@playwright/test";
import { press } from "../support/app";
import { openTestPage } from "../support/testPages";

const calls = (page: Page) => page.evaluate(() => window.libraryCalls);

test("a full library draws only the rows near the window, and scrolls to its end", async ({
  page,
}) => {
  await openTestPage(page, "library", "full");
  await expect(page.getByTestId("jor-home-storage-banner")).toContainText("120/120");
  const last = page.getByTestId("jor-document-doc-119");
  await expect(last).toHaveCount(0);

  const list = page.getByTestId("jor-library-list");
  await expect(async () => {
    await list.evaluate((scroller) => scroller.scrollBy(0, scroller.scrollHeight));
    await expect(last).toBeInViewport({ ratio: 1, timeout: 200 });
  }).toPass({ intervals: [0] });
  await expect(page.getByTestId("jor-document-doc-30")).toHaveCount(0);
  await last.click();
  expect(await calls(page)).toEqual([["openDocument", "doc-119"]]);
});

test("signed in, the library tells of trouble and downloads a cloud-only map", async ({ page }) => {
  await openTestPage(page, "library", "troubled");
  await expect(page.getByText("凭证已过期 · 7 份脑图")).toBeVisible();
  await expect(page.getByTestId("jor-library-account-btn")).toHaveAccessibleName(
    "云端账户 lin@example.com，需重新登录",
  );
  await expect(page.getByTestId("jor-home-auth-banner")).toBeVisible();
  await expect(page.getByTestId("jor-home-sync-error-banner")).toHaveCount(0);
  await expect(page.getByTestId("jor-home-ai-banner")).toContainText("1 个 AI 起草任务进行中");

  await page.getByTestId("jor-library-search").fill("云端");
  await expect(page.getByTestId("jor-home-auth-banner")).toHaveCount(0);
  await expect(page.getByText("另有 1 份仅在云端脑图仅匹配标题")).toBeVisible();
  await press(page, "jor-document-remote");
  expect(await calls(page)).toEqual([["pullCloudDocument", "remote", true]]);
});

test("a capture empties only the fields that still hold what was sent", async ({ page }) => {
  await openTestPage(page, "library");
  await press(page, "jor-quick-capture");
  const title = page.getByTestId("jor-capture-title-input");
  const note = page.getByTestId("jor-capture-note-input");
  await title.fill(" 第一个想法 ");
  await note.fill("出处");
  await press(page, "jor-capture-save");
  await title.fill("第二个想");
  await page.evaluate(() => window.finishCapture());

  await expect(note).toHaveValue("");
  await expect(title).toHaveValue("第二个想");
  expect(await calls(page)).toEqual([["quickCapture", "第一个想法", "出处", false]]);
});

test("the import sheet keeps refused input, and a dismissed report closes the map", async ({
  page,
}) => {
  await openTestPage(page, "library");
  await press(page, "jor-empty-import");
  await press(page, "jor-import-tab-url");
  await page.getByTestId("jor-import-url-input").fill(" https://a.example/x ");
  await press(page, "jor-import-submit");
  await expect(page.getByRole("alert")).toHaveText("下载到的文件内容为空。");
  await expect(page.getByTestId("jor-import-url-input")).toHaveValue(" https://a.example/x ");

  await press(page, "jor-import-tab-text");
  await expect(page.getByRole("alert")).toHaveCount(0);
  await page.getByTestId("jor-import-filename").fill(" ");
  await press(page, "jor-import-md-mode-list");
  for (const wayOut of ["jor-import-confirm-open", "jor-import-modal-close"]) {
    await page.getByTestId("jor-import-text-input").fill("- 甲");
    await press(page, "jor-import-submit");
    await expect(page.getByTestId("jor-import-report-card")).toContainText("· 表格已转为备注");
    await press(page, wayOut);
    await press(page, "jor-empty-import");
    await expect(page.getByTestId("jor-import-text-input")).toHaveValue("");
  }

  const imported = ["importFromText", "- 甲", "imported.md", "list"];
  expect(await calls(page)).toEqual([
    ["importFromUrl", "https://a.example/x"],
    imported,
    imported,
    ["closeDocument"],
  ]);
});

test("resizing through the three layouts keeps the open sheet, its text and the query", async ({
  page,
}) => {
  await openTestPage(page, "library", "signedIn");
  await page.getByTestId("jor-library-search").fill("周会");
  await press(page, "jor-library-more-doc-3");
  await press(page, "jor-library-sheet-rename");
  const field = page.getByTestId("jor-library-rename-input");
  await field.fill("改了一半");
  const mounted = await field.elementHandle();

  for (const width of [820, 1180, 360]) {
    await page.setViewportSize({ width, height: 820 });
    await expect(page.getByTestId("jor-sidebar-collapse")).toHaveCount(width >= 900 ? 1 : 0);
    await expect(field).toHaveValue("改了一半");
    await expect(field).toBeFocused();
    await expect(page.getByTestId("jor-library-search")).toHaveValue("周会");
  }
  expect(await mounted?.evaluate((input) => input.isConnected)).toBe(true);
});

test("purging takes two taps on the same row, with nothing in between", async ({ page }) => {
  await openTestPage(page, "library", "trash");
  const both = page.getByTestId("jor-trash-item-both");
  await press(page, "jor-trash-purge-owed");
  await expect(page.getByTestId("jor-trash-item-owed")).toContainText("同时从本机与云端");
  await press(page, "jor-trash-purge-here", "jor-trash-purge-both");
  await expect(both).toContainText("再次点击将同时从本机与云端回收站永久清除，无法恢复。");
  await press(page, "jor-trash-restore-here");
  await expect(page.getByRole("alert")).toHaveText("无法连接云服务");
  await press(page, "jor-trash-purge-both");
  expect(await calls(page)).toEqual([["restoreTrashDocument", "here"]]);

  await press(page, "jor-trash-purge-both");
  expect((await calls(page)).slice(1)).toEqual([["purgeTrashDocument", "both"]]);
});
