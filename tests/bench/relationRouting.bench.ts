/*
 * Times the routing of 200 relations over a sheet of 1,000 random topics, and returns a table row
 * for each of three layout directions. The tree is projected before medianMs gets its callback, so
 * the time is that of routing alone.
 */
import { computeSheetRelationGeometries, projectTree } from "@velmora/geometry";
import { seededRandom } from "../support/random";
import { randomTopics } from "../support/randomSheet";
import { type BenchRow, medianMs } from "./measure";

const LIMIT_MS = 60;

export async function run(): Promise<BenchRow[]> {
  // Topics and then relations draw from this one generator, and both are made once, so the three
  // directions route the same ends.
  const random = seededRandom(1);
  const topics = randomTopics(random, 1_000);
  // Ends picked at random make long routes across many topics: the dearest kind.
  const relations = Array.from({ length: 200 }, (_, index) => ({
    id: `r${index}`,
    from: random.pick(topics).id,
    to: random.pick(topics).id,
  }));
  const rows: BenchRow[] = [];
  for (const direction of ["right", "both", "down"] as const) {
    const { placedRects: rects, parents } = projectTree(topics, "n0", { layout: direction });
    const input = { relations, rects, parents: Object.entries(parents), direction };
    const ms = await medianMs(() => computeSheetRelationGeometries(input));
    rows.push({
      work: `Route 200 relations on 1,000 topics: ${direction}`,
      measured: `${ms.toFixed(1)} ms`,
      limit: `about 50 ms (at most ${LIMIT_MS})`,
      reached: ms <= LIMIT_MS,
    });
  }
  return rows;
}
