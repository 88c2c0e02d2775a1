/*
 * Projects random trees through each layout in `ALL_LAYOUTS`, and small written-out ones through
 * chosen layouts, then checks the geometry that comes out. The fault generators read a finished
 * projection without changing it and yield a message for each broken rule, so a test gathers them
 * into one array and expects it to be empty. A random sheet depends on its seed, which is why
 * failures name the seed. The drag test compares projections from before and after a drag, and the
 * tests at the end check traits particular to one structure.
 */
import { type DocumentNode, type LayoutSpec, LINE_SHAPES, type Point } from "@velmora/format";
import { describe, expect, it } from "vitest";
import { seededRandom } from "@/tests/support/random";
import { ALL_LAYOUTS, randomGroups, randomTopics } from "@/tests/support/randomSheet";
import { inflateRect, rectCenter } from "../boxes";
import { pointOnCubic } from "../cubic";
import { collectGroupCoveredIds } from "../groupRanges";
import { projectTree } from "../projection/projectTree";
import type { ProjectTreeOptions, TreeProjection } from "../projection/types";
import type { CubicSegment, LayoutRect } from "../shapes";
import { childrenByParent } from "../siblings";
import { along } from "./axes";
import { resolvedCanvasOffset } from "./offsets";
import { segmentBox, unionOf } from "./rects";

const SEEDS = 60;
/**
 * Shapes that touch, or that rounding pushes into one another by no more than this, count as
 * apart.
 */
const EPSILON = 0.01;

/**
 * Both axes must overlap by more than `EPSILON`, so a shared border is no overlap. A dot of no
 * size still counts once it lies inside a rectangle, which `crossingFaults` relies on.
 */
const overlaps = (a: LayoutRect, b: LayoutRect) =>
  Math.min(a.x + a.width - b.x, b.x + b.width - a.x) > EPSILON &&
  Math.min(a.y + a.height - b.y, b.y + b.height - a.y) > EPSILON;
/**
 * The inner rectangle is held if taking it in does not make the outer one grow. With an outer span
 * of 0 to 100 and an inner one of 90 to 110, the union is 110 wide, 10 more than the outer, so it
 * is not held.
 */
const holds = (outer: LayoutRect, inner: LayoutRect) => {
  const both = unionOf([outer, inner]);
  return both.width - outer.width < EPSILON && both.height - outer.height < EPSILON;
};
const dot = (point: Point) => ({ ...point, width: 0, height: 0 });
const samples = (segment: CubicSegment) =>
  Array.from({ length: 21 }, (_, step) => dot(pointOnCubic(segment, step / 20)));

function rectOf({ placedRects }: TreeProjection, id: string): LayoutRect {
  const rect = placedRects[id];
  if (!rect) throw new Error(`${id} is not placed`);
  return rect;
}

/** By turns a plain sheet, one with groups, one with branch structures, and one with both. */
function randomSheet(layoutSpec: LayoutSpec, seed: number) {
  // One generator feeds every choice below, so an added, removed or reordered draw changes the
  // sheet that each seed stands for.
  const random = seededRandom(seed);
  const nodes = randomTopics(random, random.int(2, 50));
  const normalHeights = new Map<string, number>();
  for (const node of nodes) {
    if (random.chance(0.1)) normalHeights.set(node.id, random.int(48, 400));
    // The seed's two lowest bits choose the kind of sheet: 0 is plain, 1 has groups, 2 has branch
    // structures and 3 has both. A node without a parent keeps the sheet's own layout.
    if (seed & 2 && node.parentId && random.chance(0.3))
      node.layoutOverride = random.pick(ALL_LAYOUTS);
  }
  const groups = seed & 1 ? randomGroups(random, nodes) : undefined;
  const options = { layoutSpec, normalHeights, groups, lineShape: random.pick(LINE_SHAPES) };
  return { random, nodes, options };
}

function* topicFaults(map: TreeProjection, nodes: DocumentNode[]) {
  for (const [index, a] of map.positions.entries()) {
    for (const b of map.positions.slice(index + 1)) {
      if (overlaps(a, b)) yield `${a.node.id} overlaps ${b.node.id}`;
    }
  }
  // Where a structure has two sides, the order holds on each of them.
  for (const siblings of childrenByParent(nodes).values()) {
    // The position of the last sibling seen on each summary side, so that siblings on opposite
    // sides are not compared with each other.
    const reached = new Map<string, number>();
    for (const { id } of siblings) {
      const meta = map.nodeMeta?.[id];
      if (!meta) throw new Error(`${id} is not placed`);
      const edge = map.layoutEdges?.find(({ childId }) => childId === id);
      // A bone is placed by where its line starts, not by the centre of its topic.
      const foot = edge?.kind === "bone" && edge.segments[0];
      const at = along(
        foot ? pointOnCubic(foot, 0) : rectCenter(rectOf(map, id)),
        meta.siblingFlow,
      );
      // The first sibling on a side passes because it is compared with -Infinity. Two siblings at
      // the same position count as out of order.
      if (at <= (reached.get(meta.summarySide) ?? -Infinity)) yield `${id} is out of order`;
      reached.set(meta.summarySide, at);
    }
  }
}

function* canvasFaults(map: TreeProjection) {
  const canvas = { x: 0, y: 0, width: map.width, height: map.height };
  const drawn = [
    ...map.positions,
    ...map.boundaries.map(({ rect }) => rect),
    ...map.summaries.map(({ boxRect }) => boxRect),
    ...(map.decorations ?? []).flatMap(({ rect, segments }) => rect ?? segments.map(segmentBox)),
  ];
  // Topics, groups and decorations must keep 16 clear of the canvas edge, while lines need only
  // stay on the canvas. Curves are measured by `segmentBox`, which takes in their control points
  // and so may be larger than the curve itself.
  if (!holds(inflateRect(canvas, -16), unionOf(drawn))) yield "a shape is in the margin";
  const lines = (map.layoutEdges ?? []).flatMap(({ segments }) => segments.map(segmentBox));
  if (!holds(canvas, unionOf(lines))) yield "a line leaves the canvas";
}

/** A line ends on its child and begins on the parent, or on the spine or bone that the parent owns. */
function* edgeFaults(map: TreeProjection) {
  const edges = map.layoutEdges ?? [];
  // In a tree each topic but the root has one line to its parent, so 50 topics need 49 edges.
  if (edges.length !== map.positions.length - 1) yield "an edge is missing";
  for (const { id, parentId, childId, kind, segments } of edges) {
    const [first, last] = [segments[0], segments.at(-1)];
    if (!first || !last) {
      // Edges of these two kinds may come without segments; there are then no ends to check.
      if (kind !== "brace" && kind !== "cell") yield `${id} is not drawn`;
      continue;
    }
    if (!holds(rectOf(map, childId), dot(pointOnCubic(last, 1)))) yield `${id} misses its child`;
    // A line may start on its parent's rectangle, on the bone that leads to that parent, on a
    // sibling joined by a spine edge, or on the parent's fishbone spine.
    const carriers = [
      rectOf(map, parentId),
      ...edges.flatMap((other) => {
        if (other.childId === parentId && other.kind === "bone")
          return other.segments.map(segmentBox);
        return other.parentId === parentId && other.kind === "spine"
          ? rectOf(map, other.childId)
          : [];
      }),
      ...(map.decorations ?? [])
        .filter(({ kind, branchRootId }) => kind === "fishbone-spine" && branchRootId === parentId)
        .flatMap(({ segments }) => segments.map(segmentBox)),
    ];
    const start = dot(pointOnCubic(first, 0));
    // The carriers include no brace decoration, so the start of a brace's line is not checked.
    if (kind !== "brace" && !carriers.some((carrier) => holds(carrier, start))) {
      yield `${id} misses its parent`;
    }
  }
}

function* crossingFaults(map: TreeProjection) {
  const lines = [...(map.layoutEdges ?? []), ...(map.decorations ?? [])];
  for (const { kind, segments } of lines) {
    // Each curve is tested at 21 points, both ends included. Ends that rest on a topic's border
    // pass, since `overlaps` asks for more than `EPSILON` of depth.
    const points = segments.flatMap(samples);
    const crossed = map.positions.find((topic) => points.some((point) => overlaps(topic, point)));
    if (crossed) yield `a ${kind} crosses ${crossed.node.id}`;
  }
}

function* groupFaults(map: TreeProjection, nodes: DocumentNode[], { groups }: ProjectTreeOptions) {
  if (map.boundaries.length !== (groups?.boundaries.length ?? 0)) yield "a boundary is missing";
  if (map.summaries.length !== (groups?.summaries.length ?? 0)) yield "a summary is missing";
  for (const topic of map.positions) {
    const { id } = topic.node;
    for (const boundary of map.boundaries) {
      const covered = collectGroupCoveredIds(nodes, boundary).includes(id);
      if (covered && !holds(boundary.rect, topic)) yield `${boundary.id} leaves out ${id}`;
      if (!covered && overlaps(boundary.rect, topic)) yield `${boundary.id} covers ${id}`;
      // The title must stay clear of every topic, including those that the boundary covers. The
      // same goes for a summary's box and brace below.
      if (boundary.titleRect && overlaps(boundary.titleRect, topic)) yield `a title covers ${id}`;
    }
    for (const summary of map.summaries) {
      const shapes = [summary.boxRect, ...summary.braceSegments.map(segmentBox)];
      if (shapes.some((shape) => overlaps(shape, topic))) yield `${summary.id} covers ${id}`;
    }
  }
}

describe.each(ALL_LAYOUTS)("$structure, $direction", (layoutSpec) => {
  it("keeps topics, lines and groups of random sheets clear of one another", () => {
    for (let seed = 0; seed < SEEDS; seed++) {
      const { nodes, options } = randomSheet(layoutSpec, seed);
      const map = projectTree(nodes, "n0", options);
      const faults = [
        ...topicFaults(map, nodes),
        ...canvasFaults(map),
        ...edgeFaults(map),
        ...crossingFaults(map),
        ...groupFaults(map, nodes, options),
      ];
      expect(faults, `seed ${seed}`).toEqual([]);
    }
  });

  it("leaves a dragged topic where it was dropped, with its subtree and its line", () => {
    for (let seed = 0; seed < 8; seed++) {
      const { random, nodes, options } = randomSheet(layoutSpec, seed);
      // The offset is written into `nodes`, so each drag starts from the sheet that the earlier
      // ones left behind.
      for (let drags = 0; drags < 4; drags++) {
        const before = projectTree(nodes, "n0", options);
        const node = random.pick(nodes.slice(1));
        const drag = { x: random.int(-400, 400), y: random.int(-400, 400) };
        const { baseRects, placedRects, parents } = before;
        node.canvasOffset = resolvedCanvasOffset(baseRects, placedRects, parents, node.id, drag);

        const after = projectTree(nodes, "n0", options);
        // A run that starts and ends on the dragged topic stands for that topic with its subtree,
        // which are the ones expected to move.
        const run = { parentId: null, startNodeId: node.id, endNodeId: node.id };
        const carried = collectGroupCoveredIds(nodes, run);
        for (const { id } of nodes) {
          for (const axis of ["x", "y"] as const) {
            // Measured from the root, because a drag may change the canvas and with it the
            // absolute position of every topic.
            const fromRoot = (map: TreeProjection) =>
              rectOf(map, id)[axis] - rectOf(map, "n0")[axis];
            const moved = fromRoot(after) - fromRoot(before);
            expect(moved).toBeCloseTo(carried.includes(id) ? drag[axis] : 0);
          }
        }
        // Overlaps and crossings are not checked here, since a topic may be dropped on top of
        // another.
        expect([...edgeFaults(after), ...canvasFaults(after)], `seed ${seed}`).toEqual([]);
        const line = after.layoutEdges?.find((edge) => edge.childId === node.id)?.segments ?? [];
        const onParent = overlaps(rectOf(after, node.id), rectOf(after, node.parentId ?? ""));
        // A dragged topic may go without a line only where it overlaps its parent.
        expect(line.length > 0 || onParent, `seed ${seed}`).toBe(true);
      }
    }
  });

  it("lays out a chain 10,000 deep", () => {
    // A layout that called itself once for each level could run out of stack at this depth.
    const chain = Array.from({ length: 10_000 }, (_, index) => {
      return { id: `n${index}`, parentId: index ? `n${index - 1}` : undefined, title: "主题" };
    });
    expect(projectTree(chain, "n0", { layoutSpec }).positions).toHaveLength(chain.length);
  });
});

describe("the look of each structure", () => {
  /** Each id is its parent's with one more letter. */
  function draw(
    ids: string,
    structure: LayoutSpec["structure"],
    direction: LayoutSpec["direction"],
  ) {
    // The id "raa" gets the parent "ra", and the root "r" gets an empty parent id, which matches
    // no topic.
    const nodes = ids.split(" ").map((id) => ({ id, parentId: id.slice(0, -1), title: id }));
    const map = projectTree(nodes, "r", { layoutSpec: { structure, direction } });
    return { map, at: (id: string) => rectCenter(rectOf(map, id)) };
  }

  it("balances a mind map by its topics and reads it clockwise", () => {
    const { map, at } = draw("r ra raa rab rac rb rc rd", "mindmap", "both");
    const sides = ["ra", "rb", "rc", "rd"].map((id) => map.nodeMeta?.[id]?.collapseFlow);
    // The branch of `ra` has four topics and the other three have one each, so `ra` fills the
    // right side alone. Clockwise reading then runs up the left side, with `rb` below `rd`.
    expect(sides).toEqual(["right", "left", "left", "left"]);
    expect(at("rb").x).toBeLessThan(at("r").x);
    expect(at("rb").y).toBeGreaterThan(at("rd").y);
  });

  it("centres parents in a logic chart and tucks a leaf in beside its neighbour's children", () => {
    const { at } = draw("r ra raa rab rac rad rb", "logic", "right");
    expect(at("ra").y).toBe((at("raa").y + at("rad").y) / 2);
    // Stacked as plain boxes, `rb` would lie below all of `ra`'s children. It lies higher because
    // only `ra` itself is in its way at that depth.
    expect(at("rb").y).toBeLessThan(at("rad").y);
  });

  it("spreads small topics evenly between two large ones", () => {
    const { at } = draw("r ra raa rab rac rad rb rc rca rcb rcc rcd", "logic", "right");
    // A precision of -0.5 allows a difference of about 1.58. `spread` rounds its step down, so a
    // slack of 41 moves `rb` by 20 and not 20.5.
    expect(at("rb").y).toBeCloseTo((at("ra").y + at("rc").y) / 2, -0.5);
  });

  it("keeps milestones on the axis and alternates their details", () => {
    const { at } = draw("r ra raa rb rba rc rca", "timeline", "right");
    const sides = ["ra", "rb", "rc", "raa", "rba", "rca"].map((id) =>
      Math.sign(at(id).y - at("r").y),
    );
    // A sign of 0 means exactly level with the root, -1 above it and 1 below it.
    expect(sides).toEqual([0, 0, 0, -1, 1, -1]);
  });

  it("alternates bones behind the head, with the causes between category and spine", () => {
    const { at } = draw("r ra raa rb rba", "fishbone", "right");
    const downwards = ["ra", "raa", "r", "rba", "rb"].map((id) => at(id).y);
    // The ids are listed from top to bottom, and `toSorted` returns a copy, so the measured order
    // is compared with the sorted one.
    expect(downwards).toEqual(downwards.toSorted((a, b) => a - b));
    expect(at("ra").x).toBeLessThan(at("r").x);
  });

  it.each(["right", "down"] as const)("tiles a table without gaps: %s", (direction) => {
    const nodes = randomTopics(seededRandom(3), 60);
    const map = projectTree(nodes, "n0", { layoutSpec: { structure: "treetable", direction } });
    const table = unionOf(map.positions);
    const area = map.positions.reduce((sum, { width, height }) => sum + width * height, 0);
    // A gap would make the sum smaller than the table's area, and an overlap would make it larger.
    expect(area).toBeCloseTo(table.width * table.height);
    expect(map.positions[0]).toMatchObject({
      y: table.y,
      width: table.width,
      meta: { tableHeader: true },
    });

    const across = direction === "right" ? "height" : "width";
    for (const [id, children] of childrenByParent(nodes)) {
      const spanned = unionOf(children.map((child) => rectOf(map, child.id)));
      // The children together fill their parent's extent across the flow exactly. The root is left
      // out because it is the header, which spans the table's width in both directions.
      if (id !== "n0") expect(rectOf(map, id)[across]).toBe(spanned[across]);
    }
  });
});
