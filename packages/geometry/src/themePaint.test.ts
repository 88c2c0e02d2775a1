/*
 * Checks how a map's paint is resolved, first from the light and dark palettes alone, then from
 * small sets of theme tokens. The token cases cover defaults, values that are passed over, and
 * tokens that stand in for one another.
 */
import { palette } from "@velmora/tokens";
import { expect, it } from "vitest";
import { resolveMapThemePaint } from "./themePaint";

it.each([
  ["light", ["#bfc4b0", "#fcfbf6", "#edede0", "#b6baab"]],
  ["dark", ["#5e6d55", "#1b2717", "#273523", "#596353"]],
] as const)("follows the %s palette without tokens", (mode, blends) => {
  const paint = resolveMapThemePaint(undefined, palette[mode]);
  const { rootBorder, branchSurface, branchBorder, relationLabel } = paint;
  expect([rootBorder, branchSurface, branchBorder, relationLabel.border]).toEqual(blends);
  // An empty token object must count as no theme at all.
  expect(resolveMapThemePaint({}, palette[mode])).toEqual(paint);
});

// Each case lists only the fields it is about. With "#FFF" as canvas the default stays, and the
// eight-digit node.text gives way to node.color, which then colours the border too.
it.each([
  [
    { "node.border.style": "double" },
    { nodeBorderWidth: 3, effectiveBorderWidth: 1, doubleBorderInset: 2 },
  ],
  [{ "node.border.style": "double", "node.border.width": "4px" }, { doubleBorderInset: 3 }],
  [
    { "node.border.style": "none", "node.border.width": "2px" },
    { nodeBorderWidth: 0, effectiveBorderWidth: 0 },
  ],
  [
    { "canvas.background": "#FFF", "node.text": "#11223344", "node.color": "#010203" },
    { canvas: "#FAFBF8", nodeText: "#010203", leafBorder: "#010203" },
  ],
  [
    { "line.style": "wavy", "relation.line.style": "wavy", "line.width": "4.5px" },
    { lineDash: undefined, relationLineDash: "4,3", lineWidth: 1.5 },
  ],
  [
    { "line.style": "dotted", "relation.line.style": "solid", "line.width": "3.25px" },
    { lineDash: "1,5", relationLineDash: undefined, relationLineWidth: 3.25 },
  ],
  [{ "root.surface": "#123456" }, { rootBorder: "#123456", relationLabel: { radius: 999 } }],
  [
    { "branch.color": "#abcdef", "branch.6": "#000000" },
    { connector: "#abcdef", branches: [...Array(5).fill("#abcdef"), "#000000"] },
  ],
  [{ "relation.label.style": "underline" }, { relationLabel: { borderWidth: 0, underline: true } }],
])("paints the tokens %j", (tokens, expected) => {
  // The dark palette is passed but must not show through, since any token switches to the theme's
  // own defaults.
  expect(resolveMapThemePaint(tokens, palette.dark)).toMatchObject(expected);
});
