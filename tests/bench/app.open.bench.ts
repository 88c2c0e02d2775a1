/*
 * Times the opening of stored maps, a large size against a small one. Each map is closed before
 * the next is tapped, because the tap needs the library.
 */
import { benchMaps, closeMap, deviceWith, openMap, withServer } from "./browser";
import { type BenchRow, median, ratioRow } from "./measure";

const RUNS = 5;

/** Each run opens another map, so that nothing is left over from the run before. */
async function openingMs(topicCount: number): Promise<number> {
  const records = await benchMaps(RUNS, topicCount);
  await using device = await deviceWith(records);
  const page = await device.start();
  const times: number[] = [];
  for (const { id } of records) {
    times.push(await openMap(page, id));
    await closeMap(page);
  }
  return median(times);
}

export function run(): Promise<BenchRow[]> {
  return withServer(async () => {
    // The elements are awaited in turn, so the first browser is gone before the second starts and
    // the two never compete.
    const [small, large] = [await openingMs(1000), await openingMs(10_000)];
    const work = "Open a stored map, tap to topics painted: 10,000 topics against 1,000";
    return [{ ...ratioRow(work, large, small, 8), aim: "550 ms and 150 ms" }];
  });
}
