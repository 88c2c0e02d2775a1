/*
 * Checks that projecting and drawing an edited sheet step by step gives what a fresh start gives,
 * and that little is done again for a small edit. Random sheets come from seeds and pass through a
 * series of edits. A projector and a canvas builder that live through all the steps of a seed are
 * compared with projectTree and buildMapCanvas, which start anew. Further tests compare the search
 * by window with a plain filter over everything, and count the work after one edit in a large
 * regular tree.
 */
import { describe, expect, it, vi } from "vitest";
import { changingSheet, type EditedSheet, randomRelation } from "@/tests/support/changingSheet";
import { seededRandom } from "@/tests/support/random";
import { ALL_LAYOUTS, randomTopics } from "@/tests/support/randomSheet";
import * as autoRoute from "../relations/autoRoute";
import * as label from "../relations/label";
import { buildMapCanvas, createCanvasBuilder, type MapCanvas } from "../scene/canvas";
import { rectIntersectsCull, segmentsIntersectCull } from "../scene/culling";
import { createProjector, projectTree } from "./projectTree";
import type { TreeProjection } from "./types";

/**
 * Seeds run from 0 up to this number, for each kind of sheet. A larger LAYOUT_SEEDS tries more
 * sheets and takes longer.
 */
const SEEDS = Number(process.env.LAYOUT_SEEDS ?? 4);

/**
 * The same seed gives the same sheet and edits, so the seed and step in a failure message are
 * enough to repeat it.
 */
function* edited(seed: number, options: Partial<EditedSheet>) {
  const random = seededRandom(seed);
  const nodes = randomTopics(random, random.int(15, 70));
  const relations = Array.from({ length: 6 }, () => randomRelation(nodes, random));
  yield* changingSheet({ nodes, rootId: "n0", relations, ...options }, random, 40);
}

/** As text, which takes in what is made when first read. */
const allOf = (map: TreeProjection) =>
  JSON.stringify([map, [...map.hiddenCounts], map.rows.map(({ node }) => map.rowOf(node.id))]);

/** A route that was moved along differs from a new one by rounding. */
const relationsOf = ({ relations }: MapCanvas) =>
  relations.map(({ rel, cubic, labelFrame }) =>
    JSON.stringify([rel.id, cubic, labelFrame], (_, value) =>
      typeof value === "number" ? Math.round(value * 100 + 0.123) : value,
    ),
  );

const SHEETS: Partial<EditedSheet>[] = [
  ...ALL_LAYOUTS.map((layoutSpec) => ({ layoutSpec })),
  ...(["right", "left", "both", "down"] as const).map((layout) => ({ layout })),
];

describe.each(SHEETS)("a sheet that is edited: %j", (options) => {
  it("is projected as from scratch, and leaves its earlier projections as they were", () => {
    for (let seed = 0; seed < SEEDS; seed++) {
      const project = createProjector();
      // Every step is projected before any is compared. An edit that wrote into the boxes or
      // topics of an earlier projection would therefore show up as a difference at that earlier
      // step.
      const steps = Array.from(edited(seed, options), ({ name, sheet }) => {
        return { name, sheet, map: project(sheet.nodes, sheet.rootId, sheet) };
      });
      for (const [step, { name, sheet, map }] of steps.entries()) {
        const fresh = projectTree(sheet.nodes, sheet.rootId, sheet);
        expect(allOf(map), `seed ${seed}, step ${step}: ${name}`).toBe(allOf(fresh));
      }
    }
  });

  it("has the routes and labels that it would get from scratch", () => {
    for (let seed = 0; seed < SEEDS; seed++) {
      // One pair for each seed, since what is reused lies between the calls. A new pair at every
      // step would compare fresh work with fresh work.
      const [project, build] = [createProjector(), createCanvasBuilder()];
      for (const { name, sheet } of edited(seed, options)) {
        const map = project(sheet.nodes, sheet.rootId, sheet);
        const [kept, fresh] = [build, buildMapCanvas].map((canvasOf) =>
          relationsOf(canvasOf(map, sheet.relations, "right")),
        );
        expect(kept, `seed ${seed}: ${name}`).toEqual(fresh);
      }
    }
  });
});

it.each(ALL_LAYOUTS)("finds every topic and line that meets a window: %j", (layoutSpec) => {
  const random = seededRandom(1);
  for (const { sheet } of edited(9, { layoutSpec })) {
    const map = projectTree(sheet.nodes, sheet.rootId, sheet);
    const [minX, minY] = [random.int(0, map.width), random.int(0, map.height)];
    const window = { minX, minY, maxX: minX + 200, maxY: minY + 200 };
    // A null window draws all lines. Both lists then pass the same exact test, because the search
    // goes by whole subtrees with a margin and may return lines that miss the window.
    const [near, all] = [window, null].map((part) =>
      map.linesNear?.(part).edges.filter(({ segments }) => segmentsIntersectCull(segments, window)),
    );
    expect(near).toEqual(all);
    const topics = map.positions.filter((position) => rectIntersectsCull(position, window));
    expect(map.topicsNear(window)).toEqual(topics);
  }
});

describe("an edit among 1,111 topics, ten to a parent,", () => {
  // Gives levels of 1, 10, 100 and 1,000 topics. The parent of n600 is n59, as 599 / 10 rounds
  // down to 59, and above that come n5 and n0.
  const nodes = Array.from({ length: 1_111 }, (_, index) => {
    const parentId = index > 0 ? `n${Math.floor((index - 1) / 10)}` : undefined;
    return { id: `n${index}`, parentId, title: "主题" };
  });

  it.each(ALL_LAYOUTS)("sizes and arranges only the way to its topic: %j", (layoutSpec) => {
    const renamed = nodes.map((node) => (node.id === "n600" ? { ...node, title: "改名" } : node));
    // Both projections must get the same function object, since another one would count as a
    // change to every topic. It is called once for each topic that is sized, which makes it the
    // counter.
    const options = { layoutSpec, leastWidthOf: vi.fn(() => 0) };
    const project = createProjector();
    const before = project(nodes, "n0", options).positions;
    options.leastWidthOf.mockClear();
    const after = project(renamed, "n0", options).positions;
    // Those of n600, n59, n5 and n0.
    expect(options.leastWidthOf).toHaveBeenCalledTimes(4);
    // The root, and the children of the three topics above the renamed one.
    expect(after.filter(({ meta }, row) => meta !== before[row]?.meta)).toHaveLength(31);
  });

  it("routes only the relation across it, and moves those beyond it along", () => {
    const relations = [
      { id: "before", from: "n201", to: "n225", label: "甲" },
      { id: "across", from: "n595", to: "n615", label: "乙" },
      { id: "beyond", from: "n901", to: "n925", label: "丙" },
    ];
    // The first build fills what the second can reuse. The spies are set after it, so that they
    // count the second build alone.
    const [project, build] = [createProjector(), createCanvasBuilder()];
    const layoutSpec = { structure: "logic", direction: "right" } as const;
    build(project(nodes, "n0", { layoutSpec }), relations, "right");
    const routing = vi.spyOn(autoRoute, "resolveAutoRelationCubic");
    const labelling = vi.spyOn(label, "placeRelationLabel");
    // The new topic becomes the last child of n59, behind n600. That places it between n595, also
    // under n59, and n615, which is under n61.
    const added = [...nodes, { id: "new", parentId: "n59", title: "主题" }];
    const { byId } = build(project(added, "n0", { layoutSpec }), relations, "right");
    for (const { mock } of [routing, labelling]) {
      expect(mock.calls.map(([from]) => from)).toEqual([byId.get("n595")]);
    }
  });
});
