/*
 * Runs the library's store against an application started for each case, and replaces single
 * actions only where a test has to time or force an answer. Model changes reach the store through
 * `follow`, as they must for new maps to join collections and for lost filters to reset. The entry
 * menu is checked separately, against a prepared model with an account.
 */
import type { ActionResult, AppActions, ContentSearchResult, LibraryEntry } from "@velmora/model";
import { effectiveDocumentCollectionId } from "@velmora/storage";
import { afterEach, describe, expect, test, vi } from "vitest";
import { startDevice, succeeds } from "@/tests/support/device";
import { ACCOUNT, readyModel } from "@/tests/support/libraryFixtures";
import { buildEntryMenu } from "./entryMenu";
import { LibraryStore } from "./LibraryStore";

// Restored after each test, even a failed one, because the polling in the last test needs real
// time to pass.
afterEach(() => vi.useRealTimers());

/** The screen's store over a running application, with some operations added or replaced. */
async function openLibrary(overrides: Partial<AppActions> = {}) {
  const device = await startDevice();
  // A fresh object that the store reads at call time, so a test can still replace an action on it
  // later.
  const actions = { ...device.actions, ...overrides };
  const store = new LibraryStore({ model: device.model, actions }, () => undefined);
  device.core.on("modelChanged", () => store.follow({ model: device.model, actions }));
  return { device, store, actions };
}

test("one operation runs at a time, and its failure stays until the next one starts", async () => {
  const { device, store } = await openLibrary();
  // Neither call is awaited before the other starts. The first marks the operation as running
  // synchronously, so the second is refused at once and the list ends with two maps, not three.
  const doubleTap = [store.handleCreateNewDocument(), store.handleCreateNewDocument()];
  expect(await Promise.all(doubleTap)).toEqual([true, false]);
  expect(device.model.entries).toHaveLength(2);

  // The rejection does not escape from `run`; it comes back as false, with its message on the
  // alert line.
  expect(await store.run(() => Promise.reject(new Error("坏了")))).toBe(false);
  expect(store.get()).toMatchObject({ screenError: "坏了", operationRunning: false });
  await store.openExample();
  expect(store.get().screenError).toBe("");

  // A success marked `incomplete` puts its message in the warning. The next run clears that, and
  // its own plain message is not shown.
  await store.run(async () => ({ ok: true, message: "少了图片", incomplete: true }));
  expect(store.get().screenWarning).toBe("少了图片");
  await store.run(async () => ({ ok: true, message: "完成" }));
  expect(store.get().screenWarning).toBe("");
});

test("a map on its way to the trash holds up nothing else, and a late refusal is told", async () => {
  // One open promise answers both removals, so the checks before `resolve` see the two still in
  // flight.
  const answer = Promise.withResolvers<ActionResult>();
  const { device, store } = await openLibrary({
    deleteDocument: () => answer.promise,
    trashCloudDocument: () => answer.promise,
  });
  const moves = [
    store.moveToTrash({ id: "jor-doc-seed", title: "" }),
    store.moveToTrash({ id: "cloud", title: "", syncStatus: "cloud-only" }),
  ];
  // Two moves but a count of 1, since only the cloud-only entry is counted.
  expect(store.get()).toMatchObject({ operationRunning: false, leavingCloud: 1 });
  expect(await store.handleCreateNewDocument()).toBe(true);
  expect(device.model.entries).toHaveLength(2);

  answer.resolve({ ok: false, message: "没有权限" });
  // Both moves must finish before the count is read. The one from the device subtracts 0, the
  // cloud one 1.
  await Promise.all(moves);
  expect(store.get()).toMatchObject({ leavingCloud: 0, screenError: "没有权限" });
});

test("a new map joins the collection on show, but a failed one leaves no trace", async () => {
  const { device, store, actions } = await openLibrary();
  const { collectionId } = await succeeds(actions.createCollection("读书"));
  // The store assigns the collection without waiting for it, so the device has to settle before
  // the shelf is read.
  const collectionOfOpenMap = async () => {
    await device.settle();
    return effectiveDocumentCollectionId(device.model.libraryShelf, device.document.id);
  };
  store.selectCollectionFilter(collectionId);
  // The refused second tap never reaches the code that notes or drops the pending collection, so
  // it cannot spoil the first.
  await Promise.all([store.handleCreateNewDocument(), store.handleCreateNewDocument()]);
  expect(await collectionOfOpenMap()).toBe(collectionId);

  // A failed creation must forget the pending collection. Otherwise opening the sample, which also
  // changes the open document's id, would file the sample under it.
  actions.createDocument = async () => ({ ok: false, message: "已满" });
  await store.handleCreateNewDocument();
  await store.openDocument(device.sampleId);
  expect(await collectionOfOpenMap()).toBeNull();

  // The store hears of this only through the model: `follow` no longer finds the collection and
  // falls back to "all".
  await actions.dissolveCollection(collectionId);
  expect(store.get().collectionFilter).toBe("all");
});

test("the forms of the entry sheet keep their text on failure and close on success", async () => {
  const { device, store, actions } = await openLibrary();
  await actions.createCollection("Work");
  const entry = { id: device.sampleId, title: "项目梳理" };
  store.set({ entrySheet: { kind: "collection", entry, newCollectionName: "" } });
  // The blank name is refused before any collection is created. "work" collides with the existing
  // "Work", so case makes no difference. Both times the typed text stays exactly as it was.
  for (const [newCollectionName, error] of [
    [" \t", "分组名称不能为空（最多 60 个字符）"],
    ["work", "已存在同名分组"],
  ] as const) {
    store.setEntrySheetText(newCollectionName);
    await store.createCollectionAndMove();
    expect(store.get().entrySheet).toMatchObject({ newCollectionName, error });
  }

  store.set({ entrySheet: { kind: "rename", entry, title: "新名字" } });
  // A failure to obtain the field's final text counts as a failed submission, so nothing is
  // renamed and the form stays open.
  await store.submitLibraryRename(() => Promise.reject(new Error("输入尚未确认")));
  expect(store.get().entrySheet).toMatchObject({ title: "新名字", error: "输入尚未确认" });
  // A title of spaces trims to nothing and is replaced by the untitled name, which is a success
  // and closes the sheet.
  await store.submitLibraryRename(async () => "  ");
  expect(store.get().entrySheet).toBeNull();
  expect(device.model.entries[0]?.title).toBe("未命名文档");
});

test("the content search waits for a pause, drops stale answers and can be retried", async () => {
  // Keeps the open answer for each query, so that the test can settle them in any order.
  const asked = new Map<string, PromiseWithResolvers<ContentSearchResult>>();
  const { store } = await openLibrary({
    searchLibraryContent(query) {
      const answer = Promise.withResolvers<ContentSearchResult>();
      asked.set(query, answer);
      return answer.promise;
    },
  });
  vi.useFakeTimers();
  // "P" is replaced after 139 ms, one short of the pause needed, and is never asked. "Pl " waits
  // the full 140 ms and is asked without its trailing space.
  for (const [text, pause] of [
    ["P", 139],
    ["Pl ", 140],
    ["Plan", 140],
  ] as const) {
    store.setSearchQuery(text);
    await vi.advanceTimersByTimeAsync(pause);
  }
  expect([...asked.keys()]).toEqual(["Pl", "Plan"]);

  // The newer query fails first and the older one answers afterwards. Neither its `truncated` nor
  // its success may overwrite the newer error.
  asked.get("Plan")?.reject(new Error("超时"));
  asked.get("Pl")?.resolve({ hits: [], truncated: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(store.get()).toMatchObject({ contentSearchError: "超时", contentTruncated: false });

  // The error goes and the searching mark comes at once, but the question itself waits another 140
  // ms. By then the map holds a new promise for "Plan", the one resolved below.
  store.retryContentSearch();
  expect(store.get()).toMatchObject({ contentSearchError: "", contentSearching: true });
  await vi.advanceTimersByTimeAsync(140);
  asked.get("Plan")?.resolve({ hits: [], truncated: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(store.get()).toMatchObject({ contentSearching: false, contentTruncated: true });
});

describe("the entry menu", () => {
  const refused = async () => ({ ok: false, message: "" }) as const;

  async function menuOf(state: Partial<LibraryEntry>, cloudHeldIds: string[] = []) {
    const { store, actions } = await openLibrary({ exportDocument: refused });
    const model = readyModel({ cloudAccount: ACCOUNT, cloudHeldIds });
    return buildEntryMenu({ entry: { id: "map", title: "", ...state }, model, actions, store });
  }

  // Each row gives only the actions that follow the three common ones. A viewer gets no rename,
  // share or delete, and `remove-local` appears only for synced maps.
  test.each<[Partial<LibraryEntry>, string]>([
    [{ syncStatus: "cloud-only", cloudRole: "viewer" }, ""],
    [{ syncStatus: "cloud-only" }, "delete"],
    [{ syncStatus: "synced", cloudRole: "viewer" }, "duplicate export remove-local"],
    [{ syncStatus: "error" }, "rename duplicate export share sync local-only delete"],
    // Its changes are nowhere else, so the copy cannot be removed.
    [
      { syncStatus: "pending", cloudRole: "editor" },
      "rename duplicate export share local-only delete",
    ],
    [
      { syncStatus: "synced", cloudRole: "editor" },
      "rename duplicate export share local-only remove-local delete",
    ],
  ])("of %o", async (state, expected) => {
    const rows = (await menuOf(state)).map(({ id }) => id.replace("jor-library-sheet-", ""));
    expect(rows.join(" ")).toBe(`open pin collection ${expected}`.trim());
  });

  // The same row changes its meaning: it turns syncing on for a local-only map, makes a local copy
  // when the cloud holds the map, and otherwise pauses the upload.
  test.each([
    ["local-only", ["map"], "开启云端自动同步"],
    ["pending", ["map"], "创建仅本机副本（原云端保留）"],
    ["error", ["map"], "创建仅本机副本（原云端保留）"],
    ["syncing", [], "设为仅本机（暂停自动上传）"],
  ] as const)(
    "says what local-only does when %s and the cloud holds %j",
    async (syncStatus, held, label) => {
      const rows = await menuOf({ syncStatus }, [...held]);
      expect(rows.find(({ id }) => id.endsWith("local-only"))?.label).toBe(label);
    },
  );
});

test("hits in a trashed map do not use up the search, also when it is trashed meanwhile", async () => {
  const { store, device } = await openLibrary();
  const listed = await device.createMap("在库", ["火星"]);
  // These 61 matches are enough to have the results cut short, which is what the first poll waits
  // for.
  const trashed = await device.createMap(
    "已删",
    Array.from({ length: 61 }, () => "火星"),
  );
  store.setSearchQuery("火星");
  await expect.poll(() => store.get().contentTruncated, { timeout: 30_000 }).toBe(true);

  // Since a query is present, the new list of ids repeats the search by itself. Only the single
  // hit in the listed map is left, so nothing is cut off any more.
  store.passOverInSearch([trashed]);
  await expect.poll(() => store.get().contentTruncated, { timeout: 30_000 }).toBe(false);
  expect(store.get().contentHits).toMatchObject([{ documentId: listed }]);
});
