/*
 * Checks how the engine takes updates from outside: forged ones, a whole history sent as one
 * update, one that meets a failing CRDT library, and one that is too large. Each test prepares
 * records or an update with one engine and hands them to another, or back to the first, through
 * importCloudDocument. A refusal must leave the stored records as they were, and an accepted
 * update must survive a restart.
 */
import { base64ToBytes, bytesToBase64, MAX_ENGINE_MESSAGE_CHARS } from "@velmora/format";
import { LoroDoc } from "loro-crdt";
import { afterEach, expect, test, vi } from "vitest";
import { createEngine } from "@/engine/engine";
import { EngineClient, engineWith, inProcess } from "@/tests/support/engineClient";
import { forgeriesOf } from "@/tests/support/forgery";
import { randomHex } from "./ids";

afterEach(() => void vi.restoreAllMocks());

/** A library, and an update to its one map that has a bit of everything. */
async function libraryAndUpdate() {
  // The records and the version vector are taken before the edits and the outline after them. The
  // update is therefore exactly the step from those records to that outline.
  const writer = await engineWith("根", "甲\n乙");
  const { records } = await writer.run("snapshot", {});
  const { documentId: id, versionVectorBase64: remoteVersionVectorBase64 } = await writer.bundle();
  await writer.run("setNote", { nodeId: writer.idOf("甲"), note: "备注" });
  await writer.run("pasteOutlineText", { parentId: writer.idOf("乙"), outlineText: "新\n  再" });
  const { cloudBundle } = await writer.ask("exportCloudBundle", { id, remoteVersionVectorBase64 });
  return { id, records, update: cloudBundle.deltaBase64 ?? "", outline: writer.outline() };
}

test("a forged update is refused without a trace, or leaves a map that loads and edits", async () => {
  // Loro prints its panics.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const { id, records, update, outline } = await libraryAndUpdate();
  const onBreakdown = vi.fn();
  const engine = new EngineClient(inProcess(createEngine(onBreakdown)));
  // Uses request because a refusal is an expected outcome here and has to come back as a reply.
  const merge = (blob: string) =>
    engine.request("importCloudDocument", { id, updatesBase64: [blob] });

  let accepted = 0;
  for (const forgery of forgeriesOf(update)) {
    // Starts each forgery from the same records, so that one accepted earlier cannot influence the
    // next.
    await engine.run("restore", { records });
    await engine.run("open", { id });
    const reply = await merge(forgery);
    if (!reply.ok) {
      expect((await engine.run("snapshot", {})).records).toEqual(records);
      // Equal records do not show what is left in memory. The genuine update must still merge and
      // give the expected outline.
      await merge(update);
      expect(engine.outline()).toBe(outline);
      continue;
    }
    accepted++;
    // A new engine knows nothing but the stored records, so equal nodes prove that what was saved
    // matches what the first engine holds in memory.
    const restarted = new EngineClient();
    await restarted.run("restore", { records: reply.records });
    await restarted.run("open", { id });
    expect(restarted.document.nodes).toEqual(engine.document.nodes);
    // A map can load and still fail on the next change, so two of its topics also get a new title
    // and a child.
    for (const { id: nodeId } of restarted.document.nodes.slice(-2)) {
      await restarted.run("setTitle", { nodeId, title: "改" });
      await restarted.run("addChild", { parentId: nodeId });
    }
  }
  // A changed letter is as good as any other, which shows that the checksums fit.
  expect(accepted).toBeGreaterThan(0);
  expect(onBreakdown).not.toHaveBeenCalled();
}, 300_000);

test("a whole history that comes as one update is checked like any other", async () => {
  const { documentId: id, snapshotBase64 } = await (await engineWith("根", "甲")).bundle();
  const history = JSON.stringify(
    LoroDoc.fromSnapshot(base64ToBytes(snapshotBase64)).exportJsonUpdates(),
  );
  async function isTaken(json: string) {
    // Importing the JSON into a new document and exporting it again gives a properly encoded
    // update, even for altered content. A refusal then concerns the content and not a broken
    // encoding.
    const doc = new LoroDoc();
    doc.importJsonUpdates(json);
    const snapshotBase64 = bytesToBase64(doc.export({ mode: "update" }));
    return (await new EngineClient().request("importCloudDocument", { id, snapshotBase64 })).ok;
  }
  // The control: the unaltered history survives the detour through JSON, so the refusal below
  // comes from the replaced index alone.
  expect(await isTaken(history)).toBe(true);
  expect(await isTaken(history.replaceAll('index":"80"', 'index":"FF"'))).toBe(false);
});

test("an engine whose CRDT library no longer works says so", async () => {
  const { id, records, update } = await libraryAndUpdate();
  const onBreakdown = vi.fn();
  const engine = new EngineClient(inProcess(createEngine(onBreakdown)));
  await engine.run("restore", { records });
  // Put in place after restore, so that the records load normally and the merge is what meets the
  // error.
  vi.spyOn(LoroDoc.prototype, "import").mockImplementation(() => {
    throw new Error("memory access out of bounds");
  });
  const reply = await engine.request("importCloudDocument", { id, updatesBase64: [update] });
  expect([reply.ok, onBreakdown.mock.calls.length]).toEqual([false, 1]);
});

test("a live update cannot grow the library beyond what a start can load", async () => {
  const engine = await engineWith("根");
  const { records } = await engine.run("snapshot", {});
  const writer = new EngineClient();
  await writer.pullFrom(engine);
  // The 20,000 random hex digits cannot be packed much below 10,000 bytes, which is over 13,000
  // characters in base64 and more than the ballast below leaves free.
  await writer.run("setNote", { nodeId: writer.idOf("根"), note: randomHex(10_000) });
  const { documentId: id, snapshotBase64 } = await writer.bundle();

  const snapshot = "!".repeat(MAX_ENGINE_MESSAGE_CHARS - 10_000);
  await engine.run("restore", {
    records: [...records, { id: "ballast", title: "", snapshot, updatedAt: 1 }],
  });
  const payload = { id, updatesBase64: [snapshotBase64], deltaRecords: true };
  expect((await engine.request("importCloudDocument", payload)).message).toContain("上限");
  // Without the ballast the records equal the first ones, so the refused update left nothing
  // behind. The same payload then goes through, which shows that size was the only objection.
  expect((await engine.run("deleteRecord", { id: "ballast" })).records).toEqual(records);
  await engine.run("importCloudDocument", payload);
});
