/*
 * Runs view cells and draft journals against a test key-value store under fake timers, to check
 * when a value is written, what a failed or damaged record leads to, and which error stays
 * published. The tests make the store fail or pause, then compare the stored record with the
 * cell's snapshot. A second cell for the same id plays a restart.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setForeground } from "@/tests/support/platform/foreground";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import {
  applyDocumentCollapsedDelta,
  getOrCreateViewCell,
  primeNewDocumentLocalState,
  warmDocumentLocalState,
} from "./documentCells";
import { createEditorDraftJournal, type EditorDraft } from "./draftJournal";
import { createDocumentViewState } from "./viewState";

/**
 * Mirrors the key of a cell without an owner. The cell passes the id through JSON.stringify, so
 * this fits only ids that need no escaping.
 */
const keyOf = (kind: string, id = "doc") => `@velmora/native-renderer-jor/${kind}/v1/"${id}"`;
const storedValue = (kind: string, id?: string) =>
  JSON.parse(store.entries.get(keyOf(kind, id)) ?? "{}").value;
const typed = (title: string): EditorDraft => ({ kind: "title", title, initial: "" });
const pose = (x: number) => ({ scale: 1, x, y: 0 });

beforeEach(() => {
  store.reset();
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

test("silent typing redraws nothing, is stored once after a pause, and survives a restart", async () => {
  const journal = createEditorDraftJournal("doc");
  await journal.start();
  const listener = vi.fn();
  journal.subscribe(listener);
  // Each write restarts the 180 ms timer, so nothing is stored 179 ms after the third one. The
  // next millisecond completes the pause and stores the last title alone.
  for (const title of ["一", "一二", "一二三"]) {
    journal.write(typed(title), { silent: true });
    await vi.advanceTimersByTimeAsync(179);
  }
  expect(store.writtenKeys()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(store.writtenKeys()).toEqual([keyOf("draft")]);
  expect(listener).not.toHaveBeenCalled();

  const restarted = createEditorDraftJournal("doc");
  await restarted.start();
  expect(restarted.getSnapshot()).toEqual({ ready: true, value: typed("一二三") });
});

test("a write during a save is stored after it, even when that save fails", async () => {
  const journal = createEditorDraftJournal("doc");
  let second: Promise<void> | undefined;
  store.failWhen = ({ kind }) => kind === "write" && store.writtenKeys().length === 1;
  // Writes and flushes again from inside the first save. The second flush waits for that save,
  // ignores its failure because writeCount has moved from 1 to 2, and saves the newer value.
  // Checking second stops this from repeating.
  store.holdWhen = ({ kind }) => {
    if (kind !== "write" || second) return undefined;
    journal.write(typed("新"));
    second = journal.flush();
    return Promise.resolve();
  };
  journal.write(typed("旧"));
  await expect(journal.flush()).rejects.toThrow("未提交输入尚未暂存");
  await second;
  expect(storedValue("draft")).toEqual(typed("新"));
  expect(journal.getSnapshot().error).toBeUndefined();
});

test("changes made while the store cannot be read are later laid over the stored view", async () => {
  const earlier = createDocumentViewState("doc");
  earlier.update({ collapsedIds: ["a", "a"], selectedId: "a" });
  earlier.updateViewport(pose(1), "s1");
  await earlier.flush();

  const cell = createDocumentViewState("doc");
  store.failWhen = ({ kind }) => kind === "read";
  // The explicit undefined is kept among the patches, so the merge clears the stored selection "a"
  // instead of bringing it back.
  cell.update({ view: "outline", selectedId: undefined });
  cell.updateViewport(pose(2), "s2");
  // The flush reads twice, the second time forced, and throws before any save, so the stored
  // record stays as it was.
  await expect(cell.flush()).rejects.toThrow("暂时无法恢复阅读位置");
  expect(storedValue("view").view).toBe("map");

  store.failWhen = undefined;
  // The forced read now succeeds. Patches win field by field, but sheetViewports is merged per
  // sheet, which keeps s1 beside s2.
  await cell.flush();
  expect(storedValue("view")).toEqual({
    view: "outline",
    collapsedIds: ["a"],
    viewport: pose(2),
    sheetViewports: { s1: pose(1), s2: pose(2) },
  });
});

test("a damaged view record is replaced; a damaged draft only by clearing it", async () => {
  const foreign = {
    version: 1,
    documentId: "other",
    kind: "view",
    value: { view: "map", collapsedIds: [] },
  };
  store.entries.set(keyOf("view"), JSON.stringify(foreign)).set(keyOf("draft"), "{");
  const view = createDocumentViewState("doc");
  await view.start();
  expect(view.getSnapshot().error).toContain("上次阅读位置的记录无法恢复");
  view.update({ view: "outline" });
  await view.flush();
  expect(storedValue("view").view).toBe("outline");

  const journal = createEditorDraftJournal("doc");
  journal.write(typed("字"));
  // Typed text may not replace the damaged record, so serialize throws before setItem is called. A
  // null draft may, and its save also drops the error.
  await expect(journal.flush()).rejects.toThrow("原记录已保留");
  expect(store.entries.get(keyOf("draft"))).toBe("{");
  journal.write(null);
  await journal.flush();
  expect(storedValue("draft")).toBeNull();
  expect(journal.getSnapshot()).toEqual({ ready: true, value: null });
});

// The length is checked before duplicates are removed, so 2001 times "a" is refused although it
// would shrink to one id.
test.each([
  ["too many collapsed topics", { collapsedIds: Array(2001).fill("a") }],
  ["a scale out of range", { viewport: { ...pose(0), scale: 4.01 } }],
  ["an offset that is no number", { viewport: pose(Number.NaN) }],
  ["an empty id", { selectedId: "" }],
])("a view with %s is refused, which is told until another is stored", async (_, patch) => {
  const cell = createDocumentViewState("doc");
  await cell.start();
  cell.update({ view: "outline" });
  expect(cell.update(patch)).toBe(false);
  // This stores the outline accepted earlier, yet the error stays, because only an accepted write
  // resets isRefused.
  await cell.flush();
  expect(cell.getSnapshot()).toMatchObject({
    value: { view: "outline", collapsedIds: [] },
    error: "阅读位置无法记录，当前文档未改变。",
  });
  cell.update({ view: "map" });
  await cell.flush();
  expect(cell.getSnapshot().error).toBeUndefined();
});

test("a new document is ready without the store, which sees only what is collapsed", async () => {
  primeNewDocumentLocalState("plain", "root");
  await warmDocumentLocalState("plain");
  await warmDocumentLocalState("x".repeat(257));
  expect(getOrCreateViewCell("plain").getSnapshot()).toMatchObject({
    ready: true,
    value: { selectedId: "root" },
  });
  expect(store.operations).toEqual([]);

  primeNewDocumentLocalState("photo", "root", [" a ", "b", ""]);
  // Advancing by 0 settles pending promises without reaching the 180 ms pause, so this record
  // cannot have waited for it.
  await vi.advanceTimersByTimeAsync(0);
  expect(storedValue("view", "photo")).toEqual({
    view: "map",
    collapsedIds: ["a", "b"],
    selectedId: "root",
  });
  await applyDocumentCollapsedDelta("photo", [" c ", "b"], ["a"]);
  expect(storedValue("view", "photo").collapsedIds).toEqual(["b", "c"]);
});

test("a held cell is stored without the pause when the application or the screen goes", async () => {
  const journal = createEditorDraftJournal("doc");
  const release = journal.hold();
  await vi.advanceTimersByTimeAsync(0);
  expect(journal.getSnapshot().ready).toBe(true);

  // Release comes last because it also ends the foreground subscription that the first case needs.
  for (const [title, leave] of [
    ["切到后台", () => setForeground(false)],
    ["关闭页面", release],
  ] as const) {
    journal.write(typed(title), { silent: true });
    leave();
    await vi.advanceTimersByTimeAsync(0);
    expect(storedValue("draft")).toEqual(typed(title));
  }
});
