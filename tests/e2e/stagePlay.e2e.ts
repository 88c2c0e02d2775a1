/*
 * Plays the example talk on a phone-sized screen with touch. Each test opens it with
 * presentExample, presses controls by name through pressOnStage and checks the stage with retrying
 * expectations, which also hold back the next press until the screen has caught up. Together they
 * cover moving through steps and scenes, the order in which Escape closes layers, a detour to a
 * spare scene, and the rehearsal timer.
 */
import { expect, type Page, test } from "@playwright/test";
import { PHONE } from "../support/app";
import {
  EXAMPLE_TITLE,
  onStage,
  openStage,
  presentExample,
  pressOnStage,
  sceneBlocks,
} from "../support/stage";

test.use({ viewport: PHONE, hasTouch: true });

/**
 * Sends raw touch events over a CDP session, which Playwright offers for Chromium alone. The
 * finger starts at x 195 and passes 30, 70 and 100 percent of the travel, so -90 visits 168, 132
 * and 105. The end event lists no points because the finger has left the screen.
 */
async function swipe(page: Page, travel: number) {
  const device = await page.context().newCDPSession(page);
  const at = (share: number) => [{ x: 195 + travel * share, y: 600 }];
  await device.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: at(0) });
  for (const share of [0.3, 0.7, 1]) {
    await device.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: at(share) });
  }
  await device.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
}

test("the example is played by buttons, edges and swipes, and leads back to the map", async ({
  page,
}) => {
  await presentExample(page);
  const title = onStage(page, "scene-title");
  await expect(title).toHaveText(EXAMPLE_TITLE);
  await expect(onStage(page, "prev")).toBeDisabled();

  await pressOnStage(page, "next", "tap-next");
  await expect(title).toHaveText("写下想法");
  await expect(sceneBlocks(page)).toHaveCount(1);
  // The 40 pixel swipe is too short to count. If it did, the pair would move on two steps instead
  // of one.
  await swipe(page, -40);
  await swipe(page, -90);
  await expect(sceneBlocks(page)).toHaveCount(2);
  await pressOnStage(page, "next", "next");
  await expect(title).toHaveText("丰富内容");
  // Swiping right goes back and enters the earlier scene at its last step, not its first.
  await swipe(page, 90);
  await expect(onStage(page, "bottom-bar")).toContainText("第 3/3 步");

  await sceneBlocks(page).first().click();
  await expect(onStage(page, "close")).toHaveCount(0);
  await title.click();
  // Scene names count from zero and the counter from one, so scene-3 shows as 4.
  await pressOnStage(page, "outline-toggle", "scene-3", "toggle-notes");
  await expect(onStage(page, "counter")).toHaveText(/^4 \//);
  await expect(onStage(page, "play-notes-box")).toBeVisible();

  await pressOnStage(page, "locate-node");
  await expect(onStage(page, "modal")).toHaveCount(0);
  await openStage(page);
  await expect(onStage(page, "counter")).toHaveText(/^1 \//);
});

test("Escape closes the open sheet, and only then the stage", async ({ page }) => {
  await presentExample(page);
  await pressOnStage(page, "outline-toggle");
  await expect(onStage(page, "outline-drawer")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(onStage(page, "outline-drawer")).toHaveCount(0);
  await expect(onStage(page, "counter")).toBeVisible();
  await page.keyboard.press("Escape");
  await expect(onStage(page, "modal")).toHaveCount(0);
});

test("a spare scene is a detour that ends where it began", async ({ page }) => {
  await presentExample(page);
  // The scenes of a deleted route become spare ones.
  await pressOnStage(page, "mode-studio", "new-route-toggle");
  await onStage(page, "new-route-input").fill("问答");
  await pressOnStage(
    page,
    "create-route-confirm",
    "add-blank-scene",
    "delete-route-btn",
    "confirm-ok",
  );
  await pressOnStage(page, "studio-scene-tab-2", "mode-play", "next", "overview-toggle");

  await onStage(page, "overview-sheet").getByText("备选分镜", { exact: true }).first().click();
  await expect(onStage(page, "counter")).toHaveText("补充幕 · 1");
  await pressOnStage(page, "exit-detour");
  // The counter and the step label are separate elements, so their texts meet without a space.
  await expect(onStage(page, "bottom-bar")).toContainText(/3 \/ \d+第 2\/3 步/);
});

test("the rehearsal runs against the route's target, and rests in the studio", async ({ page }) => {
  // The fake clock must be in place before the app loads, or the timer would run on real time.
  await page.clock.install();
  await presentExample(page);
  await pressOnStage(page, "mode-studio", "rename-route-toggle");
  await onStage(page, "rename-route-minutes").fill("3.5 分钟");
  await pressOnStage(page, "rename-route-save", "mode-play");
  const timer = onStage(page, "rehearsal-timer");
  await expect(timer).toHaveText("00:00/3:00");

  await timer.click();
  await page.clock.runFor(2000);
  // A visit to the studio stops the timer but keeps the elapsed time until the reset.
  await pressOnStage(page, "mode-studio", "mode-play");
  await expect(timer).toHaveAccessibleName("开始彩排计时");
  await expect(timer).not.toHaveText("00:00/3:00");
  await pressOnStage(page, "rehearsal-reset");
  await expect(timer).toHaveText("00:00/3:00");
});
