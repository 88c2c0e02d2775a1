/*
 * Checks connector paths as exact text, then the cubic arithmetic beneath them. Every connector
 * case starts from the same parent at the origin, so the expected numbers can be worked out by
 * hand.
 */
import { expect, it } from "vitest";
import { connectorSvgPath, mindmapConnectorPath } from "./connector";
import { cubicArcLength, pointOnCubic, sCurve, straightSegment } from "./cubic";

/**
 * The centre lies 5 across and 24 down from the corner, which explains the 24 and 80 in the paths.
 */
const box = (x: number, y: number) => ({ x, y, width: 10, height: 48 });

// A level elbow keeps its middle line of no length. Boxes with one centre count as sideways under
// "facing", so the last path runs from right side to left side.
it.each([
  ["right", "curve", box(58, 56), "M 10 24 C 34 24, 34 80, 58 80"],
  ["right", "orthogonal", box(58, 56), "M 10 24 L 34 24 L 34 80 L 58 80"],
  ["right", "orthogonal", box(58, 0), "M 10 24 L 34 24 L 34 24 L 58 24"],
  ["right", "straight", box(58, 56), "M 10 24 L 58 80"],
  ["up", "straight", box(58, 56), "M 10 24 L 58 80"],
  ["both", "curve", box(-58, 56), "M 0 24 C -24 24, -24 80, -48 80"],
  ["both", "straight", box(0, 100), "M 10 24 L 0 124"],
  ["down", "orthogonal", box(40, 100), "M 5 48 L 5 74 L 45 74 L 45 100"],
  ["down", "curve", box(40, -100), "M 5 48 C 5 -26, 45 -26, 45 -100"],
  ["facing", "curve", box(40, -100), "M 5 0 C 5 -26, 45 -26, 45 -52"],
  ["facing", "straight", box(0, 0), "M 10 24 L 0 24"],
] as const)("draws a %s %s connector to %j", (direction, shape, child, path) => {
  expect(mindmapConnectorPath(box(0, 0), child, direction, shape)).toBe(path);
  const { d, jointX, jointY } = connectorSvgPath(box(0, 0), child, direction, shape);
  expect(d).toMatch(`M ${jointX} ${jointY} `);
});

// Parameters outside 0 to 1 are clamped, so -1 and 2 give the two ends.
it("evaluates a cubic within its ends and measures it", () => {
  const cubic = sCurve({ x: 10, y: 24 }, { x: 58, y: 80 }, "x");
  expect([-1, 0.5, 2].map((t) => pointOnCubic(cubic, t))).toEqual([
    { x: 10, y: 24 },
    { x: 34, y: 52 },
    { x: 58, y: 80 },
  ]);
  expect(cubicArcLength(straightSegment({ x: 0, y: 0 }, { x: 30, y: 40 }))).toBeCloseTo(50, 9);
});
