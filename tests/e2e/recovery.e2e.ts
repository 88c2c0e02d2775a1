import { expect, type Page, test } from "@playwright/test";
import {
  createMap,
  openApp,
  openMap,
  PHONE,
  press,
  pressTopic,
  reopenMap,
  topic,
} from "../support/app";

test.use({ viewport: PHONE });

/** Makes every write to the browser's store fail. Returns the function that makes room again. */
async function fillDisk(page: Page) {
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
  const makeRoom = await fillDisk(page);
  await press(page, "jor-capture-save");
  await expect(page.getByText("本机存储空间不足。")).toBeVisible();
  await page.getByTestId("jor-quick-capture-modal").getByText("关闭").click();
  await expect(page.getByTestId("jor-capture-save")).toHaveCount(0);

  await makeRoom();
  await press(page, "jor-home-save-retry");
  await expect(page.getByTestId("jor-home-save-error-banner")).toHaveCount(0);
  await page.reload();
  await openMap(page, "收件箱");
  await expect(topic(page, "别丢了我")).toBeVisible();
});

test("what is being typed outlives a reload of the engine's page", async ({ page }) => {
  await openApp(page);
  await createMap(page);
  await pressTopic(page, "中心主题");
  await press(page, "jor-add-child");
  await page.getByTestId("jor-node-input").fill("正在输入");
  await page.frames()[1]?.evaluate(() => location.reload());
  await expect(page.getByTestId("jor-save-retry")).toBeVisible();

  await press(page, "jor-save-retry");
  await expect(page.getByTestId("jor-save-retry")).toHaveCount(0);
  await press(page, "jor-node-done");
  await expect(page.getByTestId("jor-node-input")).toHaveCount(0);
  await reopenMap(page, "中心主题");
  await expect(topic(page, "正在输入")).toBeVisible();
});
