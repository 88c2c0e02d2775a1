import type { Core, DocumentActions } from "@velmora/model";
import { copyDocument } from "@/cloud/operations/copyDocument";
import { ifGiven, mapsToPassOver } from "./payload";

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
    closeDocument: () => runAction("close", {}),
    renameDocument: (title) => runAction("rename", { title }),
    renameLibraryDocument: (id, title) => runAction("renameRecord", { id, title }),
    undo: () => runAction("undo", {}),
    redo: () => runAction("redo", {}),
    save: () => runAction("snapshot", {}),
    gcOrphanAssets: () => core.collectOrphanImageCache({ manual: true }),
  };
}
