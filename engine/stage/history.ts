import type { Draft } from "./draft";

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

/** The newer of two drafts wins on other devices, so the time rises even when the clock does not. */
function succeeding({ present }: StageHistory, draft: Draft): Draft {
  const time = Math.max(Date.now(), (Date.parse(present.updatedAt) || 0) + 1);
  return { ...draft, updatedAt: new Date(time).toISOString() };
}

export function record(history: StageHistory, draft: Draft): StageHistory {
  const past = [...history.past, history.present].slice(-MAX_UNDO_STEPS);
  return { ...history, past, present: succeeding(history, draft), future: [] };
}

export function undo(history: StageHistory): StageHistory | undefined {
  const { past, present, future } = history;
  const earlier = past.at(-1);
  return (
    earlier && {
      ...history,
      past: past.slice(0, -1),
      present: succeeding(history, earlier),
      future: [present, ...future],
    }
  );
}

export function redo(history: StageHistory): StageHistory | undefined {
  const [later, ...future] = history.future;
  return (
    later && {
      ...history,
      past: [...history.past, history.present],
      present: succeeding(history, later),
      future,
    }
  );
}
