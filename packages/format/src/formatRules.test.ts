/*
 * Pins down how the format treats faulty input: checks that guard writing refuse it, while readers
 * of stored data keep what is still usable.
 */
import { expect, test } from "vitest";
import { checkRelationCurve, readRelationCurve, reverseRelationCurve } from "./curve";
import { readGroups } from "./groups";
import { resolveSheetLayout } from "./layoutSpec";
import { checkThemeToken } from "./themeTokens";

test("a curve is refused for one bad field when written, and keeps its sound ones when read", () => {
  // Only `c2` is at fault, its `x` being one past 10,000. The check refuses the whole curve for
  // it; the reader drops `c2` alone and rounds `c1` to whole numbers.
  const curve = { c1: { x: 1.6, y: -0.2 }, c2: { x: 10_001, y: 0 }, fromSide: "top" };
  expect(checkRelationCurve(curve)).toBe("终点控制点坐标超出画布允许范围");
  expect(checkRelationCurve({})).toBe("关系曲线至少需要包含一个控制点或附着边");

  const read = readRelationCurve(curve);
  expect(read).toEqual({ c1: { x: 2, y: 0 }, fromSide: "top" });
  // Reversing swaps the ends, so `c1` becomes `c2` and `fromSide` becomes `toSide`.
  expect(read && reverseRelationCurve(read)).toEqual({ c2: { x: 2, y: 0 }, toSide: "top" });
});

test("ill-formed and repeated groups are dropped without taking the others along", () => {
  const run = { id: "g", parentId: null, startNodeId: "a", endNodeId: "a" };
  // The entry with the bad colour must not claim the id "g", or the sound one after it would be
  // lost as a repeat. The empty title vanishes, which leaves exactly `run`.
  const groups = readGroups({
    boundaries: [null, { ...run, color: "#abc" }, { ...run, title: "" }, { ...run, title: "重复" }],
    summaries: [{ ...run, title: "根没有概要" }],
  });
  expect(groups).toEqual({ boundaries: [run], summaries: [] });
});

// In the second row a fishbone can't go up, so the sheet's own direction decides.
test.each([
  [{ structure: "orgchart", direction: "up" }, "down", { structure: "orgchart", direction: "up" }],
  [{ structure: "fishbone", direction: "up" }, "left", { structure: "logic", direction: "left" }],
  [undefined, "both", { structure: "mindmap", direction: "both" }],
  [undefined, "up", undefined],
])("the layout %j on a sheet that goes %s", (extension, direction, layout) => {
  expect(resolveSheetLayout(extension, direction)).toEqual(layout);
});

test.each([
  ["line.width", "4.00px", true],
  ["line.width", "4.01px", false],
  ["branch.1", "#abc", false],
  ["line.shape", "orthogonal", true],
  ["constructor", "solid", false],
])("the theme token %s = %s is sound: %s", (key, value, sound) => {
  expect(checkThemeToken(key, value) === undefined).toBe(sound);
});
