/*
 * Checks that the list form and the index form of the obstacles agree, first on small cases with
 * known answers and then on seeded random boxes. Since either form may serve a route, a difference
 * between them would make the route depend on how many boxes the sheet has.
 */
import { CURVE_SIDES } from "@velmora/format";
import { expect, it } from "vitest";
import { type SeededRandom, seededRandom } from "@/tests/support/random";
import { cubicThrough, straightSegment } from "../cubic";
import type { LayoutRect } from "../shapes";
import { buildObstacleIndex } from "./obstacleIndex";
import { obstaclesOf } from "./obstacles";

const box = (x: number, y: number, width = 100, height = 40) => ({ x, y, width, height });
const [from, to] = [box(0, 0), box(2000, 0)];

/** The same obstacles as a list and as an index. */
const bothForms = (boxes: LayoutRect[], start = from, end = to) =>
  [undefined, buildObstacleIndex(boxes)].map((index) => obstaclesOf(start, end, boxes, index));

/**
 * Starts inside one end box and stops inside the other at y 20, so the ends would be counted if
 * they were not left out.
 */
const level = (y: number) => straightSegment({ x: 50, y }, { x: 2050, y });
const fiveInARow = [1, 2, 3, 4, 5].map((place) => box(place * 300, 0, 250));

// The boxes reach down to y 40 and their margin adds 4. A curve at y 43.9 therefore hits all five,
// while one at 44 merely touches the margin, which is no hit.
it.each([
  ["nothing", [], 20, 9, 0],
  ["every box once", fiveInARow, 20, 9, 5],
  ["up to the limit", fiveInARow, 20, 3, 3],
  ["a pass within the margin", fiveInARow, 43.9, 9, 5],
  ["no touch of the margin", fiveInARow, 44, 9, 0],
  ["no box with an end's geometry", [from, { ...from }, to], 20, 9, 0],
])("counts %s", (_, boxes, y, limit, hits) => {
  expect(bothForms(boxes).map((form) => form.hitCount(level(y), limit))).toEqual([hits, hits]);
});

it("bends far enough for the largest box that is no end", () => {
  const large = box(0, 0, 400, 300);
  const limits = (boxes: LayoutRect[], start: LayoutRect) =>
    bothForms(boxes, start).map((form) => form.bendLimit);
  expect(limits([box(0, 500)], from)).toEqual([320, 320]);
  expect(limits([large], from)).toEqual([720, 720]);
  // The copies of the large box equal the end, so the 300 by 50 box decides. If the index kept
  // equal boxes apart, the copies would fill its three places for the largest reaches and push
  // that box out.
  expect(limits([large, large, large, box(0, 500, 300, 50)], large)).toEqual([430, 430]);
});

it("keeps counting when the query mark starts over", () => {
  const index = buildObstacleIndex(fiveInARow);
  const obstacles = obstaclesOf(from, to, fiveInARow, index);
  obstacles.hitCount(level(20), 9);
  // This is 16 short of the largest value that the Int32Array of stamps can hold. The query before
  // has left low stamps behind, and a counter that starts over could match them and skip those
  // boxes as already seen.
  index.stampCounter = 2147483631;
  expect([obstacles.hitCount(level(20), 9), index.stampCounter]).toEqual([5, 1]);
});

/** On a coarse grid, so that equal boxes, equal centres and touching edges all occur. */
const gridPoint = (random: SeededRandom) => ({
  x: random.int(0, 40) * 20,
  y: random.int(0, 40) * 4 ** random.int(1, 2),
});

// Eight boxes fill a single leaf and nine force the first split. With 33 the halves are 16 and 17,
// so the leaves lie at unequal depths.
it.each([1, 8, 9, 33, 500])("answers from an index of %i boxes as from their list", (count) => {
  const random = seededRandom(count);
  const point = () => gridPoint(random);
  const boxes = Array.from({ length: count }, () => ({
    ...point(),
    width: random.int(1, 20) * 16,
    height: random.int(1, 4) * 16,
  }));
  for (let round = 0; round < 200; round++) {
    const cubic = cubicThrough(point(), point(), point(), point());
    const limit = random.pick([1, 3, Number.POSITIVE_INFINITY]);
    const { x, y } = point();
    const region = { xLo: x, xHi: x + 60, yLo: y, yHi: y + 60 };
    // The ends are picked from the boxes themselves, and may be the same one, so that both forms
    // have to leave them out.
    const [listed, indexed] = bothForms(boxes, random.pick(boxes), random.pick(boxes)).map(
      (form) => [
        form.hitCount(cubic, limit),
        form.bendLimit,
        CURVE_SIDES.map((side) => form.blockerPeak(side, x, region)),
      ],
    );
    expect(indexed).toEqual(listed);
  }
});
