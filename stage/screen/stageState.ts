import { resolveActiveRoute, type StagePayload, sortBlocksBySlot } from "@velmora/format";
import {
  dropVanishedDetours,
  mainIndexOf,
  type Position,
  START,
  sceneOnScreen,
} from "../player/position";
import type { StageConfirmRequest } from "../sheets/confirmRequest";
import type { Draft } from "../studio/drafts";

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

/** Every opening starts afresh, but for the few things that are taken from the one before. */
export function openingState(stage: StagePayload, before?: StageState): StageState {
  return {
    isOpen: true,
    stage,
    script: resolveActiveRoute(stage),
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

/** A newer version of the same presentation keeps the position. */
export function withStage(state: StageState, stage: StagePayload): StageState {
  if (stage === state.stage) return state;
  const script = resolveActiveRoute(stage);
  const news = stage.syncNotice !== state.stage.syncNotice && stage.syncNotice;
  return {
    ...state,
    stage,
    script,
    position: dropVanishedDetours(state.position, script),
    notice: news || state.notice,
  };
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
