/*
 * Times two edits on a stored map, adding a topic and renaming it, and counts the records they
 * write. Each measurement gets a browser profile of its own, opens its first map and repeats the
 * pair of edits there, so the map grows a little with each run. The results are compared twice: a
 * large map against a small one, and a map among 119 others against the same map alone.
 */
import type { Page } from "@playwright/test";
import { benchMaps, deviceWith, openMap, timeTap, withServer } from "./browser";
import { FIELD_IS_OPEN, selectLeaf, timeTitle } from "./editing";
import { type BenchRow, median, ratioRow } from "./measure";

const RUNS = 11;

/**
 * Replaces the prototype's method, so stores opened earlier are counted too. It has to run in the
 * loaded page before the first edit, and it expects each key to be passed beside its value, as
 * text.
 */
const COUNT_RECORD_WRITES = `{
  window.recordWrites = 0;
  const { put } = IDBObjectStore.prototype;
  IDBObjectStore.prototype.put = function (value, key) {
    if (key.includes(":record:")) recordWrites++;
    return put.call(this, value, key);
  };
}`;

/** Adds a topic and names it. The title is long enough to make the map find room for it. */
async function addAndRename(page: Page, run: number) {
  // This leaves the title field open, which timeTitle needs before it can type.
  const add = await timeTap(page, "jor-toolbar-sibling", FIELD_IS_OPEN);
  return { add, rename: await timeTitle(page, `新加入的第 ${run} 个主题`) };
}

async function editTimes(mapCount: number, topicCount: number) {
  await using device = await deviceWith(await benchMaps(mapCount, topicCount));
  const page = await device.start();
  await openMap(page, "map-0");
  await selectLeaf(page);
  await page.evaluate(COUNT_RECORD_WRITES);
  const runs = [];
  for (let run = 0; run < RUNS; run++) runs.push(await addAndRename(page, run));
  // Each run makes two edits, so 11 runs are 22 edits, and 22 writes give exactly 1 per edit.
  return {
    add: median(runs.map(({ add }) => add)),
    rename: median(runs.map(({ rename }) => rename)),
    recordsPerEdit: (await page.evaluate<number>("recordWrites")) / (2 * RUNS),
  };
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    const small = await editTimes(1, 1000);
    const large = await editTimes(1, 10_000);
    const alone = await editTimes(1, 200);
    const amongOthers = await editTimes(120, 200);
    const edits = [
      ["rename", "Rename a topic"],
      ["add", "Add a topic"],
    ] as const;
    return [
      ...edits.map(([edit, name]) => {
        const work = `${name}, confirm to stored and painted: 10,000 topics against 1,000`;
        return { ...ratioRow(work, large[edit], small[edit], 6), aim: "90 ms and 20 ms" };
      }),
      ...edits.map(([edit, name]) => {
        const work = `${name} of 200, with 119 other maps of 200 stored, against alone`;
        return { ...ratioRow(work, amongOthers[edit], alone[edit], 3), aim: "45 ms" };
      }),
      {
        work: "Records written by such an edit",
        measured: `${amongOthers.recordsPerEdit}`,
        limit: "1",
        reached: amongOthers.recordsPerEdit === 1,
      },
    ];
  });
}
