// Pans the production build in Chromium. `npm run build` comes first.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { type Browser, chromium, expect, type Page } from "@playwright/test";
import { chromiumLaunchOptions } from "../../scripts/chromium.mts";
import { openStoredMap } from "../support/storedMap";
import { fingersOn } from "../support/touch";
import { manyTopics } from "../support/viewScene";
import { type BenchRow, percentile, ratioRow } from "./measure";

/**
 * The server gets this port through its environment and the page through its base address, so both
 * must read the same constant.
 */
const PORT = process.env.E2E_PORT ?? "8392";
const STROKES = 16;
const MAX_TOPIC_ELEMENTS = 500;

/** Notes every frame interval, the most topics drawn at once, and how many were ever drawn. */
const WATCH_FRAMES = `{
  const seen = new Set();
  const watch = (window.watch = { intervals: [], most: 0, passed: 0 });
  let last;
  const onFrame = (time) => {
    if (last) watch.intervals.push(time - last);
    last = time;
    const topics = document.querySelectorAll('[data-testid^="jor-node-n"]');
    for (const topic of topics) seen.add(topic.dataset.testid);
    watch.most = Math.max(watch.most, topics.length);
    watch.passed = seen.size;
    requestAnimationFrame(onFrame);
  };
  requestAnimationFrame(onFrame);
}`;

/**
 * What the watcher in the page has gathered. Reading it brings a copy out of the browser, with the
 * intervals in milliseconds.
 */
interface Watch {
  intervals: number[];
  most: number;
  passed: number;
}

/**
 * Watches from before the first stroke until after the last, so the frames between strokes count
 * as well. The result has to be read while the page is still open, because it lives there.
 */
async function pan(page: Page): Promise<Watch> {
  const fingers = await fingersOn(page);
  await page.evaluate(WATCH_FRAMES);
  for (let stroke = 0; stroke < STROKES; stroke++) {
    await fingers.press({ x: 200, y: 700 });
    await fingers.slide([{ x: 200, y: 130 }], 20);
    await fingers.lift();
  }
  return page.evaluate<Watch>("window.watch");
}

/**
 * Each call opens a page with a browser context of its own, so the second map finds no storage
 * from the first. Closing the page closes that context too.
 */
async function panMapOf(browser: Browser, topicCount: number): Promise<Watch> {
  const page = await browser.newPage({
    baseURL: `http://localhost:${PORT}`,
    viewport: { width: 1180, height: 820 },
    hasTouch: true,
  });
  await openStoredMap(page, manyTopics(topicCount));
  await page.getByTestId("jor-zoom-reset").click();
  // The check repeats until the label says 100%. Without it the strokes could start during the
  // zoom, when far more topics are on screen.
  await expect(page.getByTestId("jor-zoom-reset")).toContainText("100%");
  const watch = await pan(page);
  await page.close();
  return watch;
}

export async function run(): Promise<BenchRow[]> {
  const server = spawn(process.execPath, ["scripts/serve.mts"], { env: { ...process.env, PORT } });
  // The server's first output is taken as the sign that it is up, so no page is opened before it.
  await once(server.stdout, "data");
  const browser = await chromium.launch(chromiumLaunchOptions());
  // Browser and server are separate processes, so both are ended even when a pan fails.
  try {
    const small = await panMapOf(browser, 10);
    const large = await panMapOf(browser, 10_000);
    // Of 200 intervals this takes the one at index 190 in rising order, so a few stray frames do
    // not decide. With 16.7 ms for the small map, the large one may take about 20.9 ms.
    const slowFrame = ({ intervals }: Watch) => percentile(intervals, 0.95);
    return [
      {
        work: "Topic elements of 10,000 topics at 100 %",
        measured: `at most ${large.most}, of ${large.passed} passed in the pan`,
        limit: `fewer than ${MAX_TOPIC_ELEMENTS}`,
        reached: large.most < MAX_TOPIC_ELEMENTS,
      },
      ratioRow(
        "95th percentile frame interval, panning 10,000 topics against 10",
        slowFrame(large),
        slowFrame(small),
        1.25,
      ),
    ];
  } finally {
    await browser.close();
    server.kill();
  }
}
