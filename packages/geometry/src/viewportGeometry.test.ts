/*
 * Checks the camera's arithmetic on a 400 by 800 viewport. The expected numbers rest on the design
 * tokens: scale stays between 0.2 and 4, and the free area starts at least 16 units inside each
 * edge. Changing one of those tokens means working the poses out again.
 */
import { expect, it } from "vitest";
import {
  centeredTransformTranslation,
  constrainViewport,
  fitContentViewport,
  focusRectViewport,
  rubberViewport,
  sameViewport,
  scaleAroundPoint,
  showsWhole,
  validGeometry,
} from "./viewportGeometry";

const phone = (contentWidth: number, contentHeight: number) => ({
  width: 400,
  height: 800,
  contentWidth,
  contentHeight,
});
const pose = (scale: number, x: number, y: number) => ({ scale, x, y });

// The first canvas is limited by its width: (400 − 2 × 16) / 800 = 0.46. The next two would need
// less than 0.2 and stop there.
it.each([
  [800, 600, pose(0.46, 16, 262)],
  [2000, 1000, pose(0.2, 0, 300)],
  [3000, 3000, pose(0.2, -100, 100)],
  [100, 100, pose(1, 150, 350)],
])("fits a canvas of %i by %i", (width, height, fitted) => {
  expect(fitContentViewport(phone(width, height))).toEqual(fitted);
});

it("centres a focused rectangle in the free area, or shows the leading edge of a large one", () => {
  const rect = { x: 1000, y: 1000, width: 200, height: 50 };
  const focus = (scale?: number) =>
    focusRectViewport(pose(1, 0, 0), rect, phone(3000, 3000), scale, { top: 100, left: 4 });
  expect(focus()).toEqual(pose(1, -900, -583));
  // At scale 2 the box is 400 wide but only 368 are free, so its left edge goes to 16: 16 − 2000 =
  // −1984.
  expect(focus(2)).toEqual(pose(2, -1984, -1608));
});

it("focuses on a rectangle above a card in the corner, or beside it", () => {
  const card = { cornerWidth: 200, cornerHeight: 500 };
  const focus = (width: number, height: number) => {
    const rect = { x: 1000, y: 1000, width, height };
    const focused = focusRectViewport(pose(1, 0, 0), rect, phone(3000, 3000), 1, card);
    expect(showsWhole(rect, focused, phone(3000, 3000), card, 12)).toBe(true);
    return focused;
  };
  // Above the card 268 units stay free, enough for a height of 50 but not for 300, which moves
  // into the 168 beside it.
  expect(focus(200, 50)).toEqual(pose(1, -900, -875));
  expect(focus(150, 300)).toEqual(pose(1, -975, -750));
});

it.each([
  [pose(0.1, 9999, -9999), pose(0.2, 300, -400)],
  [pose(5, 0, 0), pose(4, 0, 0)],
  [pose(Number.NaN, Number.NaN, Number.POSITIVE_INFINITY), pose(1, 0, 0)],
])("constrains %j", (given, constrained) => {
  expect(constrainViewport(given, phone(3000, 3000))).toEqual(constrained);
});

it("gives way beyond the range with growing resistance", () => {
  const pulled = (x: number) => rubberViewport(pose(1, x, 0), phone(3000, 3000)).x;
  // The range ends at 300. At 348 the excess of 48 gives 48 × 0.55 / 2 = 13.2, and no pull reaches
  // 300 + 48 × 0.55 = 326.4.
  expect([120, 348, Number.NaN].map(pulled)).toEqual([120, 313.2, 0]);
  expect(pulled(1e6)).toBeLessThan(326.4);
});

it("zooms about a point, and places a view that scales about its centre", () => {
  const focal = { x: 100, y: 100 };
  const zoomed = scaleAroundPoint(pose(1, 0, 0), focal, focal, 2);
  expect(zoomed).toEqual(pose(2, -100, -100));
  expect(centeredTransformTranslation(zoomed, 600, 400)).toEqual({ x: 200, y: 100 });
});

it("tells valid geometries and equal poses", () => {
  const sizes = [1, 0, -1, Number.NaN, Number.POSITIVE_INFINITY];
  expect(sizes.filter((size) => validGeometry(phone(size, 100)))).toEqual([1]);
  expect(sameViewport(pose(1, 0, 0), pose(1.00005, 0.25, 0.25))).toBe(true);
  expect(sameViewport(pose(1, 0, 0), pose(1, 0.3, 0))).toBe(false);
});
