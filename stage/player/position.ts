/*
 * Works out where a presenter stands after a move, without changing the position passed in.
 * `advance` hands the move to a helper, and `forward` and `back` return the very same object at
 * the ends of the talk; `describeProgress` compares by identity to learn whether a button leads
 * anywhere. Main-line indexes are clamped when they are read, because the script can shrink
 * between moves. Detours form a stack, whose first entry supplies the way back to the main line.
 */
import { getSceneStepCount, type StageScene } from "@velmora/format";
import type { StageMode } from "../scene/sceneProps";

/** The scenes that a position refers to. */
export interface Script {
  mainScenes: StageScene[];
  /**
   * Also holds scenes beside the main line; detours are looked up here.
   */
  scenesById: ReadonlyMap<string, StageScene>;
}

/**
 * `resumeMainLine` reads the return values from the first entry of the stack. Leaving an inner
 * detour merely drops its entry.
 */
interface StageDetourEntry {
  detourSceneId: string;
  returnSceneIndex: number;
  returnStep: number;
}

/** Where the presenter stands in the talk. */
export interface Position {
  mode: StageMode;
  /** As requested: the main line may have grown shorter since. Read it with `mainIndexOf`. */
  requestedIndex: number;
  /**
   * Counts from 0. After an edit it may lie beyond the last step of the scene, in which case
   * `forward` leaves the scene.
   */
  step: number;
  /** The last one is on screen. */
  detours: StageDetourEntry[];
}

export type Move =
  | { type: "forward" | "back" | "exitDetour" }
  | { type: "goTo"; index: number; step?: number }
  | { type: "enterDetour"; sceneId: string }
  | { type: "switchMode"; mode: StageMode };

export const START: Position = { mode: "play", requestedIndex: 0, step: 0, detours: [] };

/**
 * The `max` has to be the outer call: an empty main line gives an upper bound of -1, which it
 * lifts to 0. With three scenes, 9 becomes 2.
 */
function clampIndex(index: number, { mainScenes }: Script): number {
  return Math.max(0, Math.min(index, mainScenes.length - 1));
}

export function mainIndexOf(position: Position, script: Script): number {
  return clampIndex(position.requestedIndex, script);
}

/**
 * Undefined when the main line is empty, or when the script lacks the scene of the current detour.
 */
export function sceneOnScreen(position: Position, script: Script): StageScene | undefined {
  const detour = position.detours.at(-1);
  return detour
    ? script.scenesById.get(detour.detourSceneId)
    : script.mainScenes[mainIndexOf(position, script)];
}

/** A move that leads nowhere gives the same position back. */
export function advance(position: Position, move: Move, script: Script): Position {
  switch (move.type) {
    case "forward":
      return forward(position, script);
    case "back":
      return back(position, script);
    case "goTo":
      return onMainLine(position, clampIndex(move.index, script), move.step);
    case "enterDetour":
      return enterDetour(position, move.sceneId, script);
    case "exitDetour":
      return exitDetour(position);
    case "switchMode":
      return move.mode === position.mode ? position : { ...position, mode: move.mode };
  }
}

/** Forgets the detours whose scenes an edit has removed. */
export function dropVanishedDetours(position: Position, { scenesById }: Script): Position {
  const detours = position.detours.filter(({ detourSceneId }) => scenesById.has(detourSceneId));
  // Handing back the same object tells a caller that the edit touched no detour.
  if (detours.length === position.detours.length) return position;
  // `resumeMainLine` gets the old position, since the filtered list is empty and no longer holds
  // the way back.
  return detours.length > 0 ? { ...position, detours } : resumeMainLine(position);
}

function onMainLine({ mode }: Position, requestedIndex: number, step = 0): Position {
  return { mode, requestedIndex, step, detours: [] };
}

function resumeMainLine(position: Position): Position {
  // Without a detour the position itself is returned, so `exitDetour` on the main line changes
  // nothing.
  const [first] = position.detours;
  return first ? onMainLine(position, first.returnSceneIndex, first.returnStep) : position;
}

function enterDetour(position: Position, detourSceneId: string, script: Script): Position {
  // Stores the clamped index, so that the way back points at the scene that was really showing and
  // not past the end of a shortened main line.
  const entry = {
    detourSceneId,
    returnSceneIndex: mainIndexOf(position, script),
    returnStep: position.step,
  };
  return { ...position, step: 0, detours: [...position.detours, entry] };
}

function exitDetour(position: Position): Position {
  // Zero or one detour leads to the main line. With more, the last is dropped and the one around
  // it starts again at step 0.
  if (position.detours.length <= 1) return resumeMainLine(position);
  return { ...position, step: 0, detours: position.detours.slice(0, -1) };
}

/** The studio shows whole scenes, so it passes over the steps of the main line. */
const movesBySteps = ({ mode, detours }: Position) => mode === "play" || detours.length > 0;

/**
 * Tries a step first, then the way out of a detour, then the next scene. From a1, where the last
 * step is 2, it goes to a2 and then to b0.
 */
function forward(position: Position, script: Script): Position {
  const lastStep = getSceneStepCount(sceneOnScreen(position, script));
  if (movesBySteps(position) && position.step < lastStep)
    return { ...position, step: position.step + 1 };
  if (position.detours.length > 0) return exitDetour(position);
  const index = mainIndexOf(position, script) + 1;
  return index < script.mainScenes.length ? onMainLine(position, index) : position;
}

function back(position: Position, script: Script): Position {
  // With no scene there are no steps to undo, so a detour is left at once. On an empty main line
  // `exitDetour` returns the position unchanged, which disables the button.
  if (!sceneOnScreen(position, script)) return exitDetour(position);
  if (movesBySteps(position) && position.step > 0) return { ...position, step: position.step - 1 };
  if (position.detours.length > 0) return exitDetour(position);
  const index = mainIndexOf(position, script) - 1;
  if (index < 0) return position;
  // In play the earlier scene opens at its last step, so that going back from b0 shows a2, just
  // what was on screen before.
  return onMainLine(
    position,
    index,
    position.mode === "play" ? getSceneStepCount(script.mainScenes[index]) : 0,
  );
}
