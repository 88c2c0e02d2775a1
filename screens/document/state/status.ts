// What the chrome, the menus and the shortcuts all ask about the editor.

import type { DocumentNode } from "@velmora/format";
import { type DocumentSyncStatus, needsSignIn } from "@velmora/model";
import { draftOfEdit, hasChanges, isForm } from "./editorState";
import type { EditorSnapshot } from "./snapshot";

export function canHaveSibling(now: EditorSnapshot, node: DocumentNode | undefined): boolean {
  return Boolean(node?.parentId) && node?.id !== now.focusRootId;
}

export function syncStatusOf({ model, document }: EditorSnapshot): DocumentSyncStatus | undefined {
  if (model.cloudSyncState === "syncing" && model.cloudSyncDocumentId === document.id) {
    return "syncing";
  }
  return model.entries.find(({ id }) => id === document.id)?.syncStatus;
}

export function saveStatusText(now: EditorSnapshot): string {
  const { model } = now;
  if (now.takenAway) return "已不在本机";
  if (model.saveState === "error") return "未能保存到本机";
  if (model.saveState === "saving") return "正在保存";
  if (draftOfEdit(now.editing) || hasChanges(now.sheet) || now.recovery) return "有修改待提交";

  switch (model.cloudAccount ? syncStatusOf(now) : undefined) {
    case undefined:
    case "local-only":
      return "已保存到本机";
    case "synced":
      return "已同步";
    case "syncing":
      return "已保存到本机，等待同步";
    case "pending":
      return model.cloudOnline ? "已保存到本机，等待同步" : "已保存到本机，联网后同步";
    default:
      return needsSignIn(model) ? "已保存到本机，需要重新登录" : "已保存到本机，同步失败";
  }
}

/** The error banner's text; empty while there is none, or while a sheet shows the notice. */
export function errorBannerText(now: EditorSnapshot): string {
  const { sheet, notice, model, cellError } = now;
  if (now.takenAway) {
    return model.cloudAccount
      ? "这份脑图已在别处删除，或不再与你共享。"
      : "这份脑图已随退出登录从本机移除。";
  }
  const saveFailed = model.saveState === "error";
  if (sheet || !(notice || saveFailed || cellError)) return "";
  return notice || model.saveError || cellError || "保存未完成，当前输入仍保留。";
}

/** Whether anything is unsaved. A refusal alone leaves nothing to save. */
export function canRetrySave({ model, cellError, takenAway }: EditorSnapshot): boolean {
  return !takenAway && (model.saveState === "error" || cellError !== undefined);
}

/** Whether the field out of sight needs the focus more than the open title's own. */
export function isComposedElsewhere({ heldKeys, typeAhead }: EditorSnapshot): boolean {
  if (!typeAhead) return false;
  return typeAhead.phase === "coming" || typeAhead.composing || heldKeys.length > 0;
}

/** There is no engine, or its successor could not open this document again. */
export function isBeyondSaving({ model, document }: EditorSnapshot): boolean {
  return model.libraryPhase === "error" || model.document?.id !== document.id;
}

/** The library is there and holds the document, but the engine does not have it open. */
export function isLeftUnopened(now: EditorSnapshot): boolean {
  const { model, takenAway, running, closed, refusal } = now;
  const isGoing = running || closed || refusal !== "";
  return model.libraryPhase === "ready" && !model.document && !takenAway && !isGoing;
}

/** Whether the screen may go without committing or saving anything first. */
export function isSafeToLeave(now: EditorSnapshot): boolean {
  const unfinished = now.editing || now.sheet || now.overlay || now.stage || now.notice;
  return !unfinished && !now.busy && now.model.saveState === "saved";
}

/** How many of the editor's dialogs are open, its one sheet aside. */
export function openDialogsOf(now: EditorSnapshot): number {
  const { overlay, stage, selectedGroup, relation, presenceSheetOpen } = now;
  return [overlay, stage, selectedGroup, relation, presenceSheetOpen].filter(Boolean).length;
}

/** Whether a field may be waiting for the hardware keyboard. */
export function mayNeedKeys(now: EditorSnapshot): boolean {
  const inField = now.typing || now.typeAhead !== null || now.findOpen || isForm(now.sheet);
  return inField || openDialogsOf(now) > 0;
}
