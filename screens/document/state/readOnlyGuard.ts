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

/** A new operation does not compile until it is named here, or left out of `Changing`. */
// biome-ignore format: one line for each family of operations
const CHANGING: Record<Changing, true> = {
  renameDocument: true, undo: true, redo: true, applyActiveAiDraft: true, revertLastAiApply: true,
  setNodeTitle: true, setNodeNote: true, setNodeLinks: true, setNodeStyle: true, setNodeStagePrivacy: true,
  addChild: true, addSibling: true, deleteNode: true, batchNodes: true,
  moveNodeUp: true, moveNodeDown: true, indentNode: true, outdentNode: true, moveNodeToParent: true,
  cutSubtree: true, pasteSubtree: true, duplicateSubtree: true, pasteOutlineText: true,
  attachNodeImage: true, detachNodeImage: true, setNodeImageLayout: true,
  setNodeCanvasOffset: true, setNodeLayoutOverride: true,
  createSheet: true, renameSheet: true, deleteSheet: true, setSheetLayout: true, setSheetStructure: true,
  setDocumentTheme: true, setThemeLineShape: true,
  createRelation: true, setRelationLabel: true, setRelationCurve: true, reverseRelation: true, deleteRelation: true,
  createBoundary: true, updateBoundary: true, deleteBoundary: true,
  createSummary: true, updateSummary: true, deleteSummary: true,
};

/** The table with every operation that changes the document going through `guard`. */
export function guardChanges(
  actions: AppActions,
  guard: (proceed: () => Outcome) => Outcome,
): AppActions {
  const guarded = (Object.keys(CHANGING) as Changing[]).map((name) => {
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
