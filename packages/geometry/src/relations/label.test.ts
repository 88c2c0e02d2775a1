/*
 * Pins label sizes, label frames and arrowhead paths to worked numbers. The placement cases share
 * one straight curve from (100, 24) to (2000, 24), so an unhindered label of 36 by 20 is centred
 * on (1050, 24) and has its corner at (1032, 14).
 */
import { expect, it } from "vitest";
import { cubicThrough, straightSegment } from "../cubic";
import { relationArrowheadPath } from "./arrowhead";
import { placeRelationLabel, type RelationLabelOptions, relationLabelSize } from "./label";

const box = (x: number, y: number, width = 100, height = 48) => ({ x, y, width, height });

// Widths are the text's advance plus 12, capped at 144: the twelve wide characters would need 156.
// Blank text has no size at all.
it.each([
  ["abc", 35],
  ["依赖", 36],
  ["依赖".repeat(6), 144],
  [" a\n\u3000 b\ufeff", 35],
  ["😀", 24],
  [" \t", undefined],
])("measures %j", (text, width) => {
  expect(relationLabelSize(text)?.width).toBe(width);
});

// Obstacles grow by 6 and the search moves in steps of 4. The earlier label then starts at y 8, so
// a step of 24 (y -10) still overlaps it and 28 (y -14) is the first free one.
it.each<[string, RelationLabelOptions, object]>([
  ["on the middle of the curve", {}, box(1032, 14, 36, 20)],
  ["at its least width", { minWidth: 200 }, box(950, 14, 200, 20)],
  ["above an earlier label", { occupied: [box(1032, 14, 36, 20)] }, box(1032, -14, 36, 20)],
  ["below when that is nearer", { nodes: [box(1000, -20)] }, box(1032, 34, 36, 20)],
  ["along the curve past a wall", { nodes: [box(1000, -500, 100, 1000)] }, { y: 14, x: 617.325 }],
  ["where it covers least", { nodes: [box(-100, -215, 2400, 1000)] }, box(1032, -226, 36, 20)],
  ["near the middle among equals", { nodes: [box(0, -900, 2400, 2000)] }, box(1032, 18, 36, 20)],
])("places a label %s", (_, options, frame) => {
  const near = Object.entries(frame).map(([key, value]) => [key, expect.closeTo(value)]);
  const cubic = straightSegment({ x: 100, y: 24 }, { x: 2000, y: 24 });
  expect(placeRelationLabel(box(0, 0), box(2000, 0), "依赖", { cubic, ...options })).toMatchObject(
    Object.fromEntries(near),
  );
});

it("points the arrowhead along the last stretch of the curve that has a direction", () => {
  const [start, tip] = [
    { x: 100, y: 0 },
    { x: 100, y: 50 },
  ];
  // The second control point lies left of the tip, so the arrowhead points right although the
  // curve starts above.
  expect(relationArrowheadPath(cubicThrough(start, start, { x: 80, y: 50 }, tip))).toBe(
    "M 100.00 50.00 L 92.50 53.15 L 92.50 46.85 Z",
  );
  expect(relationArrowheadPath(straightSegment(start, tip), 10)).toBe(
    "M 100.00 50.00 L 95.80 40.00 L 104.20 40.00 Z",
  );
  expect(relationArrowheadPath(straightSegment(tip, tip))).toBeNull();
});
