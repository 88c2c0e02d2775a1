/*
 * Checks that the bridge rebuilds complete replies from the shortened ones the engine sends. The
 * connect helper joins a real bridge to a real engine through a fake web view and keeps each reply
 * text, so a test can compare what was sent with what the client received. Expected lists mix
 * whole items with pairs such as [0, 2], which stand for items 0 and 1 of a list the receiver
 * already has. Tests replace page.engine or set page.losesReplies to act out a new page or a lost
 * reply.
 */
import {
  bytesToBase64,
  type EngineAction,
  type EnginePayload,
  type EngineRequest,
  MAX_ENGINE_MESSAGE_CHARS,
  sha256Hex,
  utf8Bytes,
} from "@velmora/format";
import { afterEach, expect, test, vi } from "vitest";
import { newDocument, newSheet } from "@/engine/documents/outline";
import { createEngine } from "@/engine/engine";
import { writePackage } from "@/engine/files/documentPackage";
import { EngineClient } from "@/tests/support/engineClient";
import { seededRandom } from "@/tests/support/random";
import { randomEdit } from "@/tests/support/randomEdits";
import { EngineBridge } from "./EngineBridge";

// The same rule on a smaller scale: filling the real limit takes many copies of 48 million characters.
vi.mock("@velmora/format", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  MAX_ENGINE_MESSAGE_CHARS: 1_000_000,
}));

// One test switches to fake timers; resetting here restores the real ones even when that test
// fails halfway.
afterEach(() => void vi.useRealTimers());

/** The real bridge and engine, with a map open and the texts between them in view. */
async function connect() {
  // The request handler reads these fields anew on each request, so a test can change the engine
  // or start losing replies in the middle of a conversation.
  const page = { engine: createEngine(), texts: [] as string[], losesReplies: false };
  const bridge = new EngineBridge({ onReady() {}, onFailure() {} });
  const window = {
    async nativeEngineRequest(request: EngineRequest) {
      const text = await page.engine.handle(request);
      page.texts.push(text);
      // A lost reply is still recorded in texts, and the engine has done the work; the bridge
      // alone never hears of it.
      if (!page.losesReplies) bridge.handleEngineMessage(0, text);
    },
  };
  // The injected script runs as a function body whose window parameter is the object above, so its
  // call reaches the engine without any web page.
  bridge.engineWebView = { injectJavaScript: (script) => new Function("window", script)(window) };
  bridge.engineReady = true;
  const client = new EngineClient(async (action, payload) =>
    JSON.stringify(
      await bridge.requestEngine(action as EngineAction, payload as EnginePayload<EngineAction>),
    ),
  );
  await client.run("createExample", {});
  return { page, client };
}

/** What another engine, which knows of no earlier reply, shows of these records. */
async function freshView(client: EngineClient, records: EnginePayload<"restore">["records"]) {
  const fresh = new EngineClient();
  await fresh.run("restore", { records });
  // The same sheet is opened as in the tested client, since the nodes of another sheet could not
  // be compared.
  const { id, activeSheetId: sheetId } = client.document;
  return fresh.run("open", { id, sheetId });
}

test("an edit's reply carries neither the other maps nor the other topics", async () => {
  const { page, client } = await connect();
  await client.run("create", {});
  const { id, rootId } = client.document;
  await client.run("pasteOutlineText", { parentId: rootId, outlineText: "甲\n  乙\n  丙" });
  const { records } = await client.run("setTitle", { nodeId: client.idOf("乙"), title: "丁" });

  // The client sees the rebuilt reply, so the short form has to be read from the raw text.
  const sent = JSON.parse(page.texts.at(-1) ?? "");
  // Record 0, the example map, is referred to by the pair [0, 1], and the edited map follows in
  // full.
  expect(sent.records).toEqual([[0, 1], records.find((record) => record.id === id)]);
  // The earlier nodes were the root, 甲, 乙 and 丙. Nodes 0 and 1 are kept, the renamed node 2 is
  // sent whole, and [3, 4] keeps node 3.
  expect(sent.document.nodes).toEqual([[0, 2], client.topic("丁"), [3, 4]]);
});

test("a start gets none of its records back, and the first edit none of the other topics", async () => {
  const { page, client } = await connect();
  const { id, rootId, nodes } = client.document;
  // This snapshot cannot be read as a map, yet the record must come back unchanged and be named in
  // unreadableIds.
  const broken = { id: "broken", title: "坏", snapshot: "AAAA", updatedAt: 5 };
  const records = [broken, ...(await client.run("snapshot", {})).records];
  const sent = () => JSON.parse(page.texts.at(-1) ?? "");

  page.engine = createEngine();
  const restored = await client.run("restore", { records });
  expect(restored).toMatchObject({ records, extras: { unreadableIds: ["broken"] } });
  // The pair counts into the records of the request itself: both came from the client, so neither
  // is sent back.
  expect(sent().records).toEqual([[0, 2]]);

  await client.run("open", { id });
  await page.engine.warmUp();
  expect(await client.run("snapshot", {})).toMatchObject({ records, document: { canUndo: false } });
  await client.run("setTitle", { nodeId: rootId, title: "丁" });
  // The root at index 0 is the changed node; the pair from 1 to the end covers the rest.
  expect(sent().document.nodes).toEqual([client.topic("丁"), [1, nodes.length]]);
});

test.each([1, 2, 3])("random edits arrive as a fresh engine shows them, seed %i", async (seed) => {
  const { client } = await connect();
  const random = seededRandom(seed);
  for (let step = 0; step < 80; step++) {
    // An undo may find nothing to take back, so its outcome is not checked. It still puts another
    // reply between the edits, which the next one has to build on.
    if (random.chance(0.15)) await client.request("undo", {});
    const { ok, records, summaries, document } = await randomEdit(client, random);
    // A refused edit is no reason to fail, but it leaves nothing to compare.
    if (!ok) continue;
    const fresh = await freshView(client, records);
    expect([summaries, document?.nodes]).toEqual([fresh.summaries, fresh.document?.nodes]);
  }
});

test("replies stay whole when they overlap, when one was lost, and from a new page", async () => {
  vi.useFakeTimers();
  const { page, client } = await connect();
  await client.run("create", {});
  const { id, rootId } = client.document;
  const add = (outlineText: string) =>
    client.run("pasteOutlineText", { parentId: rootId, outlineText });
  // The root comes first in the list and is left out, which leaves the branches.
  const branches = () => client.document.nodes.slice(1).map(({ title }) => title);

  // Both requests are under way before either reply has arrived, so the second reply must not
  // depend on a list the client does not hold yet.
  await Promise.all([add("甲"), add("乙")]);
  expect(branches()).toEqual(["甲", "乙"]);

  page.losesReplies = true;
  // The expectation is attached before the clock moves; otherwise the request would reject with
  // nobody listening.
  const lost = expect(add("丙")).rejects.toThrow("超时");
  await vi.advanceTimersByTimeAsync(15_000);
  await lost;
  page.losesReplies = false;
  // The engine did add 丙 although its reply was lost. The next reply therefore has to bring both 丙
  // and 丁.
  const { records } = await add("丁");
  expect(branches()).toEqual(["甲", "乙", "丙", "丁"]);

  // The new engine knows nothing of the replies before it, while the bridge still has them.
  page.engine = createEngine();
  await client.run("restore", { records });
  expect((await client.run("open", { id })).records).toEqual(records);
  expect(branches()).toEqual(["甲", "乙", "丙", "丁"]);
});

test("a library that no start could send whole is refused, however short the reply", async () => {
  const { client } = await connect();
  const { records } = await client.run("snapshot", {});
  // The space left once the records and the open document are counted. The ballast takes all but
  // 5000 characters of it, and its own id and other fields come out of those 5000.
  const room = MAX_ENGINE_MESSAGE_CHARS - JSON.stringify([records, client.document]).length;
  const ballast = { id: "ballast", title: "", snapshot: "!".repeat(room - 5000), updatedAt: 1 };
  await client.run("restore", { records: [...records, ballast] });
  // At 10,000 characters the note is larger than what is left, although a shortened reply to this
  // one edit would be far below the limit.
  const note = "长".repeat(10_000);
  const reply = await client.request("setNote", { nodeId: client.document.rootId, note });
  expect(reply.message).toContain("上限");
});

/** Fills the library up to `room` characters with a map that cannot be read. */
async function leaveRoom(client: EngineClient, room: number) {
  const { records } = await client.run("snapshot", {});
  // Each exclamation mark is one character in JSON, so the length can be worked out exactly. With
  // records of 30,000 characters and a room of 20,000, the ballast gets 950,000.
  const length = MAX_ENGINE_MESSAGE_CHARS - JSON.stringify(records).length - room;
  const ballast = { id: "ballast", title: "", snapshot: "!".repeat(length), updatedAt: 1 };
  return (await client.run("restore", { records: [...records, ballast] })).records;
}

test("a full library still shows its largest maps, and says how to make room for an edit", async () => {
  const { page, client } = await connect();
  const topics = Array.from({ length: 1000 }, (_, at) => `主题 ${at}`).join("\n");
  await client.run("pasteOutlineText", { parentId: client.document.rootId, outlineText: topics });
  const { id, rootId } = client.document;
  // The map is closed first, so that opening it later makes the engine send all its nodes while
  // the library is nearly full.
  await client.run("close", {});
  const records = await leaveRoom(client, 20_000);

  page.engine = createEngine();
  await client.run("restore", { records });
  await client.run("open", { id });
  expect(client.document.nodes.length).toBeGreaterThan(1000);
  const full = await client.request("setTitle", { nodeId: rootId, title: "改名" });
  expect(full.message).toContain("回收站中彻底清除");
  // The refused edit must leave no trace: the records are the same as before it.
  expect((await client.run("snapshot", {})).records).toEqual(records);

  // Deleting the ballast frees the space, and the edit that was refused is then sent again.
  await client.run("deleteRecord", { id: "ballast" });
  await client.run("setTitle", { nodeId: rootId, title: "改名" });
});

test("the pictures of a file need no room among the maps, but must fit in one message", async () => {
  const { client } = await connect();
  await leaveRoom(client, 100_000);
  const fileWith = (size: number) => {
    const picture = new Uint8Array(size).fill(7);
    // The signature makes the bytes pass for a GIF. It has to be written before the hash is taken,
    // because the id names the final content.
    picture.set(utf8Bytes("GIF89a"));
    const images = new Map([[`sha256:${sha256Hex(picture)}`, picture]]);
    const document = newDocument("照片", [newSheet({ title: "照片" })]);
    const assets = [...images.keys()].map((id) => ({ id, mimeType: "image/gif" }));
    return { bytesBase64: bytesToBase64(writePackage({ ...document, assets }, images)) };
  };
  // Base64 adds a third: 600,000 bytes become 800,000 characters, far more than the 100,000 left
  // in the library but within one message of 1,000,000.
  const { importedAssets } = await client.ask("importContent", fileWith(600_000));
  expect(importedAssets).toHaveLength(1);
  // Here 750,000 bytes become 1,000,000 characters, which leaves nothing for the rest of the
  // message.
  expect((await client.request("importContent", fileWith(750_000))).message).toContain("上限");
});
