// The production build in Chromium, with a stopwatch that runs inside the page.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "@playwright/test";
import type { DocumentNode, DocumentRecord } from "@velmora/format";
import { chromiumLaunchOptions } from "../../scripts/chromium.mts";
import { PHONE } from "../support/app";
import { recordOf, storeRecords } from "../support/storedMap";

const PORT = process.env.E2E_PORT ?? "8392";
export const ADDRESS = `http://localhost:${PORT}`;
/** The browser goes on starting after it has shown a page, and that work is not ours. */
const BROWSER_SETTLING_MS = 1000;
/** A map is closed once its screen has had time to slide out, which nothing on screen tells. */
const CLOSING_MS = 600;

/** Resolves with the time at which the page has painted a state in which the condition holds. */
const PAINTED_WHEN = `window.paintedWhen = (holds) => new Promise((resolve, reject) => {
  const deadline = performance.now() + 60000;
  const check = () => {
    if (performance.now() > deadline) return reject(new Error("Never painted: " + holds));
    if (!holds()) return requestAnimationFrame(check);
    // A task posted from an animation frame runs once that frame has been painted.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(performance.now());
    port2.postMessage(null);
  };
  requestAnimationFrame(check);
});
window.byId = (id) => document.querySelector('[data-testid="' + id + '"]');
window.allByPrefix = (id) => document.querySelectorAll('[data-testid^="' + id + '"]');
window.topicsOnScreen = () => [...allByPrefix("jor-node-n")].filter((topic) => {
  const { left, top, right, bottom } = topic.getBoundingClientRect();
  return right > 0 && left < innerWidth && bottom > 0 && top < innerHeight;
});
window.isEnabled = (id) => byId(id) !== null && byId(id).ariaDisabled !== "true";`;

export const LIBRARY_IS_USABLE = `isEnabled("jor-new") && !byId("jor-editor")`;

/** Serves the build for as long as the work runs. */
export async function withServer<T>(work: () => Promise<T>): Promise<T> {
  const server = spawn(process.execPath, ["scripts/serve.mts"], { env: { ...process.env, PORT } });
  try {
    await once(server.stdout, "data");
    return await work();
  } finally {
    server.kill();
    await once(server, "exit");
  }
}

/** Topics "n0", "n1" and so on, with six children to a parent. */
function benchTopics(count: number): DocumentNode[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `n${index}`,
    parentId: index === 0 ? undefined : `n${Math.floor((index - 1) / 6)}`,
    title: `第 ${index} 个主题`,
  }));
}

/** Maps "map-0", "map-1" and so on, which the library lists in that order. */
export async function benchMaps(mapCount: number, topicCount: number): Promise<DocumentRecord[]> {
  const records: DocumentRecord[] = [];
  for (let index = 0; index < mapCount; index++) {
    const record = await recordOf(`map-${index}`, benchTopics(topicCount));
    records.push({ ...record, title: `第 ${index} 份脑图`, updatedAt: Date.UTC(2024, 0) - index });
  }
  return records;
}

export function paintedWhen(page: Page, condition: string): Promise<number> {
  return page.evaluate(`paintedWhen(() => ${condition})`);
}

/** A browser profile on disk that holds these records, since a private window never writes one. */
export async function deviceWith(records: DocumentRecord[], viewport = PHONE) {
  const profile = mkdtempSync(join(tmpdir(), "velmora-bench-"));
  const options = { ...chromiumLaunchOptions(), baseURL: ADDRESS, viewport, hasTouch: true };
  let browser = await chromium.launchPersistentContext(profile, options);
  await storeRecords(await browser.newPage(), records);
  return {
    /** Starts the application in a new browser, and resolves once its library is usable. */
    async start(probe = ""): Promise<Page> {
      await browser.close();
      browser = await chromium.launchPersistentContext(profile, options);
      await browser.addInitScript(PAINTED_WHEN + probe);
      const page = await browser.newPage();
      await page.waitForTimeout(BROWSER_SETTLING_MS);
      await page.goto("/");
      await paintedWhen(page, LIBRARY_IS_USABLE);
      return page;
    },
    async [Symbol.asyncDispose]() {
      await browser.close();
      rmSync(profile, { recursive: true, force: true });
    },
  };
}

/** The milliseconds from the lifting of the finger to the painting of the condition. */
export async function timeTap(page: Page, testId: string, condition: string): Promise<number> {
  await page.evaluate(`void (window.stopwatch = new Promise((resolve) => {
    const start = ({ timeStamp }) =>
      resolve(paintedWhen(() => ${condition}).then((end) => end - timeStamp));
    addEventListener("pointerup", start, { capture: true, once: true });
  }))`);
  await page.getByTestId(testId).tap();
  return page.evaluate("window.stopwatch");
}

/** A large map opens zoomed far out. Only then does the screen hold this many topics. */
export function openMap(page: Page, id: string, leastOnScreen = 30): Promise<number> {
  return timeTap(page, `jor-document-${id}`, `topicsOnScreen().length >= ${leastOnScreen}`);
}

export async function closeMap(page: Page): Promise<void> {
  await timeTap(page, "jor-back", LIBRARY_IS_USABLE);
  await page.waitForTimeout(CLOSING_MS);
}

/** Notes the interval of every frame while the work runs. */
export async function frameIntervals(page: Page, work: () => Promise<void>): Promise<number[]> {
  await page.evaluate(`{
    const times = (window.frameTimes = []);
    const note = (time) => requestAnimationFrame(note) && times.push(time);
    requestAnimationFrame(note);
  }`);
  await work();
  return page.evaluate("frameTimes.slice(1).map((time, index) => time - frameTimes[index])");
}
