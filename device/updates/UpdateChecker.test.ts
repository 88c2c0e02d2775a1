/*
 * Runs UpdateChecker against a real HTTP server on loopback, with a clock and a URL opener that
 * the tests control. Each launch builds a new checker, while the key-value store survives between
 * launches, which is how a restart of the app is imitated. The tests then read the snapshot, the
 * request count and the opened addresses to tell what the checker did. Both platform fakes are
 * reset before each test, so no stored state leaks into the next one.
 */
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { resetFileBridge } from "@/tests/support/platform/fileBridge";
import { keyValueStore } from "@/tests/support/platform/keyValueStore";
import { RELEASE } from "@/tests/support/updateManifest";
import { isBannerVisible, UpdateChecker, type UpdateCheckerOptions } from "./UpdateChecker";

const HOUR = 3_600_000;

beforeEach(() => {
  keyValueStore.reset();
  resetFileBridge();
});

/** A download site on loopback, and a device that can be started against it again and again. */
async function releaseSite() {
  const site = {
    // Replaceable during a test, because the server looks it up anew for each request.
    answer: (response: ServerResponse): unknown => response.end(JSON.stringify(RELEASE)),
    requests: 0,
    time: 100 * HOUR,
    opened: [] as string[],
    async launch(options?: Partial<UpdateCheckerOptions>) {
      const checker = new UpdateChecker({
        manifestUrl: `http://127.0.0.1:${port}/android/latest.json`,
        timeoutMs: 50_000,
        // Reads the clock at each call, so moving site.time also affects checkers that are already
        // running.
        now: () => site.time,
        openUrl: async (url) => void site.opened.push(url),
        ...options,
      });
      await checker.start();
      return checker;
    },
  };
  // Port 0 lets the system pick a free one, which is known only after the server is listening.
  // launch uses `port` from the closure, so it must not be called before this function has
  // returned.
  const server = createServer((_, response) => {
    site.requests++;
    site.answer(response);
  }).listen(0, "127.0.0.1");
  // Closing the connections as well ends the response that a test leaves unfinished on purpose.
  onTestFinished(() => server.close().closeAllConnections());
  await once(server, "listening");
  const address = server.address();
  const port = typeof address === "object" && address?.port;
  return site;
}

test("a release is announced, checked for twice a day, and stays dismissed until asked for", async () => {
  const site = await releaseSite();
  const first = await site.launch();
  expect(isBannerVisible(first.snapshot)).toBe(true);
  await first.openDownload();
  await first.openReleasePage();
  expect(site.opened).toEqual([RELEASE.apkUrl, "https://www.velmora.example/releases/"]);
  await first.dismissBanner();

  // The first check was stored at hour 100. One millisecond short of hour 112 a launch stays idle
  // and sends nothing; at exactly hour 112 the next one checks again.
  site.time += 12 * HOUR - 1;
  expect((await site.launch()).snapshot.phase).toBe("idle");
  site.time += 1;
  const later = await site.launch();
  expect([later.snapshot.phase, isBannerVisible(later.snapshot)]).toEqual(["available", false]);

  // Two calls at once share one request, so the total is 3: the first launch, the launch at hour
  // 112 and this pair. Being manual, the check also lifts the dismissal.
  await Promise.all([later.checkForUpdates(), later.checkForUpdates()]);
  expect([site.requests, isBannerVisible(later.snapshot)]).toEqual([3, true]);
});

test.each<[string, (response: ServerResponse) => unknown, number?]>([
  [
    "a download on a foreign host",
    (r) => r.end(JSON.stringify({ ...RELEASE, apkUrl: "https://evil.example/a.apk" })),
  ],
  ["an error status", (r) => r.writeHead(503).end(JSON.stringify(RELEASE))],
  ["a body that is no JSON", (r) => r.end("<html>")],
  ["a body that never ends", (r) => r.write("{"), 20],
])("%s fails the check: silently, unless the user asked", async (_, answer, timeoutMs = 50_000) => {
  // The automatic check at launch meets the same bad answer as the manual one after it, so both
  // reactions are seen with one checker.
  const site = await releaseSite();
  site.answer = answer;
  // Only the unfinished body needs the short deadline of 20 ms; the other cases fail on their
  // answer long before 50 seconds.
  const checker = await site.launch({ timeoutMs });
  expect(checker.snapshot).toMatchObject({ phase: "idle", errorMessage: null });
  await checker.checkForUpdates();
  expect(checker.snapshot).toMatchObject({
    phase: "error",
    available: null,
    message: "检查更新未完成",
  });
  // A failed check stores nothing, so it doesn't start the waiting time for the next automatic
  // one.
  expect(keyValueStore.writtenKeys()).toEqual([]);
});

test("a build without a manifest's address never checks", async () => {
  const site = await releaseSite();
  const checker = await site.launch({ manifestUrl: "" });
  await checker.checkForUpdates();
  expect(checker.snapshot).toMatchObject({ supported: false, phase: "idle" });
});

test("without an installed version it checks only when asked, and compares names", async () => {
  // An empty bridge reports no installed version, so the version code stays null and the automatic
  // check is off by default.
  resetFileBridge({});
  const site = await releaseSite();
  // The name "v1.2" is read as 1.2.0, the same as the offered release, so the comparison by name
  // finds nothing newer.
  const checker = await site.launch({
    initialVersionName: "v1.2",
    openUrl: () => Promise.reject(new Error()),
  });
  expect(site.requests).toBe(0);
  await checker.checkForUpdates();
  expect(checker.snapshot.message).toBe("当前已是最新版本 (v1.2)");
  expect(await checker.openDownload()).toEqual({
    ok: false,
    message: "无法打开系统浏览器，请手动访问 www.velmora.example/releases/ 下载新版安装包。",
  });
});
