/*
 * Tests saving from the user's action down to the device's store, using a simulated device per
 * test. Hooks on the store hold writes back behind a gate or make them fail, which lets a test
 * look at the model while a write is under way. Restarting the device then shows what was really
 * stored. The cases cover viewing, queued edits, failed writes with their retry, bursts of
 * background changes and background deletions.
 */
import type { CommittedEdit } from "@velmora/model";
import { expect, test } from "vitest";
import { type Device, startDevice, succeeds } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";
import type { StoreOperation } from "@/tests/support/memoryStore";

const writesRecords = ({ kind, keys }: StoreOperation) =>
  kind === "write" && keys.some((key) => key.startsWith("@velmora/document-records/"));

/**
 * Counts from the start of the device, so tests compare it with an earlier count.
 */
const recordWrites = (device: Device) => device.store.operations.filter(writesRecords).length;

async function titlesAfterRestart(device: Device, documentId: string) {
  // After the restart the titles come from the store, not from a model still in memory.
  await device.restart();
  await succeeds(device.actions.openDocument(documentId));
  return device.document.nodes.map(({ title }) => title);
}

/** A change that arrives the way a collaborator's does. */
function renameInBackground(device: Device, id: string, title: string) {
  // With both options the change is shown first and written in the background, so awaiting the
  // call does not await the write.
  const options = { persist: true, immediateUi: true };
  return device.core.runBackgroundEngineOperation("renameRecord", { id, title }, options);
}

test("looking at a document writes no record and counts as no edit", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划", ["设计"]);
  await succeeds(device.actions.createSheet());
  await device.restart();
  const { actions } = device;
  // Taken after the map and the sheet were stored, so their writes do not count.
  const writes = recordWrites(device);
  const edits: CommittedEdit[] = [];
  device.core.on("editCommitted", (edit) => edits.push(edit));

  await succeeds(actions.openDocument(id));
  for (const sheet of device.document.sheets) await succeeds(actions.selectSheet(sheet.id));
  await actions.searchLibraryContent("设计");
  device.modules.foreground.setForeground(false);
  await succeeds(actions.closeDocument());

  // One snapshot did go out, so the unchanged write count below covers its answer as well.
  expect(device.page.sent("snapshot")).toHaveLength(1);
  expect(recordWrites(device)).toBe(writes);
  expect(edits).toEqual([]);
});

test("an edit is acknowledged only once it is stored, and the next one waits for it", async () => {
  const device = await startDevice();
  await device.createMap("计划", ["设计"]);
  const { id } = device.topic("设计");
  const gate = createGate();
  // Only record writes wait for the gate; undefined lets other operations pass at once.
  device.store.holdWhen = (operation) => (writesRecords(operation) ? gate.opened : undefined);

  const done: string[] = [];
  const edits = ["一", "二"].map((title) =>
    succeeds(device.actions.setNodeTitle(id, title)).then(() => done.push(title)),
  );
  await device.settle();
  expect(device.model).toMatchObject({ busy: true, saveState: "saving" });
  // The second title has not even been sent: its task stays in the queue until the first write is
  // through.
  expect(device.page.sent("setTitle").at(-1)).toEqual({ nodeId: id, title: "一" });
  expect(done).toEqual([]);

  gate.open();
  await Promise.all(edits);
  expect(done).toEqual(["一", "二"]);
  expect(device.model).toMatchObject({ busy: false, saveState: "saved" });
});

test("a failed write keeps what was typed, and blocks edits until saving succeeds", async () => {
  const device = await startDevice();
  const documentId = await device.createMap("计划", ["设计"]);
  const { actions } = device;
  const { id } = device.topic("设计");
  device.store.failWhen = writesRecords;

  expect(await actions.setNodeTitle(id, "产品设计")).toEqual({ ok: false, message: "存储不可用" });
  // Here `showFailure` has the last word and shows the store's bare message. A background failure
  // carries the writer's prefix instead.
  expect(device.model).toMatchObject({ busy: false, saveState: "error", saveError: "存储不可用" });
  // The reply is shown despite the failed write, so the new title is on the same node.
  expect(device.topic("产品设计").id).toBe(id);
  // Both are refused before they reach the engine, because an unsaved reply is waiting.
  for (const blocked of [actions.addChild(id), actions.closeDocument()]) {
    expect(await blocked).toEqual({ ok: false, message: "上次修改尚未保存，请先重试保存。" });
  }
  expect(await renameInBackground(device, documentId, "别处")).toMatchObject({ ok: false });
  // A retry against a store that still fails keeps the reply for the next try.
  expect(await actions.retry()).toMatchObject({ ok: false });

  device.store.failWhen = undefined;
  await succeeds(actions.save());
  // Saving wrote the reply that was kept, without asking the engine for a new one.
  expect(device.page.sent("snapshot")).toEqual([]);
  expect(device.model).toMatchObject({ saveState: "saved", saveError: undefined });
  expect(await titlesAfterRestart(device, documentId)).toContain("产品设计");
});

test("a branch whose cut could not be written can be pasted after saving", async () => {
  const device = await startDevice();
  await device.createMap("计划", ["设计"]);
  device.store.failWhen = writesRecords;
  expect(await device.actions.cutSubtree(device.topic("设计").id)).toMatchObject({ ok: false });

  device.store.failWhen = undefined;
  // Storing the records is not enough for the paste: the retry also has to finish what the failed
  // cut left pending.
  await succeeds(device.actions.retry());
  await succeeds(device.actions.pasteSubtree(device.document.rootId));
  expect(device.topic("设计")).toBeDefined();
});

test("the launch property fails the write of the first title edit, and only that", async () => {
  const device = await startDevice({ qaFailNextWrite: true });
  // Creating the map succeeds although the failure is armed, as only a title edit passes it on to
  // the commit.
  await device.createMap("计划");
  const { rootId } = device.document;
  expect(await device.actions.setNodeTitle(rootId, "一")).toMatchObject({ ok: false });
  await succeeds(device.actions.retry());
  await succeeds(device.actions.setNodeTitle(rootId, "二"));
});

test("background changes show at once, and a burst is written as its first and its last", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  const gate = createGate();
  device.store.holdWhen = (operation) => (writesRecords(operation) ? gate.opened : undefined);
  const writes = recordWrites(device);

  for (const title of ["一", "二", "三", "四"]) await renameInBackground(device, id, title);
  // The gate is still closed, so the fourth title is on screen before a single write has ended.
  expect(device.document.title).toBe("四");
  gate.open();
  await device.settle();
  // The first write took "一" and was held. "四" replaced "二" and "三" as the waiting list, the
  // second write took it, and the two tasks left found nothing to write.
  expect(recordWrites(device) - writes).toBe(2);
  await device.restart();
  expect(device.model.entries[0]?.title).toBe("四");
});

test.each(["save", "closeDocument"] as const)(
  "after a failed background write, %s writes although nothing changed since",
  async (operation) => {
    const device = await startDevice();
    const id = await device.createMap("计划");
    const gate = createGate();
    device.store.holdWhen = (operation) => (writesRecords(operation) ? gate.opened : undefined);
    device.store.failWhen = writesRecords;
    await renameInBackground(device, id, "协作者的标题");
    // Opening is not stuck behind the gate: the held list already has the new title and no failure
    // is known yet, so no write is needed.
    await succeeds(device.actions.openDocument(device.sampleId));

    gate.open();
    await device.settle();
    expect(device.model).toMatchObject({
      saveState: "error",
      saveError: "未能保存到本机：存储不可用",
      document: { id: device.sampleId },
    });
    // An action on an unknown node must not turn the state back to "saved" while the writer's
    // error stands.
    await device.actions.deleteNode("missing");
    expect(device.model.saveState).toBe("error");

    device.store.failWhen = undefined;
    // The records equal the current ones, but the writer's error makes them count as not stored,
    // so both operations write again.
    await succeeds(device.actions[operation]());
    expect(device.model.saveState).toBe("saved");
    await device.restart();
    expect(device.model.entries[0]?.title).toBe("协作者的标题");
  },
);

test("a background operation decides inside the queue, and its deletion closes the document", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  const remove = (title: string) =>
    device.core.runBackgroundEngineOperation(
      "deleteRecord",
      { id: "" },
      {
        persist: true,
        // The payload of the decision replaces the one passed in, so the id is settled only when
        // the task runs.
        beforeRequest: () =>
          device.document.title === title
            ? { proceed: true, payload: { id } }
            : { proceed: false, reason: "modified-locally" },
      },
    );

  // Not awaited, so the removal queues behind it. By the time it decides, the title is "新计划" and
  // the check for "计划" declines.
  void device.actions.renameDocument("新计划");
  expect(await remove("计划")).toEqual({ ok: false, message: "modified-locally" });
  await succeeds(remove("新计划"));
  // The new list lacks the shown document, so the background reply closes it.
  expect(device.model.document).toBeNull();
  await device.restart();
  expect(device.model.entries.map((entry) => entry.id)).toEqual([device.sampleId]);
});

test("two devices in one test share nothing", async () => {
  const [phone, tablet] = await Promise.all([startDevice(), startDevice()]);
  await phone.createMap("手机上的");
  await tablet.createMap("平板上的");
  await phone.restart();
  await succeeds(tablet.actions.renameDocument("平板上改的"));
  await tablet.restart();
  // Sorted by title, because the entries themselves are ordered by time of change.
  const titles = [phone, tablet].map(({ model }) => model.entries.map(({ title }) => title).sort());
  expect(titles).toEqual([
    ["手机上的", "项目梳理"],
    ["平板上改的", "项目梳理"],
  ]);
});
