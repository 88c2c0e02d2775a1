/*
 * Builds the rows of a library entry's menu, and the note that explains a shortened one. The
 * groups of rows depend on whether the entry is on the device, whether there is a cloud account
 * and whether the role is viewer. A condition that fails leaves `false` or `undefined` in a list,
 * and the last step of `buildEntryMenu` drops these. Pressing a row hands work to the store or
 * sets the state of its next sheet.
 */
import type { AppActions, AppModel, LibraryEntry, Outcome } from "@velmora/model";
import { findDocumentCollection, isDocumentPinned } from "@velmora/storage";
import type { ActionRowItem } from "@velmora/ui";
import type { ExportTarget, LibraryStore } from "./LibraryStore";
import { isCloudOnly, resolveDisplayTitle } from "./listModel";

interface MenuSources {
  entry: LibraryEntry;
  model: Pick<AppModel, "libraryShelf" | "cloudAccount" | "cloudHeldIds">;
  actions: AppActions;
  store: LibraryStore;
}

/** Anything else stands for a row that is not offered. */
type Row = ActionRowItem | false | undefined;

function row(
  key: string,
  label: string,
  icon: ActionRowItem["icon"],
  onPress: () => void,
): ActionRowItem {
  return { id: `jor-library-sheet-${key}`, label, icon, onPress };
}

/**
 * Returns a handler instead of running anything, so building the menu has no effects. The
 * operation receives the entry's id only once the row is pressed.
 */
function running({ store, entry }: MenuSources, operation: (documentId: string) => Outcome) {
  return () => void store.closeEntrySheetAndRun(() => operation(entry.id));
}

/**
 * An entry without a role counts as writable, and so does an editor's.
 */
const isViewer = ({ cloudRole }: LibraryEntry) => cloudRole === "viewer";

/** Explains why the menu is shorter than usual. */
export function resolveMenuNote(entry: LibraryEntry): string {
  if (isCloudOnly(entry)) {
    return isViewer(entry)
      ? "此脑图为共享只读且尚未下载。下载打开后可复制为自己的副本或导出文件。"
      : "此脑图尚未下载到本机。下载打开后可重命名、复制副本或导出文件。";
  }
  return isViewer(entry)
    ? "当前权限为「共享 · 只读」，不可修改标题或移入回收站；可复制为自己的副本或移除本机缓存。"
    : "";
}

/**
 * The viewer role plays no part in these rows. A cloud-only entry changes just the label and icon
 * of the first one.
 */
function shelfRows(sources: MenuSources): Row[] {
  const { entry, model, actions, store } = sources;
  const collection = findDocumentCollection(model.libraryShelf, entry.id);
  // Closes the sheet itself, because this handler does not go through `running`.
  const open = () => {
    store.closeEntrySheet();
    void store.openUnifiedEntry(entry);
  };
  const togglePin = running(sources, actions.toggleDocumentPin);
  return [
    isCloudOnly(entry)
      ? row("open", "下载并打开脑图", "download", open)
      : row("open", "打开脑图", "map", open),
    isDocumentPinned(model.libraryShelf, entry.id)
      ? row("pin", "取消置顶", "pin-off", togglePin)
      : row("pin", "置顶脑图", "pin", togglePin),
    row(
      "collection",
      collection ? `移至分组（当前：${collection.name}）…` : "移至分组…",
      "folder",
      () => store.set({ entrySheet: { kind: "collection", entry, newCollectionName: "" } }),
    ),
  ];
}

function contentRows(sources: MenuSources): Row[] {
  const { entry, actions, store } = sources;
  // A viewer keeps two of the four rows: the copy, under another label, and the export.
  const writable = !isViewer(entry);
  const exporting = (initialMode: ExportTarget["initialMode"]) => () =>
    store.set({ entrySheet: null, exportTarget: { entry, initialMode } });
  return [
    writable &&
      row("rename", "重命名脑图", "edit", () =>
        store.set({ entrySheet: { kind: "rename", entry, title: resolveDisplayTitle(entry) } }),
      ),
    row(
      "duplicate",
      writable ? "复制脑图副本" : "复制为我的可编辑副本",
      "copy",
      running(sources, actions.duplicateDocument),
    ),
    row("export", "导出文件备份", "archive", exporting("export")),
    writable && row("share", "公开只读分享", "share", exporting("share")),
  ];
}

/**
 * Offers the way out of the present state: back to syncing for a `local-only` entry, to this
 * device alone for any other. If `cloudHeldIds` is missing, the label about pausing is used.
 */
function localOnlyRow(sources: MenuSources): Row {
  const { entry, model } = sources;
  const { setDocumentLocalOnly } = sources.actions;
  const setTo = (localOnly: boolean) =>
    running(sources, (id) => setDocumentLocalOnly(id, localOnly));
  if (entry.syncStatus === "local-only") {
    return row("local-only", "开启云端自动同步", "cloud-upload", setTo(false));
  }
  // The operation copies a map that the cloud holds, whatever its status, and pauses any other.
  const label = model.cloudHeldIds?.includes(entry.id)
    ? "创建仅本机副本（原云端保留）"
    : "设为仅本机（暂停自动上传）";
  return row("local-only", label, "local-device", setTo(true));
}

/**
 * A viewer gets the removal alone. A writer whose entry has status `error` gets the retry and the
 * local-only row but no removal; with `synced` it is the local-only row and the removal.
 */
function cloudRows(sources: MenuSources): Row[] {
  const { entry } = sources;
  const { syncDocumentToCloud, removeLocalCloudCopy } = sources.actions;
  const writable = !isViewer(entry);
  // Any other copy may hold changes that exist nowhere else.
  const expendable = !writable || entry.syncStatus === "synced";
  return [
    writable &&
      entry.syncStatus === "error" &&
      row("sync", "重试云端同步", "cloud", running(sources, syncDocumentToCloud)),
    writable && localOnlyRow(sources),
    expendable && {
      ...row(
        "remove-local",
        "移除本机下载副本（云端保留）",
        "cloud-off",
        running(sources, removeLocalCloudCopy),
      ),
      destructive: true,
    },
  ];
}

function deleteRow(sources: MenuSources): Row {
  const { entry, store } = sources;
  if (isViewer(entry)) return undefined;
  const trash = () => void store.moveToTrash(entry);
  return { ...row("delete", "移入回收站", "delete", trash), danger: true };
}

/** The operations that the entry's state allows. */
export function buildEntryMenu(sources: MenuSources): ActionRowItem[] {
  // An owner's cloud-only entry ends up with four rows: open, pin, collection and delete. A
  // viewer's has the first three.
  const downloaded = !isCloudOnly(sources.entry);
  return [
    ...shelfRows(sources),
    ...(downloaded ? contentRows(sources) : []),
    ...(downloaded && sources.model.cloudAccount ? cloudRows(sources) : []),
    deleteRow(sources),
  ].flatMap((item) => item || []);
}
