/*
 * Wraps the table of actions so that one which opens a document also brings up its screen. The
 * shared work is in open: it prepares the routes and the state, runs the operation, and navigates
 * if that succeeded and the result is one to show. Actions whose course depends on their arguments
 * or on the model get wrappers of their own, and those not named here pass through unchanged.
 */
import type { ImportReport } from "@velmora/format";
import type { ActionSuccess, AppActions, Outcome } from "@velmora/model";
import { recordLocalDocumentOpened } from "@velmora/storage";
import type { Shell } from "./Shell";

/** An import with warnings stays on the library, whose sheet shows them. */
function importedCleanly({ canceled, report }: ActionSuccess & { report?: ImportReport }): boolean {
  // A result without a report counts as clean, and so does one with 0 warnings; a single warning
  // is enough to stay.
  return !canceled && !report?.warnings.length;
}

/** The table for the library and the hosted sheets: what opens a document also shows it. */
export function navigatingActions(shell: Shell, actions: AppActions): AppActions {
  async function open<Fields>(
    operation: () => Outcome<Fields>,
    shows: (result: ActionSuccess & Fields) => boolean = () => true,
    initialSelectNodeId: string | null = null,
  ): Outcome<Fields> {
    shell.routes.dropRemoved();
    // Until the outcome is known this makes the shell count an editor as present, so a complaint
    // made meanwhile goes to the editor's notice.
    shell.routes.expectEditor(true);
    shell.set({ libraryNotice: "", initialSelectNodeId });
    const result = await operation();
    // On success the flag stays raised until the new route records itself. Otherwise it falls back
    // to whether any route is still recorded, so an editor already on the stack keeps it true.
    if (result.ok && shows(result)) shell.navigateToDocument();
    else shell.routes.expectEditor(false);
    return result;
  }

  function stay<Result>(operation: () => Result): Result {
    shell.set({ libraryNotice: "" });
    return operation();
  }

  const opening =
    <Args extends unknown[], Fields>(
      operation: (...args: Args) => Outcome<Fields>,
      shows?: (result: ActionSuccess & Fields) => boolean,
    ) =>
    (...args: Args) =>
      open(() => operation(...args), shows);

  /** Such a draft is reviewed in the editor of its map, which it has opened. */
  function showsDraftOfMap(): boolean {
    // Runs after the operation, so the live model already holds the draft that was opened.
    const { activeDraft, photoSession } = shell.liveModel.get().aiState;
    return activeDraft !== null && activeDraft.taskType !== "mindmap" && !photoSession;
  }

  return {
    ...actions,
    createDocument: opening(actions.createDocument),
    createExampleDocument: opening(actions.createExampleDocument),
    startOfficialMethod: opening(actions.startOfficialMethod),
    startPersonalMethod: opening(actions.startPersonalMethod),
    openSharedLink: opening(actions.openSharedLink, importedCleanly),
    openAiJobDraft: opening(actions.openAiJobDraft, showsDraftOfMap),
    openPhotoDraftReview: opening(actions.openPhotoDraftReview, showsDraftOfMap),
    applyActiveAiDraft: opening(actions.applyActiveAiDraft),
    importFromNativeFile: opening(actions.importFromNativeFile, importedCleanly),
    importFromNativeBytes: opening(actions.importFromNativeBytes, importedCleanly),
    importFromText: opening(actions.importFromText, importedCleanly),
    importFromUrl: opening(actions.importFromUrl, importedCleanly),

    async retry() {
      const result = await actions.retry();
      if (!result.ok) return result;
      shell.set({ libraryNotice: result.message ?? "" });
      // What it saved may be a new map, which is open now although nobody has entered it.
      const { document } = shell.liveModel.get();
      // closeLeftDocument checks the id, busy and the save state itself, so a map that is still
      // unsaved stays open.
      if (document && !shell.routes.editorPresent.get()) await shell.closeLeftDocument(document.id);
      return result;
    },
    openDocument(documentId, options) {
      recordLocalDocumentOpened(documentId);
      // Without a nodeId the selection becomes null, which also clears one left over from an
      // earlier opening.
      return open(() => actions.openDocument(documentId, options), undefined, options?.nodeId);
    },
    quickCapture(text, detail, openAfter, url) {
      const capture = () => actions.quickCapture(text, detail, openAfter, url);
      if (!openAfter) return stay(capture);
      return open(async () => {
        const result = await capture();
        // The topic's id is known only after the capture. It is set here, after open has reset the
        // selection and before it navigates.
        if (result.ok) shell.set({ initialSelectNodeId: result.nodeId ?? null });
        return result;
      });
    },
    pullCloudDocument(documentId, openAfter) {
      const pull = () => actions.pullCloudDocument(documentId, openAfter);
      return openAfter ? open(pull) : stay(pull);
    },
    applyPhotoMindmapReview(choices) {
      const apply = () => actions.applyPhotoMindmapReview(choices);
      // Decided before the action runs, because open itself raises editorPresent and the answer
      // would then change.
      const { photoSession } = shell.liveModel.get().aiState;
      // A flow that outlived the process may add to a map that no editor shows yet.
      const opensMap = photoSession?.target.mode === "new" || !shell.routes.editorPresent.get();
      return opensMap ? open(apply) : apply();
    },
  };
}
