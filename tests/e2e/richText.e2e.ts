/*
 * Exercises the display of formatted notes and the entry of text through an input method, on a
 * test page opened before each test. The display tests compare what is drawn, ticked or opened
 * with the sample note. The composition tests send DevTools protocol messages to Chromium and then
 * save at an awkward moment, expecting the text to arrive exactly once.
 */
import { expect, type Page, test } from "@playwright/test";
import { SAMPLE_NOTE } from "../pages/sampleNote";
import { openTestPage } from "../support/testPages";

test.beforeEach(({ page }) => openTestPage(page, "richText"));

test("formulas are drawn, a broken one shows its source, and nothing overflows", async ({
  page,
}) => {
  // Looking for a path inside the image proves that the formula was really drawn and not just
  // labelled.
  await expect(page.getByRole("img", { name: "f(x)=" }).locator("path").first()).toBeVisible();
  // The unclosed brace makes this formula invalid, so its source must stand in for it.
  await expect(page.getByText("\\frac{1}{", { exact: true })).toBeVisible();
  await expect(page.getByText("重点：", { exact: true })).toHaveCSS("font-weight", "700");
  const heading = await page.getByRole("heading", { name: "一级标题" }).boundingBox();
  // 390 less 32 is 358: the heading fills the column exactly, so no wide content has stretched it.
  expect(heading?.width).toBe(390 - 32);
});

test("ticking a task changes exactly its line", async ({ page }) => {
  const box = page.getByRole("checkbox").nth(2);
  await box.click();
  await expect(box).toBeChecked();
  // Comparing the whole source catches any stray change. A replace with a string pattern alters
  // only the first match, which gives exactly one ticked line.
  expect(await page.getByTestId("source").textContent()).toBe(
    SAMPLE_NOTE.replace("[ ] 访谈", "[x] 访谈"),
  );
});

test("only web links open, and no image is read from the device", async ({ page, context }) => {
  // Given a list, the assertion also fixes the number of links at one.
  await expect(page.getByRole("link")).toHaveText(["官网"]);
  await expect(page.getByText("[图片: 私有文件]")).toBeVisible();
  await expect(page.locator("img")).toHaveAttribute("alt", "色块");

  // Answered on the context, so the rule also covers the new tab and nothing goes out to the
  // network.
  await context.route("https://example.com/**", (route) => route.fulfill({ body: "" }));
  // Waiting starts before the click; otherwise the new tab could open unnoticed.
  const [opened] = await Promise.all([
    context.waitForEvent("page"),
    page.getByRole("link").click(),
  ]);
  await expect(opened).toHaveURL("https://example.com/a");
});

async function compose(page: Page, steps: string[]) {
  const input = await page.context().newCDPSession(page);
  await page.getByTestId("title").focus();
  for (const text of steps) {
    await input.send("Input.imeSetComposition", {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
    // Each stage must show in the field before the next one is sent. The last is left uncommitted
    // for the caller to deal with.
    await expect(page.getByTestId("title")).toHaveValue(text);
  }
  return input;
}

const STEPS = ["j", "ji", "jihua", "计hua", "计划"];

// A real click moves the focus, which ends the composition; a dispatched one leaves the field
// focused and the composition pending. Saving must cope with both.
for (const [how, confirm] of Object.entries({
  "a click that takes the focus": (page: Page) => page.getByTestId("save").click(),
  "a press that leaves the focus": (page: Page) => page.getByTestId("save").dispatchEvent("click"),
})) {
  test(`text still being composed arrives whole, once, after ${how}`, async ({ page }) => {
    await compose(page, STEPS);
    await confirm(page);
    await expect(page.getByTestId("saved")).toHaveText("计划");
    await expect(page.getByTestId("title")).toHaveValue("计划");
  });
}

test("a chosen candidate replaces its spelling, and return saves it", async ({ page }) => {
  const input = await compose(page, ["j", "jihua"]);
  // This commits the candidate in place of the pending "jihua", so Enter then acts on finished
  // text.
  await input.send("Input.insertText", { text: "计划" });
  await page.keyboard.press("Enter");
  await expect(page.getByTestId("saved")).toHaveText("计划");
});
