/*
 * Takes a device through starts, retries, page crashes, unnoticed reloads, time-outs and absences,
 * and checks the model that the user would see. Faults come from the store, through failWhen and
 * holdWhen, and from the page, through intercept, refuse, crash and reload. Most tests set a
 * fault, act, lift the fault, retry and look again, often after a restart that shows what was
 * really stored. Request ids begin with the number of the page, so "0:" marks the first one and
 * "1:" its first replacement.
 */
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { backUp, restore } from "@/tests/support/backups";
import { Device, startDevice, succeeds } from "@/tests/support/device";
import { XMIND_JSON } from "@/tests/support/foreignFiles";
import { createGate } from "@/tests/support/gate";
import type { StoreOperation } from "@/tests/support/memoryStore";

const titlesOf = (device: Device) => device.model.entries.map(({ title }) => title);

async function retried(device: Device) {
  // A retry that restarts the engine reports success as soon as the restart has begun. Only after
  // settling does the model show whether the library came back.
  await succeeds(device.actions.retry());
  await device.settle();
  return device.model;
}

test("a first start lists the seed while loading, refuses edits until then, and stores it", async () => {
  const device = new Device();
  const gate = createGate();
  // Every request waits at the gate, so what is listed before it opens comes from the records
  // alone.
  device.page.intercept = () => gate.opened;
  await device.start();
  expect(device.model).toMatchObject({ libraryPhase: "loading", busy: true });
  expect(titlesOf(device)).toEqual(["项目梳理"]);
  expect(await device.actions.createDocument()).toEqual({
    ok: false,
    message: "请先重新读取本机文档。原数据已保留。",
  });

  gate.open();
  await device.settle();
  expect(device.model).toMatchObject({
    libraryPhase: "ready",
    busy: false,
    localStorageSummary: { documentCount: 1, maxDocuments: 120, assetCount: 0 },
  });
  expect(device.model.officialMethods).not.toEqual([]);
  expect(await device.modules.storage.loadRecords()).toMatchObject([{ id: device.sampleId }]);
});

test("a large library is given more than the usual 15 seconds to be restored", async () => {
  const device = await startDevice();
  const large = { id: "large", title: "大", snapshot: "!".repeat(12_000_000), updatedAt: 1 };
  await device.modules.storage.persistRecords([large]);
  device.stop();
  // The fake clock also moves along with real time, so waits inside the device still end by
  // themselves.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  device.page.intercept = ({ action }) => {
    // Jumps past the usual limit just as the restore is requested. Returning undefined then lets
    // the page answer as it normally does.
    if (action === "restore") vi.advanceTimersByTime(16_000);
    return undefined;
  };
  await device.start();
  await device.settle();
  expect(device.model).toMatchObject({ libraryPhase: "ready", entries: [{ id: "large" }] });
});

test("a library that the user emptied stays empty", async () => {
  const device = await startDevice();
  await succeeds(device.actions.purgeTrashDocument(device.sampleId));
  await device.restart();
  // An empty stored list is not the same as no list. Hydration falls back to the seed only when
  // nothing was ever stored.
  expect(device.model).toMatchObject({ libraryPhase: "ready", entries: [] });
});

const isWrite = ({ kind }: StoreOperation) => kind === "write";

test.each<[string, (operation: StoreOperation) => boolean, string[]]>([
  ["later start that cannot read", ({ kind }) => kind === "read", ["计划", "项目梳理"]],
  ["first start that cannot write", isWrite, ["项目梳理"]],
])("a %s shows the error, and retry completes it", async (_, failWhen, titles) => {
  const device = new Device();
  // The expected titles choose the set-up: two of them need an earlier start that made "计划", one
  // stands for a device that was never started.
  if (titles.length > 1) {
    await device.start();
    await device.createMap("计划");
    device.stop();
  }
  // On a first start Hydration ignores that the seed could not be written, so the error expected
  // below comes from a later step.
  device.store.failWhen = failWhen;
  await device.start();
  expect(device.model).toMatchObject({ libraryPhase: "error", libraryError: "存储不可用" });

  device.store.failWhen = undefined;
  const { libraryPhase, mapThemes } = await retried(device);
  expect(libraryPhase).toBe("ready");
  // The themes are fetched at the very end of hydration. A filled list shows that the retry
  // carried it through and did not just clear the error.
  expect(mapThemes).not.toEqual([]);
  expect(titlesOf(device)).toEqual(titles);
});

test("on a full disk maps can be read and left, also after the engine's death", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  device.stop();
  device.store.failWhen = isWrite;
  await device.start();
  await succeeds(device.actions.openDocument(id));
  device.page.crash();
  // Reopening the map needs no write, so even a new engine gets by with a disk that refuses them
  // all.
  expect(await retried(device)).toMatchObject({ saveState: "saved", document: { id } });
  await succeeds(device.actions.closeDocument());

  await succeeds(device.actions.openDocument(id));
  expect(await device.actions.renameDocument("改名")).toMatchObject({ ok: false });
  // The new title stays on screen although it could not be stored, together with the error that
  // says so.
  expect(device.model).toMatchObject({ saveState: "error", document: { title: "改名" } });
});

test("retry restarts only an engine that died, with the sheet open again", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  await succeeds(device.actions.createSheet("设计"));
  await retried(device);
  // One restore is that of the start. The retry of a healthy engine only asked it for a snapshot.
  expect(device.page.sent("restore")).toHaveLength(1);

  // Any request now ends the page. The void makes the interceptor return undefined.
  device.page.intercept = () => void device.page.crash();
  expect(await device.actions.addChild(device.document.rootId)).toMatchObject({ ok: false });
  expect(device.model).toMatchObject({ libraryPhase: "error", saveState: "error", busy: false });

  device.page.intercept = undefined;
  expect(await retried(device)).toMatchObject({ libraryPhase: "ready", document: { id } });
  // This topic came with the sheet made above, so the edit needs that sheet to be open again and
  // not just the document.
  await succeeds(device.actions.setNodeTitle(device.topic("设计").id, "产品设计"));
  // The prefix shows that the engine was replaced exactly once.
  expect(device.page.requests.at(-1)?.id).toMatch(/^1:/);
});

test.each<[string, (device: Device) => unknown]>([
  ["retry", (device) => device.actions.retry()],
  ["coming back by itself", (device) => device.page.reload()],
])("an unsaved edit survives the engine's death and its %s", async (_, recover) => {
  const device = await startDevice();
  await device.createMap("计划");
  device.store.failWhen = ({ kind }) => kind === "write";
  // The result is ignored, because the write is meant to fail. The edit now waits in memory, and
  // the crash takes away the engine that made it.
  await device.actions.renameDocument("未写入的标题");
  device.page.crash();

  device.store.failWhen = undefined;
  await recover(device);
  await device.settle();
  expect(device.model).toMatchObject({ libraryPhase: "ready", saveState: "saved" });
  // Only a new start proves that the title reached the store, as the model could still show it
  // from memory.
  await device.restart();
  expect(titlesOf(device)).toContain("未写入的标题");
});

test("saving after the engine's death does not hide that it needs a restart", async () => {
  const device = await startDevice();
  await device.createMap("计划");
  device.store.failWhen = ({ kind }) => kind === "write";
  await device.actions.renameDocument("未写入的标题");
  device.page.crash();

  device.store.failWhen = undefined;
  // The title can be written without the engine. The phase must still be an error, or nothing
  // would tell the user that a retry is needed.
  await succeeds(device.actions.save());
  expect(device.model).toMatchObject({ libraryPhase: "error", saveState: "error", busy: false });
});

// Three ways to the engine: a user action, the action runner called directly, and a background
// operation that asks to be stored.
test.each<[string, (device: Device) => Promise<unknown>]>([
  ["an edit", ({ actions }) => actions.createDocument()],
  ["a deletion", ({ core, sampleId }) => core.runAction("deleteRecord", { id: sampleId })],
  ["sync", ({ core }) => core.runBackgroundEngineOperation("create", {}, { persist: true })],
])("a page that reloaded unnoticed does not erase the library through %s", async (_, change) => {
  const device = await startDevice();
  await device.createMap("计划");
  device.page.reload();
  // The new page holds no maps. If its reply were accepted, an almost empty list would be stored
  // in place of the library.
  expect(await change(device)).toMatchObject({ ok: false });
  await device.settle();
  expect(await retried(device)).toMatchObject({ document: { title: "计划" } });
  await device.restart();
  // The exact list shows that neither the creation nor the deletion left a trace.
  expect(titlesOf(device)).toEqual(["计划", "项目梳理"]);
});

test("the retry after a start that could read nothing also brings back the trash", async () => {
  const device = await startDevice();
  await succeeds(device.actions.deleteDocument(device.sampleId));
  device.stop();
  device.store.failWhen = () => true;
  await device.start();

  device.store.failWhen = undefined;
  // Given as an array, the id is taken as one key and not split at dots.
  expect((await retried(device)).localTrash).toHaveProperty([device.sampleId]);
});

describe("a page whose process ended while the application was away", () => {
  /** Its page ends `during` the absence, or is reported to have ended just `after` the return. */
  async function absentDevice(end: "during" | "after") {
    const device = await startDevice();
    await device.createMap("计划");
    const { setForeground } = device.modules.foreground;
    setForeground(false);
    await device.settle();
    if (end === "during") device.page.crash();
    // Handed out separately, so that a test can act while the application is still away.
    async function comeBack() {
      await device.settle();
      setForeground(true);
      // The end is reported right after the return, within the three seconds in which Hydration
      // still counts it as part of the absence.
      if (end === "after") device.page.crash();
    }
    return { device, comeBack };
  }

  async function deviceAfterAbsence(end: "during" | "after") {
    const { device, comeBack } = await absentDevice(end);
    await comeBack();
    return device;
  }

  // The system holds back the news of it until the activity runs again.
  test.each(["during", "after"] as const)(
    "is replaced when reported %s the absence",
    async (end) => {
      const device = await deviceAfterAbsence(end);
      expect(device.model.libraryPhase).toBe("loading");
      await device.settle();
      expect(device.model).toMatchObject({ saveState: "saved", document: { title: "计划" } });
      await succeeds(device.actions.addChild(device.document.rootId));
    },
  );

  test.each(["during", "after"] as const)("takes what was asked of it (%s)", async (end) => {
    const { device, comeBack } = await absentDevice(end);
    // The dead page answers nothing.
    device.page.intercept = ({ id }) => (id.startsWith("0:") ? new Promise(() => {}) : undefined);
    // Started while the application is away and awaited only after the return. It has to wait for
    // the new page and run there.
    const picked = device.actions.addChild(device.document.rootId);
    await comeBack();
    await succeeds(picked);
    // The root and one child: the action was carried out once, not lost and not repeated.
    expect(device.document.nodes).toHaveLength(2);
  });

  test("keeps an edit that was being written, and takes the next", async () => {
    const device = await startDevice();
    await device.createMap("计划");
    const disk = createGate();
    // Holds each write, so the edit is already made in the engine but not yet stored when the page
    // ends.
    device.store.holdWhen = ({ kind }) => (kind === "write" ? disk.opened : undefined);
    const edit = device.actions.addChild(device.document.rootId);
    await device.settle();
    const { setForeground } = device.modules.foreground;
    setForeground(false);
    device.page.crash();
    setForeground(true);
    await device.settle();
    disk.open();
    await succeeds(edit);
    await succeeds(device.actions.addChild(device.document.rootId));
    // The root and two children. The new page was given the edit whose write was still held,
    // otherwise the second one would have built on a map without it.
    expect(device.document.nodes).toHaveLength(3);
  });

  test("is not replaced again and again", async () => {
    const device = await deviceAfterAbsence("during");
    device.page.intercept = () => void device.page.crash();
    await device.settle();
    // Being replaced uses up the return. When the new page ends as well, its end counts as an
    // ordinary failure, so the number stays at 1 and the error is shown.
    expect(device.bridge.engineGeneration).toBe(1);
    expect(device.model).toMatchObject({ libraryPhase: "error", saveState: "error", busy: false });
  });
});

test("a page that ends while it reopens the document does not keep it from the next one", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  device.page.crash();
  // The restore gets through and only the reopening ends the page.
  device.page.intercept = ({ action }) => void (action === "open" && device.page.crash());
  expect(await retried(device)).toMatchObject({ libraryPhase: "error" });

  device.page.intercept = undefined;
  // Only a refusal by the engine marks a document as one that cannot be opened. A page that ended
  // meanwhile does not, so this retry tries the same document again.
  expect(await retried(device)).toMatchObject({ libraryPhase: "ready", document: { id } });
});

test("a document that cannot be reopened fails one retry, and the next opens the library", async () => {
  const device = await startDevice();
  await device.createMap("计划");
  device.page.crash();
  device.page.refuse("open");

  expect(await retried(device)).toMatchObject({
    libraryPhase: "error",
    libraryError: "文档无法重新打开。",
  });
  // The refusal was remembered, so this retry skips the reopening and shows the library without a
  // document.
  expect(await retried(device)).toMatchObject({ libraryPhase: "ready", document: null });
  expect(titlesOf(device)).toContain("计划");
});

test("a commit that ends after a restart does not let edits reach the empty page", async () => {
  const device = await startDevice();
  const id = await device.createMap("计划");
  await device.restart();
  // This commit has nothing to write, but waits for the view state of its map.
  const viewState = createGate();
  // Holds only the read of the view state, which keeps the commit below unfinished while the page
  // is replaced.
  device.store.holdWhen = ({ kind, keys }) =>
    kind === "read" && keys[0]?.includes("/view/") ? viewState.opened : undefined;
  await device.core.runBackgroundEngineOperation("open", { id });
  const saving = device.actions.save();
  await device.settle();

  device.page.crash();
  // With its restore refused the new page stays empty. The old commit then ends at a time when no
  // engine holds the library.
  device.page.refuse("restore");
  await retried(device);
  viewState.open();
  await saving;

  // The commit that has just ended belongs to the old page and must not make the new one count as
  // filled.
  expect(await device.actions.createDocument()).toMatchObject({ ok: false });
  device.page.intercept = undefined;
  await retried(device);
  await succeeds(device.actions.createDocument());
  expect(titlesOf(device)).toEqual(expect.arrayContaining(["计划", "项目梳理"]));
});

test("without the catalogue the library still opens", async () => {
  const device = new Device();
  device.page.refuse("getCatalogMeta");
  await device.start();
  // The catalogue is asked for after the library has been committed, and a refusal just leaves the
  // themes as they were.
  expect(device.model).toMatchObject({ libraryPhase: "ready", mapThemes: [] });
});

describe("after a time-out", () => {
  const TIMED_OUT = { ok: false, message: "文档响应超时，当前输入已保留。请重试。" };

  /** An engine that answers nothing until the gate opens. */
  async function stalledDevice() {
    const device = await startDevice();
    await device.createMap("计划");
    // Faked only after the start, and only these two functions, so the rest of the device runs as
    // usual while time-outs wait for the test.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    const gate = createGate();
    // Only the first page is held. A replacement has ids that begin with "1:" and answers at once.
    device.page.intercept = ({ id }) => (id.startsWith("0:") ? gate.opened : undefined);
    async function after<Result>(ms: number, operation: Promise<Result>) {
      // The request must be under way with its timer set before the clock moves. The second
      // settling lets the effects of the time-out run.
      await device.settle();
      vi.advanceTimersByTime(ms);
      await device.settle();
      return operation;
    }
    return { device, gate, after };
  }

  test("a retry that times out too replaces the engine, and the first time-out does not", async () => {
    const { device, after } = await stalledDevice();
    expect(await after(15_000, device.actions.retry())).toEqual(TIMED_OUT);
    expect(device.bridge.engineGeneration).toBe(0);

    // This retry meets a time-out as well, but it reports success, because it goes on to restart
    // the engine.
    await succeeds(after(15_000, device.actions.retry()));
    await device.settle();
    expect(device.bridge.engineGeneration).toBe(1);
    expect(device.model).toMatchObject({ saveState: "saved", document: { title: "计划" } });
  });

  test("a map that was not opened leaves nothing unsaved, and further silence ends the engine", async () => {
    const { device, after } = await stalledDevice();
    const open = () => device.actions.openDocument(device.sampleId);
    expect(await after(15_000, open())).toEqual(TIMED_OUT);
    // Opening a map changes nothing, so its time-out must not be shown as an edit that is still to
    // be saved.
    expect(device.model).toMatchObject({ libraryPhase: "ready", saveState: "saved", busy: false });
    expect(await after(30_000, open())).toEqual(TIMED_OUT);
    expect(device.model).toMatchObject({ libraryPhase: "error", saveState: "error" });
  });

  test("a refusal does not pass an edit off as saved that came too late", async () => {
    const { device, gate, after } = await stalledDevice();
    expect(await after(15_000, device.actions.renameDocument("年度计划"))).toEqual(TIMED_OUT);
    gate.open();
    // The root cannot be moved up, so the engine answers with a refusal. That it answers again
    // does not mean that the late title has been stored.
    expect(await device.actions.moveNodeUp(device.document.rootId)).toMatchObject({ ok: false });
    expect(device.model.saveState).toBe("error");
    await succeeds(device.actions.retry());
    expect(device.model).toMatchObject({ saveState: "saved", document: { title: "年度计划" } });
  });

  test("a slow engine is kept, and its late import is saved with its images", async () => {
    const { device, gate, after } = await stalledDevice();
    const file = Buffer.from(XMIND_JSON).toString("base64");
    const importing = device.actions.importFromNativeBytes("计划.xmind", file);
    expect(await after(15_000, importing)).toEqual(TIMED_OUT);

    const retrying = device.actions.retry();
    // One second short of the limit of 15 seconds, so the gate opens while the retry is still
    // waiting and the engine is kept.
    await after(14_000, Promise.resolve());
    gate.open();
    await succeeds(retrying);
    await device.settle();
    expect(device.bridge.engineGeneration).toBe(0);
    expect(Object.keys(device.model.assetDataUris ?? {})).toHaveLength(1);
  });

  test("an edit that was carried out after all outlives the restore of a backup", async () => {
    const other = await startDevice();
    await other.createMap("旅行");
    const { text } = await backUp(other);

    const { device, gate, after } = await stalledDevice();
    const { rootId } = device.document;
    expect(await after(15_000, device.actions.setNodeTitle(rootId, "新计划"))).toEqual(TIMED_OUT);
    gate.open();
    await device.settle();
    await succeeds(restore(device, text));
    // The late edit was known only to the engine when the restore began. The root with its old id
    // and new title shows that it was not overwritten by older records.
    expect(device.topic("新计划").id).toBe(rootId);
  });

  test("an import that was too slow gets more time at its next try", async () => {
    const { device, after } = await stalledDevice();
    const startImport = () => device.actions.importFromText("# 大", "大.md");
    await after(15_000, startImport());
    // The second time-out in a row replaces the engine, so the next import goes to a new page,
    // which the gate below holds again.
    await after(15_000, device.actions.retry());
    await device.settle();

    const slow = createGate();
    device.page.intercept = () => slow.opened;
    const importing = startImport();
    // 29 seconds are well past the 15 that ended the first try, yet the import still succeeds.
    await after(29_000, Promise.resolve());
    slow.open();
    await succeeds(importing);
  });

  test("an engine that is within the time of a long task is not replaced", async () => {
    const { device, after } = await stalledDevice();
    // This request may take 60 seconds, while the two retries below wait only 30 in all. Its own
    // failure is ignored.
    device.core.requestEngine("listCatalogAssetIds", {}, 60_000).catch(() => undefined);
    for (const _ of [1, 2]) expect(await after(15_000, device.actions.retry())).toEqual(TIMED_OUT);
    expect(device.bridge.engineGeneration).toBe(0);
  });
});
