import { resolveStageThemePalette, type StageThemePalette } from "@velmora/format";

/** The fixed dark look of the remote and of a paused picture, whatever the stage's theme. */
export const NIGHT: StageThemePalette = {
  ...resolveStageThemePalette("stage-dark"),
  background: "#172114",
  surface: "#212D1D",
  surfaceAlt: "#283623",
  border: "#3A4A33",
  ink: "#F5F4EB",
  muted: "#B3BFAA",
  accent: "#A8BF64",
  accentSoft: "#35451F",
  primaryInk: "#172114",
  danger: "#E07A5F",
};
