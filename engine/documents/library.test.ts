/*
 * Exercises the library through an engine client, the way an app would use it: storing and
 * restoring records, copying, image clean-up, quick capture, search, methods, themes, size limits
 * and very deep maps. Each test builds engines of its own, sends commands in sequence and then
 * looks at the replies, the open document or the records. The order of the commands matters, since
 * many checks depend on what earlier ones left in the undo history, the clipboard or the store.
 */
import { checkThemeToken, MAX_ENGINE_MESSAGE_CHARS } from "@velmora/format";
import { LoroDoc } from "loro-crdt";
import { expect, test, vi } from "vitest";
import { LEGACY_RECORDS } from "@/app/seed";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { newDocument, newSheet, type OutlineTopic } from "./outline";

const recordsOf = async (engine: EngineClient) => (await engine.run("snapshot", {})).records;

test("records change with their content and never otherwise", async () => {
  const engine = new EngineClient();
  // One day ahead in milliseconds. A time stamp taken from the clock would be lower than this, so
  // the test can tell whether a change still moves updatedAt forward.
  const future = Date.now() + 86_400_000;
  const records = LEGACY_RECORDS.map((record) => ({ ...record, updatedAt: future }));
  const id = "jor-doc-seed";
  expect((await engine.run("restore", { records })).summaries).toMatchObject([
    { id, rootTitle: "项目梳理", sheetCount: 1, branches: ["目标", "计划", "分工", "风险"] },
  ]);

  await engine.run("open", { id });
  // None of these steps changes anything: the sheet is already shown, the title is the same, the
  // topic is already the last child of the root, and the engine pulls its own content. There must
  // be nothing to undo, and the records must keep their time stamps.
  await engine.run("selectSheet", { sheetId: engine.document.activeSheetId });
  await engine.run("setTitle", { nodeId: engine.idOf("目标"), title: "目标" });
  await engine.run("moveNode", { nodeId: engine.idOf("风险"), parentId: engine.document.rootId });
  await engine.pullFrom(engine);
  expect(engine.document.canUndo).toBe(false);
  expect((await engine.run("close", {})).records).toEqual(records);

  await engine.run("renameRecord", { id, title: "新名" });
  // The clock is a day behind the stored stamp, so the new one is the old one plus 1 and still
  // counts as later.
  expect(await recordsOf(engine)).toMatchObject([{ title: "新名", updatedAt: future + 1 }]);
  // The caller last saw the stamp before the rename. Since future + 1 is above it, the record is
  // kept and the reason returned; without that bound the deletion goes through.
  expect(await engine.ask("deleteRecord", { id, expectedMaxUpdatedAt: future })).toEqual({
    deleteSkippedReason: "modified-locally",
  });
  expect((await engine.run("deleteRecord", { id })).records).toEqual([]);
});

test("an unreadable record is handed back untouched and displaces no readable one", async () => {
  const engine = await engineWith("根", "a");
  const good = await recordsOf(engine);
  const { id } = engine.document;
  const broken = { id: "broken", title: "坏", snapshot: "AAAA", updatedAt: 5 };

  // One broken record borrows the id of the readable map and one has its own. The readable map
  // keeps its place and stays open, the second broken record is kept as it came, and both ids are
  // reported as unreadable.
  expect(await engine.run("restore", { records: [{ ...broken, id }, broken] })).toMatchObject({
    records: [...good, broken],
    document: { id },
    extras: { unreadableIds: [id, "broken"] },
  });
  expect((await engine.request("open", { id: "broken" })).message).toContain("已损坏");
  // An edit to another map returns all records, and the broken one must be among them unchanged.
  expect((await engine.run("addChild", { parentId: engine.idOf("a") })).records[1]).toEqual(broken);
  // Its images are unknown, so the clean-up must not go ahead.
  expect((await engine.request("listCatalogAssetIds", { includeRecoverable: true })).ok).toBe(
    false,
  );

  // Restoring just the good record must leave a map that can still be edited.
  await engine.run("restore", { records: good });
  await engine.run("setTitle", { nodeId: engine.idOf("a"), title: "甲" });
  expect(engine.outline()).toBe("根(甲)");
});

test("a copy has the same content and a history of its own", async () => {
  const engine = await engineWith("根", "a");
  const original = await engine.bundle();
  const { createdDocumentId } = await engine.ask("duplicateRecord", { id: original.documentId });
  const copy = await engine.bundle(createdDocumentId);
  // Duplicating does not switch to the copy; the original stays open.
  expect(engine.document.id).toBe(original.documentId);
  expect(copy).toMatchObject({ title: "根 副本", portable: { sheets: original.portable?.sheets } });
  // Equal sheets with a different bootstrapId: the content is shared, the lineage is not.
  expect(copy.lineage.bootstrapId).not.toBe(original.lineage.bootstrapId);
});

test("only the clean-up is told of images that undo, redo or paste would need", async () => {
  const engine = await engineWith("根", "a");
  const sha256 = "a".repeat(64);
  // Gives two counts: images in use, then images in use or still recoverable. A pair such as [0,
  // 1] means that no map shows the image but the clean-up must keep it.
  const listed = async () => [
    (await engine.ask("listCatalogAssetIds", {})).catalogAssetIds.length,
    (await engine.ask("listCatalogAssetIds", { includeRecoverable: true })).catalogAssetIds.length,
  ];
  const image = { sha256, mimeType: "image/png", sizeBytes: 1, originalName: "a.png" };
  await engine.run("attachNodeImage", { nodeId: engine.idOf("a"), ...image });
  expect(await listed()).toEqual([1, 1]);
  await engine.run("undo", {});
  expect(await listed()).toEqual([0, 1]);
  await engine.run("redo", {});
  await engine.run("detachNodeImage", { nodeId: engine.idOf("a"), assetId: `sha256:${sha256}` });
  // The image is detached, but undo could attach it again.
  expect(await listed()).toEqual([0, 1]);
  // Undo puts the image back on the topic, the cut moves it to the clipboard, and create opens
  // another map. What still holds the image is the clipboard, as the last step shows: copying
  // something else replaces it and both counts fall to 0.
  await engine.run("undo", {});
  await engine.run("cutSubtree", { nodeId: engine.idOf("a") });
  await engine.run("create", {});
  expect(await listed()).toEqual([0, 1]);
  await engine.run("copySubtree", { nodeId: engine.document.rootId });
  expect(await listed()).toEqual([0, 0]);
});

test("quick capture finds or makes the inbox, and passes over the given maps", async () => {
  const engine = await engineWith("根");
  const shown = engine.document;
  const capture = (text: string, more: object = {}) =>
    engine.ask("quickCapture", { text, openAfter: false, ...more });

  // The first line becomes the title and the rest the note. The address has no scheme and is
  // stored as a link with https in front.
  const inbox = await capture("一\n细节\n更多", { url: "example.com/a" });
  const inboxId = inbox.capturedDocumentId;
  expect([inbox.capturedDocumentTitle, engine.document]).toEqual(["收件箱", shown]);
  // The target does not exist, so the text goes to the inbox made by the first capture. An address
  // that cannot be a link is kept as the note instead of being lost.
  await capture("二", { url: "不是 链接", targetDocumentId: "gone", openAfter: true });
  expect(engine.document.nodes.slice(1)).toMatchObject([
    { title: "一", note: "细节\n更多", links: [{ href: "https://example.com/a" }] },
    { title: "二", note: "不是 链接" },
  ]);

  expect((await capture("三", { targetDocumentId: shown.id })).capturedDocumentId).toBe(shown.id);
  // Being passed over outweighs being the target, so this capture lands in neither of the two
  // maps.
  const next = await capture("四", { targetDocumentId: inboxId, skipDocumentIds: [inboxId] });
  expect([inboxId, shown.id]).not.toContain(next.capturedDocumentId);
});

test("the example is opened again unless it is passed over or a new one is asked for", async () => {
  const engine = new EngineClient();
  const open = async (payload: object) => (await engine.run("createExample", payload)).document?.id;
  const first = await open({});
  expect(engine.document).toMatchObject({
    relations: [{}],
    groups: { boundaries: [{}], summaries: [{}] },
  });
  // Asking again gives the same map and adds no record. The two calls below add one each, which
  // makes three in the end.
  expect(await open({})).toBe(first);
  await open({ skipDocumentIds: [first] });
  await open({ forceNew: true });
  expect(await recordsOf(engine)).toHaveLength(3);
});

test("search covers titles, topics and notes of every sheet, literally and up to 60 hits", async () => {
  const engine = await engineWith("根", "学 C++\n别的");
  await engine.run("rename", { title: "年度规划" });
  await engine.run("createSheet", { title: "附页" });
  const { id, rootId, activeSheetId } = engine.document;
  // The 30 filler characters push the match away from the start of the note, so the snippet has to
  // be cut at the front. The lower-case spelling shows that case is ignored, and the plus signs
  // that the query is not read as a pattern.
  await engine.run("setNote", { nodeId: rootId, note: `${"前".repeat(30)}\n用 c++ 重写` });
  await engine.run("create", {});
  const outlineText = "重复\n".repeat(60);
  await engine.run("pasteOutlineText", { parentId: engine.document.rootId, outlineText });
  const search = (query: string) => engine.ask("searchContent", { query });

  expect((await search("C++")).searchHits).toMatchObject([
    { documentId: id, documentTitle: "年度规划", nodeTitle: "学 C++" },
    {
      sheetId: activeSheetId,
      nodeId: rootId,
      snippet: expect.stringMatching(/^…前+ 用 c\+\+ 重写$/),
    },
  ]);
  // The words occur in the title of the map and in none of its topics, so the hit names the root
  // and has an empty snippet.
  expect((await search("规划")).searchHits).toMatchObject([{ nodeTitle: "根", snippet: "" }]);
  const note = "- **东航** 早班，见[官网](https://example.com)";
  await engine.run("setNote", { nodeId: engine.idOf("重复"), note, format: "markdown" });
  // The second query runs across the end of the bold mark and into the link text, so it can match
  // only the note as it reads without its markup.
  for (const words of ["东航", "航 早班，见官网"])
    expect((await search(words)).searchHits).toMatchObject([{ snippet: "东航 早班，见官网" }]);
  // The address is not part of the readable text. It is found in the Markdown source, and the
  // snippet then shows that source.
  const [linked] = (await search("example.com")).searchHits;
  expect(linked?.snippet).toContain("](https://example.com)");
  // Exactly 60 topics match, which fills the list without cutting it. The shorter query below also
  // matches the note that contains 重写, and this 61st match sets the flag.
  expect(await search("重复")).toMatchObject({
    searchHits: { length: 60 },
    searchTruncated: false,
  });
  expect(await search("重")).toMatchObject({ searchHits: { length: 60 }, searchTruncated: true });
});

test("neither maps that match by title nor the shown sheet use up a search", async () => {
  const engine = await engineWith("总览", "周报模板");
  // One map more than the 60 hits that a search returns. If matches by title counted towards that
  // number, the topic in the first map would be crowded out.
  for (let week = 0; week < 61; week += 1) {
    await engine.run("create", {});
    await engine.run("setTitle", { nodeId: engine.document.rootId, title: "周报" });
  }
  const inOtherMaps = async () => (await engine.ask("searchContent", { query: "周报" })).searchHits;
  // Hits by title have an empty snippet, so the filter leaves those found in a topic.
  expect((await inOtherMaps()).filter(({ snippet }) => snippet)).toMatchObject([
    { nodeTitle: "周报模板" },
  ]);

  await engine.run("create", {});
  const { rootId: parentId } = engine.document;
  await engine.run("pasteOutlineText", { parentId, outlineText: "周报附件" });
  await engine.run("createSheet", { title: "附页" });
  // The shown sheet alone has 61 matches. The hit from the other sheet of the same map must still
  // come first.
  const outlineText = "周报\n".repeat(61);
  await engine.run("pasteOutlineText", { parentId: engine.document.rootId, outlineText });
  expect((await inOtherMaps())[0]).toMatchObject({ nodeTitle: "周报附件" });
});

test("every official method starts a map from which it can be harvested again", async () => {
  const engine = new EngineClient();
  for (const { id, branches } of (await engine.ask("getCatalogMeta", {})).catalogMeta
    .officialMethods) {
    await engine.run("createFromMethod", { methodId: id, documentTitle: "我的" });
    // The new child and the third-level topic are additions that the skeleton must leave out, so
    // that it equals the branches of the method it came from.
    await engine.run("addChild", { parentId: engine.document.rootId });
    const parentId = engine.document.nodes[2]?.id ?? "";
    await engine.run("pasteOutlineText", { parentId, outlineText: "第三层" });
    const { methodSkeleton } = await engine.ask("extractMethod", {});
    expect(methodSkeleton).toEqual({ rootTitle: "我的", branches });
  }
});

/**
 * The contrast ratio of WCAG for colours written as # and six hex digits. White on black gives
 * 1.05 / 0.05 = 21, and equal colours give 1. A missing colour turns into NaN, which fails the
 * comparisons below.
 */
function contrast(...colors: (string | undefined)[]): number {
  // The sum starts at 0.05, the amount that the formula adds to both luminances, so the division
  // needs no further term.
  const luminances = colors.map((color = "") =>
    [0.2126, 0.7152, 0.0722].reduce((sum, weight, i) => {
      // Reads two digits per channel: for i = 1 these are the characters at 3 and 4, the green
      // part.
      const channel = Number.parseInt(color.slice(1 + 2 * i, 3 + 2 * i), 16) / 255;
      return (
        sum + weight * (channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4)
      );
    }, 0.05),
  );
  return Math.max(...luminances) / Math.min(...luminances);
}

test("every theme is complete, valid and readable", async () => {
  const { catalogMeta } = await new EngineClient().ask("getCatalogMeta", {});
  const texts = [
    ["root.text", "root.surface"],
    ["node.text", "node.surface"],
    ["node.text", "node.selected.surface"],
    ["node.text", "canvas.background"],
    ["relation.label.text", "relation.label.surface"],
  ] as const;
  for (const { id, tokens } of catalogMeta.mapThemes) {
    // Keeps the keys for which the check reports no fault. The count of 30 then catches a missing
    // token as well as an invalid one.
    const sound = Object.keys(tokens).filter((key) => !checkThemeToken(key, tokens[key]));
    expect(sound, id).toHaveLength(30);
    for (const [text, ground] of texts) {
      expect(contrast(tokens[text], tokens[ground]), `${id} ${text}`).toBeGreaterThan(4.5);
    }
    // Lines need a ratio of 3, less than the 4.5 for text, as in the WCAG levels for graphics and
    // normal text.
    for (const line of sound.filter((key) => /^branch\.|^relation\.color/.test(key))) {
      expect(contrast(tokens[line], tokens["canvas.background"]), `${id} ${line}`).toBeGreaterThan(
        3,
      );
    }
  }
});

test("an edit whose reply would be too long is refused and leaves no trace", async () => {
  const engine = await engineWith("根");
  const records = await recordsOf(engine);
  // Leaves less than 10,000 characters below the limit, which the note of 10,000 characters in the
  // reply is bound to exceed.
  const snapshot = "!".repeat(MAX_ENGINE_MESSAGE_CHARS - 10_000);
  await engine.run("restore", {
    records: [...records, { id: "ballast", title: "", snapshot, updatedAt: 1 }],
  });
  const { rootId: nodeId } = engine.document;
  const reply = await engine.request("setNote", { nodeId, note: "长".repeat(10_000) });
  expect(reply.message).toContain("上限");

  expect((await engine.run("deleteRecord", { id: "ballast" })).records).toEqual(records);
  // A further edit must work and must not bring the refused note along, which would show that it
  // had stayed in memory.
  await engine.run("setTitle", { nodeId, title: "还能改" });
  expect(engine.topic("还能改").note).toBeUndefined();
});

test("a chain of 12,000 topics is read, copied, merged and undone", async () => {
  let root: OutlineTopic = { id: "leaf", title: "底" };
  // Built from the leaf upwards in a loop: 11,999 rounds around one leaf make 12,000 topics, each
  // the only child of the one above. Code that called itself once per level could run out of stack
  // on it.
  for (let depth = 1; depth < 12_000; depth++) root = { title: "层", children: [root] };
  const [phone, tablet] = [new EngineClient(), new EngineClient()];
  const portable = newDocument("深", [newSheet(root)]);
  await phone.run("importCloudDocument", { id: "deep", portable, openAfter: true });
  await tablet.pullFrom(phone);

  await phone.run("setTitle", { nodeId: "leaf", title: "最底" });
  // Copies everything below the root, so the renamed leaf exists twice and the tablet finds two
  // hits. One undo removes the whole copy.
  await phone.run("duplicateSubtree", { nodeId: phone.document.nodes[1]?.id ?? "" });
  await tablet.pullFrom(phone);
  expect((await tablet.ask("searchContent", { query: "最底" })).searchHits).toHaveLength(2);
  await phone.run("undo", {});
  expect(phone.document.nodes).toHaveLength(12_000);
});

test("a map that the page itself fails to read is not called damaged", async () => {
  const { records } = await (await engineWith("计划")).run("snapshot", {});
  const engine = new EngineClient();
  const lacking = vi.spyOn(LoroDoc.prototype, "import").mockImplementation(() => {
    throw new TypeError("e.toSorted is not a function");
  });
  // The real import is put back even if restore fails. It works again by the time of open, so the
  // message has to come from the failure met during restore, and it blames the system's WebView
  // instead of the map.
  await engine.run("restore", { records }).finally(() => lacking.mockRestore());
  const { message } = await engine.request("open", { id: records[0]?.id ?? "" });
  expect(message).toContain("请更新系统 WebView");
});
