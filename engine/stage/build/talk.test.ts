/*
 * Builds talks from small outlines through a test engine and checks the scenes, headings, layouts
 * and steps that come out. The outlines use two spaces per level. In the expected lines, `评审@1` is
 * a block that enters at step 1, and a block without a mark is there from the start.
 */
import { expect, test } from "vitest";
import { engineWith } from "@/tests/support/engineClient";
import { planStage, stageOf } from "@/tests/support/stageClient";

/**
 * A line may itself contain line breaks, so one index can make a whole branch.
 */
const numbered = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index)).join("\n");

test("a talk has an opening, a scene in steps for each branch, and a recap", async () => {
  expect((await planStage()).lines()).toEqual([
    "计划(设计 开发)",
    "设计(草图 评审@1 定稿@2)",
    "开发(前端 后端@1)",
    "回顾(设计 开发)",
  ]);
});

test("a topic without a title is presented under the title above it", async () => {
  const engine = await engineWith(
    "年会",
    "照片\n  甲\n    合影\n乙\n  第一抽奖\n  第二现场\n    丙\n      彩排\n    丁\n      正式",
  );
  // The id is looked up before the title is emptied, since `idOf` finds topics by title. The
  // private note then marks which topic a scene came from.
  for (const title of ["甲", "乙", "丙", "丁"]) {
    const nodeId = engine.idOf(title);
    await engine.run("setNodeStagePrivacy", { nodeId, privateNote: `提词${title}` });
    await engine.run("setTitle", { nodeId, title: "" });
    if (title === "乙") await engine.run("setNote", { nodeId, note: "按顺序来" });
  }
  const { route } = await stageOf(engine);
  const notes = route.mainScenes.map(({ speakerNotes }) => speakerNotes);
  // Six scenes: the opening, the four untitled topics and the recap. 照片 and 第二现场, whose children
  // are all untitled, add no scene of their own.
  expect(notes).toEqual(["", "提词甲", "按顺序来\n\n提词乙", "提词丙", "提词丁", ""]);
  const headings = route.mainScenes.map(({ chapter, title }) => `${chapter}/${title}`);
  expect(headings).toEqual([
    "/年会",
    "年会/照片",
    "/年会",
    "年会/第二现场",
    "年会/第二现场",
    "年会/回顾",
  ]);
});

test("steps are numbered only when one scene holds them all, and none has its own number", async () => {
  const steps = (count: number) => numbered(count, (index) => `  动作${index + 1}`);
  const outline = `短流程\n${steps(3)}\n长流程\n${steps(10)}\n三、流程\n  第一步\n  第二步`;
  const { route } = await stageOf(await engineWith("计划", outline));
  // Three steps fit one scene and are numbered; ten spread over two scenes and are not. 三、流程
  // serves twice: its children carry numbers, and its own number keeps the opening from being a
  // sequence.
  const layouts = route.mainScenes.map(({ title, layout }) => `${title} ${layout}`);
  expect(layouts.slice(0, -1)).toEqual([
    "计划 thesis",
    "短流程 sequence",
    "长流程 thesis",
    "长流程 thesis",
    "三、流程 thesis",
  ]);
});

test("a map too wide for a recap ends with thanks, which name the subject once", async () => {
  // Each branch has a child because a bare branch gets no scene, and without scenes in the body
  // there would be no closing at all.
  const { route } = await stageOf(
    await engineWith(
      "计划",
      numbered(20, (index) => `甲${index}\n  乙`),
    ),
  );
  expect(route.mainScenes.at(-1)).toMatchObject({
    chapter: "",
    blocks: [{ text: "谢谢" }, { text: "计划" }],
  });
});

test("layouts come from the content, and notes and pictures are used", async () => {
  const engine = await engineWith(
    "发布",
    "上线流程\n  打包\n  灰度\n方案\n  自建\n    可控\n  采购\n    省时\n界面\n  首页\n风险\n  延期\n  加班",
  );
  const sha256 = "a".repeat(64);
  await engine.run("attachNodeImage", {
    nodeId: engine.idOf("界面"),
    sha256,
    mimeType: "image/png",
    sizeBytes: 1,
    originalName: "a.png",
  });
  // Both ends lie in 风险, so this relation belongs to that branch's scene. The next one crosses
  // from 上线流程 to 界面 and needs the scene 相互关联.
  await engine.run("createRelation", {
    from: engine.idOf("延期"),
    to: engine.idOf("加班"),
    label: "导致",
  });
  await engine.run("createRelation", { from: engine.idOf("灰度"), to: engine.idOf("首页") });
  // A short first sentence followed by 320 characters: the scene shows only the sentence, and the
  // speaker notes hold the whole text.
  const longNote = "先讲结论。".concat("再讲很长的理由，".repeat(40));
  await engine.run("setNote", { nodeId: engine.idOf("风险"), note: longNote });
  await engine.run("setNote", { nodeId: engine.idOf("首页"), note: "一屏说清" });

  const talk = await stageOf(engine);
  const layouts = Object.fromEntries(talk.stage.scenes.map(({ title, layout }) => [title, layout]));
  expect(layouts).toMatchObject({
    上线流程: "sequence",
    方案: "contrast",
    界面: "evidence",
    风险: "relation",
    相互关联: "relation",
  });
  // The empty object matches any title block. 首页 has only a note, so it is told here with that
  // note beside it.
  expect(talk.scene("界面").blocks).toMatchObject([
    {},
    { text: "首页" },
    { text: "一屏说清", bindingField: "body" },
    { assetId: `sha256:${sha256}`, column: "side" },
  ]);
  expect(talk.scene("风险")).toMatchObject({
    relations: [{ fromTitle: "延期", toTitle: "加班", label: "导致" }],
    speakerNotes: expect.stringContaining(longNote),
  });
  // The opening sentence of the note is there from the start, which moves the first point to step
  // 1.
  expect(talk.lines()).toContain("风险(先讲结论。 延期@1 加班@2)");
});

// Each map strains one limit: 200 points in one branch, 600 topics on the second level, titles of
// up to 450 characters, 120 levels, and 264 topics spread over three levels.
test.each([
  ["a lone topic", ""],
  ["a wide branch", `清单\n${numbered(200, (index) => `  条目${index}`)}`],
  ["many wide branches", numbered(20, (a) => `甲${a}\n${numbered(30, (b) => `  乙${b}`)}`)],
  ["long titles", `长文\n${numbered(9, (index) => `  ${"字".repeat(50 * (index + 1))}`)}`],
  ["a deep chain", numbered(120, (index) => `${"  ".repeat(index)}层${index}`)],
  [
    "a bushy map",
    numbered(8, (a) => `甲${a}\n${numbered(8, (b) => `  乙${a}${b}\n    一\n    二\n    三`)}`),
  ],
])("%s gives a talk of bounded length without an overfull scene", async (_, branches) => {
  const { stage, route } = await stageOf(await engineWith("主题", branches));
  // Comparing with an empty list makes a failure print the overfull scenes.
  expect(stage.scenes.filter(({ layoutPlan }) => layoutPlan?.overflow)).toEqual([]);
  expect(route.mainScenes[0]?.title).toBe("主题");
  expect(route.mainScenes.length).toBeLessThan(50);
});
