import { type ProjectTreeOptions, projectTree } from "@velmora/geometry";
import { seededRandom } from "../support/random";
import { ALL_LAYOUTS, randomTopics } from "../support/randomSheet";
import { type BenchRow, medianMs, ratioRow } from "./measure";

export async function run(): Promise<BenchRow[]> {
  const small = randomTopics(seededRandom(1), 1_000);
  const large = randomTopics(seededRandom(1), 10_000);
  const sheets: [string, ProjectTreeOptions][] = [
    ["no structure", { layout: "both" }],
    ...ALL_LAYOUTS.map((layoutSpec): [string, ProjectTreeOptions] => [
      `${layoutSpec.structure} ${layoutSpec.direction}`,
      { layoutSpec },
    ]),
  ];
  const rows: BenchRow[] = [];
  for (const [name, options] of sheets) {
    const ms = await medianMs(() => projectTree(large, "n0", options));
    // Ten at a time, so that the small map pays its share of garbage collection too.
    const tenSmall = await medianMs(() =>
      Array.from({ length: 10 }, () => projectTree(small, "n0", options).width),
    );
    rows.push(ratioRow(`Project 10,000 topics against 1,000: ${name}`, ms, tenSmall / 10, 15));
  }
  return rows;
}
