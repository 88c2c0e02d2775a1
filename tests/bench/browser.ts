// The production build in Chromium, with a stopwatch that runs inside the page.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { type Browser, chromium, type Page } from "@playwright/test";
import type { DocumentNode, DocumentRecord } from "@velmora/format";
import { chromiumLaunchOptions } from "../../scripts/chromium.mts";
import { PHONE } from "../support/app";
import { recordOf, storeRecords } from "../support/storedMap";

const PORT = process.env.E2E_PORT ?? "8392";
export const ADDRESS = `http://localhost:${PORT}`;

/** Resolves with the time at which the page has painted a state in which the condition holds. */
const PAINTED_WHEN = `window.paintedWhen = (holds) => new Promise((resolve) => {
  const check = () => {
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
window.isEnabled = (id) => byId(id) !== null && byId(id).ariaDisabled !== "true";`;

export const LIBRARY_IS_USABLE = `isEnabled("jor-new") && !byId("jor-editor")`;

export async function inChromium<T>(work: (browser: Browser) => Promise<T>): Promise<T> {
  const server = spawn(process.execPath, ["scripts/serve.mts"], { env: { ...process.env, PORT } });
  try {
    await once(server.stdout, "data");
    await using browser = await chromium.launch(chromiumLaunchOptions());
    return await work(browser);
  } finally {
    server.kill();
    await once(server, "exit");
  }
}

/** Topics "n0", "n1" and so on, with six children to a parent. */
export function benchTopics(count: number): DocumentNode[] {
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
    records.push({ ...record, updatedAt: Date.UTC(2024, 0) - index });
  }
  return records;
}

export function paintedWhen(page: Page, condition: string): Promise<number> {
  return page.evaluate(`paintedWhen(() => ${condition})`);
}

/** A device of its own that holds these records, with the library on screen. */
export async function deviceWith(browser: Browser, records: DocumentRecord[], viewport = PHONE) {
  const context = await browser.newContext({ baseURL: ADDRESS, viewport, hasTouch: true });
  await context.addInitScript(PAINTED_WHEN);
  const page = await context.newPage();
  await storeRecords(page, records);
  await page.goto("/");
  await paintedWhen(page, LIBRARY_IS_USABLE);
  return page;
}

/** The milliseconds from the lifting of the finger to the painting of the condition. */
export async function timeTap(page: Page, testId: string, condition: string): Promise<number> {
  await page.evaluate(`void (window.stopwatch = new Promise((resolve) => {
    const start = ({ timeStamp }) =>
      paintedWhen(() => ${condition}).then((end) => resolve(end - timeStamp));
    addEventListener("pointerup", start, { capture: true, once: true });
  }))`);
  await page.getByTestId(testId).tap();
  return page.evaluate("window.stopwatch");
}

export function openMap(page: Page, id: string): Promise<number> {
  // The root is drawn ahead of the others, wherever the camera is.
  return timeTap(page, `jor-document-${id}`, `allByPrefix("jor-node-n").length > 1`);
}

export function closeMap(page: Page): Promise<number> {
  return timeTap(page, "jor-back", LIBRARY_IS_USABLE);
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
