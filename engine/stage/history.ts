import { isWritten, noteEdit } from "./authorship";
import type { Draft } from "./draft";
import type { EditName } from "./edits";

const MAX_UNDO_STEPS = 500;

/** One sheet's presentation, with the states that undo and redo lead to. */
export interface StageHistory {
  documentId: string;
  past: readonly Draft[];
  present: Draft;
  future: readonly Draft[];
}

export function startHistory(documentId: string, present: Draft): StageHistory {
  return { documentId, past: [], present, future: [] };
}

/**
 * The cloud refuses an older draft, so the time rises even when the clock does not. Until somebody
 * has written in it, a talk stays older than any that was written.
 */
function succeeding({ present }: StageHistory, draft: Draft, edit?: EditName): Draft {
  const edits = edit ? noteEdit(present, draft, edit) : { ...present.edits, routes: {} };
  const now = Object.keys(edits.known).length > 0 ? Date.now() : 0;
  const time = Math.max(now, (Date.parse(present.updatedAt) || 0) + 1);
  return { ...draft, edits, updatedAt: new Date(time).toISOString() };
}

/** Without an `edit`, the draft was built from the map. */
export function record(history: StageHistory, draft: Draft, edit?: EditName): StageHistory {
  const past = [...history.past, history.present].slice(-MAX_UNDO_STEPS);
  return { ...history, past, present: succeeding(history, draft, edit), future: [] };
}

/** A step between two states in which nobody had written leads to a talk that goes on growing with the map. */
function returning(history: StageHistory, draft: Draft, edit: EditName): Draft {
  const isEdit = [history.present, draft].some(isWritten);
  return succeeding(history, draft, isEdit ? edit : undefined);
}

export function undo(history: StageHistory, edit: EditName): StageHistory | undefined {
  const { past, present, future } = history;
  const earlier = past.at(-1);
  return (
    earlier && {
      ...history,
      past: past.slice(0, -1),
      present: returning(history, earlier, edit),
      future: [present, ...future],
    }
  );
}

export function redo(history: StageHistory, edit: EditName): StageHistory | undefined {
  const [later, ...future] = history.future;
  return (
    later && {
      ...history,
      past: [...history.past, history.present],
      present: returning(history, later, edit),
      future,
    }
  );
}
