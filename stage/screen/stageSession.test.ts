/*
 * Drives the stage session without its views, on real operations over a test device. openStage
 * makes a map with two topics and a session on its stage; the tests then type drafts, call session
 * routines or edit the map. A map edit does not reach the session by itself: a test has to reopen
 * the stage and hand it to receive. Results are read from the session's state, from a reopened
 * stage when saving matters, and from the host's mocks.
 */
import { stripMarkdownText } from "@velmora/markdown";
import { type AppActions, failure } from "@velmora/model";
import { getOrCreateStageTextsCell } from "@velmora/storage";
import { expect, test, vi } from "vitest";
import { startDevice, succeeds } from "@/tests/support/device";
import { MemoryStore } from "@/tests/support/memoryStore";
import { attachKeyValueStore } from "@/tests/support/platform/keyValueStore";
import { draftText } from "../studio/drafts";
import { createStageSession } from "./stageSession";
import { focusOf } from "./stageState";

/** The stage of a small map, on the real operations and engine. */
async function openStage() {
  const device = await startDevice();
  await device.createMap("计划", ["设计", "开发"]);
  const reopen = async () => (await succeeds(device.actions.openOrCreateStage())).stage;
  // A copy, so that a test can spy on or replace an action without changing the device's own,
  // which reopen uses.
  const actions: AppActions = { ...device.actions };
  const host = {
    actions,
    readonly: false,
    onStageChange: vi.fn(),
    onClose: vi.fn(),
    dismissKeyboard() {},
  };
  // The host is read at each use, so a test may still change its actions or readonly after this.
  const session = createStageSession(await reopen(), () => host);
  // The getter and not a snapshot: the state is replaced whole, so each check has to call it
  // again.
  const state = session.store.get;

  // Matches the stage's own text, not a draft, and only in the scene on screen. The ids it returns
  // stay usable after the text has changed.
  function target(text: string) {
    const { scene } = focusOf(state());
    const block = scene?.blocks.find((candidate) => candidate.text === text);
    if (!scene || !block) throw new Error(`No block on screen reads ${text}`);
    return { sceneId: scene.id, blockId: block.id };
  }
  const savedTexts = async () => (await reopen()).scenes[0]?.blocks.map(({ text }) => text);
  // Every write fails from here until the returned function is called.
  const failSaves = () => {
    device.store.failWhen = ({ kind }) => kind === "write";
    return () => {
      device.store.failWhen = undefined;
    };
  };
  return { device, host, session, state, target, reopen, savedTexts, failSaves };
}

test("a map edit refreshes the texts that were not typed in, and leaves the typed one", async () => {
  const { device, session, state, target, reopen } = await openStage();
  // Found before the renaming, since the lookup goes by the old texts.
  const [design, build] = [target("设计"), target("开发")];
  session.drafts.change(design, "正在输入");

  await succeeds(device.actions.setNodeTitle(device.topic("设计").id, "视觉设计"));
  await succeeds(device.actions.setNodeTitle(device.topic("开发").id, "研发"));
  // The key is the same and the session is open, so this counts as a new version and keeps the
  // drafts. An opening would start with an empty list.
  session.receive(await reopen());

  expect([draftText(state(), design), draftText(state(), build)]).toEqual(["正在输入", "研发"]);
});

test("a deleted branch is not played, and neither that nor another mode changes the place", async () => {
  const { device, session, state, reopen } = await openStage();
  for (const title of ["设计", "开发"]) {
    await succeeds(device.actions.pasteOutlineText(device.topic(title).id, `${title}一`));
  }
  await session.studio.onRecreateStage();
  // The rebuilt stage has 中心主题, 设计, 开发 and 回顾, so index 2 is 开发.
  session.move({ type: "goTo", index: 2 });
  await succeeds(device.actions.deleteNode(device.topic("设计").id));
  session.receive(await reopen());
  const titles = () => state().script.mainScenes.map(({ title }) => title);
  const shown = () => focusOf(state()).scene?.title;

  // With 设计 gone from the played script, 开发 moves from index 2 to 1 and the place moves with it.
  // An unchanged index would show 回顾.
  expect([shown(), ...titles()]).toEqual(["开发", "中心主题", "开发", "回顾"]);
  // Searches whole scenes and not just titles, so a block that still names the deleted topic fails
  // too.
  expect(JSON.stringify(state().script.mainScenes)).not.toContain("设计");
  // The studio keeps the scene that lost its topic, so there are four again and 开发 is back at
  // index 2. One step back reaches 设计; as play leaves that out, the next scene that is played
  // takes over.
  await session.switchMode("studio");
  expect([titles().length, shown()]).toEqual([4, "开发"]);
  session.move({ type: "back" });
  expect(shown()).toBe("设计");
  await session.switchMode("play");
  expect(shown()).toBe("开发");
});

test("typed text and notes are sent once each, however many ways ask for it", async () => {
  const { host, session, target, reopen, savedTexts } = await openStage();
  const apply = vi.spyOn(host.actions, "applyStageCommand");
  const design = target("设计");
  session.drafts.change({ sceneId: design.sceneId }, "先讲背景");
  session.drafts.change(design, "产品设计");

  // All three start before any has finished, so each finds the same unsaved drafts. The text
  // command is expected first, although the notes were typed first.
  await Promise.all([session.drafts.commitText(), session.switchMode("studio"), session.close()]);

  expect(apply.mock.calls.map(([{ type }]) => type)).toEqual(["block.setText", "scene.setNotes"]);
  expect(await savedTexts()).toEqual(["中心主题", "产品设计", "开发"]);
  expect((await reopen()).scenes[0]?.speakerNotes).toBe("先讲背景");
  expect(host.onClose).toHaveBeenCalledOnce();
});

test("text that could not be saved stays with its block, even when the screen closes", async () => {
  const { host, session, state, target, reopen, savedTexts, failSaves } = await openStage();
  const [design, build] = [target("设计"), target("开发")];
  const recover = failSaves();
  session.drafts.change(design, "产品设计");

  // Leaving the block asks for a save, which fails. The selection moves all the same, and the
  // notice tells of the failure.
  await session.studio.onSelectBlock(build.blockId);
  expect(state()).toMatchObject({
    selectedBlockId: build.blockId,
    notice: expect.stringMatching(/./),
    running: [],
  });
  // The kept draft must not show up in the block that is selected now.
  expect([draftText(state(), design), draftText(state(), build)]).toEqual(["产品设计", "开发"]);
  await session.close();

  recover();
  // A new session's state starts without drafts, so the typed text can only come from what was
  // kept outside the first session's store. Closing this one saves it, as writes work again.
  const again = createStageSession(await reopen(), () => host);
  expect(draftText(again.store.get(), design)).toBe("产品设计");
  await again.close();
  expect(await savedTexts()).toEqual(["中心主题", "产品设计", "开发"]);
});

test("an answer that comes after closing does not reopen the stage", async () => {
  const { host, session } = await openStage();
  // Not awaited, so that hide comes before the answer. showStage then finds the screen closed and
  // leaves the owner alone.
  const pending = session.studio.onToggleTheme();
  session.hide();
  await pending;
  expect(host.onStageChange).not.toHaveBeenCalled();
});

test("a blank scene follows the scene that a detour left, and is shown", async () => {
  const { session, state } = await openStage();
  await session.studio.onDispatchCommand({ type: "scene.detourFromQuestion", text: "预算多少？" });
  await session.navigate({
    type: "enterDetour",
    sceneId: state().script.detourScenes[0]?.id ?? "",
  });
  // The ids before the insertion: a scene on screen that is not among them must be the new one.
  const before = new Set(state().script.scenesById.keys());

  await session.studio.onInsertBlankScene();

  const { scene, mainIndex } = focusOf(state());
  // The detour left main scene 0, so the blank one is at 1, and no detour is left open.
  expect([mainIndex, before.has(scene?.id ?? ""), state().position.detours]).toEqual([
    1,
    false,
    [],
  ]);
});

test("writing back changes the topic, and the block follows it again", async () => {
  const { device, session, state, target } = await openStage();
  const design = target("设计");
  // Without a choice the focus would be the scene's first block, which is 中心主题.
  await session.studio.onSelectBlock(design.blockId);
  session.drafts.change(design, "产品设计");

  await session.studio.onCommitSourceNodeEdit();

  // The topic is looked up by its new title, so this also proves that the map was changed.
  expect(focusOf(state()).block).toMatchObject({
    nodeId: device.topic("产品设计").id,
    text: "产品设计",
  });
  expect(focusOf(state()).block?.sourceChanged).toBeFalsy();
  expect(state().notice).toBe("已将修改写回原脑图节点并同步演说");
});

test("signs that are written back to a plain note stay signs in the talk", async () => {
  const { device, session, state } = await openStage();
  await succeeds(device.actions.setNodeNote(device.topic("设计").id, "先画草图", "plain"));
  await session.studio.onRecreateStage();
  session.move({ type: "goTo", index: 1 });
  const { scene } = focusOf(state());
  const [sceneId = "", blockId = ""] = [scene?.id, scene?.blocks[1]?.id];
  await session.studio.onSelectBlock(blockId);
  session.drafts.change({ sceneId, blockId }, "__init__");
  await session.studio.onCommitSourceNodeEdit();
  expect(device.topic("设计").note).toBe("__init__");
  // Read as Markdown, bare double underscores would make the word bold. Stripping the markup has
  // to give back just what was typed.
  expect(stripMarkdownText(focusOf(state()).block?.text ?? "")).toBe("__init__");
});

test("writing back a shortened plain note keeps its rest and its signs", async () => {
  const { device, session, state } = await openStage();
  // The repeated sentence has 11 characters, so 40 of them make 440, more than the 300 that the
  // pattern below allows after the file name. The block therefore holds a shortened note.
  const note = `__init__ 花了 2*3*4 万元。\nC:\\*.txt 里有。${"理由很多，一时说不完。".repeat(40)}`;
  await succeeds(device.actions.setNodeNote(device.topic("设计").id, note, "plain"));
  await session.studio.onRecreateStage();
  session.move({ type: "goTo", index: 1 });
  const { scene } = focusOf(state());
  const { id: blockId = "", text = "" } = scene?.blocks[1] ?? {};
  expect(stripMarkdownText(text)).toMatch(/^__init__ 花了 2\*3\*4 万元。\nC:\\\*\.txt.{0,300}$/);
  await session.studio.onSelectBlock(blockId);

  // Nothing was typed yet, so writing back must not cut the note down to what the block shows.
  await session.studio.onCommitSourceNodeEdit();
  expect(device.topic("设计").note).toBe(note);

  // The edit is in the part that is shown; the rest of the note has to survive it.
  session.drafts.change({ sceneId: scene?.id ?? "", blockId }, text.replace("万元", "亿元"));
  await session.studio.onCommitSourceNodeEdit();
  expect(device.topic("设计").note).toBe(note.replace("万元", "亿元"));
  expect(focusOf(state()).block?.text).toBe(text.replace("万元", "亿元"));
  expect(focusOf(state()).block?.sourceChanged).toBeFalsy();
});

test("a failure is told in the open sheet, or in the notice once that has closed", async () => {
  const { host, session, state } = await openStage();
  host.actions.exportStageFile = async () => failure("演说导出失败。");
  const choice = { format: "html", audienceBuild: true } as const;
  session.store.showSheet("export");
  await session.studio.onExport(choice);
  expect(state()).toMatchObject({ sheet: "export", sheetError: "演说导出失败。", notice: "" });

  const pending = session.studio.onExport(choice);
  // An open sheet takes the dismissal, so the screen stays. When the export then fails, run finds
  // no sheet and puts the message in the notice.
  session.dismiss();
  await pending;
  expect(state()).toMatchObject({ sheet: null, sheetError: "", notice: "演说导出失败。" });
});

test("a read-only stage changes nothing, but exports", async () => {
  const { host, session, state } = await openStage();
  // Set after the session was made, which works because editing() asks the host each time.
  host.readonly = true;
  host.actions.shareExportPayload = async () => ({ ok: true });
  const { studio } = session;
  await Promise.all([
    studio.onToggleTheme(),
    studio.onInsertBlankScene(),
    studio.onInsertImageBlock(),
    studio.onCommitSourceNodeEdit(),
    studio.onUndo(),
    studio.onRecreateStage(),
    studio.onImport("# 开场", "replace"),
    studio.onImportPptx(),
  ]);
  expect(host.onStageChange).not.toHaveBeenCalled();
  // A command that failed inside run would have left a message, so these routines have to give up
  // silently.
  expect(state().notice).toBe("");

  await studio.onExport({ format: "stage-json", audienceBuild: true });
  expect(state().notice).toMatch(/^已导出 .+\.json$/);
});

test("typed text is on the device without the engine, and is there again in the next process", async () => {
  const store = new MemoryStore();
  attachKeyValueStore(store);
  const { host, session, target, reopen } = await openStage();
  // Taken before the typing, so the stage itself cannot bring the text along.
  const stage = await reopen();
  session.drafts.change(target("设计"), "还没保存");
  await getOrCreateStageTextsCell(stage.documentId).flush();

  // Empties the module cache, so the imports below get new instances without the old ones' memory.
  // The new key-value module therefore has to be given the same store again.
  vi.resetModules();
  (await import("@/tests/support/platform/keyValueStore")).attachKeyValueStore(store);
  const next = (await import("./stageSession")).createStageSession(stage, () => host);
  // Polled because the stored draft may arrive after the session is made. The target still comes
  // from the first session, but its ids belong to the stage and hold in both.
  await expect.poll(() => draftText(next.store.get(), target("设计"))).toBe("还没保存");
});
