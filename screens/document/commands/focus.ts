import type { ViewStateValue } from "@velmora/storage";
import type { Editor, Reaction } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { pathToRoot } from "../state/tree";
import { posePatch } from "./camera";

/** Shows one branch alone, fitted into the view. */
export function focusBranch(editor: Editor, nodeId: string): void {
  const { focusMode, viewState } = editor.now;
  if (!focusMode) editor.set({ savedFullViewport: editor.refs.viewport.current?.getViewport() });
  editor.host.view.update({
    focusRootId: nodeId,
    selectedId: nodeId,
    collapsedIds: viewState.collapsedIds.filter((id) => id !== nodeId),
    ...posePatch(editor, undefined),
  });
}

/** Widens the focus to an ancestor. The whole sheet's pose means nothing there, so it is fitted. */
export function focusAncestor(editor: Editor, nodeId: string): void {
  editor.host.view.update({ focusRootId: nodeId, ...posePatch(editor, undefined) });
}

/** The part of a view-state update that ends the focus. */
export function wholeSheetPatch(editor: Editor): Partial<ViewStateValue> {
  const { document, savedFullViewport } = editor.now;
  return { focusRootId: document.rootId, ...posePatch(editor, savedFullViewport) };
}

export function exitFocus(editor: Editor): void {
  editor.host.view.update(wholeSheetPatch(editor));
}

/** From a child of the document's root down to the focused topic; empty without a focus. */
export function focusTrail({ nodesById, focusRootId }: EditorSnapshot) {
  return pathToRoot(nodesById, focusRootId)
    .reverse()
    .slice(1)
    .map(({ id, title }) => ({ id, title: title || "未命名分支" }));
}

/** The focus ends with its topic, whoever removed that. On another sheet it only rests. */
export function endFocusWithItsTopic(): Reaction {
  let focusedSheetId: string | null = null;
  return {
    on: (now) => [now.focusRootId, now.document.activeSheetId],
    run(editor) {
      const { focusMode, document, viewState } = editor.now;
      const lost = !focusMode && viewState.focusRootId !== document.rootId;
      if (lost && focusedSheetId === document.activeSheetId) exitFocus(editor);
      focusedSheetId = focusMode ? document.activeSheetId : null;
    },
  };
}
