/*
 * Sends outlines and PPTX decks through the engine's import requests and checks the talk that
 * comes back. Replies are assigned to talk.stage before the scenes are compared, because the
 * helpers are then asked about the new state. The cases also cover undo, a round trip through the
 * editable export, which files show a hidden slide, and refusals that must leave the talk as it
 * was.
 */
import { bytesToBase64, utf8Bytes } from "@velmora/format";
import { expect, test } from "vitest";
import { DECK, DECK_FILES } from "@/tests/support/foreignDeck";
import { XMIND_JSON, zipOf } from "@/tests/support/foreignFiles";
import { planStage } from "@/tests/support/stageClient";

test("an outline's headings and empty lines separate its scenes", async () => {
  const talk = await planStage();
  // The empty line after 开场 only follows a heading, so the bullets stay in that scene. The one
  // after 再改 ends its section, which makes the unmarked 尾声 a title.
  const outlineText =
    "# 开场\r\n\r\n- 现状\n  - 很难\n- 结论\n## 做法\n1. 先试\n2. 再改\n\n尾声\n> 谢谢";
  talk.stage = (
    await talk.engine.ask("importStageOutline", { outlineText, mode: "route", title: "路演" })
  ).stagePayload;
  expect(talk.lines()).toEqual(["开场(现状 很难 结论@1)", "做法(先试 再改@1)", "尾声(谢谢)"]);
  // Mode "route" adds beside the existing route, whereas "replace" would leave one.
  expect(talk.stage.routes?.map(({ name }) => name)).toEqual(["主线", "路演"]);
});

test("a deck's slides come in its own order, with text, tables, notes and pictures", async () => {
  const talk = await planStage();
  const before = talk.lines();
  const { stagePayload, importedAssets } = await talk.engine.ask("importStagePptx", {
    bytesBase64: bytesToBase64(DECK),
    mode: "replace",
  });
  talk.stage = stagePayload;
  // The deck's own asterisks and pipes must arrive escaped, or they would act as Markdown.
  expect(talk.lines()).toEqual([
    "开场(2 \\*乘\\* 3 )",
    "数据(| 项 | 值 |\n| --- | --- |\n| a\\|b | 1 |)",
  ]);
  expect(talk.lines(talk.route.detourScenes)).toEqual(["备用()"]);
  expect(talk.scene("开场").speakerNotes).toBe("先问好");
  // Block 0 is the title and block 1 the text, so the picture is block 2.
  expect(importedAssets).toMatchObject([
    { id: talk.scene("开场").blocks[2]?.assetId, mimeType: "image/png" },
  ]);
  expect(stagePayload.serialized).not.toContain(importedAssets?.[0]?.bytesBase64);

  // One undo must take back the whole replacement.
  await talk.step("stageUndo");
  expect(talk.lines()).toEqual(before);
});

test("an exported deck comes back with its chapters above the titles", async () => {
  const talk = await planStage();
  const { exportPayload } = await talk.engine.ask("exportStageFile", {
    format: "pptx-editable",
    assetsMap: {},
  });
  const { bytesBase64 = "" } = exportPayload;
  const request = { bytesBase64, mode: "replace" } as const;
  talk.stage = (await talk.engine.ask("importStagePptx", request)).stagePayload;
  expect(talk.lines()[1]).toBe("设计(草图 评审 定稿)");
  // The chapter has to return as a field of the scene, not as one of its points.
  expect(talk.scene("设计").chapter).toBe("计划");
});

test("a hidden slide stays a detour, and is in no file for the audience", async () => {
  const talk = await planStage();
  const imported = await talk.engine.ask("importStagePptx", { bytesBase64: bytesToBase64(DECK) });
  expect(imported.hiddenSlideCount).toBe(1);
  // An ordinary detour for contrast: audience files must keep this one and drop only the hidden
  // slide.
  await talk.apply({ type: "scene.detourFromQuestion", text: "预算" });
  const fileOf = async (format: "html" | "stage-json", audienceBuild: boolean) =>
    (await talk.engine.ask("exportStageFile", { format, audienceBuild, assetsMap: {} }))
      .exportPayload.text;

  for (const format of ["html", "stage-json"] as const) {
    expect(await fileOf(format, true)).toContain("预算");
    expect(await fileOf(format, true)).not.toContain("备用");
    expect(await fileOf(format, false)).toContain("备用");
  }
  // Deleting the imported route hands its hidden slide to the remaining one, where it must still
  // be withheld.
  await talk.apply({ type: "route.delete", routeId: talk.stage.activeRouteId });
  expect(talk.lines(talk.route.detourScenes)).toEqual(["备用()"]);
  expect(await fileOf("html", true)).not.toContain("备用");

  // Without a main line, a viewer would be shown every scene.
  for (const { id: sceneId } of talk.route.mainScenes)
    await talk.apply({ type: "scene.delete", sceneId });
  expect(await talk.outgoing()).not.toContain("备用");
});

/**
 * Leaves out one slide's file while the deck's other files stay as they are.
 */
const { "ppt/slides/slide1.xml": _lost, ...INCOMPLETE } = DECK_FILES;

// The first two fail the check for a presentation. The truncated deck still passes as an archive,
// so its message differs.
test.each([
  ["a text", utf8Bytes("hello"), "不是可以读取的 PPTX"],
  ["another kind of archive", XMIND_JSON, "不是可以读取的 PPTX"],
  ["a truncated deck", DECK.slice(0, 900), "已损坏"],
  ["a deck that lacks a slide", zipOf(INCOMPLETE), "不完整"],
])("%s is refused and changes nothing", async (_, bytes, message) => {
  const talk = await planStage();
  const before = talk.stage;
  await expect(
    talk.engine.ask("importStagePptx", { bytesBase64: bytesToBase64(bytes), mode: "replace" }),
  ).rejects.toThrow(message);
  await talk.reopen();
  expect(talk.stage).toEqual(before);
});
