/*
 * Measures cold starts with an empty and with a full library, then the scrolling of the full one.
 * Both devices keep their profile on disk, and each start closes the old browser and launches
 * another on that profile. A probe injected before the page's own scripts notes when the library
 * became usable and how long the engine page took, and coldStart reads both from the page.
 */
import type { Page } from "@playwright/test";
import { fingersOn } from "../support/touch";
import {
  benchMaps,
  deviceWith,
  frameIntervals,
  LIBRARY_IS_USABLE,
  paintedWhen,
  withServer,
} from "./browser";
import { type BenchRow, limitRow, median, percentile, ratioRow } from "./measure";

const RUNS = 5;
const STROKES = 8;

/**
 * Init scripts run in every frame, hence the check for the top one. The probe calls paintedWhen,
 * which start puts in front of it. Its usable time counts from the page's own navigation, so the
 * launch of the browser and the settling wait stay out. Listening on the port does not start it,
 * so no message is taken from the application.
 */
const WATCH_START = `if (window === top) {
  window.usableAt = paintedWhen(() => ${LIBRARY_IS_USABLE});
  let frameAt;
  new MutationObserver((_, observer) => {
    if (!document.querySelector("iframe")) return;
    frameAt = performance.now();
    observer.disconnect();
  }).observe(document, { childList: true, subtree: true });
  // The engine's page first hands over its port. What comes through it first says that it is ready.
  const note = ({ timeStamp }) => (window.engineMs = timeStamp - frameAt);
  const listen = ({ ports }) => ports[0].addEventListener("message", note, { once: true });
  addEventListener("message", listen, { once: true });
}`;

async function coldStart(device: Awaited<ReturnType<typeof deviceWith>>) {
  // The page is closed when this function ends, so the result has to be awaited here and not just
  // returned. The engine's first message must have come by the time the library is usable, since
  // engineMs is read then.
  await using page = await device.start(WATCH_START);
  return await page.evaluate<{ usable: number; engine: number }>(
    "usableAt.then((usable) => ({ usable, engine: engineMs }))",
  );
}

async function slowScrollFrame(page: Page): Promise<number> {
  // The first row on screen means that there is a list to scroll.
  await paintedWhen(page, `byId("jor-document-map-0")`);
  const fingers = await fingersOn(page);
  const intervals = await frameIntervals(page, async () => {
    for (let stroke = 0; stroke < STROKES; stroke++) {
      await fingers.press({ x: 200, y: 700 });
      await fingers.slide([{ x: 200, y: 200 }], 20);
      await fingers.lift();
    }
  });
  return percentile(intervals, 0.95);
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    await using emptyDevice = await deviceWith([]);
    await using fullDevice = await deviceWith(await benchMaps(120, 200));
    // In turn, so that a change in the machine's load hits both alike.
    const runs = [];
    for (let run = 0; run < RUNS; run++) {
      runs.push({ empty: await coldStart(emptyDevice), full: await coldStart(fullDevice) });
    }
    // Empty and full starts are separated again here, so each median covers five starts of one
    // kind.
    const emptyMs = median(runs.map(({ empty }) => empty.usable));
    const fullMs = median(runs.map(({ full }) => full.usable));
    const engineMs = median(runs.map(({ empty }) => empty.engine));
    // This starts the full device once more, without the probe, so its watching adds nothing to
    // the frames.
    const scrolling = await slowScrollFrame(await fullDevice.start());
    const work = "Cold start to a usable library: 120 maps of 200 topics against none";
    return [
      { ...ratioRow(work, fullMs, emptyMs, 2.5), aim: "2 s" },
      limitRow("The engine page, from loading to ready", engineMs, 1000),
      limitRow("Scroll the library of 120 maps, 95th percentile of frames", scrolling, 21),
    ];
  });
}
