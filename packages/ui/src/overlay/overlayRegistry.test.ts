/*
 * Takes one registry through repeated, changed, removed and returning entries, and checks the
 * drawing order and when listeners are called.
 */
import { expect, test, vi } from "vitest";
import { createOverlayRegistry } from "./overlayRegistry";

test("keeps the drawing order and publishes only real changes", () => {
  const registry = createOverlayRegistry();
  const drawn = () => registry.getEntries().map(({ node }) => node);
  registry.upsert("a", true, "A");
  registry.upsert("b", false, "B");

  const listener = vi.fn();
  registry.subscribe(listener);
  // Neither call may notify: an equal flag and node return early, and deleting an absent id yields
  // false.
  registry.upsert("a", true, "A");
  registry.remove("unknown");
  expect(listener).not.toHaveBeenCalled();

  registry.upsert("a", true, "A2");
  expect(drawn()).toEqual(["A2", "B"]);
  registry.remove("a");
  expect(registry.getHasActive()).toBe(false);
  registry.upsert("a", true, "A3");
  expect(drawn()).toEqual(["B", "A3"]);
  expect(registry.getHasActive()).toBe(true);
});
