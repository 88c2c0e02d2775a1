/*
 * Drives stage commands through a planned talk and checks what the scenes look like afterwards.
 * Most tests read the talk back as short lines or titles, so an expected value shows order, texts
 * and steps at a glance. The random test sends long command sequences instead and checks the
 * payload's rules after each one, then undo, redo and reopening. The tests plan a stage of their
 * own, and commands within a test build on the state left by the one before, so their order
 * matters.
 */
import { STAGE_LAYOUTS, type StageCommand, type StagePayload } from "@velmora/format";
import { expect, test } from "vitest";
import { engineWith } from "@/tests/support/engineClient";
import { type SeededRandom, seededRandom } from "@/tests/support/random";
import { planStage, type StageClient, stageOf } from "@/tests/support/stageClient";

/**
 * The four scenes of the planned talk, as a title with the blocks under it in brackets. "评审@1"
 * appears at step 1, and a block without a mark is there from step 0.
 */
const [OPENING, DESIGN, BUILD, RECAP] = [
  "计划(设计 开发)",
  "设计(草图 评审@1 定稿@2)",
  "开发(前端 后端@1)",
  "回顾(设计 开发)",
];

/**
 * Each row holds a test name, the command and the lines expected between OPENING and RECAP. The
 * command is a function because scene and block ids exist only once the talk has been planned.
 * Slots and indexes count with the moved item taken out: 草图 put at slot 2 lands behind the title
 * and 评审, and keeps its step 0 there. Steps of merged scenes go on counting, so 开发 starts at 3
 * after 定稿@2, while a scene split off counts from 0 again.
 */
const RESHAPINGS: [string, (talk: StageClient) => StageCommand, string[]][] = [
  [
    "a blank scene",
    (talk) => ({ type: "scene.createBlank", afterSceneId: talk.scene("设计").id }),
    [DESIGN, "新的一幕()", BUILD],
  ],
  [
    "a moved scene",
    (talk) => ({
      type: "scene.move",
      routeId: talk.stage.activeRouteId,
      ...talk.at("设计"),
      index: 2,
    }),
    [BUILD, DESIGN],
  ],
  [
    "merging",
    (talk) => ({ type: "scene.merge", ...talk.at("开发"), intoSceneId: talk.scene("设计").id }),
    ["设计(草图 评审@1 定稿@2 开发@3 前端@3 后端@4)"],
  ],
  [
    "splitting after a block",
    (talk) => ({
      type: "scene.splitAt",
      ...talk.at("设计"),
      afterBlockId: talk.at("设计", "草图").blockId,
    }),
    ["设计(草图)", "设计(评审 定稿@1)", BUILD],
  ],
  [
    "splitting at the last block",
    (talk) => ({
      type: "scene.splitAt",
      ...talk.at("设计"),
      afterBlockId: talk.at("设计", "定稿").blockId,
    }),
    ["设计(草图 评审@1)", "设计(定稿)", BUILD],
  ],
  [
    "a new point",
    (talk) => ({
      type: "scene.addIndependent",
      ...talk.at("设计"),
      text: "新要点",
      role: "point",
    }),
    ["设计(草图 评审@1 定稿@2 新要点@3)", BUILD],
  ],
  [
    "a topic of the map",
    (talk) => ({
      type: "content.place",
      nodeId: talk.engine.idOf("前端"),
      target: { kind: "canvas", ...talk.at("设计") },
    }),
    ["设计(草图 评审@1 定稿@2 前端@3)", BUILD],
  ],
  [
    "steps one by one",
    (talk) => ({ type: "scene.autoSteps", ...talk.at("开发"), mode: "progressive" }),
    [DESIGN, "开发(前端@1 后端@2)"],
  ],
  [
    "all at once",
    (talk) => ({ type: "scene.autoSteps", ...talk.at("设计"), mode: "all-at-once" }),
    ["设计(草图 评审 定稿)", BUILD],
  ],
  [
    "a moved block",
    (talk) => ({ type: "block.move", ...talk.at("设计", "草图"), slot: 2, column: "main" }),
    ["设计(评审@1 草图 定稿@2)", BUILD],
  ],
  [
    "a reordered step",
    (talk) => ({ type: "step.reorder", ...talk.at("设计"), fromStep: 2, toStep: 1 }),
    ["设计(草图 评审@2 定稿@1)", BUILD],
  ],
  [
    "a merged step",
    (talk) => ({ type: "step.merge", ...talk.at("设计"), fromStep: 1, intoStep: 0 }),
    ["设计(草图 评审 定稿@1)", BUILD],
  ],
];

// OPENING and RECAP frame the expected lines, so a command that disturbs a neighbouring scene
// fails too.
test.each(RESHAPINGS)("%s", async (_, command, middle) => {
  const talk = await planStage();
  await talk.apply(command(talk));
  expect(talk.lines()).toEqual([OPENING, ...middle, RECAP]);
});

// A copy is put directly behind its original. The independent one is made first, so the linked one
// then pushes it back to index 4.
test("a linked copy shares its texts and follows the map; an independent one does neither", async () => {
  const talk = await planStage();
  await talk.apply({ type: "scene.copy", ...talk.at("开发"), mode: "independent" });
  await talk.apply({ type: "scene.copy", ...talk.at("开发"), mode: "linked" });
  await talk.apply({ type: "block.setText", ...talk.at("开发", "前端"), text: "界面" });
  // This title changes on the map and not by a stage command, so the stage is reopened before its
  // lines are read.
  await talk.engine.run("setTitle", { nodeId: talk.engine.idOf("后端"), title: "服务" });
  await talk.reopen();
  // Index 2 is the original, 3 the linked copy and 4 the independent one, which keeps both old
  // texts.
  expect(talk.lines().slice(2, 5)).toEqual(["开发(界面 服务@1)", "开发(界面 服务@1)", BUILD]);
});

test("a duplicated route is cut down on its own, and leaves only what it alone tells", async () => {
  const talk = await planStage();
  const original = talk.stage.activeRouteId;
  // Both rounds copy the original route, so 设计 is there to be deleted again. In the first round
  // the notes stay empty and 回顾 tells nothing new; in the second it has words of its own.
  for (const notes of ["", "只对高管说"]) {
    await talk.apply({ type: "route.duplicate", routeId: original, name: "精简版" });
    await talk.apply({ type: "scene.delete", ...talk.at("设计") });
    await talk.apply({ type: "scene.createBlank", afterSceneId: null });
    await talk.apply({ type: "scene.setNotes", ...talk.at("回顾"), notes });
    await talk.apply({ type: "route.delete", routeId: talk.stage.activeRouteId });
  }
  expect(talk.lines()).toEqual([OPENING, DESIGN, BUILD, RECAP]);
  // Each round leaves its blank scene behind, but only the second leaves its 回顾. Scenes that
  // merely repeat the original route go with the copy.
  expect(talk.lines(talk.route.exploreScenes)).toEqual(["新的一幕()", "新的一幕()", RECAP]);
  // Only the original is left by now, and the last route cannot be deleted.
  await expect(talk.apply({ type: "route.delete", routeId: original })).rejects.toThrow(
    "至少需要保留一条路线",
  );
});

/** A talk in which the topic 设计 fills two scenes. */
async function longStage() {
  // Two spaces of indent make the eight points children of 设计, more than one scene takes.
  const points = Array.from({ length: 8 }, (_, index) => `\n  要点${index}`);
  return stageOf(await engineWith("计划", `设计${points.join("")}\n开发\n  前端`));
}

const titlesOf = (talk: StageClient) => talk.route.mainScenes.map(({ title }) => title);

test("renaming a scene leaves those that continue it, and renaming their topic changes all", async () => {
  const talk = await longStage();
  // Splitting the first of the two scenes gives three in a row under the title 设计.
  const afterBlockId = talk.at("设计", "要点1").blockId;
  await talk.apply({ type: "scene.splitAt", ...talk.at("设计"), afterBlockId });
  // With a single name, `at` addresses the title block, here that of the first 设计 scene.
  await talk.apply({ type: "block.setText", ...talk.at("设计"), text: "方案" });
  await talk.engine.run("setTitle", { nodeId: talk.engine.idOf("设计"), title: "产品设计" });
  await talk.reopen();
  // The reworded title stays 方案 when the topic is renamed. The two scenes behind it still follow
  // the map.
  expect(titlesOf(talk)).toEqual(["计划", "方案", "产品设计", "产品设计", "开发", "回顾"]);
});

test("an earlier draft loses its shared titles and repeated spare scenes, but no linked copy", async () => {
  const talk = await longStage();
  await talk.apply({ type: "scene.copy", ...talk.at("设计"), mode: "linked" });
  await talk.apply({ type: "route.duplicate", routeId: talk.stage.activeRouteId, name: "副本" });
  // The serialized stage is turned into an earlier draft: the separateTitles mark is dropped, and
  // the titles reading 设计 are tied together by one linkId.
  const { separateTitles: _, ...draft } = JSON.parse(talk.stage.serialized);
  const [route, copy] = draft.routes;
  for (const { blocks } of draft.scenes) if (blocks[0].text === "设计") blocks[0].linkId = "shared";
  // One route remains, with the duplicate's scenes as its spare scenes. They repeat the main line,
  // so reopening should drop them.
  const routes = [{ ...route, exploreSceneIds: copy.sceneIds }];
  await talk.reopen(JSON.stringify({ ...draft, routes, activeRouteId: route.id }));

  expect(talk.route.exploreScenes).toEqual([]);
  await talk.apply({ type: "block.setText", ...talk.at("设计"), text: "方案" });
  // 方案 appears twice, for the scene and its linked copy. The scene that continues the topic keeps
  // 设计, which shows that the shared linkId no longer ties them.
  expect(titlesOf(talk)).toEqual(["计划", "方案", "方案", "设计", "开发", "回顾"]);
});

test.each([
  ["split", 1],
  ["note", 1],
  ["condense", 1],
  ["split", 3],
  ["note", 3],
  ["condense", 3],
] as const)(
  "the repair %s relieves a scene overfull with %i texts, and loses no word",
  async (action, count) => {
    const talk = await planStage();
    await talk.apply({ type: "scene.createBlank", afterSceneId: null });
    const { sceneId } = talk.at("新的一幕");
    // The number in each sentence makes it distinct, so a lost one cannot be mistaken for another
    // that was kept.
    const sentences = Array.from({ length: 12 }, (_, index) => `第${index}句${"话".repeat(32)}。`);
    for (let part = 0; part < count; part++) {
      // Cuts the twelve sentences into equal runs. With a count of 3, the parts take 0 to 3, 4 to
      // 7 and 8 to 11.
      const text = sentences.slice((part * 12) / count, ((part + 1) * 12) / count).join("");
      await talk.apply({ type: "scene.addIndependent", sceneId, role: "point", text });
    }
    expect(talk.scene("新的一幕").layoutPlan?.overflow).toBe(true);
    await talk.apply({ type: "scene.overflow", sceneId, action });
    // Looks at the whole stage, since a repair that only pushed the overflow into a new scene
    // would not have relieved anything.
    expect(talk.stage.scenes.some(({ layoutPlan }) => layoutPlan?.overflow)).toBe(false);
    // Searches the scenes as one JSON text, so a sentence may have moved to another scene or into
    // the notes, but must stay in one piece.
    for (const sentence of sentences) expect(JSON.stringify(talk.stage.scenes)).toContain(sentence);
  },
);

test("a question becomes a detour that shows its text as typed", async () => {
  const talk = await planStage();
  await talk.apply({ type: "scene.detourFromQuestion", text: "![看](https://example.com/x)" });
  // Block 0 is the title. The brackets come back escaped, so Markdown shows the typed characters
  // instead of an image.
  expect(talk.route.detourScenes[0]?.blocks[1]?.text).toBe("!\\[看\\](https://example.com/x)");
});

/**
 * Builds one command of each listed kind from the current stage and picks one. Refusals are
 * welcome: ids may be gone, and some numbers are out of range, such as an index of -1.
 */
function randomCommand(random: SeededRandom, { stage, engine }: StageClient): StageCommand {
  const { pick, int } = random;
  const idIn = (items: { id: string }[]) =>
    items.length === 0 || random.chance(0.03) ? "gone" : pick(items).id;
  const [routeId, sceneId, nodeId] = [
    idIn(stage.routes ?? []),
    idIn(stage.scenes),
    idIn(engine.document.nodes),
  ];
  // Taken from the drawn scene, because a block of another scene would be refused nearly every
  // time. A scene that is "gone" has no blocks, so its block is "gone" too.
  const blockId = idIn(stage.scenes.find(({ id }) => id === sceneId)?.blocks ?? []);
  const text = pick(["", "短句", "**长**句。".repeat(60)]);
  // The id is one digit repeated, so few ids exist and later draws meet assets already registered.
  const asset = {
    id: `sha256:${String(int(0, 9)).repeat(64)}`,
    name: "图.png",
    mimeType: "image/png",
    cached: true,
  };
  const [scene, block] = [{ sceneId }, { sceneId, blockId }];
  // The draws for all entries are made before one is picked. Adding or reordering entries
  // therefore changes the sequence a seed stands for.
  const commands: StageCommand[] = [
    { type: "route.activate", routeId },
    { type: "route.create", name: text },
    {
      type: "route.rename",
      routeId,
      name: "改名",
      audience: text,
      targetMinutes: pick([null, 5, -1]),
    },
    { type: "route.duplicate", routeId, name: "副本" },
    { type: "route.delete", routeId },
    { type: "scene.createBlank", routeId, afterSceneId: pick([null, sceneId]) },
    { type: "scene.overflow", ...scene, action: pick(["split", "note", "condense"] as const) },
    { type: "scene.setLayout", ...scene, layout: pick(STAGE_LAYOUTS) },
    { type: "scene.setTheme", ...scene, themeId: pick([null, "stage-dark"] as const) },
    { type: "scene.setColumns", ...scene, columnRatio: pick([0.35, 0.65]) },
    { type: "scene.setChapter", ...scene, chapter: text },
    { type: "scene.setTransition", ...scene, transition: "gather" },
    { type: "scene.autoSteps", ...scene, mode: pick(["progressive", "all-at-once"] as const) },
    { type: "scene.move", routeId, ...scene, index: int(-1, 6) },
    { type: "scene.copy", ...scene, mode: pick(["linked", "independent"] as const) },
    { type: "scene.merge", ...scene, intoSceneId: idIn(stage.scenes) },
    { type: "scene.delete", ...scene },
    {
      type: "scene.addIndependent",
      ...scene,
      text,
      role: pick(["point", "image", "title", "detail"] as const),
    },
    { type: "scene.splitAt", ...scene, afterBlockId: blockId },
    { type: "scene.setNotes", ...scene, notes: text },
    { type: "scene.detourFromQuestion", text },
    { type: "block.setText", ...block, text },
    { type: "block.detach", ...block },
    { type: "block.restoreFollow", ...block },
    { type: "block.acknowledgeSource", ...block },
    {
      type: "block.setStyle",
      ...block,
      align: "center",
      level: "title",
      color: pick([null, "token:jade"]),
    },
    { type: "block.move", ...block, slot: int(0, 6), column: pick(["main", "side"] as const) },
    {
      type: "block.setPerformance",
      ...block,
      appearAt: int(-1, 6),
      emphasizeAt: pick([null, 2]),
      focusAt: null,
    },
    { type: "block.focus", ...block, step: pick([null, 1]) },
    { type: "block.remove", ...block },
    { type: "block.bindSource", ...block, nodeId, field: "title" },
    { type: "block.setAsset", ...block, ...asset, assetId: asset.id },
    { type: "step.reorder", ...scene, fromStep: int(0, 3), toStep: int(0, 3) },
    { type: "step.merge", ...scene, fromStep: int(0, 3), intoStep: int(0, 3) },
    { type: "step.compact", ...scene },
    { type: "theme.set", themeId: pick(["paper", "stage-dark"] as const) },
    { type: "asset.register", asset },
    { type: "content.place", nodeId, target: { kind: "canvas", ...scene } },
    { type: "source.editField", nodeId, field: "title", text },
  ];
  return pick(commands);
}

/**
 * The rules a payload keeps after any command, accepted or refused.
 */
function expectValid({ scenes, routes = [], activeRouteId }: StagePayload) {
  const blocks = scenes.flatMap((scene) => scene.blocks);
  const ids = [...scenes, ...blocks, ...routes].map(({ id }) => id);
  // Scenes, blocks and routes share one id space.
  expect(new Set(ids).size).toBe(ids.length);
  expect(routes.map(({ id }) => id)).toContain(activeRouteId);
  const listed = routes.flatMap((route) =>
    [route.sceneIds, route.detourSceneIds, route.exploreSceneIds].flat(),
  );
  // Ids are unique, so equal sorted lists mean that each scene stands in exactly one list of one
  // route: none is lost and none is shared.
  expect(listed.sort()).toEqual(scenes.map(({ id }) => id).sort());
  // Slots count from 0 in each scene without gaps, in block order: three blocks have 0, 1 and 2.
  expect(blocks.map(({ slot }) => slot)).toEqual(
    scenes.flatMap((scene) => [...scene.blocks.keys()]),
  );
}

/**
 * Undo restores the content but not these two fields, so they are levelled before comparing.
 */
const contentOf = ({ serialized }: StagePayload) => ({
  ...JSON.parse(serialized),
  updatedAt: 0,
  edits: 0,
});

test.each([1, 2, 3, 4])(
  "random commands keep the stage valid, and all undo and redo (seed %i)",
  async (seed) => {
    const random = seededRandom(seed);
    const talk = await planStage();
    const first = talk.stage;
    for (let count = 0; count < 200; count++) {
      const before = talk.stage;
      // Asks the engine directly, because `apply` throws on a refusal and here a refusal is an
      // ordinary outcome.
      const { ok, message, extras } = await talk.engine.request("applyStageCommand", {
        command: randomCommand(random, talk),
      });
      talk.stage =
        extras?.stagePayload ?? (await talk.engine.ask("openOrCreateStage", {})).stagePayload;
      // An accepted command must raise updatedAt strictly, even when two fall within the same
      // clock tick. A refused one must leave the serialized text untouched and give a reason other
      // than the general failure message.
      if (ok)
        expect(
          JSON.parse(talk.stage.serialized).updatedAt > JSON.parse(before.serialized).updatedAt,
        ).toBe(true);
      else
        expect([talk.stage.serialized, message]).toEqual([
          before.serialized,
          expect.not.stringContaining("操作未完成"),
        ]);
      expectValid(talk.stage);
    }
    const last = talk.stage;
    // Undoing must lead back to the very first state, so the history has to hold all accepted
    // commands.
    while (talk.stage.canUndo) await talk.step("stageUndo");
    expect(contentOf(talk.stage)).toEqual(contentOf(first));
    while (talk.stage.canRedo) await talk.step("stageRedo");
    expect(contentOf(talk.stage)).toEqual(contentOf(last));

    // Read back from its text alone, it is the same presentation.
    await talk.reopen(last.serialized);
    // Another state is opened in between, so the second reading of the last one cannot pass on
    // what was still in place.
    await talk.reopen(first.serialized);
    await talk.reopen(last.serialized);
    expect(talk.stage).toMatchObject({ scenes: last.scenes, routes: last.routes, canUndo: false });
  },
  60_000,
);

// Each row gives the starting layout, the block, the column it moves to, the layout expected
// afterwards and the columns of the blocks behind the title. Moving 草图 aside in a thesis scene
// turns it into a contrast with "side main main"; staying in main leaves the layout alone.
test.each([
  ["thesis", "草图", "side", "contrast", "side main main"],
  ["thesis", "草图", "main", "thesis", "main main main"],
  ["free", "评审", "side", "contrast", "main side main"],
  ["evidence", "评审", "main", "evidence", "main main side"],
  ["contrast", "定稿", "main", "contrast", "main main main"],
] as const)(
  "in a %s scene %s is drawn in the %s column once it is moved there",
  async (from, text, column, layout, columns) => {
    const talk = await planStage();
    // Two columns first: what they leave in the draft must not show in a layout of one.
    for (const layout of from === "evidence" ? [from] : (["contrast", from] as const))
      await talk.apply({ type: "scene.setLayout", ...talk.at("设计"), layout });
    // The block's own index, so that only its column changes.
    const slot = talk.scene("设计").blocks.findIndex((block) => block.text === text);
    await talk.apply({ type: "block.move", ...talk.at("设计", text), slot, column });
    const scene = talk.scene("设计");
    expect(scene.layout).toBe(layout);
    expect(
      scene.blocks
        .slice(1)
        .map((block) => block.column)
        .join(" "),
    ).toBe(columns);
  },
);
