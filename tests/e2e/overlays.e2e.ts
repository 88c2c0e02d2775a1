/*
 * Browser tests of how overlays (menu, sheet, dialog, stage) open, stack, move and close, run
 * against a dedicated test page. The page is opened afresh before each test; tests that need a
 * fake clock or reduced motion open it once more, because those must be in place before the page
 * loads. Most tests reach the form through one helper, which returns only once the panel has
 * stopped moving, so later positions and taps do not race the entrance.
 */
import { expect, type Page, test } from "@playwright/test";
import { openTestPage } from "../support/testPages";

/**
 * The exact match matters: by default a name also matches any longer name that contains it.
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

/** Waits until a panel has come to rest. */
const settled = (page: Page, testId: string) =>
  expect(page.getByTestId(testId)).toHaveCSS("transform", "matrix(1, 0, 0, 1, 0, 0)");

async function openForm(page: Page) {
  await page.getByTestId("jor-more").click();
  // Without this wait, a test could measure or tap the form while it is still sliding in.
  await settled(page, "form");
}

test.beforeEach(({ page }) => openTestPage(page, "overlays"));

test("back and Escape close the top one of stacked overlays, which alone is accessible", async ({
  page,
}) => {
  // Role locators skip what is hidden from accessibility, and the assertion below fails if two
  // elements match. So it also proves that the overlays underneath are not exposed.
  const accessible = page.getByRole("dialog");
  await press(page, "演示");
  await press(page, "下一幕");
  await press(page, "设置");
  await press(page, "更多");

  const byKey = () => page.keyboard.press("Escape");
  // Key order is the expected stacking order, topmost first; the loop relies on it. Escape and the
  // back button alternate, so both are tried on a stack with something beneath.
  const ways = { menu: byKey, form: () => page.goBack(), stage: byKey };
  for (const [top, close] of Object.entries(ways)) {
    await expect(accessible).toHaveAttribute("data-testid", top);
    await expect(page.getByRole("toolbar")).toHaveCount(0);
    await close();
    await expect(page.getByTestId(top)).toHaveCount(0);
  }
  // With the last overlay gone, the toolbars it hid from accessibility must be exposed again.
  await expect(page.getByRole("toolbar")).toHaveCount(2);
});

test("following a link within the page is not taken for the back button", async ({ page }) => {
  await openForm(page);
  // The promise resolves on the hashchange event, so the check below cannot run before the page
  // has been told of the navigation.
  await page.evaluate(
    () =>
      new Promise((done) => {
        addEventListener("hashchange", done);
        location.hash = "elsewhere";
      }),
  );
  await expect(page.getByRole("dialog")).toBeVisible();
  await page.goBack();
  await expect(page.getByTestId("form")).toHaveCount(0);
});

test("a sheet opened again while leaving turns round where it is, and keeps its state", async ({
  page,
}) => {
  await page.clock.install();
  // The page opened before the test still runs on real timers; only a load after the install gets
  // the fake clock from its start.
  await openTestPage(page, "overlays");
  await openForm(page);
  // One click must leave the switch off. The last assertion finds it off again, which shows that
  // closing and reopening did not reset it.
  await page.getByRole("switch").click();
  // A missing box yields NaN, which makes the greater-than and less-than checks below fail instead
  // of passing by accident.
  const top = async () => (await page.getByTestId("form").boundingBox())?.y ?? Number.NaN;
  const resting = await top();

  // Pausing needs a moment ahead of the page's clock, hence ten minutes from now. From here on
  // time moves only through runFor.
  await page.clock.pauseAt(Date.now() + 600_000);
  // A dispatched event skips the checks of a real click, which wants an element at rest with
  // nothing covering it. Here the sheet is deliberately caught in motion.
  await page.getByTestId("form-close").dispatchEvent("click");
  await page.clock.runFor(120);
  const leaving = await top();
  // y grows downwards, so a larger value means that the sheet is on its way out.
  expect(leaving).toBeGreaterThan(resting + 20);

  await page.getByTestId("jor-more").dispatchEvent("click");
  await page.clock.runFor(32);
  // After 32 ms the sheet must lie strictly between both points. Restarting from the bottom would
  // put it below where it was leaving, and snapping open would put it exactly at rest.
  expect(await top()).toBeLessThan(leaving);
  expect(await top()).toBeGreaterThan(resting);

  await page.clock.runFor(1000);
  expect(await top()).toBe(resting);
  await expect(page.getByRole("switch")).not.toBeChecked();
});

test("with reduced motion a sheet comes and goes while the clock stands still", async ({
  page,
}) => {
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.clock.install();
  await openTestPage(page, "overlays");
  // The button must exist before time stops, as the page may need timers to finish rendering.
  await page.getByTestId("jor-more").waitFor();
  await page.clock.pauseAt(Date.now() + 600_000);

  await page.getByTestId("jor-more").dispatchEvent("click");
  // No time passes in the page, so an entrance that depended on its timers would never get here.
  await settled(page, "form");
  await page.getByTestId("form-close").dispatchEvent("click");
  await expect(page.getByTestId("form")).toHaveCount(0);
});

test("a tap on any side of a dialog closes it, a tap inside does not", async ({ page }) => {
  await page.setViewportSize({ width: 1180, height: 820 });
  // One point each near the top, bottom, left and right edge of the 1180 by 820 viewport: y 816 is
  // 4 px from the bottom, x 1170 is 10 px from the right.
  for (const [x, y] of [
    [590, 4],
    [590, 816],
    [10, 400],
    [1170, 400],
  ] as const) {
    await openForm(page);
    await page.getByRole("heading").click();
    await expect(page.getByRole("dialog")).toBeVisible();
    await page.mouse.click(x, y);
    await expect(page.getByTestId("form")).toHaveCount(0);
  }
});

test("a field whose text is held outside its sheet keeps caret, composition and focus", async ({
  page,
}) => {
  await openForm(page);
  const field = page.getByRole("textbox", { name: "名称" });
  // The value traces the caret: "ad" with the caret before "d", then "bc" gives "abcd", the
  // composed character gives "abc你d", and "ef" gives "abc你efd". A caret thrown to the end after
  // any keystroke would change the order.
  await field.fill("ad");
  await field.press("ArrowLeft");
  await page.keyboard.type("bc");
  // Playwright's keyboard cannot compose text, so the input method is driven over the DevTools
  // protocol, which only Chromium offers.
  const ime = await page.context().newCDPSession(page);
  for (const text of ["n", "ni"]) {
    await ime.send("Input.imeSetComposition", {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  }
  // Inserting text ends the composition and replaces the pending "ni".
  await ime.send("Input.insertText", { text: "你" });
  await page.keyboard.type("ef");
  await expect(field).toHaveValue("abc你efd");

  await page.getByRole("switch").click();
  await expect(field).toBeFocused();
});

test("a control takes taps just outside its edge", async ({ page }) => {
  const box = await page.getByRole("button", { name: "演示", exact: true }).boundingBox();
  // Three pixels left of the button's box, so only an enlarged touch area can catch the click.
  await page.mouse.click((box?.x ?? 0) - 3, (box?.y ?? 0) + 19);
  await expect(page.getByTestId("stage")).toBeVisible();
});

test.describe("on a touch screen", () => {
  test.use({ hasTouch: true });

  test("a sheet tightens above the keyboard without being padded twice", async ({ page }) => {
    await openForm(page);
    await page.getByRole("textbox", { name: "名称" }).tap();
    // The smaller viewport plays the part of the on-screen keyboard.
    await page.setViewportSize({ width: 390, height: 440 });
    await expect(page.getByText("外观偏好与存储备份")).toHaveCount(0);
    // 4 + 436 = 440: the sheet reaches exactly to the bottom of the shrunken viewport. Making room
    // for the keyboard a second time would break this sum.
    expect(await page.getByTestId("form").boundingBox()).toMatchObject({ y: 4, height: 436 });
  });
});
