/*
 * Checks the overlap in a window 800 high.
 */
import { expect, test } from "vitest";
import { resolveKeyboardOverlap } from "./keyboardOverlap";

// A top edge at 500.5 leaves 299.5, rounded to 300. One at 820 gives -20, held at 0.
test.each([
  ["reaching past the window", 500, 320, 300],
  ["floating above the bottom", 400, 200, 200],
  ["on a half pixel", 500.5, 320, 300],
  ["below a window that was resized for it", 820, 320, 0],
  ["without a top edge", 0, 320, 0],
  ["without a height", 500, Number.NaN, 0],
])("a keyboard %s", (_, screenY, height, inset) => {
  expect(resolveKeyboardOverlap({ screenY, height }, 800)).toBe(inset);
});
