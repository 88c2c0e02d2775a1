import type { Core, DocumentActions, Outcome } from "@velmora/model";
import { copyDocument } from "@/cloud/operations/copyDocument";
import { ifGiven, mapsToPassOver } from "./payload";

/** A failed engine has nothing to close, and must not hold the user in the editor. */
async function closeDocument(core: Core): Outcome {
  const engineFailed = core.latestModel.libraryPhase === "error";
  if (!engineFailed || core.unsavedReply || !(await core.recordsStored())) {
    return core.runAction("close", {});
  }
  core.setModel({ document: null });
  return { ok: true };
}

export function createDocumentOperations(core: Core): Omit<DocumentActions, "retry"> {
  const { runAction } = core;
  return {
    createDocument: () => runAction("create", {}),
    createExampleDocument: (forceNew) =>
      runAction("createExample", {
        ...ifGiven({ forceNew: forceNew === true }),
        ...mapsToPassOver(core),
      }),
    startOfficialMethod: (methodId, title) =>
      runAction("createFromMethod", { methodId, ...ifGiven({ documentTitle: title?.trim() }) }),
    duplicateDocument: (id) => copyDocument(core, { id }, "已创建副本"),
    openDocument: (id, { sheetId, nodeId } = {}) =>
      runAction("open", { id, ...ifGiven({ sheetId, nodeId }) }),
    closeDocument: () => closeDocument(core),
    renameDocument: (title) => runAction("rename", { title }),
    renameLibraryDocument: (id, title) => runAction("renameRecord", { id, title }),
    undo: () => runAction("undo", {}),
    redo: () => runAction("redo", {}),
    save: () => runAction("snapshot", {}),
    gcOrphanAssets: () => core.collectOrphanImageCache({ manual: true }),
  };
}
