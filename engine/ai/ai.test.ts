/*
 * Drives the AI calls through a test engine, from building a context to previewing, applying and
 * reverting drafts. Helpers make a draft on the current context, preview it, and hand back a
 * function that applies exactly what was previewed, so that a test can edit the map in between.
 * Results are mostly compared as an outline string, in which brackets hold the children of a
 * topic. Branch, map and presentation drafts are covered, with private topics and manual edits as
 * the recurring obstacles.
 */
import type { AiOperation, AiPlanRequest } from "@velmora/format";
import { describe, expect, it } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { seededRandom } from "@/tests/support/random";

const deviceId = "device";
const MAP = "设计\n  草图\n  评审\n  预算\n    底价\n开发";
/**
 * The outline of `MAP` under the root 计划, for tests that expect everything to be back in place.
 */
const BEFORE = "计划(设计(草图 评审 预算(底价)) 开发)";

/**
 * Only 预算 is marked, yet 底价 below it counts as private too.
 */
async function mapWithSecret() {
  const engine = await engineWith("计划", MAP);
  await engine.run("setNodeStagePrivacy", { nodeId: engine.idOf("预算"), visibility: "private" });
  return engine;
}

const contextRequest = (nodeId?: string) =>
  ({ nodeId, cloudDocument: false, excludePrivate: true }) as const;

/**
 * The context is taken at the time of this call, so whatever a test changes afterwards counts as
 * edited since the draft was generated.
 */
async function draftOn(engine: EngineClient, title: string, taskType: string, payload: object) {
  const { aiContext } = await engine.ask("buildAiContext", contextRequest(engine.idOf(title)));
  return { id: "draft", taskType, quote: { request: { context: aiContext } }, payload };
}

const group = (id: string, operations: unknown[], dependsOn: string[] = []) => ({
  id,
  title: id,
  dependsOn,
  operations,
});
/**
 * The title equals the draft's id because the engine gives new topics ids of its own. Tests find
 * such a topic again by its title.
 */
const add = (id: string, parentId: string) => ({ type: "add", id, parentId, title: id });

const preview = async (engine: EngineClient, request: Omit<AiPlanRequest, "deviceId">) =>
  (await engine.ask("previewAiDraft", { ...request, deviceId })).aiPreview;

/** Previews now, and answers the call that applies what was previewed. */
async function prepare(engine: EngineClient, request: Omit<AiPlanRequest, "deviceId">) {
  // The hash is fixed here and not when the returned function runs. Edits made between the two are
  // what the version check has to notice.
  const { planHash, targetDocumentId, targetSheetId } = await preview(engine, request);
  const permitted = { applicationId: "permit", expectedPlanHash: planHash, deviceId };
  return (serialized?: string) =>
    engine.run("applyAiDraft", {
      ...request,
      ...permitted,
      targetDocumentId,
      targetSheetId,
      serialized,
    });
}

/**
 * Carries the same `applicationId` as `prepare`, since an application can be reverted only under
 * its own id.
 */
const revert = (engine: EngineClient, serialized?: string) =>
  engine.run("applyAiDraft", {
    mode: "revert",
    taskType: "branch",
    applicationId: "permit",
    deviceId,
    serialized,
  });

it("keeps private topics, all below them and private notes out of a context", async () => {
  const engine = await mapWithSecret();
  const cue = { nodeId: engine.idOf("草图"), visibility: "public", privateNote: "提示" } as const;
  await engine.run("setNodeStagePrivacy", cue);

  const { aiContext } = await engine.ask("buildAiContext", contextRequest());
  expect(aiContext.nodes.map(({ title }) => title)).toEqual([
    "计划",
    "设计",
    "草图",
    "评审",
    "开发",
  ]);
  // 预算 and 底价: a topic below a private one is counted as well.
  expect(aiContext.privateExcludedCount).toBe(2);
  expect(JSON.stringify(aiContext)).not.toContain("提示");
  // Asking for a private topic directly is refused, and 底价 shows that this also holds for one that
  // only inherits its privacy.
  for (const title of ["预算", "底价"]) {
    const reply = await engine.request("buildAiContext", contextRequest(engine.idOf(title)));
    expect(reply).toMatchObject({ ok: false, message: "PRIVATE_SCOPE:" });
  }
});

describe("a branch draft", () => {
  // The draft is made for the branch 设计, so 计划 and 开发 lie outside it although they are in the same
  // sheet. The id "constructor" would be found on a plain object through its prototype, and here
  // it has to be unknown.
  it.each<[string, (id: (title: string) => string) => object, string]>([
    ["an unknown topic", () => ({ type: "remove", id: "constructor" }), "分支之外"],
    ["a topic outside", (id) => ({ type: "update", id: id("开发"), title: "x" }), "分支之外"],
    ["a move out", (id) => ({ type: "move", id: id("草图"), parentId: id("计划") }), "分支之外"],
    ["a cycle", (id) => ({ type: "move", id: id("草图"), parentId: id("草图") }), "层级"],
    ["the branch's own root", (id) => ({ type: "remove", id: id("设计") }), "层级"],
    ["a taken id", (id) => add(id("开发"), id("设计")), "层级"],
    ["a private topic", (id) => ({ type: "update", id: id("底价"), title: "x" }), "私密"],
    ["a private parent", (id) => add("x", id("预算")), "私密"],
  ])("loses the group that touches %s, and those that need it", async (_, operation, reason) => {
    const engine = await mapWithSecret();
    const root = engine.idOf("设计");
    // The follower stands before the group it needs. It passes the first round, "bad" then fails,
    // and only the second round drops the follower. The valid addition 半截 must vanish with its
    // group, while a dependency on an id that no group has does not hold "good" back.
    const groups = [
      group("follower", [add("随从", root)], ["bad"]),
      group("bad", [add("半截", root), operation((title) => engine.idOf(title))]),
      group("good", [add("新增", root)], ["not in the draft"]),
    ];
    const draft = await draftOn(engine, "设计", "branch", { groups });

    const { warnings } = await preview(engine, { draft });
    // Warnings come in the order in which the groups failed: first the cause, then the group that
    // depended on it.
    expect(warnings).toEqual([expect.stringContaining(reason), expect.stringContaining("依赖")]);
    // A group that was selected by name is not skipped with a warning. Its fault refuses the whole
    // request.
    await expect(preview(engine, { draft, selectedGroupIds: ["bad"] })).rejects.toThrow(reason);
    await (await prepare(engine, { draft }))();
    expect(engine.outline()).toBe("计划(设计(草图 评审 预算(底价) 新增) 开发)");
  });

  it("removes only with consent, and never what is private or was edited since", async () => {
    const engine = await mapWithSecret();
    const remove = (title: string) => group(title, [{ type: "remove", id: engine.idOf(title) }]);
    // Removing 设计 would take the private 预算 along, so that group is out from the beginning.
    const draft = await draftOn(engine, "计划", "branch", {
      groups: ["设计", "草图", "开发"].map(remove),
    });
    // The preview inside `prepare` succeeds without consent, because no groups were selected by
    // name. Only applying asks for it.
    await expect((await prepare(engine, { draft }))()).rejects.toThrow("请先勾选确认");

    const applyStale = await prepare(engine, { draft, confirmRemovals: true });
    // The new child makes 开发 unremovable. Its group drops out, the planned operations change, and
    // the hash from before no longer fits.
    await engine.run("pasteOutlineText", { parentId: engine.idOf("开发"), outlineText: "手写" });
    await expect(applyStale()).rejects.toThrow("请重新预览");

    // One warning says that the branch has changed since, and one each stands for 设计 and 开发.
    expect((await preview(engine, { draft })).warnings).toHaveLength(3);
    await (await prepare(engine, { draft, confirmRemovals: true }))();
    // Of the three removals only that of 草图 is left.
    expect(engine.outline()).toBe("计划(设计(评审 预算(底价)) 开发(手写))");
  });

  // Leaves 计划(产品设计(预算(底价)) 工程 甲(草图) 乙 丙), with each kind of operation used at least once.
  async function rewritten() {
    const engine = await mapWithSecret();
    const id = (title: string) => engine.idOf(title);
    // 草图 goes below 甲 by the draft's own id for it, which has to be translated into the id that
    // the engine assigned.
    const operations = [
      ...["甲", "乙", "丙"].map((title) => add(title, id("计划"))),
      { type: "move", id: id("草图"), parentId: "甲" },
      { type: "update", id: id("设计"), title: "产品设计", note: "说明" },
      { type: "update", id: id("开发"), title: "工程" },
      { type: "remove", id: id("评审") },
    ];
    const draft = await draftOn(engine, "计划", "branch", { groups: [group("all", operations)] });
    const apply = await prepare(engine, { draft, confirmRemovals: true });
    await apply();
    return { engine, apply };
  }

  it("is reverted around the manual edits made since", async () => {
    const { engine } = await rewritten();
    await engine.run("setTitle", { nodeId: engine.idOf("工程"), title: "交付" });
    await engine.run("setTitle", { nodeId: engine.idOf("乙"), title: "我的乙" });
    await engine.run("pasteOutlineText", { parentId: engine.idOf("丙"), outlineText: "手写" });
    await revert(engine);
    // 甲 was not touched and disappears, while 草图 returns to its old place. The renamed 乙 and 丙
    // with its new child stay, and 交付 keeps the title that was typed over the draft's.
    expect(engine.outline()).toBe("计划(设计(草图 评审 预算(底价)) 交付 我的乙 丙(手写))");
    expect(engine.topic("设计").note).toBeUndefined();
    expect(engine.topic("设计").hasAiData).toBeUndefined();
  });

  it("leaves a note that was edited since as it is shown", async () => {
    const { engine } = await rewritten();
    await engine.run("setNote", { nodeId: engine.idOf("产品设计"), note: "**我的**说明" });
    await revert(engine);
    // The title is back, or 设计 would not be found. The format stays with the edited note, as its
    // asterisks would otherwise show as plain text.
    expect(engine.topic("设计")).toMatchObject({ note: "**我的**说明", noteFormat: "markdown" });
  });

  it("is one undo step, happens once when asked twice, and is not taken back twice", async () => {
    const { engine, apply } = await rewritten();
    // Answered from the record of the first application. Had it added the topics again, the single
    // undo below could not lead back to the start.
    await apply();
    await engine.run("undo", {});
    expect(engine.outline()).toBe(BEFORE);
    // The undo has already taken everything back, so reverting finds nothing left to change.
    await revert(engine);
    expect(engine.outline()).toBe(BEFORE);
  });

  it.each([1, 2, 3, 4, 5, 6])(
    "of random operations does what it previewed (seed %i)",
    async (seed) => {
      const random = seededRandom(seed);
      const engine = await engineWith("计划", MAP);
      // The existing ids include the root, and the four new ones are drawn again and again. Many
      // groups are therefore refused, for cycles, taken ids or unknown topics, and are skipped.
      const ids = [...engine.document.nodes.map(({ id }) => id), "a", "b", "c", "d"];
      // The index may lie past the last child, where the trial and the real editor must still
      // agree on the place.
      const operation = (): AiOperation => ({
        type: random.pick(["add", "add", "move", "move", "move", "update", "remove"] as const),
        id: random.pick(ids),
        parentId: random.pick(ids),
        index: random.chance(0.3) ? undefined : random.int(0, 3),
        title: `题${random.int(1, 99)}`,
        note: "",
      });
      const groups = Array.from({ length: 120 }, (_, at) =>
        group(`g${at}`, [operation(), operation()]),
      );
      const draft = await draftOn(engine, "计划", "branch", { groups });
      const { previewNodes = [] } = await preview(engine, { draft });

      await (await prepare(engine, { draft, confirmRemovals: true }))();
      // The preview comes from the trial and the document from the editor. Comparing titles in
      // order shows whether both carried out the same operations in the same way.
      expect(engine.document.nodes.map(({ title }) => title)).toEqual(
        previewNodes.map(({ title }) => title),
      );
      await revert(engine);
      expect(engine.outline()).toBe(BEFORE);
    },
  );
});

describe("a map draft", () => {
  const node = (id: string, parentId: string | null, title = id) => ({ id, parentId, title });
  const draftOf = (nodes: unknown) => ({ id: "draft", taskType: "mindmap", payload: { nodes } });

  it("keeps what hangs from the centre, in whatever order it comes", async () => {
    const engine = new EngineClient();
    // Five invalid nodes: a repeated id, two that hang from each other, one with an unknown parent
    // and a second root.
    const strays = [
      node("叶", "根", "重复"),
      node("甲", "乙"),
      node("乙", "甲"),
      node("孤", "无"),
      node("另一根", null),
    ];
    // The leaf comes before its branch and the branch after the root, so parents cannot be
    // resolved in a single pass in the order given.
    const draft = draftOf([node("叶", "枝"), node("根", null), node("枝", "根"), ...strays]);
    expect((await preview(engine, { draft })).warnings).toEqual([
      "有 5 个节点的层级关系无效，已忽略。",
    ]);
    await (await prepare(engine, { draft }))();
    expect(engine.outline()).toBe("根(枝(叶))");
  });

  it("is refused without a centre or a shape, and never replaces a document", async () => {
    const engine = await engineWith("计划", MAP);
    // A node that is its own parent leaves the draft without any node whose parent is null.
    await expect(preview(engine, { draft: draftOf([node("甲", "甲")]) })).rejects.toThrow(
      "中心主题",
    );
    await expect(preview(engine, { draft: draftOf("none") })).rejects.toThrow("格式无效");
    // The preview goes through even though the target document exists. The refusal comes with
    // applying.
    const request = { draft: draftOf([node("根", null)]), targetDocumentId: engine.document.id };
    await expect((await prepare(engine, request))()).rejects.toThrow("已经生成过");
  });
});

it("leaves private topics out of a route, and edited scenes in when it is reverted", async () => {
  const engine = await engineWith("计划", MAP);
  const scene = (title: string) => ({ title, nodeId: engine.idOf(title), layout: "?", points: [] });
  const scenes = ["设计", "预算", "开发"].map(scene);
  const draft = await draftOn(engine, "计划", "presentation", { scenes });
  // Made private only after the draft, so the context still held 预算 and the draft has a scene for
  // it, which has to be dropped.
  await engine.run("setNodeStagePrivacy", { nodeId: engine.idOf("预算"), visibility: "private" });
  expect((await preview(engine, { draft })).warnings).toHaveLength(1);

  const applied = (await (await prepare(engine, { draft }))()).extras?.stagePayload;
  const [first = "", second] = applied?.routes?.[1]?.sceneIds ?? [];
  expect(applied?.routes?.[1]?.sceneIds).toHaveLength(2);
  // Changes a scene itself, whereas the renaming below changes only the topic that the other scene
  // shows.
  const command = { type: "scene.setNotes", sceneId: first, notes: "我的话" } as const;
  const { stagePayload } = await engine.ask("applyStageCommand", { command });
  await engine.run("setTitle", { nodeId: engine.idOf("开发"), title: "工程" });

  // The edited presentation is handed in serialized, so that reverting can tell the changed scene
  // from the untouched one.
  const reverted = (await revert(engine, stagePayload.serialized)).extras?.stagePayload;
  // The scene with the user's notes stays. The other goes, since a renamed topic does not count as
  // an edit of its scene.
  expect(reverted?.routes?.[1]?.sceneIds).toEqual([first]);
  expect(reverted?.scenes.map(({ id }) => id)).not.toContain(second);
});

// Applying gives 计划(设计 归类(草图(评审))). With 归类 private, nothing is taken out of it and all of this
// stays. With 草图 private, 草图 itself returns to 设计 and 归类 goes, but 评审 remains inside 草图.
it.each([
  ["the new topic", "归类", "计划(设计 归类(草图(评审)))"],
  ["the topic that it was put under", "草图", "计划(设计(草图(评审)))"],
])("leaves a moved topic in %s, once that is private", async (_, hidden, after) => {
  const engine = await engineWith("计划", "设计\n  草图\n  评审");
  const move = (title: string, parentId: string) => ({
    type: "move",
    id: engine.idOf(title),
    parentId,
  });
  const operations = [
    add("归类", engine.idOf("计划")),
    move("草图", "归类"),
    move("评审", engine.idOf("草图")),
  ];
  const draft = await draftOn(engine, "计划", "branch", { groups: [group("g", operations)] });
  await (await prepare(engine, { draft }))();
  await engine.run("setNodeStagePrivacy", { nodeId: engine.idOf(hidden), visibility: "private" });
  await revert(engine);
  expect(engine.outline()).toBe(after);
});

it("lets no endless title of a draft into a map or a presentation", async () => {
  const engine = await engineWith("计划", "设计");
  // The emoji takes two UTF-16 units, so cutting at a fixed length can split it.
  const title = "长😀".repeat(100_000);
  const rename = { type: "update", id: engine.idOf("设计"), title };
  // The renaming is refused for its length. The second group has a valid operation and only an
  // endless title of its own, and keeps the draft from being refused for want of any group.
  const groups = [group("改名", [rename]), { ...group("g", [add("新", rename.id)]), title }];
  const scenes = [{ title, points: [{ text: title }] }];
  for (const draft of [
    await draftOn(engine, "计划", "branch", { groups }),
    await draftOn(engine, "计划", "presentation", { scenes }),
    { id: "draft", taskType: "mindmap", payload: { nodes: [{ id: "a", title }] } },
  ]) {
    const request = { draft: { ...draft, title } };
    const shown = [await preview(engine, request), await (await prepare(engine, request))()];
    // `JSON.stringify` writes half an emoji as an escape, so the second alternative finds a title
    // that was cut in the middle of one.
    expect(JSON.stringify(shown)).not.toMatch(/(长😀){300}|\\ud83d/);
  }
});
