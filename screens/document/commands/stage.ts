/*
 * Opens a presentation made from the document and keeps an open one up to date. Both ways ask
 * through requestStage and store a signature of the document beside the stage. The refresh uses
 * that signature to skip changes that do not show in a presentation, and to tell whether its
 * answer still counts when it arrives.
 */
import { type EngineDocument, normalizeStageThemeId, type StageThemeId } from "@velmora/format";
import type { Editor, Reaction } from "../state/Editor";
import { afterLeavingSheet, closeSheet } from "./sheet";

/** All of a document that a presentation is built from. */
function stageSignatureOf(document: EngineDocument): string {
  const { id, activeSheetId, title, readonly, nodes, relations = [] } = document;
  // A field that is not listed here can change without a refresh, so whatever a stage comes to
  // depend on has to be added.
  return JSON.stringify([
    [id, activeSheetId, title, readonly],
    nodes.map((n) => [n.id, n.parentId, n.childOrder, n.title, n.note, n.assetIds]),
    nodes.map((n) => [n.stageVisibility, n.stagePrivateNote]),
    relations.map((relation) => [relation.id, relation.from, relation.to, relation.label]),
  ]);
}

function requestStage(editor: Editor, themeId: StageThemeId, entering?: boolean) {
  const sheetId = editor.now.document.activeSheetId || undefined;
  return editor.actions.openOrCreateStage({ strategy: "structured", themeId, sheetId, entering });
}

export function openStagePresenter(editor: Editor, themeId: StageThemeId = "paper") {
  return afterLeavingSheet(editor, () => {
    closeSheet(editor);
    void editor.run(async () => {
      // Taken before the request, so an edit made while it is under way gives a different
      // signature and leads to a refresh.
      const stageSignature = stageSignatureOf(editor.now.document);
      const result = await editor.resultOf(requestStage(editor, themeId, true));
      if (result) editor.set({ stage: result.stage, stageSignature });
    });
  });
}

/** An open presenter follows the map. A refresh that fails, or is overtaken, changes nothing. */
export const refreshOpenStage: Reaction = {
  on: (now) => [now.stage !== null, now.document],
  run(editor) {
    const { stage, document } = editor.now;
    if (!stage) return;
    const stageSignature = stageSignatureOf(document);
    if (stageSignature === editor.now.stageSignature) return;
    // Stored before the answer comes, which marks this request as the latest. After a failure it
    // stays, so the next try waits for another change that alters the signature.
    editor.set({ stageSignature });
    void requestStage(editor, normalizeStageThemeId(stage.themeId)).then((result) => {
      // False when the presenter was closed, or a newer change has stored its own signature
      // meanwhile.
      const current = editor.now.stage && editor.now.stageSignature === stageSignature;
      if (result.ok && current) editor.set({ stage: result.stage });
    });
  },
};
