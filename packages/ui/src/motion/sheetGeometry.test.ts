/*
 * Checks sheet layout at the clamps and on both sides of the phone breakpoint, with windows 599
 * and 600 wide.
 */
import { expect, test } from "vitest";
import { resolveSheetGeometry, type SheetPlacement } from "./sheetGeometry";

// With 300 of keyboard, a height of 700 and 40 on top leave 360, while a height of 400 and the
// default 24 leave 76, raised to 156.
test.each<[number, number, number, SheetPlacement, object]>([
  [390, 844, 0, {}, { arrangement: "bottom", hidden: { y: 523 } }],
  [390, 700, 300, { topPadding: 40 }, { size: { maxHeight: 360 } }],
  [390, 400, 300, {}, { size: { maxHeight: 156 }, hidden: { y: 280 } }],
  [599, 1000, 0, { widePresentation: "side-sheet" }, { arrangement: "bottom", hidden: { y: 560 } }],
  [600, 800, 0, { widePresentation: "side-sheet" }, { size: { width: 356 }, hidden: { x: 356 } }],
  [600, 800, 0, { widePresentation: "side-sheet", wideMaxWidth: 700 }, { size: { width: 560 } }],
  [1024, 800, 0, { topPadding: 8 }, { paddingTop: 16, size: { maxWidth: 560, maxHeight: 784 } }],
  [1024, 800, 0, { widePresentation: "popover" }, { size: { maxWidth: 380 } }],
])(
  "a %d by %d window with %d of keyboard and %j",
  (width, height, keyboard, placement, expected) => {
    // Compares only the keys that a row lists.
    expect(resolveSheetGeometry({ width, height }, keyboard, placement)).toMatchObject(expected);
  },
);
