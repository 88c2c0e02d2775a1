import type { Change } from "./Transaction";

const MAX_UNDO_STEPS = 1000;

export interface Step {
  changes: readonly Change[];
  /** Where it happened, so that taking it back can show the place. */
  sheetId: string;
  /** The images that the document referred to before it. */
  assetIds: readonly string[];
}

export interface History {
  undo: readonly Step[];
  redo: readonly Step[];
}

export const EMPTY_HISTORY: History = { undo: [], redo: [] };

export function afterEdit({ undo }: History, step: Step): History {
  return { undo: [...undo, step].slice(-MAX_UNDO_STEPS), redo: [] };
}

/** The images that undo or redo could bring back. */
export function recoverableAssetIds({ undo, redo }: History): string[] {
  return [...undo, ...redo].flatMap(({ assetIds }) => assetIds);
}
