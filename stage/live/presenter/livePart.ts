import type { StageThemePalette } from "@velmora/format";
import type { BusyAction } from "../../screen/stageState";
import type { CastState } from "./castStore";
import type { LiveRoutines } from "./liveRoutines";

/** What the parts of the live control sheet are drawn from. */
export interface LivePart {
  theme: StageThemePalette;
  cast: CastState;
  routines: LiveRoutines;
  busyAction?: BusyAction;
}
