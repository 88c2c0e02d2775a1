/*
 * Builds the `withTiming` configurations for containers that come and go and for content that
 * changes in place. Durations are looked up by token name, and each container motion adds a limit
 * slightly longer than its exit. These objects are made once, at module level, because
 * `usePresence` has its motion among its effect's dependencies: a new object on each render would
 * start the animation again.
 */
import { MOTION_MS } from "@velmora/tokens";
import { Easing, ReduceMotion, type WithTimingConfig } from "react-native-reanimated";

type Curve = WithTimingConfig["easing"];

/**
 * The in curves start slowly and serve exits; the out curves slow down towards rest and serve
 * entrances.
 */
const QUAD_IN = Easing.in(Easing.quad);
const QUAD_OUT = Easing.out(Easing.quad);
const CUBIC_IN = Easing.in(Easing.cubic);
const CUBIC_OUT = Easing.out(Easing.cubic);

/**
 * Follows the device's reduced-motion setting, whatever `reducedMotion` a component is given.
 */
function timing(duration: keyof typeof MOTION_MS, easing: Curve): WithTimingConfig {
  return { duration: MOTION_MS[duration], easing, reduceMotion: ReduceMotion.System };
}

interface Track {
  enter: WithTimingConfig;
  exit: WithTimingConfig;
}

/** How a container comes and goes: it fades on one track and moves on the other. */
export interface PresenceMotion {
  fade: Track;
  move: Track;
  /** The exit counts as over after this long, even if its animation never reports back. */
  exitLimitMs: number;
}

/**
 * The end of the move ends the whole exit, so a fade that lasted longer would be cut short.
 */
export const SHEET_MOTION: PresenceMotion = {
  fade: { enter: timing("scrimEnter", QUAD_OUT), exit: timing("scrimExit", QUAD_IN) },
  move: { enter: timing("sheetEnter", CUBIC_OUT), exit: timing("sheetExit", CUBIC_IN) },
  exitLimitMs: MOTION_MS.sheetExit + 64,
};

/**
 * One track for both values keeps fade and slide in step.
 */
const CHROME_TRACK = {
  enter: timing("chromeEnter", CUBIC_OUT),
  exit: timing("chromeExit", QUAD_IN),
};

export const CHROME_MOTION: PresenceMotion = {
  fade: CHROME_TRACK,
  move: CHROME_TRACK,
  exitLimitMs: MOTION_MS.chromeExit + 48,
};

const PANEL_TRACK = { enter: timing("panel", CUBIC_OUT), exit: timing("panel", CUBIC_IN) };

export const PANEL_MOTION: PresenceMotion = {
  fade: PANEL_TRACK,
  move: PANEL_TRACK,
  exitLimitMs: MOTION_MS.panel + 64,
};

export const STAGE_MOTION: PresenceMotion = {
  fade: { enter: timing("stageEnter", CUBIC_OUT), exit: timing("stageExit", QUAD_IN) },
  move: { enter: timing("stageEnter", CUBIC_OUT), exit: timing("stageExit", CUBIC_IN) },
  exitLimitMs: MOTION_MS.stageExit + 64,
};

/**
 * A single curve is enough for changes in place, which start displaced or dimmed and only return
 * to rest.
 */
export const SCENE_CHANGE = timing("stageScene", CUBIC_OUT);
export const SURFACE_CHANGE = timing("chromeEnter", QUAD_OUT);
