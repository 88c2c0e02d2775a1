import type { EngineAction, EnginePayload } from "@velmora/format";
import { describe, expect, test } from "vitest";
import { type EngineClient, engineWith } from "@/tests/support/engineClient";

const plan = () => engineWith("根", "a\n  a1\n  a2\nb\nc\nd");
const IMAGE = { mimeType: "image/jpeg", sizeBytes: 9, originalName: "a.jpg" };

type Request = { [Action in EngineAction]: [Action, EnginePayload<Action>] }[EngineAction];

/** Sends a request in which a topic's title stands for its id. */
function send(engine: EngineClient, [action, payload]: Request) {
  const idOf = (title: unknown) => engine.document.nodes.find((node) => node.title === title)?.id;
  const withIds = JSON.stringify(payload, (_, value) => idOf(value) ?? value);
  return engine.requestUnchecked(action, JSON.parse(withIds));
}

const titleOf = (engine: EngineClient, id: string | undefined) =>
  engine.document.nodes.find((node) => node.id === id)?.title;

test.each<[Request, string, string?]>([
  [["addChild", { parentId: "a" }], "根(a(a1 a2 ) b c d)", ""],
  [["addSibling", { nodeId: "a1" }], "根(a(a1  a2) b c d)", ""],
  [["deleteNode", { nodeId: "c" }], "根(a(a1 a2) b d)", "b"],
  [["cutSubtree", { nodeId: "a" }], "根(b c d)", "b"],
  [["moveNodeUp", { nodeId: "c" }], "根(a(a1 a2) c b d)", "c"],
  [["moveNodeDown", { nodeId: "c" }], "根(a(a1 a2) b d c)", "c"],
  [["indentNode", { nodeId: "b" }], "根(a(a1 a2 b) c d)", "b"],
  [["outdentNode", { nodeId: "a1" }], "根(a(a2) a1 b c d)", "a1"],
  [["moveNode", { nodeId: "b", parentId: "根", index: 2 }], "根(a(a1 a2) c b d)", "b"],
  [["moveNode", { nodeId: "d", parentId: "a", index: 0 }], "根(a(d a1 a2) b c)", "d"],
  [["duplicateSubtree", { nodeId: "a" }], "根(a(a1 a2) a(a1 a2) b c d)", "a"],
  [
    ["pasteOutlineText", { parentId: "d", outlineText: "# x\r\n- y\n\t1. z\n\n* 3.5 w\n## v" }],
    "根(a(a1 a2) b c d(x(y(z) 3.5 w v)))",
    "x",
  ],
  [
    ["pasteOutlineText", { parentId: "d", outlineText: "•\tx\no\ty\n§\tz\no\tw\n•\to 形圈\n§ 3" }],
    "根(a(a1 a2) b c d(x(y(z) w) o 形圈 § 3))",
    "x",
  ],
  [
    ["batchNodes", { nodeIds: ["a1", "根", "a", "b"], operation: { kind: "delete" } }],
    "根(c d)",
    "c",
  ],
  [
    ["batchNodes", { nodeIds: ["c", "a", "a2"], operation: { kind: "move", parentId: "b" } }],
    "根(b(a(a1 a2) c) d)",
  ],
])("%j is one step that gives %s", async (request, outline, selected) => {
  const engine = await plan();
  const before = engine.document.nodes;
  const { nodeId } = await send(engine, request);
  expect([engine.outline(), titleOf(engine, nodeId)]).toEqual([outline, selected]);

  await engine.run("undo", {});
  expect(engine.document).toMatchObject({ nodes: before, canUndo: false, canRedo: true });
});

test.each<[Request, boolean]>([
  [["moveNode", { nodeId: "a2", parentId: "b" }], false],
  [["moveNode", { nodeId: "a2", parentId: "a", index: 1 }], false],
  [["indentNode", { nodeId: "a2" }], false],
  [["outdentNode", { nodeId: "a2" }], false],
  [["batchNodes", { nodeIds: ["a2", "c"], operation: { kind: "move", parentId: "b" } }], false],
  [["moveNodeUp", { nodeId: "a2" }], true],
])("after %j, a free offset is kept: %s; one undo restores all", async (request, kept) => {
  const engine = await plan();
  await send(engine, ["setNodeCanvasOffset", { nodeId: "a2", offset: { x: 40, y: 300 } }]);
  const before = engine.document.nodes;
  await send(engine, request);
  expect(engine.document.nodes.some(({ canvasOffset }) => canvasOffset)).toBe(kept);
  await engine.run("undo", {});
  expect(engine.document.nodes).toEqual(before);
});

test.each<[Request, string]>([
  [["setTitle", { nodeId: "gone", title: "x" }], "找不到这个主题"],
  [["deleteNode", { nodeId: "根" }], "中心主题不能删除"],
  [["addSibling", { nodeId: "根" }], "中心主题不能添加同级"],
  [["moveNode", { nodeId: "a", parentId: "a2" }], "子主题下"],
  [["moveNodeUp", { nodeId: "a" }], "第一个"],
  [["outdentNode", { nodeId: "a" }], "无法再升级"],
  // The first move is made before the second turns out to be impossible.
  [["batchNodes", { nodeIds: ["a1", "b"], operation: { kind: "move", parentId: "b" } }], "自己"],
  [["setLinks", { nodeId: "a", links: [{ href: "ftp://x" }] }], "链接需以"],
  [["setStyle", { nodeId: "a", style: { color: "red" } }], "样式无效"],
  [["attachNodeImage", { nodeId: "a", sha256: "A".repeat(64), ...IMAGE }], "图片数据无效"],
  [["setSheetStructure", { spec: { structure: "mindmap", direction: "up" } }], "不支持所选的方向"],
  [["createRelation", { from: "a", to: "a" }], "两个不同的主题"],
  [["setRelationCurve", { relationId: "r", curve: {} }], "至少需要包含"],
  [["createBoundary", { parentId: "根", startNodeId: "a1", endNodeId: "b" }], "同一主题下"],
  [["createSummary", { parentId: null, startNodeId: "根", endNodeId: "根" }], "不能添加概要"],
  [["setTheme", { presetId: "unknown" }], "找不到这个图面样式"],
  [["pasteOutlineText", { parentId: "a", outlineText: " \n- " }], "没有可以生成"],
  [["undo", {}], "没有可以撤销"],
])("%j is refused and changes nothing", async (request, message) => {
  const engine = await plan();
  const before = await engine.bundle();
  expect(await send(engine, request)).toMatchObject({
    ok: false,
    message: expect.stringContaining(message),
  });
  expect(await engine.bundle()).toEqual(before);
  expect(engine.document.canUndo).toBe(false);
});

test("an outline with more topics than an import may have is refused", async () => {
  const engine = await plan();
  const outlineText = "行\n".repeat(30_001);
  expect(await send(engine, ["pasteOutlineText", { parentId: "a", outlineText }])).toMatchObject({
    ok: false,
    message: "内容过多，超过 30000 个主题的导入上限。",
  });
});

describe("a summary over b, c and d", () => {
  test.each<[Request, string | undefined]>([
    [["deleteNode", { nodeId: "b" }], "c-d"],
    [["indentNode", { nodeId: "d" }], "b-c"],
    [["moveNode", { nodeId: "d", parentId: "根", index: 0 }], "b-c"],
    [["moveNodeUp", { nodeId: "d" }], "b-c"],
    [["moveNodeDown", { nodeId: "b" }], "c-d"],
    [
      ["batchNodes", { nodeIds: ["b", "c", "d"], operation: { kind: "move", parentId: "a" } }],
      "b-d",
    ],
    [["batchNodes", { nodeIds: ["b", "c", "d"], operation: { kind: "delete" } }], undefined],
  ])("after %j runs %s, and undo restores it", async (request, expected) => {
    const engine = await plan();
    const run = () =>
      engine.document.groups?.summaries
        .map((group) => `${titleOf(engine, group.startNodeId)}-${titleOf(engine, group.endNodeId)}`)
        .at(0);
    await send(engine, ["createSummary", { parentId: "根", startNodeId: "d", endNodeId: "b" }]);
    await send(engine, request);
    expect(run()).toBe(expected);
    await engine.run("undo", {});
    expect(run()).toBe("b-d");
  });
});

test("a branch pastes into another document with its images, relations and groups", async () => {
  const engine = await plan();
  const sha256 = "a".repeat(64);
  await send(engine, ["attachNodeImage", { nodeId: "a1", sha256, ...IMAGE }]);
  await send(engine, ["createRelation", { from: "a1", to: "a2", label: "内" }]);
  await send(engine, ["createRelation", { from: "a1", to: "b", label: "外" }]);
  await send(engine, ["createBoundary", { parentId: "a", startNodeId: "a1", endNodeId: "a2" }]);
  const { subtree } = await engine.ask("cutSubtree", { nodeId: engine.idOf("a") });
  expect(engine.document).toMatchObject({ relations: [], assets: [], groups: { boundaries: [] } });

  await engine.run("create", {});
  await engine.run("pasteSubtree", { parentId: engine.document.rootId, subtree });
  const [a1, a2] = [engine.idOf("a1"), engine.idOf("a2")];
  expect(engine.document).toMatchObject({
    assets: [{ id: `sha256:${sha256}`, mimeType: "image/jpeg" }],
    relations: [{ from: a1, to: a2, label: "内" }],
    groups: { boundaries: [{ parentId: engine.idOf("a"), startNodeId: a1, endNodeId: a2 }] },
  });
});

test("a boundary may stand around the central topic alone", async () => {
  const engine = await plan();
  const { rootId } = engine.document;
  await send(engine, ["createBoundary", { parentId: null, startNodeId: "根", endNodeId: "根" }]);
  expect(engine.document.groups?.boundaries).toMatchObject([
    { parentId: null, startNodeId: rootId, endNodeId: rootId },
  ]);
});

test("a batch adds to each style and connects in the order of selection", async () => {
  const engine = await plan();
  const nodeIds = ["c", "a", "b"];
  await send(engine, ["setStyle", { nodeId: "a", style: { shape: "pill" } }]);
  await send(engine, [
    "batchNodes",
    { nodeIds, operation: { kind: "style", style: { color: "#123" } } },
  ]);
  await send(engine, ["batchNodes", { nodeIds, operation: { kind: "connect" } }]);
  expect(engine.topic("a").style).toEqual({ shape: "pill", color: "#123" });
  expect(
    engine.document.relations?.map(({ from, to }) => [titleOf(engine, from), titleOf(engine, to)]),
  ).toEqual([
    ["c", "a"],
    ["a", "b"],
  ]);
});

test("a relation that is sent twice is made once", async () => {
  const engine = await plan();
  for (const label of ["因", "因", "果"]) {
    await send(engine, ["createRelation", { from: "a", to: "b", label }]);
  }
  expect(engine.document.relations?.map(({ label }) => label)).toEqual(["因", "果"]);
});

test("reversing a relation reverses its curve", async () => {
  const engine = await plan();
  await send(engine, ["createRelation", { from: "a", to: "b" }]);
  const relationId = engine.document.relations?.[0]?.id ?? "";
  await engine.run("setRelationCurve", {
    relationId,
    curve: { c1: { x: 1.5, y: 2 }, toSide: "top" },
  });
  await engine.run("reverseRelation", { relationId });
  expect(engine.document.relations).toEqual([
    {
      id: relationId,
      from: engine.idOf("b"),
      to: engine.idOf("a"),
      curve: { c2: { x: 2, y: 2 }, fromSide: "top" },
    },
  ]);
});

test("sheets: layout, numbering, deletion, and undo that shows where it happened", async () => {
  const engine = await plan();
  const first = engine.document.activeSheetId;
  expect((await engine.request("deleteSheet", { sheetId: first })).message).toContain("至少");

  await engine.run("setSheetStructure", { spec: { structure: "orgchart", direction: "up" } });
  expect(engine.document).toMatchObject({ layout: "down", layoutSpec: { direction: "up" } });
  await engine.run("setSheetLayout", { direction: "left" });
  expect(engine.document.layoutSpec).toEqual({ structure: "logic", direction: "left" });

  await send(engine, ["setTitle", { nodeId: "b", title: "乙" }]);
  await engine.run("createSheet", {});
  const second = engine.document.activeSheetId;
  expect(engine.document.sheets.map(({ title }) => title)).toEqual(["图页 1", "图页 2"]);
  await engine.run("deleteSheet", { sheetId: second });
  expect(engine.document.activeSheetId).toBe(first);
  await engine.run("undo", {});
  expect(engine.document.activeSheetId).toBe(second);
  await engine.run("undo", {});
  expect((await engine.run("undo", {})).nodeId).toBe(engine.idOf("b"));
});

test("a line shape changes alone, with or without a preset", async () => {
  const engine = await plan();
  await engine.run("setTheme", { lineShape: "straight" });
  expect(engine.document.theme).toEqual({ tokens: { "line.shape": "straight" } });

  await engine.run("setTheme", { presetId: "deep-sea" });
  const { tokens } = engine.document.theme ?? {};
  expect(Object.keys(tokens ?? {})).toHaveLength(30);
  await engine.run("setTheme", { lineShape: "orthogonal" });
  expect(engine.document.theme).toEqual({
    id: "deep-sea",
    tokens: { ...tokens, "line.shape": "orthogonal" },
  });
  await engine.run("setTheme", { presetId: null });
  expect(engine.document.theme).toBeUndefined();
});
