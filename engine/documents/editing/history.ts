import { Origins } from "../crdt/origins";
import type { Change } from "./Transaction";
import type { Typing } from "./typing";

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
  origins: Origins;
  /** What was last typed into each text. */
  typings: readonly Typing[];
}

export const emptyHistory = (): History => ({
  undo: [],
  redo: [],
  origins: new Origins(),
  typings: [],
});

export function afterEdit(history: History, step: Step): History {
  return { ...history, undo: [...history.undo, step].slice(-MAX_UNDO_STEPS), redo: [] };
}

/** The images that undo or redo could bring back. */
export function recoverableAssetIds({ undo, redo }: History): string[] {
  return [...undo, ...redo].flatMap(({ assetIds }) => assetIds);
}
