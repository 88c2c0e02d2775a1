import { isDraftFor } from "@velmora/model";
import type { Editor, Reaction } from "../state/Editor";
import { type EditorOverlay, hasChanges } from "../state/editorState";
import { afterLeavingSheet, setSheet } from "./sheet";

/** A dialog may turn to another sheet, or remove the inspected topic. */
export function openOverlay(editor: Editor, overlay: EditorOverlay): Promise<void> {
  return afterLeavingSheet(editor, () => editor.set({ overlay }));
}

export function openDocumentMenu(editor: Editor): Promise<void> {
  return afterLeavingSheet(editor, () => setSheet(editor, { kind: "actions" }));
}

function aiBranchOverlay(editor: Editor, wantedId?: string | null): EditorOverlay {
  const { nodesById, selected, document } = editor.now;
  const node = (wantedId && nodesById.get(wantedId)) || selected;
  return { kind: "ai-branch", nodeId: node?.id ?? document.rootId };
}

export async function openAiBranch(editor: Editor): Promise<void> {
  if (!editor.now.readonly) await openOverlay(editor, aiBranchOverlay(editor));
}

/** Typing, or a talk before its audience, is not to be interrupted. */
const isEngaged = ({ stage, editing, sheet }: Editor["now"]) =>
  stage !== null || editing !== null || hasChanges(sheet);

/** A draft for this document opens its dialog once, and never in the place of another dialog. */
export const openAiDraft: Reaction = {
  on: (now) => [now.model.aiState.activeDraft, now.document.activeSheetId, isEngaged(now)],
  run(editor) {
    const { model, document, overlay, openedAiDraftId } = editor.now;
    const draft = model.aiState.activeDraft;
    if (!draft) return editor.set({ openedAiDraftId: null });
    if (isEngaged(editor.now)) return;
    if (!isDraftFor(document, draft) || draft.draftId === openedAiDraftId) return;
    if (draft.taskType !== "branch" && draft.taskType !== "presentation") return;
    const dialog: EditorOverlay =
      draft.taskType === "branch"
        ? aiBranchOverlay(editor, draft.targetRootNodeId)
        : { kind: "ai-presentation" };
    editor.set({ openedAiDraftId: draft.draftId, overlay: overlay ?? dialog });
  },
};

/** For a draft that the user asked to see: the open dialog gives way to the draft's own. */
export function showAiDraft(editor: Editor): void {
  editor.set({ overlay: null, openedAiDraftId: null });
  openAiDraft.run(editor);
}

function hasLostItsSubject({ now }: Editor) {
  const { overlay, sheet, nodesById, selectedGroup, document, model } = now;
  const { boundaries = [], summaries = [] } = document.groups ?? {};
  const groupExists = [...boundaries, ...summaries].some(({ id }) => id === selectedGroup?.id);
  return {
    overlay: overlay !== null && "nodeId" in overlay && !nodesById.has(overlay.nodeId),
    menu: sheet?.kind === "actions" && sheet.nodeId && !nodesById.has(sheet.nodeId),
    relation: now.relationId !== null && !now.relation,
    group: selectedGroup !== null && !groupExists,
    presence: now.presenceSheetOpen && !model.collaborators?.length,
    connecting:
      now.connectingFromId !== null && (now.readonly || !nodesById.has(now.connectingFromId)),
  };
}

/** A layer with nothing left to show would still block the shortcuts and swallow a back press. */
export const closeEmptiedLayers: Reaction = {
  on: (now) => [now.document, now.model.collaborators],
  run(editor) {
    const lost = hasLostItsSubject(editor);
    if (lost.overlay) {
      const { overlay, model } = editor.now;
      // Adopting a draft may itself take the topic away.
      const isAdopting = model.aiState.busy && model.aiState.activeDraft !== null;
      const isUntold = overlay?.kind === "ai-branch" && !isAdopting;
      editor.set({
        overlay: null,
        ...(isUntold && { notice: "该主题已不在脑图中，AI 对话已关闭。" }),
      });
    }
    if (lost.menu) setSheet(editor, null);
    if (lost.relation) editor.set({ relationId: null });
    if (lost.group) editor.set({ selectedGroup: null });
    if (lost.presence) editor.set({ presenceSheetOpen: false });
    if (lost.connecting) editor.set({ connectingFromId: null });
  },
};
