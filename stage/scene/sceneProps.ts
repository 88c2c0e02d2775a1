import type { StageBlock, StageScene, StageThemePalette } from "@velmora/format";
import type { ImageSources } from "./imageAddress";

export type StageMode = "play" | "studio";

export interface StageCanvasProps extends ImageSources {
  scene: StageScene;
  theme: StageThemePalette;
  /** The studio shows every block with its marks. Playing reveals them step by step. */
  mode: StageMode;
  currentStep: number;
  selectedBlockId?: string | null;
  /** Stacks the two columns. */
  isNarrowPortrait: boolean;
  /** Smaller type and pictures. */
  compactLandscape: boolean;
  onSelectBlock?: (blockId: string) => void;
  /** A tap on a block outside the studio. */
  onPressBlockText?: (block: StageBlock) => void;
  onRequestRepairBlock?: (block: StageBlock) => void;
}
