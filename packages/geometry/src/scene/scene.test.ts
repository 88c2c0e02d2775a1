/*
 * Checks the path from a projected topic tree to what a sheet paints: the theme is resolved to a
 * paint, the projection becomes a canvas with its relations, and the canvas is turned into vector
 * paths. Further tests cover the box, width, text colour and link label of a single topic, without
 * building a canvas. The small tree, the default light paint and the grouped projection are built
 * once at the top and shared, so adding a topic there changes the widths and paths expected
 * further down.
 */
import { branchPaletteSlot, type DocumentGroup } from "@velmora/format";
import { palette } from "@velmora/tokens";
import { describe, expect, test } from "vitest";
import { topicsAt } from "@/tests/support/viewScene";
import { segmentBox } from "../layout/rects";
import { estimateNodeSize } from "../projection/nodeSize";
import { projectTree } from "../projection/projectTree";
import { branchColorOf } from "./branchColors";
import { buildMapCanvas } from "./canvas";
import { resolveDocumentPaint } from "./documentPaint";
import { readableNodeTextColor, shortLinkLabel, topicBox, topicTitleLook } from "./topicLook";
import { widthForExtras } from "./topicWidth";
import { raisedRelations, vectorPaths } from "./vectorPaths";

const nodes = topicsAt("a", "a1", "a11", "b", "b1");
const paint = resolveDocumentPaint(undefined, [], palette.light);
/**
 * The group starts and ends at the same topic, so the boundary encloses a single branch and leaves
 * b outside.
 */
const aroundA: DocumentGroup = { id: "g", parentId: "root", startNodeId: "a", endNodeId: "a" };
const grouped = projectTree(nodes, "root", { groups: { boundaries: [aroundA], summaries: [] } });

test("a document is painted by its tokens, else its preset, else the palette with its line shape", () => {
  const presets = [{ id: "sea", name: "", pitch: "", tokens: { "canvas.background": "#000011" } }];
  const paintOf = (theme: Parameters<typeof resolveDocumentPaint>[0]) =>
    resolveDocumentPaint(theme, presets, palette.light);
  // Tokens carried by the theme win over the preset of the same id. An empty token object counts
  // as carrying none, which is why the next case falls through to the preset.
  expect(paintOf({ id: "sea", tokens: { "canvas.background": "#000022" } }).canvas).toBe("#000022");
  expect(paintOf({ id: "sea", tokens: {} }).canvas).toBe("#000011");
  expect(paintOf({ id: "gone" })).toEqual(paint);
  // Without an id the tokens are not used as a theme, so every other value stays the palette's.
  // Only the line shape is read from them separately.
  expect(paintOf({ tokens: { "line.shape": "straight" } })).toEqual({
    ...paint,
    lineShape: "straight",
  });
});

describe("the canvas", () => {
  test("is the projection itself when no relation is shown", () => {
    // Collapsing a hides a1, so the relation has an end without a box and is not routed. The
    // bounds then start at 0, 0 and the shift is zero, for which the projection must hand back the
    // very same positions array, not an equal copy.
    const projection = projectTree(nodes, "root", { collapsedIds: new Set(["a"]) });
    const canvas = buildMapCanvas(projection, [{ id: "r", from: "b", to: "a1" }], "right");
    expect(canvas.positions).toBe(projection.positions);
    expect(canvas).toMatchObject({
      width: projection.width,
      height: projection.height,
      relations: [],
    });
  });

  test("moves everything by one amount to make room for a relation", () => {
    const far = { x: -300, y: -400 };
    // Both control points lie far up and to the left, so the sheet has to grow on those two sides
    // alone.
    const curve = { fromSide: "top", toSide: "top", c1: far, c2: far } as const;
    const relation = { id: "r", from: "root", to: "a", label: " 因 \n 此 ", curve };
    const canvas = buildMapCanvas(grouped, [relation], "right");

    const corners = (shapes: Pick<typeof canvas, "positions" | "linesNear" | "boundaries">) =>
      [
        ...shapes.positions,
        ...(shapes.linesNear?.().edges ?? []).flatMap(({ segments }) => segments.map(segmentBox)),
        ...shapes.boundaries.map(({ rect }) => rect),
      ].map(({ x, y }) => [x, y]);
    // The growth in size equals the shift only because nothing reaches past the right or bottom
    // edge. A curve that bulged there too would make these differences larger than the move.
    const dx = canvas.width - grouped.width;
    const dy = canvas.height - grouped.height;
    // Guards the comparison below, which would also hold if nothing had moved at all.
    expect(Math.min(dx, dy)).toBeGreaterThan(100);
    expect(corners(canvas)).toEqual(corners(grouped).map(([x = 0, y = 0]) => [x + dx, y + dy]));
    // The control point is the leftmost thing on the sheet, so after the move it lies exactly the
    // relation margin of 16 from the edge. The curve starts at the top edge of the root's moved
    // box, and runs of white space in the label shrink to one space.
    expect(canvas.relations).toMatchObject([
      { labelText: "因 此", cubic: { c1x: 16, y1: canvas.byId.get("root")?.y } },
    ]);
  });
});

describe("the vector layer", () => {
  const canvas = buildMapCanvas(grouped, [], "right");
  const plain = buildMapCanvas(projectTree(nodes, "root"), [], "right");
  // Palette slots count from 1, the branches array from 0.
  const colorOfA = paint.branches[branchPaletteSlot("a") - 1];

  test("a branch hands its colour down", () => {
    // The root has no parent, so the walk never starts. From a11 it climbs through a1 to a, whose
    // parent is the root, and takes the colour of a.
    const colors = ["root", "a", "a11"].map((id) => branchColorOf(canvas, id, paint.branches));
    expect(colors).toEqual([undefined, colorOfA, colorOfA]);
  });

  test.each([
    ["layout edges", canvas],
    ["boxes", plain],
  ])("connectors from %s are culled, and emphasised between selected topics", (_, sheet) => {
    // Boundaries are filled and connectors are not, so dropping filled paths makes the same counts
    // hold for both sheets.
    const connectors = (view: Parameters<typeof vectorPaths>[2]) =>
      vectorPaths(sheet, paint, view).filter(({ fill }) => !fill);
    const widths = (...ids: string[]) =>
      connectors({ selectedIds: new Set(ids) })
        .map(({ strokeWidth }) => strokeWidth)
        .sort();
    // Siblings have no connector between them, so selecting a and b emphasises nothing. Selecting
    // a and its child a1 adds one path of width 2.5.
    expect(widths("a", "b")).toEqual([1.5, 1.5, 2, 2]);
    expect(widths("a", "a1")).toEqual([1.5, 1.5, 2, 2, 2.5]);

    const { x = 0, y = 0, height = 0 } = sheet.byId.get("a11") ?? {};
    // The window begins at the left edge of a11, where only its own connector arrives. The pattern
    // allows a single M, so a second connector joined into the path would fail, and it expects the
    // end halfway down that edge.
    const near = connectors({ window: { minX: x, maxX: 9999, minY: 0, maxY: 9999 } });
    const toA11 = new RegExp(`^M [^M]* ${x} ${y + height / 2}$`);
    expect(near).toMatchObject([{ stroke: colorOfA, d: expect.stringMatching(toA11) }]);
  });

  test("a boundary lies lowest, and shows when it is selected", () => {
    // The selection names the boundary's id but another kind, so it must not count. Being first in
    // the list means being painted beneath everything else.
    const [resting] = vectorPaths(canvas, paint, { selectedGroup: { kind: "summary", id: "g" } });
    const [selected] = vectorPaths(canvas, paint, { selectedGroup: { kind: "boundary", id: "g" } });
    expect(resting).toMatchObject({ fill: paint.connector, strokeWidth: 1.5 });
    expect(selected).toMatchObject({ stroke: paint.nodeSelectedBorder, strokeWidth: 2.5 });
  });
});

test.each([
  ["logic", false],
  ["treetable", true],
] as const)("in a %s, a relation runs over the topics: %s", (structure, raised) => {
  const projection = projectTree(nodes, "root", { layoutSpec: { structure, direction: "right" } });
  const canvas = buildMapCanvas(projection, [{ id: "r", from: "a", to: "b" }], "right");
  // The path text identifies the relation among the vector paths. Each structure must put it in
  // exactly one of the two layers, or it would be drawn twice or not at all.
  const beneath = vectorPaths(canvas, paint).some(({ d }) => d === canvas.relations[0]?.d);
  expect([raisedRelations(canvas), beneath]).toEqual([raised ? canvas.relations : [], !raised]);
});

describe("a topic's look", () => {
  const { brand } = palette.light;
  const themed = resolveDocumentPaint(
    { id: "t", tokens: { "node.border.style": "double", "node.selected.border": "#112233" } },
    [],
    palette.light,
  );

  test.each([
    [paint, {}, {}, { borderWidth: 0, backgroundColor: "transparent" }],
    [
      paint,
      {},
      { isSelected: true },
      { borderWidth: 1, backgroundColor: paint.nodeSelectedSurface },
    ],
    [paint, {}, { isConnectingSource: true }, { borderStyle: "dashed", borderColor: brand }],
    [paint, { tableCell: true }, {}, { borderRadius: 0, borderColor: paint.nodeBorder }],
    [themed, {}, {}, { borderWidth: 1, innerRing: { inset: 2, borderRadius: 6 } }],
    [
      themed,
      {},
      { isSelected: true, isHighlighted: true },
      { borderWidth: 2, borderColor: "#112233", innerRing: undefined },
    ],
  ])("a leaf's box %#", (mapPaint, meta, state, expected) => {
    const leaf = { node: { id: "a", title: "" }, depth: 2, meta };
    const box = topicBox(leaf, mapPaint, palette.light, { ...state, hasImages: false });
    expect(box).toMatchObject(expected);
  });

  test("a larger system font widens a topic, so that its title still fits into a line", () => {
    const row = { node: { id: "a", title: "失败的样子" }, depth: 1 };
    expect(widthForExtras(row, false)).toBeLessThan(estimateNodeSize(row.node, 1).width);
    // The title has five characters, and the bound comes to 1.3 * 5 * 17 + 34 = 144.5. Only the
    // first part grows with the font scale.
    expect(widthForExtras(row, false, 1.3)).toBeGreaterThan(1.3 * 5 * 17 + 34);
  });

  test("the root of a table keeps the surface that its title's colour was chosen for", () => {
    // The root's text and the ordinary node surface are both white, so a header cell that took the
    // node surface would make its title invisible.
    const tokens = { "root.surface": "#003344", "root.text": "#FFFFFF", "node.surface": "#FFFFFF" };
    const sea = resolveDocumentPaint({ id: "sea", tokens }, [], palette.light);
    const root = {
      node: { id: "r", title: "" },
      depth: 0,
      meta: { tableCell: true, tableHeader: true },
    };
    expect(topicBox(root, sea, palette.light, { hasImages: false }).backgroundColor).toBe(
      "#003344",
    );
  });

  // Short, unprefixed, padded and alpha forms are all read as hex, while five digits or a colour
  // name lead to the fallback. 9F and 9E grey stand on either side of the switch from dark to
  // light text.
  test.each([
    ["#fff", "#202723"],
    [" 9F9F9F ", "#202723"],
    ["#9E9E9Eff", "#F2F6F3"],
    ["#00FF00", "#F2F6F3"],
    ["#12345", "fallback"],
    ["white", "fallback"],
  ])("the title on %s is %s", (background, expected) => {
    expect(readableNodeTextColor(undefined, background, "fallback")).toBe(expected);
    // A colour set on the topic wins whatever the background, even one that cannot be read.
    expect(readableNodeTextColor("#123456", background, "fallback")).toBe("#123456");
  });

  // For #232D1B the turn is 255 - 45 - 27 = 183, which added to 35, 45, 27 gives 218, 228, 210, or
  // #dae4d2. #9E2F2F turns to 208, 97, 97, still too faint, and is mixed with white in steps of an
  // eighth until three eighths give #e29c9c. White turns the other way, by -255, to black.
  test.each([
    // Those that can be read stay as they were chosen.
    ["light", undefined, "#232D1B", "#232D1B"],
    ["dark", "#EFF0DE", "#232D1B", "#232D1B"],
    ["light", "#2E8B57", "#FFFFFF", "#FFFFFF"],
    ["light", "none", "#FFFFFF", "#FFFFFF"],
    // Others keep their hue, and turn from dark to light.
    ["dark", undefined, "#232D1B", "#dae4d2"],
    ["dark", undefined, "#9E2F2F", "#e29c9c"],
    ["light", "#26391F", "#536D32", "#b3cd92"],
    ["light", undefined, "#fff", "#000000"],
  ] as const)(
    "in the %s palette on %s, the text colour %s shows as %s",
    (mode, fill, color, shown) => {
      const node = { id: "a", title: "", style: { color, backgroundColor: fill } };
      const paint = resolveDocumentPaint(undefined, [], palette[mode]);
      expect(topicTitleLook(node, 2, paint).color).toBe(shown);
    },
  );

  // A label is trimmed and used if anything remains. Otherwise a web address gives its host
  // without the leading www, whatever the case of its letters, and a mail address the part before
  // the @.
  test.each([
    [{ href: "https://a.cn", label: " 官网 " }, "官网"],
    [
      { href: "HTTPS://WWW.a-very-long-host-name.example.com/x" },
      "a-very-long-host-name.example.com",
    ],
    [
      { href: "mailto:someone.with.a.long.name@example.com", label: " " },
      "someone.with.a.long.name",
    ],
  ])("the label of %j", (link, expected) => {
    expect(shortLinkLabel(link)).toBe(expected);
  });
});
