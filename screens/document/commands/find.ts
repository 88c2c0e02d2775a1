/*
 * Moves the selection through the matches on the active sheet and looks for the same query on the
 * document's other sheets. The matches come ready in the snapshot, and the place among them is not
 * stored but worked out from the selected topic each time. One reaction brings the selection onto
 * a match, the other fills crossSheetHits, whose entries open through a change of sheet.
 */
import type { ContentSearchHit } from "@velmora/format";
import type { Editor, Reaction } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { performAndSelect } from "./operations";
import { chooseNode, revealNode } from "./selection";
import { afterLeavingSheet } from "./sheet";

const MAX_CROSS_SHEET_HITS = 10;

export function openFind(editor: Editor): void {
  editor.set({ findOpen: true });
}

export function closeFind(editor: Editor): void {
  editor.set({ findOpen: false, findQuery: "" });
}

export function toggleFind(editor: Editor): void {
  (editor.now.findOpen ? closeFind : openFind)(editor);
}

function positionOfSelection({ findMatches, selected }: EditorSnapshot): number {
  return findMatches.findIndex(({ id }) => id === selected?.id);
}

/** Reads like "2/5"; empty without a text to find. */
export function findCounter(now: EditorSnapshot): string {
  if (!now.findQuery.trim()) return "";
  const count = now.findMatches.length;
  // Without a selected match the position is -1, so five matches read "1/5".
  return count === 0 ? "0" : `${Math.max(0, positionOfSelection(now)) + 1}/${count}`;
}

/** Wraps around at both ends. */
export function stepFindMatch(editor: Editor, step: 1 | -1): void {
  const { findMatches } = editor.now;
  const position = positionOfSelection(editor.now);
  // With no match selected, a step of 1 gives 0, the first, and -1 stays -1, which at() takes as
  // the last. Of three matches, 2 + 1 wraps to 0. An empty list has no position, so the remainder
  // by zero is not reached.
  const next = position < 0 ? Math.min(step, 0) : (position + step) % findMatches.length;
  const match = findMatches.at(next);
  if (match) revealNode(editor, match.id);
}

export function openCrossSheetHit(editor: Editor, { sheetId, nodeId }: ContentSearchHit) {
  return afterLeavingSheet(editor, () =>
    performAndSelect(editor, (actions) => actions.selectSheet(sheetId), nodeId),
  );
}

/** The bar is hidden while a title is typed, and then leaves the selection alone. */
export const keepSelectionOnMatch: Reaction = {
  on: (now) => [now.findMatches, now.selected?.id, now.typing],
  run(editor) {
    const [first] = editor.now.findMatches;
    if (!first || editor.now.typing || positionOfSelection(editor.now) >= 0) return;
    chooseNode(editor, first.id);
  },
};

export const searchOtherSheets: Reaction = {
  on: (now) => [now.findQuery.trim(), now.document.activeSheetId],
  run(editor) {
    const { id, activeSheetId, sheets } = editor.now.document;
    const query = editor.now.findQuery.trim();
    editor.set({ crossSheetHits: [] });
    if (!query || sheets.length < 2) return undefined;

    let overtaken = false;
    editor.actions.searchLibraryContent(query).then(
      ({ hits }) => {
        // Filtering comes before the cut to ten, or hits from elsewhere could use up the places.
        const others = hits.filter((hit) => hit.documentId === id && hit.sheetId !== activeSheetId);
        if (!overtaken) editor.set({ crossSheetHits: others.slice(0, MAX_CROSS_SHEET_HITS) });
      },
      // The matches on this sheet still stand, so a failure is not worth a message.
      () => {},
    );
    // Once this has been called, a late answer can't overwrite newer hits.
    return () => {
      overtaken = true;
    };
  },
};
