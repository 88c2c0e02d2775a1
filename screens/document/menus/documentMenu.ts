/*
 * Builds the menu of the whole document from three tables of rows, for view, structure and file.
 * The rows are made from the editor's current state, then entriesOf drops those whose condition is
 * false and wraps each press, and sectionsOf sorts them under their titles. Pressing a row closes
 * the menu first unless the row keeps it.
 */
import { sheetsOf, UNTITLED_DOCUMENT } from "@velmora/format";
import { needsSignIn } from "@velmora/model";
import { openFind } from "../commands/find";
import { perform } from "../commands/operations";
import { openAiBranch, openOverlay } from "../commands/overlays";
import { openTitleSheet } from "../commands/sheet";
import { openStagePresenter } from "../commands/stage";
import type { Editor } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { saveStatusText, syncStatusOf } from "../state/status";
import { type ActionMenu, entriesOf, type Row, sectionsOf } from "./menu";

/**
 * Sections are shown in the order fixed by sectionsOf, not in the order of these keys.
 */
const SECTION_TITLES = { view: "视图与外观", structure: "结构与演说", file: "分享、导出与文件" };

/**
 * These rows have no condition, so they are there for readers too. The theme's hint is left out
 * when the document's theme is not among the known ones.
 */
function viewRows(editor: Editor): Row[] {
  const { document, model } = editor.now;
  return [
    {
      id: "jor-doc-find",
      label: "页内查找节点",
      icon: "search",
      section: "view",
      onPress: () => openFind(editor),
    },
    {
      id: "jor-doc-sheets",
      label: "图页与布局方向",
      icon: "sheets",
      section: "view",
      hint: `${sheetsOf(document).length} 页`,
      onPress: () => openOverlay(editor, { kind: "sheets" }),
    },
    {
      id: "jor-doc-theme",
      label: "图面样式",
      icon: "palette",
      section: "view",
      hint: model.mapThemes.find(({ id }) => id === document.theme?.id)?.name,
      onPress: () => openOverlay(editor, { kind: "theme" }),
    },
  ];
}

/**
 * Presenting is open to readers; the other rows need the right to edit. Undoing the last AI change
 * also needs the model to report that there is one.
 */
function structureRows(editor: Editor): Row[] {
  const { model, readonly } = editor.now;
  return [
    {
      id: "jor-doc-stage",
      label: "进入舞台演示",
      icon: "stage",
      section: "structure",
      onPress: () => openStagePresenter(editor),
    },
    {
      id: "jor-doc-ai-stage",
      label: "AI 生成演说路线",
      icon: "ai",
      section: "structure",
      when: !readonly,
      onPress: () => openOverlay(editor, { kind: "ai-presentation" }),
    },
    {
      id: "jor-doc-ai",
      label: "AI 分支助手",
      icon: "ai",
      section: "structure",
      when: !readonly,
      onPress: () => openAiBranch(editor),
    },
    {
      id: "jor-doc-revert-ai",
      label: "撤销上次 AI 应用",
      icon: "reset",
      section: "structure",
      when: !readonly && Boolean(model.canRevertLastAi),
      onPress: () => perform(editor, (actions) => actions.revertLastAiApply()),
    },
    {
      id: "jor-doc-harvest",
      label: "收成思考方法",
      icon: "method",
      section: "structure",
      when: !readonly,
      onPress: () => openOverlay(editor, { kind: "harvest" }),
    },
  ];
}

/**
 * The order of the checks matters: no account comes before an expired sign-in, and both before the
 * sync status. With an error while offline, the label offers a retry and the hint says that it
 * waits for the network.
 */
function cloudWording(now: EditorSnapshot): { label: string; hint?: string } {
  const { model } = now;
  if (!model.cloudAccount) return { label: "登录云端账户", hint: "开启自动同步" };
  if (needsSignIn(model)) return { label: "重新登录云端账户", hint: "登录已失效" };
  const status = syncStatusOf(now);
  if (status === "synced") return { label: "核对云端同步", hint: "已自动同步" };
  return {
    label: status === "error" ? "重试云端同步" : "立即同步到云端",
    hint: model.cloudOnline ? model.cloudAccount.email.split("@")[0] : "等待联网",
  };
}

/**
 * The condition matches the first two cases of the wording above and must stay so, or a row that
 * promises a sync would open the account dialog.
 */
function syncOrSignIn(editor: Editor): void {
  const { model, document } = editor.now;
  // Nobody waits for the sync here.
  if (!model.cloudAccount || needsSignIn(model)) editor.set({ overlay: { kind: "account" } });
  else void perform(editor, (actions) => actions.syncDocumentToCloud(document.id));
}

/**
 * Renaming keeps the menu because the title sheet takes its place. It is disabled while a
 * recovered draft is waiting, so that the draft is dealt with first.
 */
function fileRows(editor: Editor): Row[] {
  const { now } = editor;
  return [
    {
      id: "jor-rename",
      label: "重命名文档",
      icon: "edit",
      section: "file",
      disabled: now.readonly || now.recovery !== null,
      keepsMenu: true,
      onPress: () => openTitleSheet(editor),
    },
    {
      id: "jor-doc-export",
      label: "分享与协作",
      icon: "share",
      section: "file",
      onPress: () => openOverlay(editor, { kind: "export" }),
    },
    {
      id: "jor-doc-cloud",
      ...cloudWording(now),
      icon: needsSignIn(now.model) ? "warning" : "cloud",
      section: "file",
      onPress: () => syncOrSignIn(editor),
    },
  ];
}

/**
 * An untitled document gets the standard name as its heading. The strip stays empty, as it holds
 * chips for a topic.
 */
export function documentMenu(editor: Editor): ActionMenu {
  const rows = [...viewRows(editor), ...structureRows(editor), ...fileRows(editor)];
  return {
    heading: editor.now.document.title || UNTITLED_DOCUMENT,
    subheading: saveStatusText(editor.now),
    sections: sectionsOf(entriesOf(editor, rows), SECTION_TITLES),
    strip: [],
  };
}
