/*
 * Puts long runs of engine actions through the page and checks the documents and records that
 * result. engineIn wraps the page's request function in an EngineClient, so what a test runs also
 * lands in the accepted or refusals set. Two tests make a second client without that wrapper and
 * pull changes both ways, which tests merging between two engines. The library test instead
 * carries a snapshot of records from one page to a new one.
 */
import { expect, type Page, test } from "@playwright/test";
import { LEGACY_RECORDS } from "@/app/seed";
import { newDocument, newSheet, type OutlineTopic } from "@/engine/documents/outline";
import { EngineClient } from "../support/engineClient";
import { openEnginePage } from "../support/enginePage";
import { seededRandom } from "../support/random";
import { editingActions, randomEdit } from "../support/randomEdits";

async function engineIn(page: Page) {
  const { requestUnchecked, disturbances } = await openEnginePage(page);
  const accepted = new Set<string>();
  const refusals = new Set<string | undefined>();
  // A refusal is recorded and still handed back to the client as text, so both sets keep growing
  // while a test runs and mean something only after its actions.
  const engine = new EngineClient(async (action, payload) => {
    const reply = await requestUnchecked(action, payload);
    if (reply.ok) accepted.add(action);
    else refusals.add(reply.message);
    return JSON.stringify(reply);
  });
  return { engine, accepted, refusals, disturbances };
}

test("every editing action works in the page, and its history merges elsewhere", async ({
  page,
}) => {
  const { engine, accepted, refusals, disturbances } = await engineIn(page);
  // The fixed seed repeats the same choice of edits, so a failing run can be reproduced.
  const random = seededRandom(1);
  await engine.run("createExample", {});
  const original = await engine.bundle();
  const actions = editingActions(engine, random);
  const untried = () => actions.filter((action) => !accepted.has(action));

  // Each round is short enough to be undone in full, so the next starts from the rich example.
  for (let round = 0; round < 30 && untried().length > 0; round++) {
    await engine.run("selectSheet", { sheetId: original.portable?.sheets[0]?.id ?? "" });
    // At most 30 rounds of 40 edits, 1,200 in all, are made; the rounds stop early once each
    // action has been accepted at least once.
    for (let step = 0; step < 40; step++) await randomEdit(engine, random);
    while (engine.document.canUndo) await engine.run("undo", {});
  }
  expect(untried()).toEqual([]);
  expect((await engine.bundle()).portable).toEqual(original.portable);
  expect(refusals.size).toBeGreaterThan(0);
  // This general text says only that the operation was not completed. Refusals must give a
  // different one, and the size check above keeps this line from passing on an empty set.
  expect(refusals).not.toContain("操作未完成，当前内容已保留。");

  const other = new EngineClient();
  await other.pullFrom(engine);
  await other.run("rename", { title: "别处改的" });
  // The last round was undone in full, so there is a step to redo. It happens after the other
  // side's rename, and neither side has seen the other's change when the pulls begin.
  await engine.run("redo", {});
  await engine.pullFrom(other);
  await other.pullFrom(engine);
  expect((await engine.bundle()).portable).toEqual((await other.bundle()).portable);
  expect(disturbances).toEqual([]);
});

test("the library's actions work in the page, and a new page restores their records", async ({
  page,
  context,
}) => {
  const { engine } = await engineIn(page);
  const id = "jor-doc-seed";
  await engine.run("restore", { records: [...LEGACY_RECORDS] });
  await engine.run("renameRecord", { id, title: "季度计划" });
  const { createdDocumentId } = await engine.ask("duplicateRecord", { id });
  // The copy is deleted again, so its title must be missing from the list compared below.
  await engine.run("deleteRecord", { id: createdDocumentId });
  await engine.run("create", {});
  const { catalogMeta } = await engine.ask("getCatalogMeta", {});
  await engine.run("createFromMethod", { methodId: catalogMeta.officialMethods[0]?.id ?? "" });
  const { methodSkeleton } = await engine.ask("extractMethod", {});
  await engine.run("createFromMethod", {
    personalMethod: { ...methodSkeleton, id: "mine", title: "我的方法" },
  });
  await engine.run("quickCapture", { text: "买咖啡", openAfter: false });
  await engine.run("close", {});
  expect((await engine.request("addChild", { parentId: "x" })).message).toBe("请先打开一份脑图。");
  const { records } = await engine.run("snapshot", {});
  // The titles follow the order of the steps above: the renamed seed, the blank map, the official
  // method, the personal method and the captured note's inbox.
  expect(records.map(({ title }) => title).join(" ")).toBe(
    "季度计划 未命名脑图 第一性原理 我的方法 收件箱",
  );

  const { engine: restarted } = await engineIn(await context.newPage());
  expect((await restarted.run("restore", { records })).records).toEqual(records);
  const [hit] = (await restarted.ask("searchContent", { query: "咖啡" })).searchHits;
  await restarted.run("open", { id: hit?.documentId ?? "", nodeId: hit?.nodeId });
  expect(restarted.outline()).toBe("收件箱(买咖啡)");
  expect(await restarted.ask("listCatalogAssetIds", {})).toEqual({ catalogAssetIds: [] });
});

test("a very deep tree does not overflow the page's stack", async ({ page }) => {
  const { engine } = await engineIn(page);
  let root: OutlineTopic = { id: "leaf", title: "底" };
  // Wrapping the tree from the leaf upwards avoids recursion in the test itself. The 9,999 wraps
  // and the leaf make 10,000 levels.
  for (let depth = 1; depth < 10_000; depth++) root = { title: "层", children: [root] };
  const portable = newDocument("深", [newSheet(root)]);
  await engine.run("importCloudDocument", { id: "deep", portable, openAfter: true });

  const other = new EngineClient();
  await other.pullFrom(engine);
  await other.run("setTitle", { nodeId: "leaf", title: "最底" });
  await engine.pullFrom(other);
  // The edit was made on the deepest topic by the other client, so it had to cross the whole depth
  // both ways and still land on the same id.
  expect(engine.topic("最底").id).toBe("leaf");
});
