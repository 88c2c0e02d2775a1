/*
 * Turns a scene's palette into opaque hex colours by blending each one onto a ground. The base
 * colours come first, since the others are laid on them or fall back to them. The requested
 * opacity is applied last, against the background, which itself does not fade.
 */
import {
  headingStyleOf,
  resolveScenePalette,
  resolveStageBlockColor,
  resolveStageThemePalette,
  type StageBlock,
  type StageScene,
  stageBlockType,
} from "@velmora/format";
import { inkOf } from "../../drawing/drawing";
import { CODE_WASH } from "../../drawing/richTextShapes";
import type { StageView } from "../view";

const HEX = /^#(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i;
/**
 * Takes whole numbers separated by commas. Percentages or channels separated by spaces do not
 * match and count as unreadable.
 */
const FUNCTIONAL = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*(?:,\s*(\d*\.?\d+)\s*)?\)$/i;

/**
 * Red, green and blue from 0 to 255, then the opacity from 0 to 1; `undefined` when the notation
 * is not known.
 */
function channelsOf(color: string): number[] | undefined {
  const ink = HEX.test(color) ? inkOf(color) : undefined;
  if (ink)
    return [
      ...[1, 3, 5].map((at) => Number.parseInt(ink.color.slice(at, at + 2), 16)),
      ink.opacity,
    ];
  // Without an alpha the fourth group is `undefined` and becomes 1, fully opaque.
  return FUNCTIONAL.exec(color)
    ?.slice(1)
    .map((part) => Number(part ?? 1));
}

/** What a colour looks like on a ground, as "#RRGGBB". One that cannot be read leaves the ground. */
function flatten(color: string, ground: string, opacity = 1): string {
  const [top, below] = [channelsOf(color.trim()), channelsOf(ground)];
  if (!top || !below) return ground;
  const alpha = Math.min(1, (top[3] ?? 1) * opacity);
  // Black with an alpha of 0.25 on white gives 0 × 0.25 + 255 × 0.75 = 191.25 for each channel, so
  // "#bfbfbf".
  const mixed = [0, 1, 2].map(
    (at) => Math.min(255, top[at] ?? 0) * alpha + (below[at] ?? 0) * (1 - alpha),
  );
  return `#${mixed.map((value) => Math.round(value).toString(16).padStart(2, "0")).join("")}`;
}

/**
 * A scene's palette in plain opaque colours: every format takes those, and none can carry markup.
 * With an `opacity` they fade into the background.
 */
export function colorsOf(stage: StageView, scene: StageScene, opacity = 1) {
  const palette = resolveScenePalette(stage, scene);
  const standard = resolveStageThemePalette(palette.id);
  // The standard theme's colour of the same name is the ground, so it steps in when the palette's
  // own cannot be read.
  const opaque = (name: "background" | "surface" | "ink" | "muted" | "accent") =>
    flatten(palette[name], standard[name]);
  const base = {
    background: opaque("background"),
    surface: opaque("surface"),
    ink: opaque("ink"),
    muted: opaque("muted"),
    accent: opaque("accent"),
  };
  const faded = (color: string) => flatten(color, base.background, opacity);
  // Laid on the card first and faded afterwards. The other way round, a translucent border would
  // mix with the background instead of the surface it lies on.
  const onCard = (color: string) => faded(flatten(color, base.surface));
  const ownColorOf = ({ color }: Pick<StageBlock, "color">, standIn: string) =>
    faded(flatten(resolveStageBlockColor(color, palette) ?? "", standIn));
  return {
    theme: {
      background: base.background,
      surface: faded(base.surface),
      surfaceAlt: faded(palette.surfaceAlt),
      ink: faded(base.ink),
      muted: faded(base.muted),
      accent: faded(base.accent),
      apricot: faded(palette.apricot),
      border: onCard(palette.border),
      accentSoft: onCard(palette.accentSoft),
      wash: onCard(CODE_WASH),
    },
    heading: ownColorOf(headingStyleOf(scene), base.ink),
    // Passes colours from `base`, not from `theme`: those are faded already, and `ownColorOf`
    // would fade them a second time.
    textOf: (block: StageBlock) => ownColorOf(block, base[stageBlockType(block).tone]),
    ruleOf: (block: StageBlock) => ownColorOf(block, base.accent),
  };
}

export type SceneColors = ReturnType<typeof colorsOf>;
