/*
 * Checks what the engine page tells its host: one ready message, one reply to each request, and a
 * readable explanation when the web view cannot run it. The first test goes through
 * openEnginePage. The others load dist/engine.html, which must already be built, with a stubbed
 * host and a fault put into its script.
 */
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
  // Four requests run at once and one follows, which gives five ids. They are sorted because the
  // order of the replies is not part of the check.
  expect(replies.map(({ id }) => id).sort()).toEqual(["0:1", "0:2", "0:3", "0:4", "0:5"]);
  expect(engine.disturbances).toEqual([]);
});

const OLD = "Mozilla/5.0 (Linux; Android 9; wv) Chrome/74.0.3729.136 Mobile";
const NEW = "Mozilla/5.0 (Linux; Android 16; wv) Chrome/140.0.7000.0 Mobile";

for (const [webView, userAgent, fault, message] of [
  ["an old web view that cannot parse the page", OLD, "?", /WebView 版本过低/],
  ["an old one that cannot unpack", OLD, "delete window.DecompressionStream;", /WebView 版本过低/],
  ["one without WebAssembly", NEW, "delete window.WebAssembly;", /停用 WebView 的 WebAssembly/],
] as const) {
  test.describe(webView, () => {
    test.use({ userAgent });
    test("says what is wrong", async ({ page }) => {
      const host = "window.ReactNativeWebView = { postMessage: (text) => (document.title = text) }";
      const strict = '"use strict";';
      // The fault goes in right after the first strict directive. A lone "?" is a syntax error
      // there, so that script never runs, while the delete statements remove a feature before the
      // code behind them looks for it.
      const html = readFileSync("dist/engine.html", "utf8").replace(strict, strict + fault);
      await page.setContent(`<script>${host}</script>${html}`);
      await page.evaluate("window.nativeEngineAnnounceReady?.()");
      await expect(page).toHaveTitle(message);
      await expect(page).toHaveTitle(/"error".*原数据已保留/);
    });
  });
}
