/*
 * Pans a map with one finger at 100 % and compares the slow frames of a huge map with those of a
 * tiny one. A watcher inside the page counts the topic elements during the same strokes, which
 * shows whether the map draws only a part of its topics.
 */
import { expect } from "@playwright/test";
import { TABLET } from "../support/app";
import { fingersOn } from "../support/touch";
import { benchMaps, deviceWith, frameIntervals, openMap, withServer } from "./browser";
import { type BenchRow, percentile, ratioRow } from "./measure";

const STROKES = 10;
const MAX_TOPIC_ELEMENTS = 500;

/** Notes the most topics drawn at once, and how many were ever drawn. */
const WATCH_TOPICS = `{
  const seen = new Set();
  const drawn = (window.drawn = { most: 0, passed: 0 });
  const onFrame = () => {
    const topics = allByPrefix("jor-node-n");
    for (const topic of topics) seen.add(topic.dataset.testid);
    drawn.most = Math.max(drawn.most, topics.length);
    drawn.passed = seen.size;
    requestAnimationFrame(onFrame);
  };
  onFrame();
}`;

async function panMapOf(topicCount: number) {
  await using device = await deviceWith(await benchMaps(1, topicCount), TABLET);
  const page = await device.start();
  // A map of 10 topics can never show 30, so the wait asks for 10 there.
  await openMap(page, "map-0", Math.min(30, topicCount));
  await page.getByTestId("jor-zoom-reset").click();
  // The strokes must not begin before the zoom has arrived, or the two maps would be panned at
  // different scales.
  await expect(page.getByTestId("jor-zoom-reset")).toContainText("100%");
  const fingers = await fingersOn(page);
  // Watching begins after the zoom, so the many topics on screen while the map was zoomed out do
  // not count towards the most.
  await page.evaluate(WATCH_TOPICS);
  const intervals = await frameIntervals(page, async () => {
    for (let stroke = 0; stroke < STROKES; stroke++) {
      // Each stroke drags 570 pixels upwards, so ten of them ask for 5,700 pixels of map.
      await fingers.press({ x: 200, y: 700 });
      await fingers.slide([{ x: 200, y: 130 }], 20);
      await fingers.lift();
    }
  });
  const drawn = await page.evaluate<{ most: number; passed: number }>("drawn");
  return { ...drawn, slowFrame: percentile(intervals, 0.95) };
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    const [small, large] = [await panMapOf(10), await panMapOf(10_000)];
    const work = "Pan, 95th percentile of frames: 10,000 topics against 10";
    return [
      { ...ratioRow(work, large.slowFrame, small.slowFrame, 1.25), aim: "17 ms" },
      {
        work: "Topic elements of 10,000 topics at 100 %",
        measured: `at most ${large.most}, of ${large.passed} passed in the pan`,
        limit: `fewer than ${MAX_TOPIC_ELEMENTS}`,
        reached: large.most < MAX_TOPIC_ELEMENTS,
      },
    ];
  });
}
