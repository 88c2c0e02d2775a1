import {
  playableStage,
  resolveActiveRoute,
  type StagePayload,
  sortBlocksBySlot,
} from "@velmora/format";
import {
  advance,
  dropVanishedDetours,
  mainIndexOf,
  type Position,
  START,
  sceneOnScreen,
} from "../player/position";
import type { StageMode } from "../scene/sceneProps";
import type { StageConfirmRequest } from "../sheets/confirmRequest";

/** A block's text or, without a block, the scene's speaker notes. */
export interface DraftTarget {
  sceneId: string;
  blockId?: string;
}

export interface Draft extends DraftTarget {
  text: string;
}

export type BusyAction =
  | "command"
  | "image"
  | "source-edit"
  | "undo"
  | "redo"
  | "recreate"
  | "export"
  | "import"
  | "import-pptx"
  | "live-start"
  | "live-republish"
  | "live-stop"
  | "live-question"
  | "live-vote";

/** "insert" and "rebind" are the two modes of the node picker. */
export type StageSheet =
  "outline" | "overview" | "export" | "import" | "insert" | "rebind" | "live" | StageConfirmRequest;

/** Everything that the stage screen shows. It is replaced whole. */
export interface StageState {
  isOpen: boolean;
  stage: StagePayload;
  script: ReturnType<typeof resolveActiveRoute>;
  position: Position;
  chromeVisible: boolean;
  showNotes: boolean;
  notice: string;
  sheet: StageSheet | null;
  sheetError: string;
  /** The operations under way, the newest last. */
  running: BusyAction[];
  selectedBlockId: string | null;
  /** Only what was typed and is not saved yet. Every other text is read from the stage. */
  drafts: Draft[];
  editorFocused: boolean;
  newRouteName: string;
  showNewRouteInput: boolean;
}

export const stageKeyOf = ({ documentId, sheetId }: StagePayload) => `${documentId}:${sheetId}`;

/** Only the studio shows what has lost its topic, so that it can be repaired. */
function scriptOf(stage: StagePayload, mode: StageMode) {
  return resolveActiveRoute(mode === "play" ? playableStage(stage) : stage);
}

/** Every opening starts afresh, but for the few things that are taken from the one before. */
export function openingState(stage: StagePayload, before?: StageState): StageState {
  return {
    isOpen: true,
    stage,
    script: scriptOf(stage, START.mode),
    position: START,
    chromeVisible: true,
    showNotes: before?.showNotes ?? false,
    notice: stage.syncNotice ?? "",
    sheet: null,
    sheetError: "",
    running: before?.running ?? [],
    selectedBlockId: null,
    drafts: [],
    editorFocused: false,
    newRouteName: before?.newRouteName ?? "",
    showNewRouteInput: before?.showNewRouteInput ?? false,
  };
}

type Script = StageState["script"];

/** The place where a scene is now or, when it is not there any more, the next one that is. */
function placeAfter(index: number, before: Script, now: Script): number {
  const next = before.mainScenes.slice(index).find(({ id }) => now.scenesById.has(id));
  const last = now.mainScenes.length - 1;
  return next ? now.mainScenes.findIndex(({ id }) => id === next.id) : Math.min(index, last);
}

/** The position of the same scene in another script. */
function inScript(position: Position, before: Script, now: Script): Position {
  const detours = position.detours.map((detour) => ({
    ...detour,
    returnSceneIndex: placeAfter(detour.returnSceneIndex, before, now),
  }));
  const requestedIndex = placeAfter(mainIndexOf(position, before), before, now);
  return dropVanishedDetours({ ...position, requestedIndex, detours }, now);
}

/** A newer version of the same presentation keeps the position. */
export function withStage(state: StageState, stage: StagePayload): StageState {
  if (stage === state.stage) return state;
  const script = scriptOf(stage, state.position.mode);
  const news = stage.syncNotice !== state.stage.syncNotice && stage.syncNotice;
  return {
    ...state,
    stage,
    script,
    position: dropVanishedDetours(state.position, script),
    notice: news || state.notice,
  };
}

/** Whatever others do to the map, the talk goes on where it was. */
export function withMapChange(state: StageState, stage: StagePayload): StageState {
  const next = withStage(state, stage);
  const isSameRoute = next.script.route?.id === state.script.route?.id;
  return next === state || !isSameRoute
    ? next
    : { ...next, position: inScript(state.position, state.script, next.script) };
}

/** The same scene stays on screen or, when that is not played, the next one that is. */
export function inMode(state: StageState, mode: StageMode): StageState {
  const position = advance(state.position, { type: "switchMode", mode }, state.script);
  if (position === state.position) return state;
  const script = scriptOf(state.stage, mode);
  return { ...state, script, position: inScript(position, state.script, script) };
}

/** The scene on screen and its selected block, which is the first one unless another was chosen. */
export function focusOf({ position, script, selectedBlockId }: StageState) {
  const scene = sceneOnScreen(position, script);
  const blocks = sortBlocksBySlot(scene?.blocks ?? []);
  return {
    scene,
    block: blocks.find(({ id }) => id === selectedBlockId) ?? blocks[0],
    mainIndex: mainIndexOf(position, script),
  };
}
