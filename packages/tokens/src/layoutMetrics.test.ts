/*
 * Checks resolveLayoutMetrics at chosen widths, with the height fixed at 800.
 */
import { expect, test } from "vitest";
import { type LayoutMetrics, resolveLayoutMetrics } from "./layoutMetrics";

// A row names just the fields that matter at its width, since toMatchObject ignores the others. At
// 400 both limits come to 400 - 48 = 352.
test.each<[number, Partial<LayoutMetrics>]>([
  [Number.NaN, { width: 0, layoutClass: "compact", dialogMaxWidth: 320, popoverMaxWidth: 300 }],
  [400, { dialogMaxWidth: 352, popoverMaxWidth: 352 }],
  [599, { layoutClass: "compact", libraryGridColumns: 1, isWideScreen: false }],
  [600, { layoutClass: "medium", libraryGridColumns: 2, isWideScreen: true }],
  [900, { layoutClass: "expanded", libraryGridColumns: 2, canDockInspector: false }],
  [960, { canDockInspector: true, inspectorWidth: 336, dialogMaxWidth: 580 }],
  [1100, { libraryGridColumns: 3, isWide: false }],
  [1280, { isWide: true }],
])("a window %d wide", (width, expected) => {
  expect(resolveLayoutMetrics(width, 800)).toMatchObject(expected);
});
