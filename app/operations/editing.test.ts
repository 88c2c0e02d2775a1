/*
 * Puts a table of edits through the same round trip on a test device: the content must change,
 * undo must bring back the former content, and redo followed by a restart must keep the edited
 * one. `setScene` builds a fresh map for each case, so one edit cannot affect the next, and hands
 * over the ids that the edits need. The separate tests cover outdenting and object identity,
 * pasting between maps, and a refused edit.
 */
import type { EngineDocument } from "@velmora/format";
import type { AppActions, Outcome } from "@velmora/model";
import { expect, test } from "vitest";
import { type Device, startDevice, succeeds } from "@/tests/support/device";

/** The device's operations, and the ids of what the map under edit holds. */
interface Scene extends Record<"root" | "a" | "b" | "c" | "relation" | "sheet", string> {
  device: Device;
  boundary: string;
  summary: string;
  image: string;
  spareSheet: string;
}

/**
 * Builds a map that gives the edits something to work on: a boundary and a summary over the first
 * two topics, a relation between them, an image on the first, and a second sheet. The steps run in
 * turn, and each is checked by `succeeds`, so a broken set-up shows up here and not in the edit
 * under test.
 */
async function setScene(): Promise<Scene> {
  const device = await startDevice();
  const { actions } = device;
  await device.createMap("计划", ["设计", "开发", "发布"]);
  const [a = "", b = "", c = ""] = ["设计", "开发", "发布"].map((title) => device.topic(title).id);
  const { rootId: root, activeSheetId: sheet } = device.document;
  // Covers 设计 and 开发 but not 发布, which stays free for the edits that create a boundary or a
  // summary of their own.
  const range = { parentId: root, startNodeId: a, endNodeId: b };
  const { boundaryId = "" } = await succeeds(actions.createBoundary(range));
  const { summaryId = "" } = await succeeds(actions.createSummary(range));
  await succeeds(actions.createRelation(a, b));
  // The picker's answer must be set before `attachNodeImage`, which asks for a file.
  device.modules.files.deviceFiles.willPick("草图.png", "sketch");
  await succeeds(actions.attachNodeImage(a));
  await succeeds(actions.createSheet("备用"));
  // Makes sure the edits start on the sheet that holds the topics, whichever one `createSheet`
  // left active.
  await succeeds(actions.selectSheet(sheet));
  // Read again after the set-up, because the relation, the image and the second sheet did not
  // exist when `root` and `sheet` were taken.
  const { relations, assets, sheets } = device.document;
  return {
    ...{ device, root, a, b, c, sheet, boundary: boundaryId, summary: summaryId },
    relation: relations?.[0]?.id ?? "",
    image: assets[0]?.id ?? "",
    spareSheet: sheets[1]?.id ?? "",
  };
}

/**
 * Start and end are the same topic, so the range holds just 发布.
 */
const lastTopic = ({ root, c }: Scene) => ({ parentId: root, startNodeId: c, endNodeId: c });

/**
 * The key becomes the test's name. An entry must really alter the content of the scene, because
 * the shared test fails on an edit without effect.
 */
const EDITS: Record<string, (actions: AppActions, scene: Scene) => Outcome> = {
  renameDocument: (actions) => actions.renameDocument("新计划"),
  setNodeTitle: (actions, { a }) => actions.setNodeTitle(a, "产品设计 🎨"),
  setNodeNote: (actions, { a }) => actions.setNodeNote(a, "**要点**", "markdown"),
  addChild: (actions, { a }) => actions.addChild(a),
  addSibling: (actions, { a }) => actions.addSibling(a),
  deleteNode: (actions, { a }) => actions.deleteNode(a),
  moveNodeUp: (actions, { c }) => actions.moveNodeUp(c),
  // Takes the middle topic, since 发布 is the last and has no place below it.
  moveNodeDown: (actions, { b }) => actions.moveNodeDown(b),
  indentNode: (actions, { c }) => actions.indentNode(c),
  // Index 0 moves 发布 from third place to first, and also shows that a zero index is not lost on
  // the way.
  moveNodeToParent: (actions, { c, root }) => actions.moveNodeToParent(c, root, 0),
  cutSubtree: (actions, { c }) => actions.cutSubtree(c),
  // The paste needs a branch that was copied before it. Only the outcome of the paste is returned.
  pasteSubtree: (actions, { a, c }) => actions.copySubtree(a).then(() => actions.pasteSubtree(c)),
  duplicateSubtree: (actions, { c }) => actions.duplicateSubtree(c),
  pasteOutlineText: (actions, { c }) => actions.pasteOutlineText(c, "- 内测\n  - 名单"),
  batchNodes: (actions, { b, c }) =>
    actions.batchNodes({ nodeIds: [b, c], operation: { kind: "delete" } }),
  setNodeLinks: (actions, { a }) => actions.setNodeLinks(a, [{ href: "https://a.test/" }]),
  setNodeStyle: (actions, { a }) => actions.setNodeStyle(a, { color: "#112233" }),
  setNodeStagePrivacy: (actions, { a }) => actions.setNodeStagePrivacy(a, "private", "别念"),
  // Sets a pick of its own, as the one in `setScene` was for the first topic's image.
  attachNodeImage: (actions, { device, c }) => {
    device.modules.files.deviceFiles.willPick("海报.jpg", "poster");
    return actions.attachNodeImage(c, "海报");
  },
  detachNodeImage: (actions, { a, image }) => actions.detachNodeImage(a, image),
  setNodeImageLayout: (actions, { a }) =>
    actions.setNodeImageLayout(a, { position: "left", size: 120 }),
  setNodeCanvasOffset: (actions, { a }) => actions.setNodeCanvasOffset(a, { x: 30, y: -12 }),
  setNodeLayoutOverride: (actions, { a }) =>
    actions.setNodeLayoutOverride(a, { structure: "orgchart", direction: "down" }),
  createSheet: (actions) => actions.createSheet(),
  renameSheet: (actions, { sheet }) => actions.renameSheet(sheet, "总览"),
  // The spare sheet remains, so the map is not left without one.
  deleteSheet: (actions, { sheet }) => actions.deleteSheet(sheet),
  setSheetLayout: (actions) => actions.setSheetLayout("left"),
  setSheetStructure: (actions, { sheet }) =>
    actions.setSheetStructure({ structure: "orgchart", direction: "down" }, sheet),
  setDocumentTheme: (actions, { device }) =>
    actions.setDocumentTheme(device.model.mapThemes[1]?.id),
  setThemeLineShape: (actions) => actions.setThemeLineShape("straight"),
  createRelation: (actions, { b, c }) => actions.createRelation(b, c, "之后"),
  setRelationLabel: (actions, { relation }) => actions.setRelationLabel(relation, "依赖"),
  setRelationCurve: (actions, { relation }) =>
    actions.setRelationCurve(relation, { fromSide: "top", c1: { x: 0, y: -40 } }),
  reverseRelation: (actions, { relation }) => actions.reverseRelation(relation),
  deleteRelation: (actions, { relation }) => actions.deleteRelation(relation),
  createBoundary: (actions, scene) => actions.createBoundary(lastTopic(scene)),
  updateBoundary: (actions, { boundary }) => actions.updateBoundary(boundary, { title: "前期" }),
  deleteBoundary: (actions, { boundary }) => actions.deleteBoundary(boundary),
  createSummary: (actions, scene) => actions.createSummary(lastTopic(scene)),
  updateSummary: (actions, { summary }) => actions.updateSummary(summary, { color: "#112233" }),
  deleteSummary: (actions, { summary }) => actions.deleteSummary(summary),
};

/**
 * The two flags describe the history and not the map, so they may differ while the content is
 * equal.
 */
const content = ({ canUndo, canRedo, ...document }: EngineDocument) => document;

test.each(Object.entries(EDITS))("%s works, undoes, and survives a restart", async (_, edit) => {
  const scene = await setScene();
  const { device } = scene;
  const before = content(device.document);

  await succeeds(edit(device.actions, scene));
  const after = content(device.document);
  // Without this check, an edit that did nothing would also pass the undo and restart checks.
  expect(after).not.toEqual(before);

  await succeeds(device.actions.undo());
  expect(content(device.document)).toEqual(before);
  await succeeds(device.actions.redo());

  await device.restart();
  // Names the sheet explicitly, because `activeSheetId` is part of the content compared below.
  await succeeds(device.actions.openDocument(after.id, { sheetId: after.activeSheetId }));
  expect(content(device.document)).toEqual(after);
});

test("outdenting takes back an indent, and an edit leaves the other topics' objects alone", async () => {
  const { device, root, c } = await setScene();
  await succeeds(device.actions.indentNode(c));
  await succeeds(device.actions.outdentNode(c));
  expect(device.topic("发布").parentId).toBe(root);

  const before = device.document;
  await succeeds(device.actions.setNodeTitle(c, "上线"));
  // `includes` compares by identity, so this finds the nodes that were replaced by new objects.
  // After a title change that may only be 发布, and `groups` must be the very same value.
  const renewed = device.document.nodes.filter((node) => !before.nodes.includes(node));
  expect(renewed.map(({ id }) => id)).toEqual([c]);
  expect(device.document.groups).toBe(before.groups);
});

test("a copied branch can be pasted into another map, and nothing before a copy", async () => {
  const device = await startDevice();
  await device.createMap("甲", ["设计"]);
  expect(await device.actions.pasteSubtree(device.document.rootId)).toEqual({
    ok: false,
    message: "剪贴板中还没有已复制的子树。",
  });
  await succeeds(device.actions.cutSubtree(device.topic("设计").id));
  // The new map becomes the open one, so the paste and the lookup below both concern 乙, although
  // the branch was cut from 甲.
  await device.createMap("乙");
  await succeeds(device.actions.pasteSubtree(device.document.rootId));
  expect(device.topic("设计").parentId).toBe(device.document.rootId);
});

test("a refusal reaches the caller and leaves the map saved and free for the next edit", async () => {
  const device = await startDevice();
  await device.createMap("计划");
  device.page.refuse("addChild");
  expect(await device.actions.addChild(device.document.rootId)).toEqual({
    ok: false,
    message: "操作未完成，当前内容已保留。",
  });
  // A refused edit must not leave the busy flag set or the map marked as unsaved.
  expect(device.model).toMatchObject({ busy: false, saveState: "saved" });
});
