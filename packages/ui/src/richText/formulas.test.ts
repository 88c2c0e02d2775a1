import { expect, test } from "vitest";
import { renderMobileLatexSvg } from "./formulaCache";
import { formulaSize } from "./formulaSize";

test("the cache keeps the formulas that were used last, each way of drawing apart", () => {
  const inline = renderMobileLatexSvg("x", false);
  const display = renderMobileLatexSvg("x", true);
  expect(display).not.toBe(inline);
  for (let index = 0; index < 2046; index++) renderMobileLatexSvg(`${index}`, false);
  expect(renderMobileLatexSvg(" x ", false)).toBe(inline);

  renderMobileLatexSvg("y", false);
  expect(renderMobileLatexSvg("x", false)).toBe(inline);
  expect(renderMobileLatexSvg("x", true)).not.toBe(display);
});

test("a formula that is too wide shrinks in proportion", () => {
  const formula = { widthEx: 50, heightEx: 4 };
  expect(formulaSize(formula, 20)).toEqual({ width: 520, height: 41.6 });
  expect(formulaSize(formula, 20, 260)).toEqual({ width: 260, height: 20.8 });
});
