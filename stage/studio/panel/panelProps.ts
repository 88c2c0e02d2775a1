/*
 * Declares the one object that the screen hands to the studio panel and that its parts pass on as
 * `panel`. It joins the session's studio routines, which carry out the edits, with the state to
 * draw and the callbacks for drafts, focus, navigation and sheets.
 */
import type {
  StageBlock,
  StagePayload,
  StageRoute,
  StageScene,
  StageThemePalette,
} from "@velmora/format";
import type { ConfirmedTextInputHandle } from "@velmora/ui";
import type { Ref } from "react";
import type { StageSession } from "../../screen/stageSession";
import type { StageConfirmRequest } from "../../sheets/confirmRequest";

/**
 * Derived from the session type, so a routine added or changed there reaches the panel's props
 * without a second declaration.
 */
type Routines = StageSession["studio"];

export interface StudioPanelProps extends Routines {
  stage: StagePayload;
  activeRoute?: StageRoute;
  activeScenes: StageScene[];
  /**
   * Absent when there is no scene to show; the scene settings, the notes card and the canvas tab
   * are then left out.
   */
  currentScene?: StageScene;
  selectedBlock?: StageBlock;
  theme: StageThemePalette;
  /**
   * Either this or `busy` locks the buttons that are not marked `unlocked`.
   */
  readonly: boolean;
  busy: boolean;
  /** The place on the main line. In a detour, the place that it returns to. */
  canSwitchMainIndex: number;
  inDetour: boolean;
  showNotes: boolean;
  textDraft: string;
  notesDraft: string;
  newRouteName: string;
  showNewRouteInput: boolean;
  textInputRef: Ref<ConfirmedTextInputHandle>;
  notesInputRef: Ref<ConfirmedTextInputHandle>;
  onChangeTextDraft(text: string): void;
  onChangeNotesDraft(text: string): void;
  onChangeNewRouteName(text: string): void;
  onToggleNewRouteInput(): void;
  onFocusEditorInput(): void;
  onBlurEditorInput(): void;
  onCommitTextDraft(): void;
  onCommitNotesDraft(): void;
  onSelectMainScene(index: number): void;
  onRequestConfirm(request: StageConfirmRequest): void;
  onOpenSourcePicker(mode: "insert" | "rebind"): void;
  onOpenImport(): void;
  onOpenExport(): void;
  onOpenAiPresentation?(): void;
}

export interface PanelPart {
  panel: StudioPanelProps;
}
