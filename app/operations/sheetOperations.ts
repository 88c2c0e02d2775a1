/*
 * Maps calls about sheets, themes, relations, boundaries and summaries to engine actions. Most
 * return the outcome of `runAction` directly. Creating a boundary or a summary goes through
 * `runDocumentOperation`, because the new id has to be taken from the engine's reply.
 */
import { type Core, type SheetActions, withoutReply } from "@velmora/model";
import { ifGiven } from "./payload";

export function createSheetOperations(core: Core): SheetActions {
  // Both are called without the core in front, so they must not depend on `this`.
  const { runAction, runDocumentOperation } = core;
  return {
    selectSheet: (sheetId) => runAction("selectSheet", { sheetId }),
    createSheet: (title) => runAction("createSheet", ifGiven({ title })),
    renameSheet: (sheetId, title) => runAction("renameSheet", { sheetId, title }),
    // Its presentation stays on the device, since an undo brings the sheet back.
    deleteSheet: (sheetId) => runAction("deleteSheet", { sheetId }),
    setSheetLayout: (direction, sheetId) =>
      runAction("setSheetLayout", { direction, ...ifGiven({ sheetId }) }),
    setSheetStructure: (spec, sheetId) =>
      runAction("setSheetStructure", { spec, ...ifGiven({ sheetId }) }),
    // A missing preset is sent as `null` and not left out, unlike the line shape.
    // `setThemeLineShape` uses the same action without a `presetId` key.
    setDocumentTheme: (presetId, lineShape) =>
      runAction("setTheme", { presetId: presetId || null, ...ifGiven({ lineShape }) }),
    setThemeLineShape: (lineShape) => runAction("setTheme", { lineShape }),

    createRelation: (from, to, label) =>
      runAction("createRelation", { from, to, ...ifGiven({ label }) }),
    setRelationLabel: (relationId, label) => runAction("setRelationLabel", { relationId, label }),
    setRelationCurve: (relationId, curve) => runAction("setRelationCurve", { relationId, curve }),
    reverseRelation: (relationId) => runAction("reverseRelation", { relationId }),
    deleteRelation: (relationId) => runAction("deleteRelation", { relationId }),

    // The reply itself is stripped from the outcome, and the caller gets only the id, if there is
    // one.
    async createBoundary(input) {
      const result = await runDocumentOperation("createBoundary", input);
      if (!result.ok) return result;
      const boundaryId = result.reply.extras?.createdBoundaryId;
      return { ...withoutReply(result), ...ifGiven({ boundaryId }) };
    },
    // The id comes after the patch, so a `boundaryId` inside the patch cannot redirect the update.
    updateBoundary: (boundaryId, patch) => runAction("updateBoundary", { ...patch, boundaryId }),
    deleteBoundary: (boundaryId) => runAction("deleteBoundary", { boundaryId }),
    async createSummary(input) {
      const result = await runDocumentOperation("createSummary", input);
      if (!result.ok) return result;
      const summaryId = result.reply.extras?.createdSummaryId;
      return { ...withoutReply(result), ...ifGiven({ summaryId }) };
    },
    // The same order protects `summaryId`.
    updateSummary: (summaryId, patch) => runAction("updateSummary", { ...patch, summaryId }),
    deleteSummary: (summaryId) => runAction("deleteSummary", { summaryId }),
  };
}
