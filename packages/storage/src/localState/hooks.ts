/*
 * Ties a document's view cell and draft journal to React. Each exported hook looks up its cell by
 * document id, runs it through one shared hook for loading, storing and redrawing, and returns the
 * cell's own writers beside the snapshot fields.
 */
import { subscribeForeground } from "@velmora/platform/foreground";
import { useCallback, useEffect, useSyncExternalStore } from "react";
import { getOrCreateJournalCell, getOrCreateViewCell } from "./documentCells";
import type { EditorDraft } from "./draftJournal";
import type { LocalCell } from "./localCell";

/** Loads the cell when the screen appears, and stores it when the screen or the application goes. */
function useLocalCell<T>(cell: LocalCell<T>) {
  useEffect(() => {
    void cell.start();
    const unsubscribe = subscribeForeground((inForeground) => {
      if (!inForeground) void cell.flushQuietly();
    });
    return () => {
      unsubscribe();
      void cell.flushQuietly();
    };
  }, [cell]);
  return useSyncExternalStore(cell.subscribe, cell.getSnapshot);
}

export function useDocumentViewState(documentId: string) {
  const cell = getOrCreateViewCell(documentId);
  const { update, updateViewport, flush } = cell;
  return { ...useLocalCell(cell), update, updateViewport, flush };
}

export function useEditorDraftJournal(documentId: string) {
  const cell = getOrCreateJournalCell(documentId);
  const { ready, value, error } = useLocalCell(cell);
  // The cell's own functions keep their identity, but this wrapper would be new on each render, so
  // it is memoised per cell.
  const writeSilent = useCallback(
    (draft: EditorDraft) => cell.write(draft, { silent: true }),
    [cell],
  );
  return { ready, draft: value, error, write: cell.write, writeSilent, flush: cell.flush };
}
