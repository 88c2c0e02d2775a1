/*
 * Runs several engines side by side, lets them edit one document apart, exchanges the changes and
 * checks that both people's work survives and reads the same on each. Edits are concurrent as long
 * as neither device has pulled from the other, so where a test calls settle decides what it tests.
 * A few tests go around the engine's commands: they change a Loro snapshot by hand, as another
 * build would, and import the result. Later ones cover undo and redo among collaborators, the
 * refusal of bad input, and restoring backups.
 */
import {
  base64ToBytes,
  bytesToBase64,
  STAGE_EXTENSION,
  type StageVisibility,
} from "@velmora/format";
import { LoroDoc, LoroText, LoroTree } from "loro-crdt";
import { afterEach, describe, expect, test, vi } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { newDocument, newSheet } from "./outline";

async function devices() {
  // The outline is 根(a b c), known to both devices before they part. Its node at index 1 is "a",
  // which is how tests find that topic once its title has become unpredictable.
  const phone = await engineWith("根", "a\nb\nc");
  const tablet = new EngineClient();
  await tablet.pullFrom(phone);
  return [phone, tablet] as const;
}

/**
 * The phone merges first, and the tablet then takes the merged result, so both hold everything.
 * The exported content is compared, not the snapshots.
 */
async function settle(phone: EngineClient, tablet: EngineClient) {
  await phone.pullFrom(tablet);
  await tablet.pullFrom(phone);
  expect((await phone.bundle()).portable).toEqual((await tablet.bundle()).portable);
}

/**
 * Finds the topic by its present title on that device, so the title has to be there already and be
 * the one meant.
 */
const retitle = (engine: EngineClient, from: string, title: string) =>
  engine.run("setTitle", { nodeId: engine.idOf(from), title });
/**
 * Each line becomes a topic, and two spaces of indent put it under the line above.
 */
const add = (engine: EngineClient, parent: string, outlineText: string) =>
  engine.run("pasteOutlineText", { parentId: engine.idOf(parent), outlineText });

// The backup test fakes the date, which must not reach the tests after it.
afterEach(() => void vi.useRealTimers());

test("concurrent changes to one topic all stay", async () => {
  const [phone, tablet] = await devices();
  const nodeId = phone.idOf("a");
  const image = { nodeId, mimeType: "image/png", sizeBytes: 1, originalName: "x.png" };
  // Both devices change the same four things before either hears of the other. The repeated digit
  // gives each image a hash of its own, so the two count as different images.
  for (const [device, title, note, style, digit] of [
    [phone, "前a", "手机", { color: "#111" }, "1"],
    [tablet, "a后", "平板", { shape: "pill" }, "2"],
  ] as const) {
    await device.run("setTitle", { nodeId, title });
    await device.run("setNote", { nodeId, note });
    await device.run("setStyle", { nodeId, style });
    await device.run("attachNodeImage", { ...image, sha256: digit.repeat(64) });
  }
  await settle(phone, tablet);
  // The title began as "a", so the additions before and after it have a fixed order. The notes
  // were both written into an empty one, so either may come first.
  expect(phone.topic("前a后")).toMatchObject({
    note: expect.stringMatching(/^(手机，平板|平板，手机)$/),
    style: { color: "#111", shape: "pill" },
    assetIds: [expect.any(String), expect.any(String)],
  });
});

// The same tests run on a topic with nothing stored and on one that came with a note and links,
// because values that were imported whole must merge as finely as new ones.
describe.each([
  ["a plain topic", {}],
  [
    "a topic that was stored with a speaker note and links",
    {
      links: [{ href: "https://old.test/1" }, { href: "https://old.test/2", label: "旧" }],
      extensions: { [STAGE_EXTENSION]: { visibility: "public", privateNote: "旧稿" } },
    },
  ],
])("on %s", (_, data) => {
  // A fixed id lets both devices address the topic whatever its title is.
  const nodeId = "topic";
  async function sharing() {
    const [phone, tablet] = [new EngineClient(), new EngineClient()];
    const portable = newDocument("根", [newSheet({ id: nodeId, title: "a", ...data })]);
    await phone.run("importCloudDocument", { id: "map", portable, openAfter: true });
    await tablet.pullFrom(phone);
    return [phone, tablet] as const;
  }

  test("a private mark and a speaker note merge apart, and export as one value", async () => {
    const [phone, tablet] = await sharing();
    const set = (device: EngineClient, visibility: StageVisibility, privateNote?: string) =>
      device.run("setNodeStagePrivacy", { nodeId, visibility, privateNote });
    const exported = async () => (await phone.bundle()).portable?.sheets[0]?.nodes[0]?.extensions;
    const privately = (privateNote: string) => ({
      [STAGE_EXTENSION]: { visibility: "private", privateNote },
    });

    // The phone changes just the mark, handing the note back as it was; the tablet changes just
    // the note, since "public" is what the topic already was. The merge has to take one part from
    // each.
    await set(phone, "private", phone.topic("a").stagePrivateNote);
    await set(tablet, "public", "先讲故事");
    await settle(phone, tablet);
    expect(await exported()).toEqual(privately("先讲故事"));

    // Both notes grow from 先讲故事, one at the front and one at the end, so the result holds both
    // additions around a single copy of it.
    await set(phone, "private", "开场先讲故事");
    await set(tablet, "private", "先讲故事，再提问");
    await settle(phone, tablet);
    expect(await exported()).toEqual(privately("开场先讲故事，再提问"));

    // A visibility given without a note clears the note as well, and a public topic with no note
    // exports no extension at all.
    await set(phone, "public");
    expect(await exported()).toBeUndefined();
  });

  test("two edits of a speaker note at once keep each line once", async () => {
    const [phone, tablet] = await sharing();
    const set = (device: EngineClient, privateNote: string) =>
      device.run("setNodeStagePrivacy", { nodeId, privateNote });
    // The plain topic first needs a note that both devices share; otherwise each would bring its
    // own copy of the first line.
    if (!phone.topic("a").stagePrivateNote) await set(phone, "旧稿");
    await settle(phone, tablet);
    const { stagePrivateNote: before = "" } = phone.topic("a");
    await set(phone, `${before}\n- 开场`);
    await set(tablet, `${before}\n- 提问`);
    await settle(phone, tablet);
    const lines = phone.topic("a").stagePrivateNote?.split("\n") ?? [];
    // Sorted because the two added lines may come in either order. A doubled first line would make
    // the list longer and fail.
    expect(lines.sort()).toEqual([before, "- 开场", "- 提问"].sort());
  });

  test("links that two devices add and remove all count", async () => {
    const [phone, tablet] = await sharing();
    const { links: stored = [] } = phone.topic("a");
    const [one, two] = [{ href: "https://a.test/" }, { href: "https://b.test/", label: "乙" }];
    await phone.run("setLinks", { nodeId, links: [...stored, one] });
    // Drops the first stored link and adds another. With links 1 and 2 stored, the phone has 1, 2,
    // one and the tablet 2, two, so 2, one and two must remain.
    await tablet.run("setLinks", { nodeId, links: [...stored.slice(1), two] });
    await settle(phone, tablet);
    // Compared as sets, as the order of links added at once is left open.
    expect(new Set(phone.topic("a").links)).toEqual(new Set([...stored.slice(1), one, two]));

    // On a single device the list is kept as given, in its order and with its duplicates. An
    // emptied list may read as undefined.
    for (const links of [[two, one, two, ...stored], [one, two], []]) {
      await phone.run("setLinks", { nodeId, links });
      expect(phone.topic("a").links ?? []).toEqual(links);
    }
  });
});

test("half an emoji in an imported speaker note can be mended while someone else writes", async () => {
  const [phone, tablet] = [new EngineClient(), new EngineClient()];
  const extensions = { [STAGE_EXTENSION]: { visibility: "private", privateNote: "\ud83c开场" } };
  const portable = newDocument("根", [newSheet({ id: "topic", title: "a", extensions })]);
  await phone.run("importCloudDocument", { id: "map", portable, openAfter: true });
  await tablet.pullFrom(phone);
  const write = (device: EngineClient, privateNote: string) =>
    device.run("setNodeStagePrivacy", { nodeId: "topic", privateNote });
  await write(phone, "🌊开场");
  // The tablet sees the broken half as the replacement character and sends it back unchanged with
  // a new line, while the phone puts a whole emoji in its place. The mended start must win over
  // the untouched one.
  await write(tablet, "\ufffd开场\n提问");
  await settle(phone, tablet);
  expect(phone.topic("a").stagePrivateNote).toBe("🌊开场\n提问");
});

test("a build that knows only whole values sees the private mark, and its writes count", async () => {
  const [phone] = await devices();
  // The field name under which the stage extension is stored as one JSON string.
  const [id, nodeId, stage] = [phone.document.id, phone.idOf("a"), `ext:${STAGE_EXTENSION}`];
  const [ours, theirs] = [{ href: "https://a.test/" }, { href: "https://b.test/" }];
  await phone.run("setNodeStagePrivacy", { nodeId, visibility: "private", privateNote: "新" });
  await phone.run("setLinks", { nodeId, links: [ours] });

  // Opens the phone's data with bare Loro, so the writes below replace whole fields, without the
  // engine's finer merging.
  const earlier = LoroDoc.fromSnapshot(base64ToBytes((await phone.bundle()).snapshotBase64));
  const topics = earlier.getTree("tree").getNodes();
  // Values are stored as JSON, so the id is compared with its quotes.
  const fields = topics.find(({ data }) => data.get("id") === `"${nodeId}"`)?.data;
  // The mark alone is in the old field. The note is kept elsewhere, and a build that reads just
  // this field still learns that the topic is private.
  expect(fields?.get(stage)).toBe('{"visibility":"private"}');
  fields?.set(stage, JSON.stringify({ visibility: "public", privateNote: "旧" }));
  fields?.set("links", JSON.stringify([theirs]));
  const updatesBase64 = [bytesToBase64(earlier.export({ mode: "update" }))];
  await phone.run("importCloudDocument", { id, updatesBase64 });
  // The mark is taken over from the whole-value write. The note and the links written there are
  // added to those the phone already had, so neither side's are lost.
  expect(phone.topic("a")).toMatchObject({
    stageVisibility: "public",
    stagePrivateNote: "新\n旧",
    links: [theirs, ours],
  });
});

test("when two devices delete the last two sheets, one of those two stays", async () => {
  const [phone, tablet] = await devices();
  await phone.run("createSheet", { title: "二" });
  await phone.run("createSheet", { title: "三" });
  // The sheets in order: the one made with the document, then 二 and 三. The first is deleted and
  // settled so that exactly two are left to both.
  const [first = "", second = "", third = ""] = phone.document.sheets.map(({ id }) => id);
  await phone.run("deleteSheet", { sheetId: first });
  await settle(phone, tablet);

  // Each deletion is allowed where it is made, as one sheet remains there, but together they would
  // leave none.
  await phone.run("deleteSheet", { sheetId: second });
  await tablet.run("deleteSheet", { sheetId: third });
  await settle(phone, tablet);
  const titles = () => phone.document.sheets.map(({ title }) => title).join();
  // Which of the two stays is open; that one does, and that new sheets still go behind it, is not.
  expect(titles()).toMatch(/^[二三]$/);
  await phone.run("createSheet", { title: "四" });
  expect(titles()).toMatch(/^[二三],四$/);
});

test.each([
  { build: "this", inserted: "" },
  { build: "an earlier", inserted: "" },
  { build: "an earlier", inserted: "丙" },
])(
  "inserting '$inserted' among topics that $build build appended at once undoes no move",
  async ({ build, inserted }) => {
    const [phone, tablet] = await devices();
    const laptop = new EngineClient();
    await laptop.pullFrom(phone);
    // Taken before the spy replaces it, so that the mock can still call the real method.
    const { enableFractionalIndex } = LoroTree.prototype;
    const jitter = vi.spyOn(LoroTree.prototype, "enableFractionalIndex");
    // Jitter adds random bytes to the position keys of siblings. With 0, as in the earlier build,
    // topics appended at the same place on several devices get equal keys, and nothing fits
    // between equal keys.
    jitter.mockImplementation(function (this: LoroTree, bytes) {
      enableFractionalIndex.call(this, build === "this" ? bytes : 0);
    });
    // None of the three has pulled from another, so each appends to the same empty "a".
    for (const [i, device] of [phone, tablet, laptop].entries()) await add(device, "a", `x${i}`);
    // The phone's insertion below runs with the usual jitter again, whichever build made the
    // topics.
    jitter.mockRestore();
    await phone.pullFrom(laptop);
    await settle(phone, tablet);
    const parentId = phone.idOf("a");
    // The merge decides the order of the three, so it is read from the phone.
    const [first, second = "", third] = phone.document.nodes
      .filter((node) => node.parentId === parentId)
      .map(({ title }) => title);

    await retitle(phone, "c", "丙");
    // Puts a topic between the first and the second, either by moving 丙 there or by adding an
    // untitled one, which shows in the outline as two spaces in a row.
    if (inserted) await phone.run("moveNode", { nodeId: phone.idOf(inserted), parentId, index: 1 });
    else await phone.run("addSibling", { nodeId: phone.idOf(first ?? "") });
    // Happens without knowledge of the insertion. If the phone made room by placing the second
    // topic anew, that could override this move and pull it back under "a".
    await tablet.run("moveNode", { nodeId: tablet.idOf(second), parentId: tablet.idOf("b") });
    // The laptop shows the insertion in place before the tablet's move is merged in.
    await laptop.pullFrom(phone);
    expect(laptop.outline()).toContain(`a(${first} ${inserted} ${second} ${third})`);
    await settle(phone, tablet);
    expect(phone.outline()).toContain(`a(${first} ${inserted} ${third}) b(${second})`);
  },
);

describe("of a frame whose members two devices move away at once", () => {
  const MEMBERS = ["m1", "m2", "m3", "m4"];
  // Left lists the members that must remain. The moves take away one or both ends, an end and its
  // neighbour, an inner topic and an end, or everything, in which case the frame itself is gone.
  // In the last row m4 stays under the same parent but leaves its place.
  test.each([
    { ours: "m1", theirs: "m4", left: "m2 m3" },
    { ours: "m1", theirs: "m2", left: "m3 m4" },
    { ours: "m2", theirs: "m4", left: "m1 m3" },
    { members: 3, ours: "m1", theirs: "m3", left: "m2" },
    { members: 2, ours: "m1", theirs: "m2", left: "" },
    { ours: "m1", theirs: "m4", to: "a", left: "m2 m3" },
  ])("$left stay in it", async ({ members = 4, ours, theirs, to = "c", left }) => {
    const [phone, tablet] = await devices();
    // m0, m5 and m6 lie outside the frame on either side, so a frame that grows when it loses an
    // end is noticed.
    await add(phone, "a", "m0");
    await add(phone, "a", MEMBERS.slice(0, members).join("\n"));
    await add(phone, "a", "m5\nm6");
    // A frame is stored by its two end topics, here m1 and the last member, so moving an end away
    // forces the merge to choose another.
    const [startNodeId = "", endNodeId = ""] = [MEMBERS[0], MEMBERS[members - 1]].map(
      (title = "") => phone.idOf(title),
    );
    await phone.run("createBoundary", { parentId: phone.idOf("a"), startNodeId, endNodeId });
    await settle(phone, tablet);

    const move = (device: EngineClient, title: string, parent: string) =>
      device.run("moveNode", { nodeId: device.idOf(title), parentId: device.idOf(parent) });
    // Reads the frame as the run of siblings from its start to its end, both included, and as ""
    // when there is no frame.
    const framed = () => {
      const { groups, nodes } = phone.document;
      const [frame] = groups?.boundaries ?? [];
      if (!frame) return "";
      const siblings = nodes.filter(({ parentId }) => parentId === frame.parentId);
      const [start, end] = [frame.startNodeId, frame.endNodeId].map((id) =>
        siblings.findIndex((node) => node.id === id),
      );
      return siblings
        .slice(start, (end ?? 0) + 1)
        .map(({ title }) => title)
        .join(" ");
    };
    await move(phone, ours, "b");
    await move(tablet, theirs, to);
    await settle(phone, tablet);
    expect(framed()).toBe(left);

    // Both moves are taken back, one device at a time, and the frame has to cover its first
    // members again, even where it had disappeared.
    await phone.run("undo", {});
    await settle(phone, tablet);
    await tablet.run("undo", {});
    await settle(phone, tablet);
    expect(framed()).toBe(MEMBERS.slice(0, members).join(" "));
  });
});

test("a frame keeps its other topics when one is moved away while it is made", async () => {
  const [phone, tablet] = await devices();
  const [startNodeId, endNodeId] = [phone.idOf("a"), phone.idOf("c")];
  await phone.run("createBoundary", { startNodeId, endNodeId });
  await add(tablet, "根", "d");
  // The tablet has not heard of the frame when it moves "c", the frame's end, under another
  // parent. The frame then has to close at "b".
  await tablet.run("moveNode", { nodeId: endNodeId, parentId: tablet.idOf("d") });
  await settle(phone, tablet);
  const frame = { startNodeId, endNodeId: phone.idOf("b") };
  expect(phone.document.groups?.boundaries).toEqual([expect.objectContaining(frame)]);
});

describe("a text that was being typed while a collaborator changed it", () => {
  // All rows start from 周五发布. The tablet writes theirs, and the phone, which has received it by
  // then, still sends what was typed on the old text. With theirs 周一发布 and typed 周五发布新版, just 新版
  // is new, which gives 周一发布新版. Emptying the old text does not wipe out a changed one.
  test.each([
    { theirs: "周四评审，周五发布", typed: ["周五发布新版"], merged: "周四评审，周五发布新版" },
    { theirs: "周一发布", typed: ["周五发布新版"], merged: "周一发布新版" },
    { theirs: "周五发布🌊", typed: ["周五发布🌋"], merged: "周五发布🌊🌋" },
    { theirs: "周五内部发布", typed: [""], merged: "周五内部发布" },
    { theirs: "发布", typed: ["周五发布新版"], merged: "发布新版" },
    { theirs: "周五发布新版", typed: ["周五发布新版本"], merged: "周五发布新版本" },
    // Sent twice from one field, as after a failed write.
    { theirs: "下周五发布", typed: ["周五发布甲", "周五发布乙"], merged: "下周五发布乙" },
    { theirs: "周五发布", typed: ["周五", "周五发布乙"], merged: "周五发布乙" },
  ])("keeps both: $theirs, $typed", async ({ theirs, typed, merged }) => {
    const [phone, tablet] = await devices();
    const nodeId = phone.idOf("a");
    // Title, note and speaker note go through the same steps, since all three must merge alike.
    async function write(device: EngineClient, text: string, base?: string) {
      await device.run("setTitle", { nodeId, title: text, base });
      await device.run("setNote", { nodeId, note: text, base });
      await device.run("setNodeStagePrivacy", { nodeId, privateNote: text, base });
      await settle(phone, tablet);
    }
    await write(tablet, "周五发布");
    await tablet.run("setNodeStagePrivacy", { nodeId, visibility: "private", privateNote: theirs });
    await write(tablet, theirs);
    // The base stays the old text each time, so in the rows with two entries the second must
    // replace the first: 甲 gives way to 乙 and does not stand beside it.
    for (const text of typed) await write(phone, text, "周五发布");
    const all = (text: string) => ({
      note: text,
      stagePrivateNote: text,
      stageVisibility: "private",
    });
    expect(tablet.topic(merged)).toMatchObject(all(merged));

    // These steps are the phone's own, so undoing them all leads back to the tablet's text and not
    // to the starting one.
    while (phone.document.canUndo) await phone.run("undo", {});
    expect(phone.topic(theirs)).toMatchObject(all(theirs));
  });
});

// In these rows a merge by single characters could give a value nobody wrote: 5月13日 and 6月12日
// would become 6月13日.
test.each([
  ["出发 5月12日", "出发 5月13日", "出发 6月12日"],
  ["预算 3000", "预算 3500", "预算 4000"],
  ["14:00 开会", "15:00 开会", "14:30 开会"],
  ["3 人", "4 人", "5 人"],
  ["共 3,500.00 元", "共 3,600.00 元", "共 3,500.50 元"],
  ["v1.2 发布", "v1.3 发布", "v2.2 发布"],
  ["占 12.5%", "占 13.5%", "占 12.8%"],
  ["截止 2026-12-27", "截止 2026-12-28", "截止 2027-12-27"],
  ["三月十二日", "三月二十日", "四月十二日"],
  ["周三复盘", "周五复盘", "周日复盘"],
  ["下午 3 点半", "下午 4 点", "上午 10 点半"],
])("of two corrections of one value in %s, one stands whole", async (start, one, other) => {
  const [phone, tablet] = await devices();
  const nodeId = phone.idOf("a");
  const write = (device: EngineClient, title: string, base?: string) =>
    device.run("setTitle", { nodeId, title, base });
  // In the second pass the tablet has already received the phone's correction but still writes
  // against the old text. Its write is then the later one and must win; in the first pass either
  // may stand.
  for (const wasSeen of [false, true]) {
    await write(tablet, start);
    await settle(phone, tablet);
    await write(phone, one);
    if (wasSeen) await tablet.pullFrom(phone);
    await write(tablet, other, start);
    await settle(phone, tablet);
    const { title } = phone.document.nodes[1] ?? {};
    expect(wasSeen ? [other] : [one, other]).toContain(title);

    await phone.request("undo", {});
    await settle(phone, tablet);
    // Undoing the phone's correction leaves the other's value, or the start if the phone's had
    // stood, and never a blend.
    expect([start, other]).toContain(phone.document.nodes[1]?.title);
  }
  // Here one corrects the value and the other the words around it. From 再说：预算 3000 the phone
  // writes 3500, the tablet makes it 先说：预算 3000！, and the result is 先说：预算 3500！.
  await write(phone, `再说：${start}`);
  await settle(phone, tablet);
  await write(phone, `再说：${one}`);
  await write(tablet, `先说：${start}！`);
  await settle(phone, tablet);
  expect(phone.document.nodes[1]?.title).toBe(`先说：${one}！`);
});

// Ours and theirs both start from start without knowing of each other. Undone equals theirs in
// each row: the phone's undo must remove its own change and leave the collaborator's text whole.
test.each([
  {
    what: "a line that one splits and the other rewords",
    start: "买牛奶，去药店\n回家",
    ours: "买牛奶\n去药店\n回家",
    theirs: "买牛奶，去大药店\n回家",
    merged: "买牛奶\n去大药店\n回家",
    undone: "买牛奶，去大药店\n回家",
  },
  {
    what: "rows of a table",
    start: "| 项 | 元 |\n| 1 | 2 |\n| 3 | 4 |",
    ours: "| 项 | 元 |\n| 1 | 5 |\n| 3 | 4 |",
    theirs: "| 项 | 元 |\n| 1 | 2 |\n| 6 | 4 |\n| 7 | 8 |",
    merged: "| 项 | 元 |\n| 1 | 5 |\n| 6 | 4 |\n| 7 | 8 |",
    undone: "| 项 | 元 |\n| 1 | 2 |\n| 6 | 4 |\n| 7 | 8 |",
  },
  {
    what: "a list and the section behind it",
    start: "- 小王：设计",
    ours: "- 小王：设计\n- 小张：测试",
    theirs: "- 小王：设计\n\n风险：人手不足",
    merged: "- 小王：设计\n- 小张：测试\n\n风险：人手不足",
    undone: "- 小王：设计\n\n风险：人手不足",
  },
  {
    what: "fields that both filled in",
    start: "负责人：\n截止：周五",
    ours: "负责人：小王\n截止：周五",
    theirs: "负责人：小李\n截止：周六",
    merged: expect.stringMatching(/^负责人：(小王、小李|小李、小王)\n截止：周六$/),
    undone: "负责人：小李\n截止：周六",
  },
])("both changes of $what stay, and one is undone alone", async (row) => {
  const [phone, tablet] = await devices();
  const write = (device: EngineClient, note: string) =>
    device.run("setNote", { nodeId: device.idOf("a"), note });
  await write(tablet, row.start);
  await settle(phone, tablet);
  await write(phone, row.ours);
  await write(tablet, row.theirs);
  await settle(phone, tablet);
  // Compared with toEqual because the last row's expected value is a pattern: both names may come
  // first.
  expect(phone.topic("a").note).toEqual(row.merged);
  await phone.run("undo", {});
  expect(phone.topic("a").note).toBe(row.undone);
});

test("one goes on with a note while another corrects what was there in between", async () => {
  const [phone, tablet] = await devices();
  const nodeId = phone.idOf("a");
  const write = (device: EngineClient, lines: readonly string[]) =>
    device.run("setNote", { nodeId, note: lines.join("\n") });
  // Emoji made of several code units stand at the edges, where an edit that counts units wrongly
  // would cut them in two.
  const [head, tail] = ["🌊 预算 3000", "👩‍👩‍👧 出发 5月12日"];
  const words = Array.from({ length: 120 }, (_, i) => `第${i}件`);

  await write(phone, [head, tail]);
  const { length } = (await phone.bundle()).snapshotBase64;
  // The note grows by one line in the middle each time but is written whole. The tablet leaves off
  // at i = 70 with the lines 第0件 to 第70件.
  for (const [i] of words.entries()) {
    await write(phone, [head, ...words.slice(0, i + 1), tail]);
    if (i === 70) await tablet.pullFrom(phone);
    if (i % 9 === 0) await retitle(phone, "b", "b");
  }
  // 120 lines may add less than 7200 base64 characters, about 45 bytes a line; saving the whole
  // note with each write would go far beyond that.
  expect((await phone.bundle()).snapshotBase64.length - length).toBeLessThan(words.length * 60);

  await write(phone, ["🌊 预算 3500", ...words, tail]);
  // From its older note the tablet drops 第70件 and corrects both the first and the last line, while
  // the phone corrects the first line too.
  await write(tablet, ["🌊 预算 4200", ...words.slice(0, 70), "👩‍👩‍👧 出发 6月12日"]);
  await settle(phone, tablet);
  const [budget, ...rest] = phone.topic("a").note?.split("\n") ?? [];
  expect(["🌊 预算 3500", "🌊 预算 4200"]).toContain(budget);
  // The phone's later lines stay although the tablet never saw them, and the one line that the
  // tablet removed is gone.
  expect(rest).toEqual([...words.slice(0, 70), ...words.slice(71), "👩‍👩‍👧 出发 6月12日"]);
});

test("a title keeps its words after an earlier version of them was taken back", async () => {
  const [phone, tablet] = await devices();
  const nodeId = phone.idOf("a");
  const write = async (device: EngineClient, title: string, base: string) => {
    await device.run("setTitle", { nodeId, title, base });
    await settle(phone, tablet);
  };
  // The title 证件 exists twice in the history, before 孩子 was added and after it was taken back, so
  // the last base fits both. That write must add 孩子的 and leave the tablet's （原件） alone.
  await write(phone, "证件", "a");
  await write(phone, "孩子证件", "证件");
  await write(tablet, "证件", "孩子证件");
  await write(tablet, "证件（原件）", "证件");
  await write(phone, "孩子的证件", "证件");
  expect(tablet.document.nodes[1]?.title).toBe("孩子的证件（原件）");
});

describe("what an earlier build writes over two corrections", () => {
  async function corrected() {
    const [phone, tablet] = await devices();
    const { id: nodeId } = phone.topic("a");
    await retitle(phone, "a", "3000");
    await settle(phone, tablet);
    // Kept from before the corrections, so that a test can also write as a device that has seen
    // neither of them.
    const before = await phone.bundle();
    await retitle(phone, "3000", "3500");
    await retitle(tablet, "3000", "4000");
    await settle(phone, tablet);

    // Changes the title's text directly in a copy of the given data and hands the phone the
    // update, so the engine's own way of recording a correction is passed by.
    async function writeEarlier(start: typeof before, title: string) {
      const earlier = LoroDoc.fromSnapshot(base64ToBytes(start.snapshotBase64));
      // Gives these writes a peer of their own, the same in every run.
      earlier.setPeerId(7n);
      const topics = earlier.getTree("tree").getNodes();
      const stored = topics.find(({ data }) => data.get("id") === `"${nodeId}"`)?.data.get("title");
      // Without this check a title stored in another form would make the test pass over the write
      // or fail somewhere unclear.
      if (!(stored instanceof LoroText)) throw new Error("The title is no text.");
      stored.update(title);
      const updatesBase64 = [bytesToBase64(earlier.export({ mode: "update" }))];
      await phone.run("importCloudDocument", { id: phone.document.id, updatesBase64 });
    }
    return { phone, tablet, before, writeEarlier };
  }

  test("counts", async () => {
    const { phone, tablet, writeEarlier } = await corrected();
    // Starts from the data that already holds both corrections, so this write comes after them and
    // has to replace whichever was showing.
    await writeEarlier(await phone.bundle(), "都不对");
    expect(phone.document.nodes[1]?.title).toBe("都不对");
    await retitle(phone, "都不对", "都对");
    await settle(phone, tablet);
    expect(tablet.document.nodes[1]?.title).toBe("都对");
  });

  test("reads the same on all devices, though it shows nowhere", async () => {
    const { phone, before, writeEarlier } = await corrected();
    // Empties the title at the same time as the corrections. What shows then is left open; a
    // device that loads everything afresh must merely agree with the phone, which received it
    // piece by piece.
    await writeEarlier(before, "");
    const other = new EngineClient();
    await other.pullFrom(phone);
    expect(phone.outline()).toBe(other.outline());
  });
});

test.each([
  { isCreated: true, origin: "that came with its topic" },
  { isCreated: false, origin: "that was written into an empty one" },
])("a long note $origin stays small when it is edited often", async ({ isCreated }) => {
  // Varied characters compress badly and take three bytes each in UTF-8, so the text is about
  // 18,000 bytes and a second stored copy shows in the size.
  const letters = Array.from({ length: 6000 }, (_, i) =>
    String.fromCharCode(0x4e00 + ((i * i) % 7919)),
  );
  const text = `${letters.join("")}\n预算 3000`;
  const nodeId = "topic";
  const [phone, tablet] = [new EngineClient(), new EngineClient()];
  const note = isCreated ? { format: "plain" as const, text } : undefined;
  const portable = newDocument("根", [newSheet({ id: nodeId, title: "a", note })]);
  await phone.run("importCloudDocument", { id: "map", portable, openAfter: true });
  const write = (device: EngineClient, note: string) => device.run("setNote", { nodeId, note });
  if (!isCreated) await write(phone, text);

  // Each write hands over the whole note with one more character in front. Stored whole, a hundred
  // of them would come to about 1.8 million bytes.
  for (let i = 1; i <= 100; i++) await write(phone, `${"改".repeat(i)}${text}`);
  await tablet.pullFrom(phone);
  for (let i = 1; i <= 10; i++) {
    const { note = "" } = phone.topic("a");
    await write(phone, `${note}\n手机 ${i}`);
    // Uses the note as it was before the phone's line, so each round has one concurrent addition
    // at either end.
    await write(tablet, `平板 ${i}\n${note}`);
    await settle(phone, tablet);
  }
  const { note: both = "" } = phone.topic("a");
  await write(phone, both.replace("3000", "3500"));
  await write(tablet, both.replace("3000", "4200"));
  await settle(phone, tablet);
  const lines = phone.topic("a").note?.split("\n") ?? [];
  // Ten tablet lines come first, then the long line at index 10, the budget at index 11 and ten
  // phone lines: 22 in all.
  expect(["预算 3500", "预算 4200"]).toContain(lines[11]);
  expect(lines).toHaveLength(22);
  // Loro keeps the text itself once as it is, and once as it was typed.
  const { snapshotBase64 } = await phone.bundle();
  // With 18,012 bytes of text the limit is 54,036, which leaves about one more copy's worth for
  // the edits and the document.
  expect(base64ToBytes(snapshotBase64).length).toBeLessThan(3 * Buffer.byteLength(text));
});

describe("undo", () => {
  const long = "周五发布。".repeat(100);
  // The phone's undo takes out the characters it typed and keeps the tablet's, even when they read
  // the same: text that the tablet cleared and typed again is the tablet's. In the long row just 五
  // at index 251 was replaced, so 六 is all that remains. In the last row the phone had deleted 丙,
  // which returns between 甲 and 戊 though its neighbours 乙 and 丁 are gone.
  test.each([
    { ours: "周五发布", theirs: ["", "改为下周一内部发布"], undone: "改为下周一内部发布" },
    { ours: "周五发布", theirs: ["改为下周一内部发布"], undone: "改为下周一内部发布" },
    { ours: "周五发布", theirs: ["", "周五发布"], undone: "周五发布" },
    { ours: "周五发布", theirs: ["周一开会，周五发布，再发布"], undone: "周一开会，，再发布" },
    { ours: "🌊周五🌊", theirs: ["🌊周五🌋🌊"], undone: "🌋" },
    { ours: long, theirs: [`${long.slice(0, 251)}六${long.slice(252)}`], undone: "六" },
    { start: "甲乙丙丁戊", ours: "甲乙丁戊", theirs: ["甲丁戊", "甲戊"], undone: "甲丙戊" },
  ])("goes by who wrote each character (%#)", async ({ start = "", ours, theirs, undone }) => {
    const [phone, tablet] = await devices();
    const nodeId = phone.idOf("a");
    const write = async (device: EngineClient, note: string) => {
      await device.run("setNote", { nodeId, note, format: note ? "markdown" : undefined });
      await settle(phone, tablet);
    };
    await write(tablet, start);
    await write(phone, ours);
    for (const note of theirs) await write(tablet, note);

    await phone.run("undo", {});
    await settle(phone, tablet);
    expect(tablet.topic("a")).toMatchObject({ note: undone, noteFormat: "markdown" });
    // Redo must lead back to the last text on both devices, not to the phone's own earlier one.
    await phone.request("redo", {});
    expect(phone.topic("a").note).toBe(theirs.at(-1));
  });

  // All rows start from 根(a b c). In the second, a goes behind b, then c to the front, giving c b
  // a; undoing the first move puts a before b again and leaves c in front. In the first, the
  // tablet has moved the same topic since, so the undo changes nothing.
  test.each([
    { ours: "a", to: 1, theirs: "a", index: 2, undone: "根(b c a)" },
    { ours: "a", to: 1, theirs: "c", index: 0, undone: "根(c a b)" },
    { ours: "b", to: 0, theirs: "a", index: 2, undone: "根(b c a)" },
  ])("of moving $ours leaves $theirs where it was put since", async (row) => {
    const [phone, tablet] = await devices();
    const move = async (device: EngineClient, title: string, index: number) => {
      await device.run("moveNode", {
        nodeId: device.idOf(title),
        parentId: device.idOf("根"),
        index,
      });
      await settle(phone, tablet);
    };
    await move(phone, row.ours, row.to);
    await move(tablet, row.theirs, row.index);
    await phone.run("undo", {});
    expect(phone.outline()).toBe(row.undone);
  });

  test("of several moves takes each back, though the siblings were moved too", async () => {
    const [phone, tablet] = await devices();
    // Neither device pulls in the loop: alone, the phone ends with c a b and the tablet with b c
    // a. Once the phone has undone its moves, the tablet's order must be left.
    for (let i = 0; i < 2; i++) {
      await phone.run("moveNodeUp", { nodeId: phone.idOf("c") });
      await tablet.run("moveNodeDown", { nodeId: tablet.idOf("a") });
    }
    await settle(phone, tablet);
    for (const [device, outline] of [
      [phone, "根(b c a)"],
      [tablet, "根(a b c)"],
    ] as const) {
      while (device.document.canUndo) await device.run("undo", {});
      await settle(phone, tablet);
      expect(phone.outline()).toBe(outline);
    }
  });

  test("leaves a value that someone else has chosen again", async () => {
    const [phone, tablet] = await devices();
    const nodeId = phone.idOf("a");
    await phone.run("setNodeStagePrivacy", { nodeId, visibility: "private" });
    await settle(phone, tablet);
    await tablet.run("setNodeStagePrivacy", { nodeId, visibility: "public" });
    // The value is the same as the phone's, but the tablet chose it last, so it is no longer the
    // phone's to take back.
    await tablet.run("setNodeStagePrivacy", { nodeId, visibility: "private" });
    await settle(phone, tablet);
    await phone.run("undo", {});
    expect(phone.topic("a").stageVisibility).toBe("private");
  });

  test("cannot be redone after a new edit, but can after a collaborator's", async () => {
    const [phone, tablet] = await devices();
    await retitle(phone, "a", "甲");
    await phone.run("undo", {});
    await retitle(tablet, "b", "乙");
    await settle(phone, tablet);
    expect(phone.document.canRedo).toBe(true);

    // A new edit of one's own ends the chance to redo; the tablet's edit above did not.
    await retitle(phone, "c", "丙");
    expect(phone.document.canRedo).toBe(false);
    expect((await phone.request("redo", {})).message).toBe("没有可以重做的操作。");
    expect(phone.outline()).toBe("根(a 乙 丙)");
  });

  test("takes back only this device's part of a text, and no value written over", async () => {
    const [phone, tablet] = await devices();
    const nodeId = phone.idOf("a");
    await retitle(phone, "a", "a 手机");
    await phone.run("setStyle", { nodeId, style: { color: "#111" } });
    await settle(phone, tablet);
    await retitle(tablet, "a 手机", "平板 a 手机");
    await tablet.run("setStyle", { nodeId, style: { color: "#222" } });
    await settle(phone, tablet);

    // One undo is enough: the latest step, the colour, was written over by the tablet and is
    // passed over, so the step before it, the title, is taken back.
    await phone.run("undo", {});
    expect(phone.topic("平板 a").style).toEqual({ color: "#222" });
  });

  // The undo must end the same whether the phone knows of the tablet's work when it undoes or
  // hears of it afterwards.
  test.each(["received", "still on its way"])(
    "of an insertion keeps a collaborator's work on it that is %s",
    async (timing) => {
      const [phone, tablet] = await devices();
      await add(phone, "a", "x\n  x1\n  x2\ny\nz");
      await settle(phone, tablet);
      await add(tablet, "x1", "子");
      await retitle(tablet, "y", "y改");
      if (timing === "received") await settle(phone, tablet);

      await phone.run("undo", {});
      await settle(phone, tablet);
      // x2 and z go. x and x1 stay because they hold 子, and y because it was retitled.
      expect(phone.outline()).toBe("根(a(x(x1(子)) y改) b c)");
      // Once kept, x and x1 do not vanish when the topic they were kept for is deleted.
      await tablet.run("deleteNode", { nodeId: tablet.idOf("子") });
      expect(tablet.outline()).toBe("根(a(x(x1) y改) b c)");
    },
  );

  test("of a deletion brings back what a collaborator added meanwhile", async () => {
    const [phone, tablet] = await devices();
    await phone.run("deleteNode", { nodeId: phone.idOf("b") });
    await add(tablet, "b", "子");
    await settle(phone, tablet);
    await phone.run("undo", {});
    expect(phone.outline()).toBe("根(a b(子) c)");
  });

  test("passes over what a collaborator has deleted, which they bring back whole", async () => {
    const [phone, tablet] = await devices();
    await retitle(phone, "c", "丙");
    await add(phone, "b", "子");
    await retitle(phone, "子", "孩子");
    await settle(phone, tablet);
    await tablet.run("deleteNode", { nodeId: tablet.idOf("b") });
    await settle(phone, tablet);
    // The phone's last two steps concern 子, which went with b, so a single undo passes over both
    // and takes back the title of c.
    await phone.run("undo", {});
    await settle(phone, tablet);
    expect(tablet.outline()).toBe("根(a c)");
    await tablet.run("undo", {});
    expect(tablet.outline()).toBe("根(a b(孩子) c)");
  });

  // When c is deleted, b is lost inside it: the first undo brings b back to the root with 子, the
  // second removes 子, the third restores the title. When b itself is deleted, one undo goes
  // straight to the title, and the tablet's undo brings b back where the phone had put it.
  test.each([
    { doomed: "c", undone: ["根(甲 b(子))", "根(甲 b)", "根(a b)"], restored: "根(a b c(c1))" },
    { doomed: "b", undone: ["根(a c(c1))"], restored: "根(a c(c1(b(子))))" },
  ])("of a move, when $doomed was deleted meanwhile", async ({ doomed, undone, restored }) => {
    const [phone, tablet] = await devices();
    await add(phone, "c", "c1");
    await settle(phone, tablet);
    await retitle(phone, "a", "甲");
    for (const parent of ["c", "c1"]) {
      await phone.run("moveNode", { nodeId: phone.idOf("b"), parentId: phone.idOf(parent) });
    }
    await add(phone, "b", "子");
    await tablet.run("deleteNode", { nodeId: tablet.idOf(doomed) });
    await settle(phone, tablet);
    for (const outline of undone) {
      await phone.run("undo", {});
      expect(phone.outline()).toBe(outline);
    }
    await settle(phone, tablet);
    await tablet.run("undo", {});
    expect(tablet.outline()).toBe(restored);
  });

  test("does not move a topic back into a branch that has been deleted", async () => {
    const [phone, tablet] = await devices();
    await add(tablet, "a", "子");
    await settle(phone, tablet);
    // Moves 子 out from under "a", which saves it from the deletion. Undoing that move would hide
    // it in the deleted branch, so it has to stay at the root.
    await phone.run("outdentNode", { nodeId: phone.idOf("子") });
    await tablet.run("deleteNode", { nodeId: tablet.idOf("a") });
    await settle(phone, tablet);
    await phone.run("undo", {});
    expect(phone.outline()).toBe("根(子 b c)");
  });
});

test("a merge that brings nothing changes no record, and the delta is empty", async () => {
  const [phone, tablet] = await devices();
  // The tablet's state at the start. The delta is what the phone has beyond it, and is empty as
  // long as they are equal.
  const { documentId: id, versionVectorBase64: remoteVersionVectorBase64 } = await tablet.bundle();
  const exportDelta = async () =>
    (
      await phone.ask("exportCloudBundle", {
        id,
        remoteVersionVectorBase64,
        lightweightReply: true,
      })
    ).cloudBundle.deltaBase64 ?? "";
  expect(await exportDelta()).toBe("");

  await retitle(phone, "a", "甲");
  const payload = { id, updatesBase64: [await exportDelta()], deltaRecords: true };
  expect(await tablet.run("importCloudDocument", payload)).toMatchObject({
    recordsDelta: [{ id }],
    summariesDelta: [{ branches: ["甲", "b", "c"] }],
    extras: { cloudDeltaSync: { versionVectorBase64: (await phone.bundle()).versionVectorBase64 } },
  });
  // The same payload a second time holds nothing new, so no record is reported as changed.
  expect((await tablet.run("importCloudDocument", payload)).recordsDelta).toEqual([]);
});

test("damaged, foreign and malformed input is refused, with nothing half taken", async () => {
  const [phone, tablet] = await devices();
  const before = await tablet.bundle();
  await retitle(phone, "a", "甲");
  const own = (await phone.bundle()).snapshotBase64;
  const foreign = await (await engineWith("别的")).bundle();
  const [sheet] = foreign.portable?.sheets ?? [];
  // A topic that is its own child, on which a walk through the tree would never end.
  const cycle = [{ id: sheet?.rootId, title: "", children: [sheet?.rootId] }];

  // In several rows valid data from the phone comes before the bad part. A refusal has to leave
  // that out as well, or the bundle would differ from the one taken before.
  for (const payload of [
    { snapshotBase64: own.slice(0, 200) },
    { updatesBase64: [own, "不是 base64"] },
    { updatesBase64: [own, "AAAA"] },
    { updatesBase64: [foreign.snapshotBase64] },
    { updatesBase64: [own], lineage: foreign.lineage },
    { portable: { ...foreign.portable, formatVersion: "9.0.0" } },
    { portable: { ...foreign.portable, sheets: [{ ...sheet, nodes: cycle }] } },
  ]) {
    const reply = await tablet.request("importCloudDocument", {
      id: before.documentId,
      ...payload,
    });
    expect(reply.ok).toBe(false);
    expect(await tablet.bundle()).toEqual(before);
  }
});

test("another history takes the id, and differing local content becomes a document", async () => {
  const [phone] = await devices();
  const { id } = phone.document;
  await retitle(phone, "a", "本机");
  // Made separately, so it shares no history with the phone's document and cannot be merged into
  // it.
  const { snapshotBase64, lineage } = await (await engineWith("云端")).bundle();

  const { keptLocalDocumentId = "" } = await phone.ask("importCloudDocument", {
    id,
    snapshotBase64,
  });
  // The id now holds the imported document, and the old undo steps are gone with the old history.
  expect([phone.outline(), phone.document.canUndo]).toEqual(["云端", false]);
  expect((await phone.bundle()).lineage.bootstrapId).toBe(lineage.bootstrapId);
  await phone.run("open", { id: keptLocalDocumentId });
  // The local content lives on under an id of its own. The suffix is in the document's title,
  // while its root topic is still called 根.
  expect([phone.document.title, phone.outline()]).toEqual(["根（本机副本）", "根(本机 b c)"]);
});

test("a backup replaces only what is known to be older, and leaves alone what it adds nothing to", async () => {
  const [phone, tablet] = await devices();
  const { documentId: id, snapshotBase64, portable } = await phone.bundle();
  // Gives the reason why a backup was skipped, or undefined when it was taken.
  const restore = async (backup: object) =>
    (await phone.ask("importCloudDocument", { id, ...backup, preserveNewerLocal: true }))
      .importSkippedReason;

  const untouched = await phone.bundle();
  // A backup equal to the document counts as adding nothing, and the bundle must not change at
  // all.
  expect(await restore({ portable })).toBe("newer-local");
  expect(await restore({ snapshotBase64 })).toBe("newer-local");
  expect(await phone.bundle()).toEqual(untouched);

  await retitle(phone, "a", "甲");
  await retitle(tablet, "b", "乙");
  expect(await restore({ snapshotBase64 })).toBe("newer-local");
  expect(await restore({ portable })).toBe("newer-local");
  // The tablet's snapshot is no newer as a whole but holds an edit the phone has not seen, so it
  // is merged and the phone's own edit stays.
  expect(await restore({ snapshotBase64: (await tablet.bundle()).snapshotBase64 })).toBeUndefined();
  expect(phone.outline()).toBe("根(甲 乙 c)");

  const now = Date.now();
  const madeAt = async (time: number) => {
    // Only the date is faked, so promises and timers go on as usual while the document gets the
    // given time.
    vi.useFakeTimers({ now: time, toFake: ["Date"] });
    return { snapshotBase64: (await (await engineWith("备份")).bundle()).snapshotBase64 };
  };
  // These backups share no history with the document, so time decides: one made an hour earlier is
  // skipped, one made an hour later replaces it.
  expect(await restore(await madeAt(now - 3_600_000))).toBe("newer-local");
  expect(await restore(await madeAt(now + 3_600_000))).toBeUndefined();
  expect(phone.outline()).toBe("备份");
});
