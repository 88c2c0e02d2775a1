/*
 * Turns document-level calls into engine actions on one shared core. Most are a single `runAction`
 * with a small payload, while opening and closing first look at stored or current state. Copying,
 * undo and the collection of orphan images are handed on to other code.
 */
import {
  type Core,
  type DocumentActions,
  type OpenDocumentOptions,
  type Outcome,
  withoutReply,
} from "@velmora/model";
import { getOrCreateViewCell } from "@velmora/storage";
import { copyDocument } from "@/cloud/operations/copyDocument";
import { undo } from "./clipboard";
import { ifGiven, mapsToPassOver } from "./payload";

/** A failed engine has nothing to close, and must not hold the user in the editor. */
async function closeDocument(core: Core): Outcome {
  const engineFailed = core.latestModel.libraryPhase === "error";
  // The shortcut needs three things at once: a failed engine, no unsaved reply and stored records.
  // Otherwise the ordinary close runs. `recordsStored` is awaited only when the first two hold.
  if (!engineFailed || core.unsavedReply || !(await core.recordsStored())) {
    return core.runAction("close", {});
  }
  core.setModel({ document: null });
  return { ok: true };
}

/** Without a place to go to, the map opens on the sheet that was last shown. */
async function openDocument(core: Core, id: string, { sheetId, nodeId }: OpenDocumentOptions) {
  if (sheetId || nodeId) return core.runAction("open", { id, ...ifGiven({ sheetId, nodeId }) });
  const result = await core.runDocumentOperation(
    "open",
    { id },
    {
      async beforeRequest() {
        // The snapshot is read after `start()` has finished, and its sheet joins the id in the
        // payload that `beforeRequest` returns.
        const view = getOrCreateViewCell(id);
        await view.start();
        const { sheetId } = view.getSnapshot().value;
        return { proceed: true, payload: { id, ...ifGiven({ sheetId }) } };
      },
    },
  );
  if (!result.ok) return result;
  return { ...withoutReply(result), ...ifGiven({ message: result.message }) };
}

export function createDocumentOperations(core: Core): Omit<DocumentActions, "retry"> {
  const { runAction } = core;
  return {
    createDocument: () => runAction("create", {}),
    // Only a literal `true` sends the key, since `false` is dropped by `ifGiven`.
    createExampleDocument: (forceNew) =>
      runAction("createExample", {
        ...ifGiven({ forceNew: forceNew === true }),
        ...mapsToPassOver(core),
      }),
    // A blank title trims to an empty string and is left out as well.
    startOfficialMethod: (methodId, title) =>
      runAction("createFromMethod", { methodId, ...ifGiven({ documentTitle: title?.trim() }) }),
    duplicateDocument: (id) => copyDocument(core, { id }, "已创建副本"),
    openDocument: (id, options = {}) => openDocument(core, id, options),
    closeDocument: () => closeDocument(core),
    renameDocument: (title) => runAction("rename", { title }),
    renameLibraryDocument: (id, title) => runAction("renameRecord", { id, title }),
    undo: () => undo(core),
    redo: () => runAction("redo", {}),
    save: () => runAction("snapshot", {}),
    gcOrphanAssets: () => core.collectOrphanImageCache({ manual: true }),
  };
}
