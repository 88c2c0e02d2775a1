import { describe, expect, test } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { type StageClient, stageOf } from "@/tests/support/stageClient";

const SECRET = /分工|张三/;

/** "分工" has a scene, and independent copies of it and of the recap hold its words. */
async function copiedTalk() {
  const talk = await stageOf(
    await engineWith("计划", "团队\n  分工\n    张三\n    李四\n草稿\n  旧案"),
  );
  for (const title of ["分工", "团队"]) {
    await talk.apply({ type: "scene.copy", ...talk.at(title), mode: "independent" });
  }
  return talk;
}

async function remove({ engine }: StageClient, title: string) {
  await engine.run("deleteNode", { nodeId: engine.idOf(title) });
}

async function cut({ engine }: StageClient, title: string) {
  const { subtree } = await engine.ask("cutSubtree", { nodeId: engine.idOf(title) });
  return (parent: string) => engine.run("pasteSubtree", { parentId: engine.idOf(parent), subtree });
}

/** Another device gets the map and the draft as it was stored before any of this. */
async function elsewhere(talk: StageClient) {
  const engine = new EngineClient();
  await engine.pullFrom(talk.engine);
  return stageOf(engine, talk.stage.serialized);
}

describe("what was private when it left the map stays withheld", () => {
  test.each<[string, (talk: StageClient) => Promise<unknown>]>([
    [
      "a private topic is deleted",
      async (talk) => {
        await talk.mark("分工", "private");
        await remove(talk, "分工");
      },
    ],
    [
      "it is deleted below a private topic, which is then made public",
      async (talk) => {
        await talk.mark("团队", "private");
        await remove(talk, "分工");
        await talk.mark("团队", "public");
      },
    ],
    [
      "it is cut and pasted below a private topic",
      async (talk) => {
        await talk.mark("草稿", "private");
        await (await cut(talk, "分工"))("旧案");
      },
    ],
    [
      "it is cut and pasted twice, made private and deleted",
      async (talk) => {
        await (await cut(talk, "分工"))("旧案");
        await (await cut(talk, "分工"))("草稿");
        await talk.mark("分工", "private");
        await remove(talk, "分工");
      },
    ],
    [
      "it is pasted below a private topic of another map",
      async (talk) => {
        const { engine } = talk;
        const { id } = engine.document;
        const paste = await cut(talk, "分工");
        await engine.run("create", {});
        await talk.mark("中心主题", "private");
        await paste("中心主题");
        await engine.run("open", { id });
      },
    ],
    [
      "one device deletes it while another makes its parent private, and later public",
      async (talk) => {
        const other = await elsewhere(talk);
        await other.mark("团队", "private");
        await remove(talk, "分工");
        await talk.engine.pullFrom(other.engine);
        await talk.mark("团队", "public");
      },
    ],
  ])("%s", async (_, steps) => {
    const talk = await copiedTalk();
    await steps(talk);
    for (const device of [await elsewhere(talk), talk]) {
      expect(await device.outgoing()).not.toMatch(SECRET);
      await device.reopen();
      expect(JSON.stringify(device.stage.scenes)).not.toMatch(SECRET);
    }
  });
});

test("the copy of a topic that was deleted while public goes out, whatever its parent becomes", async () => {
  const talk = await copiedTalk();
  await remove(talk, "分工");
  expect(await talk.outgoing()).toContain("张三");
  await talk.mark("团队", "private");
  expect(await talk.outgoing()).toContain("张三");
});

test("undoing the deletion and the mark brings the talk back whole", async () => {
  const talk = await copiedTalk();
  const before = talk.stage.scenes;
  await talk.mark("分工", "private");
  await remove(talk, "分工");
  await talk.reopen();
  await talk.engine.run("undo", {});
  await talk.engine.run("undo", {});
  await talk.reopen();
  expect(talk.stage.scenes).toEqual(before);
});

test.each<[string, (notes: string) => string, string]>([
  ["at its end", (notes) => `${notes}这里停一下`, "这里停一下"],
  ["before it", (notes) => `先问好。${notes}`, "先问好。"],
  ["inside it", (notes) => `${notes.replace("九百", "约九百")}\n这里停一下`, "这里停一下"],
  ["a second copy", (notes) => `${notes}\n这里停一下\n再说：底价九百万元，不可外传`, "这里停一下"],
])("a private passage leaves the notes although the author typed %s", async (_, type, kept) => {
  const talk = await stageOf(await engineWith("计划", "收购\n  报价\n  进度"));
  await talk.mark("报价", "public", "底价九百万元，不可外传");
  await talk.reopen();
  const notes = type(talk.scene("收购").speakerNotes);
  await talk.apply({ type: "scene.setNotes", ...talk.at("收购"), notes });

  await talk.mark("报价", "private", "底价九百万元，不可外传");
  await talk.reopen();
  expect(talk.scene("收购").speakerNotes).toBe(kept);
  expect(await talk.outgoing({ withNotes: true })).not.toMatch(/报价|九百/);

  await talk.mark("报价", "public", "底价九百万元，不可外传");
  await talk.reopen();
  for (const typed of notes.split(/\n|报价：|底价九百万元，不可外传/)) {
    expect(talk.scene("收购").speakerNotes).toContain(typed);
  }
});

test("a line that repeats the words of two topics is out only while both are public", async () => {
  const talk = await stageOf(await engineWith("计划", "收购\n  报价\n  进度"));
  const cues = { 报价: "请在周五之前答复甲方", 进度: "请在周五之前答复乙方" };
  const mark = async (title: keyof typeof cues, visibility: "public" | "private") => {
    await talk.mark(title, visibility, cues[title]);
    await talk.reopen();
  };
  await mark("报价", "public");
  await mark("进度", "public");
  const notes = talk.scene("收购").speakerNotes.replace("答复乙方", "答复乙方的律师");
  await talk.apply({ type: "scene.setNotes", ...talk.at("收购"), notes });

  for (const [title, visibility] of [
    ["报价", "private"],
    ["进度", "private"],
    ["报价", "public"],
  ] as const) {
    await mark(title, visibility);
    expect(talk.scene("收购").speakerNotes).not.toContain("律师");
  }
  await mark("进度", "public");
  expect(talk.scene("收购").speakerNotes).toContain("答复乙方的律师");
});

test("what two devices wrote about a topic is withheld with it when their talks are joined, and not lost", async () => {
  const tablet = await copiedTalk();
  const phone = await elsewhere(tablet);
  await tablet.apply({ type: "block.setText", ...tablet.at("团队", "分工"), text: "平板的话" });
  await phone.apply({ type: "block.setText", ...phone.at("团队", "分工"), text: "手机的话" });
  await phone.mark("分工", "private");

  const { joinedStage } = await phone.engine.ask("joinStages", {
    documentId: phone.engine.document.id,
    serialized: phone.stage.serialized,
    otherSerialized: tablet.stage.serialized,
  });
  await phone.reopen(joinedStage?.serialized);
  expect(JSON.stringify(phone.stage.scenes)).not.toMatch(/手机的话|平板的话/);
  await phone.mark("分工", "public");
  await phone.reopen();
  const shown = JSON.stringify(phone.stage.scenes);
  for (const words of ["手机的话", "平板的话"]) expect(shown).toContain(words);
});
