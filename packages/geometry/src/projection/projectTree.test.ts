/*
 * Runs whole sheets through projectTree and compares rows, sizes, corners and groups with exact
 * results. Short ids spell out the tree, so a single string describes both the topics and their
 * parents. The cases go from the choice of rows through sizes to the two ways of placing a sheet,
 * plain and structured, and end with the bars that join two boxes.
 */
import type { DocumentNode } from "@velmora/format";
import { describe, expect, it } from "vitest";
import { resolvedCanvasOffset } from "../layout/offsets";
import { connectionSegments } from "./elbowBars";
import { projectTree } from "./projectTree";
import type { ProjectTreeOptions, TreeProjection } from "./types";

/** Each id is its parent's with one more letter. Topics are 176, 128 and 112 wide by depth. */
function topics(ids: string, extra: Record<string, Partial<DocumentNode>> = {}): DocumentNode[] {
  return ids.split(" ").map((id) => {
    // Looking up "__proto__" in extra finds Object.prototype, which spreads to nothing.
    return { id, parentId: id.slice(0, -1) || undefined, title: id, ...extra[id] };
  });
}

const rowsOf = ({ rows }: TreeProjection) =>
  rows.map(({ node, depth }) => node.id + depth).join(" ");
const cornersOf = ({ positions }: TreeProjection) =>
  positions.map(({ node, x, y }) => `${node.id} ${x},${y}`).join("; ");

const logic = { layoutSpec: { structure: "logic", direction: "right" } } as const;

describe("rows", () => {
  // Only ra is counted, with raa and raaa below it. raa is folded too but out of sight, and rb has
  // nothing to hide.
  it("follows the order of siblings and counts what collapsed topics hide", () => {
    const nodes = topics("ra raa raaa rb r", { ra: { childOrder: 1 }, rb: { childOrder: 0 } });
    const map = projectTree(nodes, "r", { collapsedIds: new Set(["ra", "raa", "rb"]) });
    expect(rowsOf(map)).toBe("r0 rb1 ra1");
    expect(Object.fromEntries(map.hiddenCounts)).toEqual({ ra: 2 });
    expect(Object.fromEntries(map.childCounts)).toEqual({ r: 2, ra: 1, raa: 1 });
    expect(map.parents).toEqual({ r: null, ra: "r", rb: "r" });
  });

  // xa and __proto__ name parents that are not there and become tops; c and ca name each other,
  // and the cycle is opened at c. Plain assignment to the key __proto__ would set a prototype, so
  // the number of keys shows that its rectangle is really stored.
  it.each([{}, logic])("shows orphans, cycles and awkward ids once each: %j", (options) => {
    const nodes = topics("r xa c ca __proto__", {
      c: { parentId: "ca", canvasOffset: { x: 5, y: 5 } },
    });
    const map = projectTree(nodes, "r", options);
    expect(rowsOf(map)).toBe("r0 xa0 c0 ca1 __proto__0");
    expect(Object.keys(map.placedRects)).toHaveLength(nodes.length);
  });

  it("gives an empty sheet the least canvas", () => {
    expect(projectTree([], "r", logic)).toMatchObject({ positions: [], width: 200, height: 80 });
  });
});

describe("sizes", () => {
  // The measured 20 of r comes out as 56, so measured heights have a floor. rc was not measured
  // and gets its estimate of 50.
  it("prefers the editor's height to the measured one, and that to the estimate", () => {
    const normalHeights = new Map(Object.entries({ r: 20, ra: 90, rb: 70 }));
    const options = { normalHeights, editingId: "ra", editingHeight: 60 };
    const { positions } = projectTree(topics("r ra rb rc"), "r", options);
    expect(positions.map(({ height }) => height)).toEqual([56, 60, 70, 50]);
  });

  // At the same viewport width, a second level or growth to both sides leaves the widths uncapped.
  // A cap of 100 still gives a root of 112, the least that an estimate allows.
  it.each<[string, ProjectTreeOptions, number, number]>([
    ["r ra", { viewportWidth: 360 }, 140, 140],
    ["r ra", { viewportWidth: 280 }, 100, 112],
    ["r ra", { viewportWidth: 360, layout: "both" }, 168, 176],
    ["r ra raa", { viewportWidth: 360 }, 168, 176],
  ])("caps the width of %s with %j", (ids, options, nodeWidth, rootWidth) => {
    const map = projectTree(topics(ids), "r", options);
    expect([map.nodeWidth, map.positions[0]?.width]).toEqual([nodeWidth, rootWidth]);
  });
});

describe("a sheet with only a direction", () => {
  // For "right", three children of 50 with gaps of 16 make a block of 182, and r, 57 high, is
  // centred beside it at 16 + (182 - 57) / 2 = 78.5. The separate tree x follows at 16 + 182 + 16
  // = 214.
  it.each([
    ["right", "r 16,78.5; ra 240,16; rb 240,82; rba 416,83; rc 240,148; x 16,214"],
    ["left", "r 352,78.5; ra 176,16; rb 176,82; rba 16,83; rc 176,148; x 352,214"],
    ["both", "r 352,45.5; ra 576,16; rc 576,82; rb 176,49; rba 16,50; x 352,148"],
    ["down", "r 136,16; ra 16,121; rb 160,121; rba 168,219; rc 304,121; x 480,16"],
  ] as const)("grows %s", (layout, corners) => {
    const map = projectTree(topics("r ra rb rba rc x"), "r", { layout });
    expect(cornersOf(map)).toBe(corners);
    expect(map.layoutEdges).toBeUndefined();
  });

  // With -300, ra would lie at -60, so the whole sheet moves by 76 to bring it back to the margin
  // of 16.
  it.each([
    [{ x: 10, y: 30 }, "r 16,16; ra 250,49.5; raa 426,50.5"],
    [{ x: -300, y: 0 }, "r 92,16; ra 16,19.5; raa 192,20.5"],
  ])("carries a subtree along by %j and keeps the margin", (canvasOffset, corners) => {
    const map = projectTree(topics("r ra raa", { ra: { canvasOffset } }), "r");
    expect(cornersOf(map)).toBe(corners);
    // A further drag adds to the offset of ra. raa only came along, so its own offset starts from
    // zero.
    const offsetAfter = (id: string) =>
      resolvedCanvasOffset(map.baseRects, map.placedRects, map.parents, id, { x: 1, y: 2 });
    expect(offsetAfter("ra")).toEqual({ x: canvasOffset.x + 1, y: canvasOffset.y + 2 });
    expect(offsetAfter("raa")).toEqual({ x: 1, y: 2 });
  });
});

describe("a sheet with a structure", () => {
  const boundary = { id: "b", parentId: "ra", startNodeId: "raa", endNodeId: "raa" };
  const groups = { boundaries: [boundary], summaries: [] };

  it("is one that has a group or a branch structure, too", () => {
    const overridden = topics("r ra raa", { ra: { layoutOverride: logic.layoutSpec } });
    // A plain sheet leaves layoutEdges undefined, so a list of edges shows that the structured way
    // was taken.
    expect(projectTree(overridden, "r").layoutEdges).toHaveLength(2);
    expect(projectTree(topics("r ra raa"), "r", { groups }).boundaries).toMatchObject([boundary]);
  });

  // The branch of ra has five topics and the other three have four together. Folding ra or making
  // rd 900 high changes what is seen, yet must not send a branch to the other side.
  it.each<[ProjectTreeOptions, Record<string, Partial<DocumentNode>>]>([
    [{ layoutSpec: { structure: "mindmap", direction: "both" } }, {}],
    [{ layout: "both" }, { raa: { layoutOverride: logic.layoutSpec } }],
  ])("keeps its branches on their sides through folds and tall titles: %j", (options, extra) => {
    const nodes = topics("r ra raa raaa rab rac rb rc rca rd", extra);
    const sidesWith = (change: ProjectTreeOptions) =>
      projectTree(nodes, "r", { ...options, ...change })
        .positions.filter(({ depth }) => depth === 1)
        .map(({ side }) => side);
    const sides = ["right", "left", "left", "left"];
    expect(sidesWith({})).toEqual(sides);
    expect(sidesWith({ collapsedIds: new Set(["ra"]) })).toEqual(sides);
    expect(sidesWith({ normalHeights: new Map([["rd", 900]]) })).toEqual(sides);
  });

  // In the second sheet raa hangs under r, while the boundary still names ra as its parent.
  it("draws no group whose run is hidden or has moved away", () => {
    const hidden = projectTree(topics("r ra raa"), "r", { groups, collapsedIds: new Set(["ra"]) });
    const moved = projectTree(topics("r ra raa", { raa: { parentId: "r" } }), "r", { groups });
    expect([hidden.boundaries, moved.boundaries]).toEqual([[], []]);
  });

  // r is 57 high, so x stands at 16 + 57 + 16 = 89, and its drag adds 100 to that.
  it("stacks further trees below, where they can still be dragged", () => {
    expect(cornersOf(projectTree(topics("r x"), "r", logic))).toBe("r 16,16; x 16,89");
    const dragged = topics("r x", { x: { canvasOffset: { x: 0, y: 100 } } });
    expect(cornersOf(projectTree(dragged, "r", logic))).toBe("r 16,16; x 16,189");
  });
});

// The line runs between the middles of the facing sides and turns halfway across the gap of 48, at
// 124.
it("joins two boxes by three bars", () => {
  const size = { width: 100, height: 40 };
  expect(connectionSegments({ x: 0, y: 100, ...size }, { x: 148, y: 0, ...size })).toEqual([
    { left: 100, top: 120, width: 24, height: 1.5 },
    { left: 124, top: 20, width: 1.5, height: 100 },
    { left: 124, top: 20, width: 24, height: 1.5 },
  ]);
});
