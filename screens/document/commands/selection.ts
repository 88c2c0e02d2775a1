/*
 * Moves the selection to a topic and keeps the folded branches, the focus, the remembered sheet
 * and the reported presence in step with it. The selecting paths here end in chooseNode, which
 * writes one patch to the host's view, while the reactions name in `on` the values they depend on
 * and act in `run`. State is read from `editor.now` at that moment and not passed along.
 */
import { ownValue } from "@velmora/format";
import type { Editor, Reaction } from "../state/Editor";
import { pathToRoot } from "../state/tree";
import { locateSoon } from "./camera";
import { wholeSheetPatch } from "./focus";

/** Selects a topic and makes it visible: its ancestors expand, and a focus that hides it ends. */
export function chooseNode(editor: Editor, nodeId: string): void {
  const { nodesById, viewState, focusMode, focusRootId } = editor.now;
  const path = pathToRoot(nodesById, nodeId).map(({ id }) => id);
  // The path starts at the topic itself, which slice(1) skips. For [c, b, a], b and a unfold,
  // while c stays folded if it was.
  const ancestors = new Set(path.slice(1));
  // With the focus on b, a topic below b has b in its path and the focus stays. A topic beside b
  // has not, so the whole sheet comes back. An empty path leaves the focus alone.
  const outsideFocus = focusMode && path.length > 0 && !path.includes(focusRootId);
  editor.host.view.update({
    selectedId: nodeId,
    collapsedIds: viewState.collapsedIds.filter((id) => !ancestors.has(id)),
    ...(outsideFocus && wholeSheetPatch(editor)),
  });
}

export function revealNode(editor: Editor, nodeId: string): void {
  chooseNode(editor, nodeId);
  locateSoon(editor);
}

export const selectPendingNode: Reaction = {
  on: (now) => [now.pendingSelectNodeId, now.nodesById],
  run(editor) {
    const { pendingSelectNodeId, nodesById } = editor.now;
    // An id whose topic has not arrived stays pending. `nodesById` is watched too, so a later map
    // gets another try.
    if (!pendingSelectNodeId || !nodesById.has(pendingSelectNodeId)) return;
    chooseNode(editor, pendingSelectNodeId);
    // Cleared once it is used, or the next change of the map would pull the selection back here.
    editor.set({ pendingSelectNodeId: null });
  },
};

/** A topic that was moved into a folded branch, by whichever command, takes the eye along. */
export const unfoldToSelection: Reaction = {
  on: (now) => [now.nodesById],
  run(editor) {
    const { nodesById, selected, collapsedIds, focusRootId } = editor.now;
    if (!selected) return;
    const path = pathToRoot(nodesById, selected.id).map(({ id }) => id);
    // Only folds up to and including the focus root count. For the path [d, c, b, a] and focus
    // root b this gives [c, b]. A focus root that is not on the path gives index -1, so an empty
    // slice and no unfolding.
    const ancestors = path.slice(1, path.indexOf(focusRootId) + 1);
    if (ancestors.some((id) => collapsedIds.has(id))) chooseNode(editor, selected.id);
  },
};

/** The document opens on this sheet again, and each sheet with the topic that was selected on it. */
export const rememberSheet: Reaction = {
  on: (now) => [now.document.activeSheetId, now.ready],
  run(editor) {
    const { document, nodesById, ready, viewState } = editor.now;
    const { activeSheetId: sheetId, sheets } = document;
    const { sheetId: formerId = sheets[0]?.id, selectedId, sheetSelections = {} } = viewState;
    if (!ready || !formerId || sheetId === formerId) return;
    // Going from s1 with t1 selected to s2 stores t1 under s1 and selects what s2 had, which is
    // nothing on a first visit.
    const exchanged = {
      selectedId: ownValue(sheetSelections, sheetId),
      sheetSelections: { ...sheetSelections, ...(selectedId && { [formerId]: selectedId }) },
    };
    // A selected topic that exists in the present map was already chosen on the new sheet. It must
    // neither be replaced nor be stored under the former one.
    const isFromFormer = !nodesById.has(selectedId ?? "");
    editor.host.view.update({ sheetId, ...(isFromFormer && exchanged) });
  },
};

export const reportPresence: Reaction = {
  on: (now) => [now.selected?.id],
  run: (editor) => editor.actions.reportActiveNode(editor.now.selected?.id ?? null),
};

export const withdrawPresence: Reaction = {
  on: () => [],
  run: (editor) => () => editor.actions.reportActiveNode(null),
};
