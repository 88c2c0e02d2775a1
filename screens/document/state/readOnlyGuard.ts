import {
  type AppActions,
  failure,
  type Outcome,
  type SheetActions,
  type TopicActions,
} from "@velmora/model";

type Changing =
  | Exclude<keyof TopicActions, "copySubtree">
  | Exclude<keyof SheetActions, "selectSheet">
  | "renameDocument"
  | "undo"
  | "redo"
  | "applyActiveAiDraft"
  | "revertLastAiApply";

// biome-ignore format: one line for each family of operations
const CHANGING: readonly Changing[] = [
  "renameDocument", "undo", "redo", "applyActiveAiDraft", "revertLastAiApply",
  "setNodeTitle", "setNodeNote", "setNodeLinks", "setNodeStyle", "setNodeStagePrivacy",
  "addChild", "addSibling", "deleteNode", "batchNodes",
  "moveNodeUp", "moveNodeDown", "indentNode", "outdentNode", "moveNodeToParent",
  "cutSubtree", "pasteSubtree", "duplicateSubtree", "pasteOutlineText",
  "attachNodeImage", "detachNodeImage", "setNodeImageLayout",
  "setNodeCanvasOffset", "setNodeLayoutOverride",
  "createSheet", "renameSheet", "deleteSheet", "setSheetLayout", "setSheetStructure",
  "setDocumentTheme", "setThemeLineShape",
  "createRelation", "setRelationLabel", "setRelationCurve", "reverseRelation", "deleteRelation",
  "createBoundary", "updateBoundary", "deleteBoundary",
  "createSummary", "updateSummary", "deleteSummary",
];

/** The table with every operation that changes the document going through `guard`. */
export function guardChanges(
  actions: AppActions,
  guard: (proceed: () => Outcome) => Outcome,
): AppActions {
  const guarded = CHANGING.map((name) => {
    const operation: (...args: never[]) => Outcome = actions[name];
    return [name, (...args: never[]) => guard(() => operation(...args))] as const;
  });
  return { ...actions, ...Object.fromEntries(guarded) };
}

/** The right to edit can go at any moment, with a dialog open or a gesture half done. */
export function guardReadOnly(actions: AppActions, isReadOnly: () => boolean): AppActions {
  return guardChanges(actions, async (proceed) =>
    isReadOnly() ? failure("当前文档为只读，无法修改。") : proceed(),
  );
}
