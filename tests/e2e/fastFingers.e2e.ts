/*
 * Sends keys, input method text and taps faster than the app can answer, then checks that words
 * reach the right topic once and that taps hit what was aimed at. Each test starts in the open map
 * with 目标 pressed. Many of them stall the engine, type on while its answer is outstanding, and
 * then either resume it or make it fail. After a resume the text must be in the topics; after a
 * failure it must be offered in the recovery banner.
 */
import { expect, type Page, test } from "@playwright/test";
import { ofSeed, openApp, openMap, press, pressTopic, reopenMap, topic } from "../support/app";
import { failEngine, heldActions, stallEngine } from "../support/engineFaults";
import { centerOf, fingersOn } from "../support/touch";

const input = (page: Page) => page.getByTestId("jor-node-input");

test.beforeEach(async ({ page }) => {
  await openApp(page);
  await openMap(page);
  await pressTopic(page, "目标");
});

async function inputMethod(page: Page) {
  const session = await page.context().newCDPSession(page);
  return {
    // Drives the composition through the browser's debugging protocol. A new compose replaces the
    // text still being composed, while commit puts in final text, as when "ni" becomes 你. The
    // caret is kept at the end of the composition.
    compose: (text: string) =>
      session.send("Input.imeSetComposition", {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      }),
    commit: (text: string) => session.send("Input.insertText", { text }),
  };
}

/** Asks for the next topic while a title is being typed, from an engine that does not answer yet. */
async function askForNextTopic(page: Page, button: string) {
  await page.keyboard.press("F2");
  await expect(input(page)).toBeFocused();
  await page.keyboard.insertText("愿景");
  // The stall starts after the title is typed and before the button is pressed, so the request for
  // the new topic is what gets held. Callers must call the returned function or make the engine
  // fail.
  const resume = await stallEngine(page);
  await press(page, button);
  return resume;
}

for (const view of ["map", "outline"]) {
  test(`words and a composition that are ahead of the new topic reach it once: ${view}`, async ({
    page,
  }) => {
    if (view === "outline") await press(page, "jor-view-outline");
    const ime = await inputMethod(page);
    const resume = await askForNextTopic(page, "jor-keyboard-add-sibling");
    await ime.compose("ni");
    await ime.commit("你");
    await page.keyboard.type("2");
    await ime.compose("ha");
    await resume();
    // "ni" was replaced by 你, then 2 was typed and "ha" is still being composed. The composition
    // has to survive the move into the new field, since the next steps turn "ha" into "hao" and
    // then 好.
    await expect(input(page)).toHaveValue("你2ha");
    await ime.compose("hao");
    await ime.commit("好");
    await expect(input(page)).toBeFocused();
    await ime.commit("呀");
    await expect(input(page)).toHaveValue("你2好呀");

    await press(page, "jor-node-done");
    // Reopening shows that the titles were kept in the map and not just in the input.
    await reopenMap(page);
    for (const title of ["愿景", "你2好呀"]) await expect(topic(page, title)).toBeVisible();
  });
}

test("a hand-over in the middle of a composition starts the next title afresh", async ({
  page,
}) => {
  const ime = await inputMethod(page);
  const resume = await askForNextTopic(page, "jor-keyboard-add-child");
  await ime.compose("ok");
  await resume();
  await expect(input(page)).toHaveValue("ok");
  await press(page, "jor-keyboard-add-sibling");
  // The commit comes without a new composition. If the old one were still attached to the field,
  // "ok" would turn up in the second title or be missing from the first.
  await ime.commit("下一个");
  await expect(input(page)).toBeFocused();
  await expect(input(page)).toHaveValue("下一个");
  await expect(topic(page, "ok")).toBeVisible();
});

async function typeBehindHeldKeys(page: Page) {
  const ime = await inputMethod(page);
  await page.keyboard.press("F2");
  await expect(input(page)).toBeFocused();
  await ime.commit("愿景");
  const resume = await stallEngine(page);
  // Once the engine resumes, these keys must act in the order typed. Escape and Enter finish 愿景
  // and open a topic for 第一; Escape and F2 reopen it, and 改名 replaces its title; 2 is added, and
  // Escape and Tab open a third topic, where "ha" is left in composition.
  for (const key of ["Escape", "Enter"]) await page.keyboard.press(key);
  await ime.commit("第一");
  for (const key of ["Escape", "F2"]) await page.keyboard.press(key);
  await ime.commit("改名");
  for (const key of ["2", "Escape", "Tab"]) await page.keyboard.press(key);
  await ime.compose("ha");
  return { ime, resume };
}

test("an input method's text keeps its place among keys that are held", async ({ page }) => {
  const { ime, resume } = await typeBehindHeldKeys(page);
  await resume();
  await expect(input(page)).toHaveValue("ha");
  await ime.commit("好");
  await expect(input(page)).toBeFocused();
  await press(page, "jor-node-done");
  await reopenMap(page);
  for (const title of ["愿景", "改名2", "好"]) await expect(topic(page, title)).toBeAttached();
  await expect(page.getByTestId("jor-recovery-banner")).toHaveCount(0);
});

test("text behind held keys is offered when the step before them fails", async ({ page }) => {
  await typeBehindHeldKeys(page);
  await failEngine(page);
  // The held text is joined in the order it was typed: 第一, 改名, 2 and "ha". The input goes back to
  // 愿景, the title whose step failed.
  await expect(page.getByTestId("jor-recovery-banner")).toContainText("第一改名2ha");
  await expect(input(page)).toHaveValue("愿景");
});

test("what was typed for a topic that did not come is offered", async ({ page }) => {
  await askForNextTopic(page, "jor-keyboard-add-child");
  await page.keyboard.insertText("别丢");
  await failEngine(page);
  await expect(page.getByTestId("jor-recovery-banner")).toContainText("别丢");
  // Restoring puts the offered words into an input again, and finishing then creates the topic
  // that did not come the first time.
  await press(page, "jor-restore-draft");
  await expect(input(page)).toHaveValue("别丢");
  await press(page, "jor-node-done");
  for (const title of ["愿景", "别丢"]) await expect(topic(page, title)).toBeVisible();
});

test("a destructive row takes no touches for the length of a double tap", async ({ page }) => {
  await page.clock.install();
  // With the clock paused, the row's waiting time passes only through runFor. The row must
  // therefore still ignore touches after exactly 290 ms, however slow the test machine is.
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.getByTestId("jor-node-more").click({ force: true });
  const row = page.getByTestId("jor-delete-node");
  await expect(row).toHaveCSS("pointer-events", "none");
  await page.clock.runFor(290);
  await expect(row).toHaveCSS("pointer-events", "none");
  await page.clock.resume();
  // This click waits until the row accepts pointer events, so the test needs no exact end for the
  // delay.
  await row.click();
  await expect(topic(page, "目标")).toHaveCount(0);
});

test("the second of two taps on a row finds it where the first did", async ({ page }) => {
  await press(page, "jor-view-outline");
  await page.keyboard.press("Control+f");
  await expect(page.getByTestId("jor-doc-find-input")).toBeFocused();
  // The place is measured once, while the find field has the focus, and used for both taps. If the
  // first tap moved the rows, the second would open another topic's title.
  const { x, y } = await centerOf(topic(page, "目标"));
  for (const _ of ["first", "second"]) {
    await page.mouse.click(x, y);
    await expect(input(page)).toHaveValue("目标");
    await expect(input(page)).toBeFocused();
  }
});

test("a map tapped while the last one is still being closed opens", async ({ page }) => {
  const resume = await stallEngine(page);
  await press(page, "jor-back");
  // Waiting until the close is really held makes sure that the next tap arrives during closing and
  // not before it.
  await expect.poll(() => heldActions(page)).toEqual(["close"]);
  await press(page, ofSeed("document"));
  await resume();
  await expect(topic(page, "目标")).toBeVisible();
});

test("bars that return before they have left still take touches", async ({ page }) => {
  for (const key of ["F2", "Escape"]) await page.keyboard.press(key);
  await expect(input(page)).toHaveCount(0);
  await press(page, "jor-add-child");
  await expect(input(page)).toBeFocused();
  // F2 follows Escape with no wait in between, so the bar is called back while it may still be on
  // its way out. The press below fails if it stays deaf to touches.
  for (const key of ["Escape", "F2"]) await page.keyboard.press(key);
  await press(page, "jor-keyboard-add-sibling");
});

test.describe("on a touch screen", () => {
  test.use({ hasTouch: true });

  test("a button answers a tap that follows a quick pan of the map", async ({ page }) => {
    const fingers = await fingersOn(page);
    await fingers.press({ x: 60, y: 600 });
    await fingers.slide([{ x: 175, y: 400 }]);
    await fingers.lift();
    await page.getByTestId("jor-add-child").tap();
    await expect(input(page)).toBeFocused();
  });

  test("a page too busy to hear of two taps in time still tells them apart", async ({ page }) => {
    const fingers = await fingersOn(page);
    const button = await centerOf(page.getByTestId("jor-view-outline"));
    const places = [button, await centerOf(topic(page, "计划"))];
    await page.evaluate(() => {
      // The timer lets evaluate return before the page blocks itself for 300 ms. Without it the
      // touches would be sent only after the busy time had ended.
      setTimeout(() => {
        for (const end = Date.now() + 300; Date.now() < end; );
      });
    });
    // The touches go out in order, press and lift for the button and then for the topic, without
    // waiting for replies. The page hears of both taps late and close together, and must not take
    // them for one double tap.
    await Promise.all(places.flatMap((place) => [fingers.press(place), fingers.lift()]));
    await expect(page.getByTestId("jor-outline")).toBeVisible();
  });
});
