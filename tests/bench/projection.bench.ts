import type { DocumentNode } from "@velmora/format";
import { type ProjectTreeOptions, projectTree } from "@velmora/geometry";
import { seededRandom } from "../support/random";
import { ALL_LAYOUTS, randomTopics } from "../support/randomSheet";
import { type BenchRow, median, ratioRow } from "./measure";

const ROUNDS = 9;

function meanMs(nodes: DocumentNode[], options: ProjectTreeOptions, times: number): number {
  const start = performance.now();
  for (let run = 0; run < times; run++) projectTree(nodes, "n0", options);
  return (performance.now() - start) / times;
}

/**
 * The sizes take turns, so that a change in the machine's load meets both. Each turn projects
 * as many topics, and enough of them to pay its share of garbage collection.
 */
function timeRound(small: DocumentNode[], large: DocumentNode[], options: ProjectTreeOptions) {
  return { largeMs: meanMs(large, options, 3), smallMs: meanMs(small, options, 30) };
}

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
  // Code that meets a new structure is compiled again, which the size timed first would pay for.
  for (const [, options] of sheets) timeRound(small, large, options);
  return sheets.map(([name, options]) => {
    const rounds = Array.from({ length: ROUNDS }, () => timeRound(small, large, options));
    const largeMs = median(rounds.map((round) => round.largeMs));
    const smallMs = median(rounds.map((round) => round.smallMs));
    return ratioRow(`Project 10,000 topics against 1,000: ${name}`, largeMs, smallMs, 15);
  });
}
