import type { DocumentNode } from "@velmora/format";
import { createProjector, type ProjectTreeOptions, projectTree } from "@velmora/geometry";
import { seededRandom } from "../support/random";
import { ALL_LAYOUTS, randomTopics } from "../support/randomSheet";
import { type BenchRow, median, ratioRow } from "./measure";

const ROUNDS = 9;
const EDITS = 100;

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

/** Each edit adds a child to another topic. */
function meanEditMs(nodes: DocumentNode[], options: ProjectTreeOptions): number {
  const project = createProjector();
  project(nodes, "n0", options);
  let edited = nodes;
  const start = performance.now();
  for (let edit = 0; edit < EDITS; edit++) {
    edited = [...edited, { id: `new${edit}`, parentId: `n${edit * 97}`, title: "主题" }];
    project(edited, "n0", options);
  }
  return (performance.now() - start) / EDITS;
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
  return sheets.flatMap(([name, options]) => {
    const rounds = Array.from({ length: ROUNDS }, () => timeRound(small, large, options));
    const largeMs = median(rounds.map((round) => round.largeMs));
    const smallMs = median(rounds.map((round) => round.smallMs));
    const editMs = meanEditMs(large, options);
    return [
      ratioRow(`Project 10,000 topics against 1,000: ${name}`, largeMs, smallMs, 15),
      ratioRow(
        `Project an edit of 10,000 topics against all of them: ${name}`,
        editMs,
        largeMs,
        0.35,
      ),
    ];
  });
}
