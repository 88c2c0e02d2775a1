/*
 * Checks the minimap's arithmetic, labels and paths without rendering anything. The cases share
 * one small map on a canvas of 2000 by 1000: a root, two main branches, a leaf and a node whose
 * parent is not placed. That canvas gives a scale of 0.104 and a margin of 8. The metrics and the
 * structure are built once at load, so moving one fixture changes the expected numbers of several
 * cases.
 */
import { branchPaletteSlot } from "@velmora/format";
import { palette } from "@velmora/tokens";
import { expect, it } from "vitest";
import { drawMatches, drawTree } from "./drawing";
import { isLargeNativeMap } from "./largeMap";
import { computeNativeMinimapMetrics, grabOffset, lensOver } from "./metrics";
import { regionLabel } from "./regionLabel";
import { buildNativeMinimapStructure } from "./structure";

/**
 * At its default size a box covers 10.4 by 5.2 units of the stage.
 */
const rect = (x: number, y: number, width = 100, height = 50) => ({ x, y, width, height });
/**
 * Loosens the numbers at the top level of a record, since scaled values carry rounding errors;
 * other values stay exact.
 */
const near = (record: object) =>
  Object.fromEntries(
    Object.entries(record).map(([key, value]) => [
      key,
      typeof value === "number" ? expect.closeTo(value) : value,
    ]),
  );
const topic = (id: string, parentId: string | undefined, x: number, y: number, title = id) => ({
  node: { id, parentId, title },
  ...rect(x, y),
});

const metrics = computeNativeMinimapMetrics(2000, 1000);
const positions = [
  topic("计划", undefined, 0, 500),
  topic("设计", "计划", 300, 0, "**设计**"),
  topic("草图", "设计", 1900, 700),
  topic("空白", "计划", 300, 600, " "),
  topic("游离", "别处", 0, 950),
];
const structure = buildNativeMinimapStructure(positions);

// In the first row the width would be 160 * 2 + 16 = 336 and stops at 224; the height is 208 / 2 +
// 16 = 120. The last row has no usable size and falls back to 320 by 200.
it.each([
  [2000, 1000, false, { width: 224, height: 120, scale: 0.104, offsetX: 8, offsetY: 8 }],
  [2000, 1000, true, { width: 156, height: 88, scale: 0.072, offsetX: 6, offsetY: 8 }],
  [1000, 3000, false, { width: 148, height: 176, offsetX: 47.333, offsetY: 8 }],
  [1200, 1200, false, { width: 176, height: 176 }],
  [Number.NaN, 0, false, { width: 224, height: 146, scale: 0.65 }],
])("sizes the stage for a canvas of %d by %d (compact: %s)", (width, height, compact, expected) => {
  expect(computeNativeMinimapMetrics(width, height, compact)).toMatchObject(near(expected));
});

it.each([
  [40, 100, 100, true],
  [39, 2199, 1599, false],
  [39, 2200, 100, true],
  [18, 100, 1600, true],
  [17, 5000, 5000, false],
])("rates %i nodes on %i by %i", (nodeCount, contentWidth, contentHeight, large) => {
  expect(isLargeNativeMap({ nodeCount, contentWidth, contentHeight })).toBe(large);
});

// The second view covers 10.4 by 7.8 units, so its lens grows to 20 by 16 about the same centre:
// 112 + (10.4 - 20) / 2 = 107.2.
it.each([
  [rect(0, 0, 2000, 1000), rect(8, 8, 208, 104), false],
  [rect(1000, 500, 100, 75), rect(107.2, 55.9, 20, 16), true],
  [rect(-200, -150, 400, 300), rect(0, 0, 41.6, 31.2), false],
  [rect(-900, -900, 9000, 9000), rect(0, 0, 224, 120), false],
])("puts the lens over %j", (visible, lens, enlarged) => {
  expect(lensOver(visible, metrics)).toEqual(near({ ...lens, enlarged }));
});

// The touch lies at content x 100 and the view's centre at 500, hence 400. The lens ends at 8 +
// 104 = 112, so 113 misses it.
it("takes the lens by the point where it is touched", () => {
  const visible = rect(0, 0, 1000, 500);
  expect(grabOffset({ x: 18.4, y: 8 }, visible, metrics)).toEqual(near({ x: 400, y: 250 }));
  expect(grabOffset({ x: 113, y: 8 }, visible, metrics)).toBeNull();
});

// The tolerance is 5 here, so a left edge at 6 no longer counts as the whole canvas. The last
// view's centre is 100 away from both the root and the branch, and the tie goes to the branch.
it.each([
  [undefined, "计划"],
  [rect(5, 5, 1990, 990), "全局总览"],
  [rect(6, 5, 1990, 990), "设计"],
  [rect(300, 600), "未命名主题"],
  [rect(55, 500), "计划"],
  [rect(100, 500), "计划"],
  [rect(150, 500), "设计"],
])("names the view of %j", (visible, title) => {
  expect(regionLabel(visible, metrics, structure, palette.light, []).title).toBe(title);
});

it("takes the first node of a focused branch as its root", () => {
  const { rootId, regions } = buildNativeMinimapStructure(positions.slice(1, 3));
  expect([rootId, regions.map(({ branchId }) => branchId)]).toEqual(["设计", ["草图"]]);
});

it("draws a branch as one path in its head's colour", () => {
  const { edgeD, branchPaths } = drawTree(positions.slice(0, 3), structure, metrics);
  expect(edgeD).toBe("M13.2 62.6L44.4 10.6M44.4 10.6L210.8 83.4");
  expect(branchPaths).toEqual([
    { slot: branchPaletteSlot("设计"), d: "M39.2 8.0h10.4v5.2h-10.4ZM205.6 80.8h10.4v5.2h-10.4Z" },
  ]);
  expect(drawMatches(positions, new Set(["游离"]), metrics)).toBe("M8.0 106.8h10.4v5.2h-10.4Z");
});

// The 5000 centres spread over 104 units, about 24 to a cell of half a unit, so some 209 boxes
// remain.
it("draws a crowd of nodes no finer than can be seen, and leaves no gap in it", () => {
  const crowd = Array.from({ length: 5000 }, (_, index) =>
    topic(`${index}`, "设计", 900, index / 5),
  );
  const all = [...positions.slice(0, 2), ...crowd];
  const { branchPaths } = drawTree(all, buildNativeMinimapStructure(all), metrics);
  const tops = [...(branchPaths[0]?.d ?? "").matchAll(/M101\.6 ([\d.]+)/g)].map(([, y]) =>
    Number(y),
  );
  expect(tops.length).toBeLessThan(250);
  expect([tops[0], tops.at(-1)]).toEqual([8, expect.closeTo(112, 0)]);
  expect(Math.max(...tops.map((top, index) => top - (tops[index - 1] ?? top)))).toBeLessThan(1);
});
