// Editing on a tablet, where the header holds every tool and the minimap is open.
import type { Page } from "@playwright/test";
import { benchMaps, deviceWith, openMap, timeTap, withServer } from "./browser";
import { FIELD_IS_OPEN, selectLeaf, timeTitle } from "./editing";
import { type BenchRow, median, ratioRow } from "./measure";

const WINDOW = { width: 1280, height: 800 };
const STARTS = 3;
const LATER_EDITS = 4;
/** Between two steps of the user. */
const PAUSE_MS = 350;

/** Opening the field also takes the camera to 100 %. */
async function rename(page: Page, title: string): Promise<number> {
  await page.waitForTimeout(PAUSE_MS);
  await page.getByTestId("jor-edit-node").tap();
  return timeTitle(page, title, PAUSE_MS);
}

async function addChild(page: Page): Promise<number> {
  await page.waitForTimeout(PAUSE_MS);
  const ms = await timeTap(page, "jor-add-child", FIELD_IS_OPEN);
  await timeTap(page, "jor-node-done", `!${FIELD_IS_OPEN}`);
  return ms;
}

/** Each start opens another map, so that its first edit is also the first of the engine. */
async function editTimes(topicCount: number) {
  const records = await benchMaps(STARTS, topicCount);
  await using device = await deviceWith(records, WINDOW);
  const first: number[] = [];
  const later: number[] = [];
  const add: number[] = [];
  for (const { id } of records) {
    const page = await device.start();
    await openMap(page, id);
    await selectLeaf(page);
    first.push(await rename(page, "第一次改的名字"));
    for (let run = 0; run < LATER_EDITS; run++) later.push(await rename(page, `又改了 ${run} 次`));
    for (let run = 0; run < LATER_EDITS; run++) add.push(await addChild(page));
  }
  return { first: median(first), later: median(later), add: median(add) };
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    const [small, large] = [await editTimes(1000), await editTimes(10_000)];
    const edits = [
      ["first", "the first rename after opening", "150 ms and 35 ms"],
      ["later", "later renames", "100 ms and 35 ms"],
      ["add", "add a child", "100 ms and 35 ms"],
    ] as const;
    return edits.map(([edit, name, aim]) => {
      const work = `Tablet, ${name}, tap to stored and painted: 10,000 topics against 1,000`;
      return { ...ratioRow(work, large[edit], small[edit], 4.5), aim };
    });
  });
}
