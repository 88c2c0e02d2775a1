/*
 * Checks the formula cache by object identity, and the sizing of formulas by expected results.
 */
import { renderMobileLatexSvg } from "@velmora/markdown";
import { expect, test } from "vitest";
import { formulaSize } from "./formulaSize";

test("the cache keeps the formulas that were used last, each way of drawing apart", () => {
  const inline = renderMobileLatexSvg("x", false);
  const display = renderMobileLatexSvg("x", true);
  expect(display).not.toBe(inline);
  // With the two drawings of x these make 2048 entries. Asking for the padded x counts as a use of
  // the inline one, so y pushes out the display one.
  for (let index = 0; index < 2046; index++) renderMobileLatexSvg(`${index}`, false);
  expect(renderMobileLatexSvg(" x ", false)).toBe(inline);

  renderMobileLatexSvg("y", false);
  expect(renderMobileLatexSvg("x", false)).toBe(inline);
  expect(renderMobileLatexSvg("x", true)).not.toBe(display);
});

// Density 2 counts as 3, so the longest side is 4096 / 3, or 1365; density 4 allows 1024. The last
// two cases would need a scale below 0.4.
test.each([
  [50, 4, 2, { width: 520, height: 42 }],
  [200, 4, 2, { width: 1365, height: 28 }],
  [200, 4, 4, { width: 1024, height: 21 }],
  [100, 100, 3, { width: 667, height: 667 }],
  [4, 4000, 1, undefined],
  [400, 400, 1, undefined],
])("a formula of %i by %i ex at density %i fits a bitmap", (widthEx, heightEx, ratio, size) => {
  expect(formulaSize({ widthEx, heightEx }, 20, ratio)).toEqual(size);
});
