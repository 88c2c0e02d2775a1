/*
 * Gathers the reactions of the command modules into one list and hands it to the editor. A
 * reaction lists in its "on" the values that it watches, and does its work in "run", often by
 * setting state that another one watches.
 */
import type { Editor } from "../state/Editor";
import { resetForSheet } from "./camera";
import { keepSelectionOnMatch, searchOtherSheets } from "./find";
import { endFocusWithItsTopic } from "./focus";
import { setAsideStrandedEdit } from "./inlineEdit";
import { releaseHeldKey } from "./keys";
import { forgetPastSyncFailure, reopenMap, tellOfLostCloudCopy } from "./openMap";
import { closeEmptiedLayers, openAiDraft } from "./overlays";
import { followInspectedNode, inspectSelectedNode } from "./properties";
import { dropSettledFieldTexts, offerJournalDraft } from "./recovery";
import {
  rememberSheet,
  reportPresence,
  selectPendingNode,
  unfoldToSelection,
  withdrawPresence,
} from "./selection";
import { refreshOpenStage } from "./stage";
import { deliverTypeAhead, dropHeldKeysOnFailure } from "./typeAhead";

/** Starts the editor with all the rules that keep it in step. Returns the function that stops it. */
export function startEditor(editor: Editor): () => void {
  // Entries with a call, such as inspectSelectedNode(), are factories: they remember something
  // between runs in a closure, so each started editor needs its own. The plain entries shown as
  // constants keep what they need in the editor's state.
  return editor.start([
    reopenMap,
    tellOfLostCloudCopy(),
    forgetPastSyncFailure(),
    offerJournalDraft,
    dropSettledFieldTexts,
    resetForSheet,
    rememberSheet,
    endFocusWithItsTopic(),
    setAsideStrandedEdit,
    deliverTypeAhead,
    selectPendingNode,
    unfoldToSelection,
    followInspectedNode,
    inspectSelectedNode(),
    closeEmptiedLayers,
    keepSelectionOnMatch,
    searchOtherSheets,
    openAiDraft,
    refreshOpenStage,
    dropHeldKeysOnFailure,
    releaseHeldKey,
    reportPresence,
    withdrawPresence,
  ]);
}
