import type { EngineDocument, StagePayload, StageThemePalette } from "@velmora/format";
import type { AppActions } from "@velmora/model";
import type { Ref } from "react";
import type { CastState } from "../live/presenter/castStore";
import type { StageSession } from "./stageSession";
import type { focusOf, StageState } from "./stageState";

export interface StageModalHandle {
  /** Does what the back button does: closes the open sheet, or else saves and closes the screen. */
  dismiss(): void;
  hasOpenSheet(): boolean;
}

export interface StageModalProps {
  ref?: Ref<StageModalHandle>;
  visible: boolean;
  stage: StagePayload | null;
  actions: AppActions;
  document: EngineDocument | null;
  assetDataUris?: Readonly<Record<string, string>>;
  /** False also once the sign-in has expired. */
  signedIn?: boolean;
  readonly?: boolean;
  reducedMotion: boolean;
  onStageChange?(stage: StagePayload): void;
  onClose(): void;
  /** Shows that node in the map. */
  onSelectFocusNode?(nodeId: string): void;
  onOpenAiPresentation?(): void;
  onOpenAccount(): void;
}

/** What the parts of the stage screen are drawn from. */
export interface ScreenPart extends ReturnType<typeof focusOf> {
  owner: StageModalProps;
  session: StageSession;
  state: StageState;
  cast: CastState;
  /** The palette of the scene on screen, which the bars and sheets take too. */
  theme: StageThemePalette;
}
