/*
 * Checks how a talk follows its map when topics are retitled, moved, deleted or made private, and
 * what then reaches a publication or an exported file. Two kinds of change are mixed:
 * talk.engine.run changes the map, while talk.apply edits the talk. After a map change, reopen
 * brings the talk up to date, and where a test leaves it out, the next edit or export has to
 * notice the change. Expected lines give a scene's title with its points in brackets.
 */
import { playableStage } from "@velmora/format";
import { parseMarkdownBlocks } from "@velmora/markdown";
import { expect, test } from "vitest";
import { engineWith } from "@/tests/support/engineClient";
import { planStage, type StageClient, stageOf } from "@/tests/support/stageClient";

/**
 * Block 0 is the scene's heading, so the points start at 1.
 */
const firstPoint = (talk: StageClient) => talk.scene("设计").blocks[1];

async function retitle(talk: StageClient, from: string, title: string) {
  // The topic is looked up by its title at the time of the call, so a second retitle must name the
  // title set by the first.
  await talk.engine.run("setTitle", { nodeId: talk.engine.idOf(from), title });
  await talk.reopen();
}

test("a block follows its topic until it is rewritten, and then reports changes", async () => {
  const talk = await planStage();
  const block = talk.at("设计", "草图");
  await retitle(talk, "草图", "线稿");
  expect(firstPoint(talk)).toMatchObject({ id: block.blockId, text: "线稿" });

  await talk.apply({ type: "block.setText", ...block, text: "先画" });
  expect(firstPoint(talk)?.sourceChanged).toBeUndefined();
  await retitle(talk, "线稿", "原型");
  // followBlock keeps a rewritten text, and the topic's new title is only reported beside it.
  expect(firstPoint(talk)).toMatchObject({ text: "先画", sourceChanged: true, sourceText: "原型" });
  // Acknowledging ends the report but not the rewriting; it takes restoreFollow below to make the
  // block take titles again.
  await talk.apply({ type: "block.acknowledgeSource", ...block });
  expect(firstPoint(talk)).toMatchObject({ text: "先画" });
  expect(firstPoint(talk)?.sourceChanged).toBeUndefined();

  await talk.apply({ type: "block.restoreFollow", ...block });
  await retitle(talk, "原型", "样机");
  expect(firstPoint(talk)?.text).toBe("样机");
});

test("a wording that is written back to its topic leaves the topic's other wordings alone", async () => {
  const talk = await planStage();
  const nodeId = talk.engine.idOf("设计");
  await talk.apply({ type: "block.setText", ...talk.at("计划", "设计"), text: "先设计" });
  await talk.apply({ type: "block.setText", ...talk.at("设计"), text: "方案" });
  await talk.engine.run("setTitle", { nodeId, title: "方案" });
  // The heading's wording now equals the topic's title, the case in which followBlock drops
  // rewrittenFrom, so 新方案 can reach it. In the scene 计划, 先设计 differs from the title and stays.
  await talk.apply({ type: "source.editField", nodeId, field: "title", text: "方案" });
  await talk.engine.run("setTitle", { nodeId, title: "新方案" });
  await talk.reopen();
  expect(talk.lines()).toEqual([
    "计划(先设计 开发)",
    "新方案(草图 评审@1 定稿@2)",
    "开发(前端 后端@1)",
    "回顾(新方案 开发)",
  ]);
});

test("a shortened text that follows again is as short as before", async () => {
  const engine = await engineWith("计划", "设计\n开发\n  前端");
  // The note has 440 characters: at one unit each that is 20 lines of LINE_WIDTH, more than the 17
  // of MAX_CARD_LINES.
  const note = "理由很多，一时说不完。".repeat(40);
  await engine.run("setNote", { nodeId: engine.idOf("设计"), note });
  const talk = await stageOf(engine);
  const { id: blockId = "", text = "" } = firstPoint(talk) ?? {};
  const address = { ...talk.at("设计"), blockId };
  await talk.apply({ type: "block.setText", ...address, text: "先说理由" });
  await talk.apply({ type: "block.restoreFollow", ...address });
  expect(firstPoint(talk)).toMatchObject({ text });
  // Without this, a note that was never shortened would pass as well.
  expect(text.length).toBeLessThan(note.length);
});

test("a picture without a title comes alone, and a topic without anything not at all", async () => {
  const talk = await planStage();
  const [picture, empty] = [talk.engine.idOf("前端"), talk.engine.idOf("后端")];
  const sha256 = "0".repeat(64);
  const assetId = `sha256:${sha256}`;
  const details = { mimeType: "image/png", sizeBytes: 1, originalName: "图.png" };
  await talk.engine.run("attachNodeImage", { nodeId: picture, sha256, ...details });
  for (const nodeId of [picture, empty]) await talk.engine.run("setTitle", { nodeId, title: "" });
  await talk.reopen();
  const target = { kind: "canvas", ...talk.at("设计") } as const;
  // Skips the heading and three points that the scene starts with, and reads anew at each call.
  const shown = () => talk.scene("设计").blocks.slice(4);

  await talk.apply({ type: "content.place", nodeId: picture, target });
  // An array must match in length too, so an additional empty text block would fail here.
  expect(shown()).toMatchObject([{ role: "image", assetId }]);
  await expect(talk.apply({ type: "content.place", nodeId: empty, target })).rejects.toThrow(
    "还没有内容",
  );
  const point = talk.at("设计", "草图");
  await talk.apply({ type: "block.bindSource", ...point, nodeId: picture, field: "title" });
  expect(firstPoint(talk)).toMatchObject({ role: "image", assetId, text: "" });
});

test("a block whose topic is gone stays with its author until it is detached or bound anew", async () => {
  const talk = await planStage();
  const block = talk.at("设计", "草图");
  const published = async () =>
    JSON.stringify(
      (await talk.engine.ask("projectStagePublication", {})).stagePublication.publication,
    );
  await talk.engine.run("deleteNode", { nodeId: talk.engine.idOf("草图") });
  await talk.reopen();
  // Without a topic followBlock returns the block as it was, so the last known text stays for the
  // author.
  expect(firstPoint(talk)).toMatchObject({ text: "草图", sourceMissing: true });
  expect(await published()).not.toContain("草图");

  // Once detached, the text counts as the author's own and may go out again.
  await talk.apply({ type: "block.detach", ...block });
  expect(await published()).toContain("草图");
  await talk.apply({
    type: "block.bindSource",
    ...block,
    nodeId: talk.engine.idOf("后端"),
    field: "title",
  });
  await retitle(talk, "后端", "服务");
  expect(firstPoint(talk)?.text).toBe("服务");
});

test("an edited talk follows a branch that is cut and pasted, and back when that is undone", async () => {
  const talk = await planStage();
  const { engine } = talk;
  await talk.mark("草图", "public", "提醒老板");
  await talk.apply({ type: "block.setText", ...talk.at("设计", "评审"), text: "一起看" });
  const lines = talk.lines();
  const notes = talk.scene("设计").speakerNotes;
  // The layout edit is what refreshes the talk here, as nothing reopens it after the paste or the
  // undo.
  const expectWhole = async () => {
    await talk.apply({ type: "scene.setLayout", ...talk.at("设计"), layout: "thesis" });
    expect(talk.lines(playableStage(talk.stage).scenes)).toEqual(lines);
    expect(talk.scene("设计").speakerNotes).toBe(notes);
  };

  const { subtree } = await engine.ask("cutSubtree", { nodeId: engine.idOf("设计") });
  await talk.reopen();
  expect(talk.lines(playableStage(talk.stage).scenes)).not.toEqual(lines);
  // The pasted topics have new ids. idFinder goes from old to new by successors and notes the old
  // id in formerIds; after the undo below the new id has no topic, and formerIds leads back.
  await engine.run("pasteSubtree", { parentId: engine.idOf("开发"), subtree });
  await expectWhole();
  for (const _ of ["paste", "cut"]) await engine.run("undo", {});
  await expectWhole();
  await retitle(talk, "设计", "产品设计");
  expect(talk.scene("产品设计").blocks).toHaveLength(4);
});

test("the scene of a deleted branch is not published, and waits in the studio", async () => {
  const talk = await planStage();
  const { id } = talk.scene("设计");
  await talk.engine.run("deleteNode", { nodeId: talk.engine.idOf("评审") });
  await talk.reopen();
  expect(talk.lines(playableStage(talk.stage).scenes)).toContain("设计(草图 定稿@1)");

  await talk.engine.run("deleteNode", { nodeId: talk.engine.idOf("设计") });
  await talk.reopen();
  // The scene keeps its place in the author's route, although it is missing from what goes out.
  expect(talk.route.route?.sceneIds).toContain(id);
  expect(await talk.outgoing()).not.toContain(id);
});

test("reopening the saved draft keeps the history; another draft starts a new one", async () => {
  const talk = await planStage();
  const first = talk.stage.serialized;
  await talk.apply({ type: "theme.set", themeId: "stage-dark" });
  await talk.apply({ type: "scene.delete", ...talk.at("回顾") });
  const saved = talk.stage.serialized;
  for (const title of ["甲", "乙"]) {
    await talk.engine.run("rename", { title });
    // The second round shows that the history survives more than one reopening of the same saved
    // draft.
    await talk.reopen(saved);
    expect(talk.stage).toMatchObject({ title, canUndo: true, themeId: "stage-dark" });
  }
  await talk.reopen(first);
  expect(talk.stage).toMatchObject({ canUndo: false, themeId: "paper" });
});

test("a damaged draft is passed over, and one from a newer version is refused", async () => {
  const [talk, other] = [await planStage(), await planStage()];
  // Differs from a good draft in its version alone, so nothing else can cause the refusal.
  const newer = JSON.stringify({ ...JSON.parse(talk.stage.serialized), version: 2 });
  await expect(talk.reopen(newer)).rejects.toThrow("请升级应用");
  await other.engine.run("createSheet", {});
  await other.reopen("{broken");
  expect(other.stage.syncNotice).toContain("无法读取");
  expect(other.stage.sheetId).toBe(other.engine.document.activeSheetId);
});

test("a branch that turns private leaves stage, notes, copies and files at once, and can return", async () => {
  const talk = await planStage();
  const { engine } = talk;
  await talk.mark("评审", "public", "提醒老板");
  // Puts a point of 设计 into another scene too, so that hiding the branch must reach beyond its own
  // scene.
  await talk.apply({
    type: "content.place",
    nodeId: engine.idOf("评审"),
    target: { kind: "canvas", ...talk.at("开发") },
  });
  expect(talk.scene("开发").speakerNotes).toContain("提醒老板");
  await talk.apply({ type: "scene.overflow", ...talk.at("开发"), action: "note" });
  await talk.apply({ type: "scene.copy", ...talk.at("回顾"), mode: "independent" });
  const before = talk.stage.scenes;

  // No reopening in between: every way out checks for itself.
  await talk.mark("设计", "private");
  const secret = /设计|草图|评审|定稿|提醒老板/;
  for (const format of ["html", "stage-json"] as const) {
    const { exportPayload } = await engine.ask("exportStageFile", {
      format,
      audienceBuild: false,
      assetsMap: {},
    });
    expect(exportPayload.text).not.toMatch(secret);
  }
  const { stagePayload, ...projection } = (await engine.ask("projectStagePublication", {}))
    .stagePublication;
  expect(JSON.stringify([projection, stagePayload?.scenes])).not.toMatch(secret);
  // Only the parent 设计 was marked, yet its child 草图 is refused as well.
  const placing = talk.apply({
    type: "content.place",
    nodeId: engine.idOf("草图"),
    target: { kind: "canvas", ...talk.at("开发") },
  });
  await expect(placing).rejects.toThrow("私密");

  await talk.mark("设计", "public");
  await talk.reopen();
  // Withheld blocks come back in the order of their slots, each spliced in at its old place, and
  // following blocks get their text from the topic again; so the scenes must equal those before.
  expect(talk.stage.scenes).toEqual(before);
});

test("a private branch that is deleted before the talk is opened again leaves no trace", async () => {
  const talk = await stageOf(await engineWith("计划", "收购\n  报价\n    底价\n开发\n  前端"));
  await talk.mark("收购", "private");
  // Deleted with no reopening in between; the titles of the whole branch must still stay out, down
  // to its third level.
  await talk.engine.run("deleteNode", { nodeId: talk.engine.idOf("收购") });
  const { publication } = (await talk.engine.ask("projectStagePublication", {})).stagePublication;
  const { exportPayload } = await talk.engine.ask("exportStageFile", {
    format: "html",
    assetsMap: {},
  });
  expect(JSON.stringify(publication)).not.toMatch(/收购|报价|底价/);
  expect(exportPayload.text).not.toMatch(/收购|报价|底价|未命名幕/);
});

test("the stored draft forgets what it took from a private topic", async () => {
  const talk = await planStage();
  await talk.mark("草图", "public", "提醒老板");
  // Lets the draft take up the note first, so that there is something to forget.
  await talk.reopen();
  await talk.mark("设计", "private");
  await talk.reopen();
  expect(talk.stage.serialized).not.toMatch(/设计|草图|提醒老板/);
  // Index 1 puts 计划 right behind 开发, so the hidden scene of 设计 is not counted; were it counted, 计划
  // would still come first.
  await talk.apply({
    type: "scene.move",
    routeId: talk.stage.activeRouteId,
    ...talk.at("计划"),
    index: 1,
  });
  expect(talk.lines()).toEqual(["开发(前端 后端@1)", "计划(开发)", "回顾(开发)"]);
});

test("a publication spells out its columns, and holds neither notes nor topic ids", async () => {
  const talk = await planStage();
  await talk.apply({ type: "scene.setLayout", ...talk.at("设计"), layout: "contrast" });
  await talk.apply({ type: "scene.setNotes", ...talk.at("设计"), notes: "只给自己看" });
  const { publication } = (await talk.engine.ask("projectStagePublication", {})).stagePublication;
  // The heading counts as a main block: of the three points only the last goes to the side.
  expect(publication.scenes).toContainEqual(
    expect.objectContaining({
      columnRatio: 0.5,
      blocks: ["main", "main", "main", "side"].map((column) => expect.objectContaining({ column })),
    }),
  );
  expect(JSON.stringify(publication)).not.toMatch(/只给自己看|topic-/);
});

test.each(["2*3*4=24", "# 注释", "1. 路径 C:\\Users\\*.txt", "\\\\server\\share"])(
  "the title %j keeps its characters as a point",
  async (title) => {
    const talk = await planStage();
    await retitle(talk, "草图", title);
    expect(firstPoint(talk)?.text).toBe(title);
    // The markdown form must escape the signs: parsed, it gives one plain text node and no list,
    // heading or emphasis.
    expect(parseMarkdownBlocks(firstPoint(talk)?.markdown ?? "")).toEqual([
      { type: "paragraph", children: [{ type: "text", value: title }] },
    ]);
    expect(await talk.outgoing()).toContain(title);
  },
);

test("a chapter's formula is said in one line, and the audience gets no text that is not shown", async () => {
  const talk = await planStage();
  await retitle(talk, "计划", "质能 $E=mc^2$");
  // followChapter takes the title of the chapter's topic through titleInOneLine, which turns the
  // formula into plain signs.
  expect(talk.scene("设计").chapter).toBe("质能 E = mc²");
  await talk.apply({ type: "block.setText", ...talk.at("设计", "草图"), text: "略" });
  // The author would see 底稿 as sourceText beside 略; the audience must not get it.
  await retitle(talk, "草图", "底稿");
  expect(await talk.outgoing()).not.toContain("底稿");
});
