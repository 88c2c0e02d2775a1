/*
 * Pins the routes of single relations to exact SVG paths, then checks what a whole sheet adds:
 * which relations get a route, how ends that share a side are spread, and how arches nest. Every
 * box is 48 high unless a case spells out its own, so the side anchors of a box at y 0 lie at y
 * 24.
 */
import type { DocumentRelation, RelationCurve } from "@velmora/format";
import { describe, expect, it } from "vitest";
import { connectorCubicToSvg, pointOnCubic } from "../cubic";
import type { LayoutRect } from "../shapes";
import { hitCount } from "./hitTests";
import { mindmapRelationPath, relationSvgCurve, resolveRelationCubic } from "./route";
import { computeSheetRelationGeometries } from "./sheetRouting";

const box = (x: number, y: number, width = 100) => ({ x, y, width, height: 48 });
const origin = box(0, 0);

describe("one relation", () => {
  // Level boxes 13 apart still get a line, and at 12 apart an arch takes over. The middle of a
  // cubic whose ends are at y 0 reaches three quarters of its handles' height, so handles at -28 /
  // 0.75 make an arch that rises exactly 28.
  it.each([
    ["stacked boxes", box(0, 100, 140), "M 100 24 C 168 24, 168 124, 140 124"],
    ["level neighbours", box(113, 0), "M 100 24 C 106.5 24, 106.5 24, 113 24"],
    ["a level neighbour on the left", box(-200, 10), "M 0 24 C -50 24, -50 34, -100 34"],
    // The arches above and below are equally long, and the top is tried first.
    [
      "neighbours too close for a line",
      box(112, 0),
      `M 50 0 C 50 ${-28 / 0.75}, 162 ${-28 / 0.75}, 162 0`,
    ],
    ["a box and itself", origin, "M 100 24 C 128 24, 128 24, 100 24"],
  ])("joins %s", (_, to, path) => {
    // Both ends are also passed among the boxes, and must not count as being in their own way.
    expect(mindmapRelationPath(origin, to, [origin, to])).toBe(path);
  });

  it("puts the label of a self-link at the tip of its spur", () => {
    // Ends at x 100 and handles at x 128 put the middle at 0.25 * 100 + 0.75 * 128 = 121.
    expect(relationSvgCurve(origin, origin)).toMatchObject({ labelX: 121, labelY: 24, endX: 100 });
  });

  it("goes round a box in the way", () => {
    // Covers y -60 to 70, across the direct line at y 24. It sticks out 60 above the two boxes but
    // only 22 below them, so the way round the bottom is shorter.
    const blocker = { x: 200, y: -60, width: 100, height: 130 };
    const route = resolveRelationCubic(origin, box(400, 0), [blocker]);
    expect([route.fromSide, route.toSide]).toEqual(["bottom", "bottom"]);
    expect(hitCount(route.cubic, [blocker], 1)).toBe(0);
  });

  it("still joins boxes of which one lies inside the other", () => {
    const outer = { x: -400, y: -400, width: 1000, height: 900 };
    // The line leaves the inner box on the right, at x 100, and ends on the left side of the outer
    // one, at x -400. Both handles lie halfway, at x -150.
    expect(mindmapRelationPath(origin, outer)).toBe("M 100 24 C -150 24, -150 50, -400 50");
  });

  // In the last case only the far side is stored. The anchors at x 100 and 400 are 300 apart, so
  // the new handle reaches 0.4 * 300 = 120 out of the right side, to x 520.
  it.each<[RelationCurve, string]>([
    [
      { fromSide: "top", toSide: "bottom", c1: { x: 5, y: -50 }, c2: { x: -5, y: 50 } },
      "M 50 0 C 55 -50, 345 98, 350 48",
    ],
    [{ c1: { x: 10, y: -30 } }, "M 100 24 C 110 -6, 200 24, 300 24"],
    [{ toSide: "right" }, "M 100 24 C 200 24, 520 24, 400 24"],
  ])("completes the stored curve %j from the automatic route", (curve, path) => {
    expect(mindmapRelationPath(origin, box(300, 0), [], { curve })).toBe(path);
  });
});

describe("a sheet", () => {
  const link = (from: string, to: string): DocumentRelation => ({ id: from + to, from, to });
  // Rows are 64 apart, which leaves gaps of 16 between the boxes.
  const column = (x: number, ids: string): Record<string, LayoutRect> =>
    Object.fromEntries([...ids].map((id, row) => [id, box(x, row * 64)]));

  it("keeps the input order, and leaves out self-links and missing ends", () => {
    const relations = [link("a", "c"), link("a", "a"), link("a", "gone"), link("a", "b")];
    const routes = computeSheetRelationGeometries({ relations, rects: column(0, "abc") });
    expect([...routes.keys()]).toEqual(["ac", "ab"]);
  });

  // Offsets are listed in the order of the relations, not of the ports. For `adbc` the ports from
  // top to bottom are a at -12, b at -5, c at 5 and d at 12, so the curves leave the hub without
  // crossing there.
  it.each([
    ["ba", [6.5, -6.5]],
    ["adbc", [-12, 12, -5, 5]],
  ])("spreads the ends to %s over one side, in the order of their peers", (targets, offsets) => {
    const rects = { hub: box(0, 96), ...column(900, "abcd") };
    const relations = [...targets].map((id) => link("hub", id));
    const routes = computeSheetRelationGeometries({ relations, rects });
    // The middle of the hub's side is at y 96 + 24 = 120.
    expect([...routes.values()].map(({ cubic }) => cubic.y1 - 120)).toEqual(offsets);
  });

  // The link from a to e spans the one from b to d, so its arch has to pass outside it.
  it.each([
    ["right", -400, 1],
    ["left", 400, -1],
  ] as const)("nests arches on the outer side of a map growing %s", (direction, rootX, sign) => {
    const routes = computeSheetRelationGeometries({
      relations: [link("a", "e"), link("b", "d")],
      rects: { root: box(rootX, 128), ...column(0, "abcde") },
      parents: [..."abcde"].map((id) => [id, "root"]),
      direction,
    });
    const [outer = 0, inner = 0] = [...routes.values()].map(({ cubic, fromSide, toSide }) => {
      expect([fromSide, toSide]).toEqual([direction, direction]);
      // The sign turns x round for a map growing left, so that a larger number means further out
      // in both cases.
      return pointOnCubic(cubic, 0.5).x * sign;
    });
    expect(outer - inner).toBeGreaterThanOrEqual(22);
  });

  it("moves the anchors of hand-drawn curves to their ports", () => {
    const curve: RelationCurve = {
      fromSide: "left",
      toSide: "left",
      c1: { x: -40, y: 0 },
      c2: { x: -40, y: 0 },
    };
    const relations = [link("a", "b"), link("a", "c")].map((relation) => ({ ...relation, curve }));
    const routes = [...computeSheetRelationGeometries({ relations, rects: column(0, "abc") })];
    // Two relations share the left side of a, whose middle is y 24, and get ports 6.5 above and
    // below it. The handles keep their stored offsets and shift along with the anchors.
    expect(routes.map(([, { cubic, isCustom }]) => [connectorCubicToSvg(cubic), isCustom])).toEqual(
      [
        ["M 0 17.5 C -40 17.5, -40 88, 0 88", true],
        ["M 0 30.5 C -40 30.5, -40 152, 0 152", true],
      ],
    );
  });
});
