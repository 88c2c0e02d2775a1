import { readFileSync } from "node:fs";
import { expect, test } from "@playwright/test";
import { openEnginePage } from "../support/enginePage";

test("the engine page announces itself, answers each request once and loads nothing", async ({
  page,
}) => {
  const engine = await openEnginePage(page);

  const refusals = await Promise.all([
    engine.requestUnchecked("noSuchAction", {}),
    engine.requestUnchecked("constructor", {}),
    engine.requestUnchecked("setTitle", null),
    engine.requestUnchecked(7, "</script>"),
  ]);
  for (const refusal of refusals) {
    expect(refusal).toMatchObject({ ok: false, message: expect.stringMatching(/\p{sc=Han}/u) });
  }
  await engine.requestUnchecked("noSuchAction", {});

  const [announcement, ...replies] = engine.messages;
  expect(announcement).toEqual({ event: "ready", version: 1 });
  expect(replies.map(({ id }) => id).sort()).toEqual(["0:1", "0:2", "0:3", "0:4", "0:5"]);
  expect(engine.disturbances).toEqual([]);
});

test.describe("a web view that is too old", () => {
  test.use({ userAgent: "Mozilla/5.0 (Linux; Android 9; wv) Chrome/74.0.3729.136 Mobile" });

  for (const [fault, script] of [
    ["cannot parse the page", '"use strict";?'],
    ["cannot start the engine", '"use strict";delete window.DecompressionStream;'],
  ] as const) {
    test(`and ${fault} says so`, async ({ page }) => {
      const host = "window.ReactNativeWebView = { postMessage: (text) => (document.title = text) }";
      const html = readFileSync("dist/engine.html", "utf8").replace('"use strict";', script);
      await page.setContent(`<script>${host}</script>${html}`);
      await page.evaluate("window.nativeEngineAnnounceReady?.()");
      await expect(page).toHaveTitle(/"error".*WebView 版本过低.*原数据已保留/);
    });
  }
});
