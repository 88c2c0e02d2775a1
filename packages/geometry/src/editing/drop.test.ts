/*
 * Tests dragging from the pointer to the new place in the tree. The first tests project a small
 * tree in many layouts and ask which slot a point hits, always with "rb" as the dragged topic. The
 * later ones turn a target and a zone into a parent and an index, and walk the parent links
 * directly.
 */
import { BASE_DIRECTIONS, type Point } from "@velmora/format";
import { expect, it } from "vitest";
import { ALL_LAYOUTS } from "@/tests/support/randomSheet";
import { rectCenter } from "../boxes";
import { projectTree } from "../projection/projectTree";
import type { ProjectTreeOptions } from "../projection/types";
import { distanceBetween } from "../relations/sides";
import { nearestPlaceSlot, placeNodesOf } from "./dropSlots";
import { dropNodesOf, isDescendantOrSelf, placementForDrop, subtreeIds } from "./treeEditing";

/** Each id is its parent's with one more letter. */
const nodes = "r ra raa rab rac rb rba rc rd re"
  .split(" ")
  .map((id) => ({ id, parentId: id.slice(0, -1), title: id }));

function dragOver(options: ProjectTreeOptions) {
  const { positions, parents } = projectTree(nodes, "r", options);
  const places = placeNodesOf(positions, parents);
  return {
    // The layout matters only for topics without flow data of their own, so the default does no
    // harm to a layoutSpec.
    slotAt: (point: Point) => nearestPlaceSlot(places, "rb", point, options.layout ?? "right"),
    rectOf(id: string) {
      const place = places.find((each) => each.id === id);
      if (!place) throw new Error(`${id} is not placed`);
      return place.rect;
    },
  };
}

it.each<ProjectTreeOptions>([
  ...BASE_DIRECTIONS.map((layout) => ({ layout })),
  ...ALL_LAYOUTS.map((layoutSpec) => ({ layoutSpec })),
])("reads a drop by the flow of %j", (options) => {
  const { slotAt, rectOf } = dragOver(options);
  const rect = rectOf("rab");
  const center = rectCenter(rect);
  expect(slotAt(center)).toMatchObject({ targetId: "rab", zone: "inside" });

  // "raa" and "rac" stand on either side of "rab", so the direction towards each shows which way
  // the siblings run in this layout.
  for (const [neighbour, zone] of Object.entries({ raa: "before", rac: "after" })) {
    const beside = rectCenter(rectOf(neighbour));
    const [dx, dy] = [beside.x - center.x, beside.y - center.y];
    const slot = slotAt(
      Math.abs(dx) > Math.abs(dy)
        ? { ...center, x: center.x + Math.sign(dx) * rect.width * 0.45 }
        : { ...center, y: center.y + Math.sign(dy) * rect.height * 0.45 },
    );
    expect(slot).toMatchObject({ targetId: "rab", zone });
    // Without a slot the mark falls back to the topic's own centre, and the strict comparison
    // below then fails.
    const mark = rectCenter(slot?.guide ?? rect);
    expect(distanceBetween(mark, beside)).toBeLessThan(distanceBetween(center, beside));
  }

  // The rectangle is passed as a point, its corner. Even there a top takes the drop inside, having
  // no siblings.
  expect(slotAt(rectOf("r"))).toMatchObject({ targetId: "r", zone: "inside" });
  expect(slotAt(rectCenter(rectOf("rb")))).toBeNull();
  // "rba" travels with the dragged "rb", so it cannot be a target.
  expect(slotAt(rectCenter(rectOf("rba")))?.targetId).not.toBe("rba");
  expect(slotAt({ x: -100, y: -100 })).toBeNull();
});

// On the left side later siblings stand higher, so the upper edge of "rd" means "after".
it("follows the clockwise order up the left of a mind map", () => {
  const { slotAt, rectOf } = dragOver({ layoutSpec: { structure: "mindmap", direction: "both" } });
  const rect = rectOf("rd");
  expect(slotAt({ ...rectCenter(rect), y: rect.y })).toMatchObject({
    targetId: "rd",
    zone: "after",
  });
  // This point is outside the box but within the snap distance of 40, on the side where children
  // grow.
  expect(slotAt({ ...rectCenter(rect), x: rect.x - 20 })).toMatchObject({ zone: "inside" });
});

// Children and siblings both run downwards here, so the place after the head is the one before its
// first child.
it("takes the foot of a list's head for the place before its first item", () => {
  const { slotAt, rectOf } = dragOver({ layoutSpec: { structure: "tree", direction: "right" } });
  const { x, y, height } = rectOf("ra");
  expect(slotAt({ x, y: y + height })).toMatchObject({ targetId: "raa", zone: "before" });
});

// Indexes count the siblings without the dragged topic: moving "ra" after "rc" leaves rb, rc, rd,
// re, hence 2. The null rows are a place beside the top, the topic itself, its own subtree and an
// unknown id.
it.each([
  ["ra", "rc", "after", { parentId: "r", index: 2 }],
  ["ra", "rc", "before", { parentId: "r", index: 1 }],
  ["rd", "rb", "before", { parentId: "r", index: 1 }],
  ["ra", "r", "inside", { parentId: "r", index: 4 }],
  ["rb", "ra", "inside", { parentId: "ra", index: 3 }],
  ["ra", "r", "after", null],
  ["ra", "ra", "before", null],
  ["ra", "rab", "inside", null],
  ["gone", "ra", "inside", null],
] as const)("places %s at %s, %s", (dragged, target, zone, placement) => {
  expect(placementForDrop(dropNodesOf(nodes), dragged, target, zone)).toEqual(placement);
});

// "x" and "y" are each other's parent, so these calls return only if visited ids are remembered.
it("finds what lies below a topic, even where parents form a cycle", () => {
  const parents = { r: null, a: "r", b: "a", x: "y", y: "x" };
  expect([...subtreeIds(parents, "a")]).toEqual(["a", "b"]);
  expect([...subtreeIds(parents, "x")]).toEqual(["x", "y"]);
  const below = ["r", "a", "b", "x"].map((id) => isDescendantOrSelf(parents, "a", id));
  expect(below).toEqual([false, true, true, false]);
});
