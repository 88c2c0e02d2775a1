/*
 * Works out the colours in which a scene is drawn. A scene's theme, or else the stage's, selects a
 * built-in palette, and the stage's override for that same theme is laid over it. An accent on
 * which neither dark nor light text would be legible gives way to the built-in one. Block colours
 * are resolved last, against the finished palette, so that tokens follow theme and overrides.
 */
import { ownValue } from "./lookup";
import {
  normalizeStageThemeId,
  type STAGE_COLOR_TOKENS,
  type StagePayload,
  type StageScene,
  type StageThemeId,
  type StageThemeOverride,
} from "./stage";

/**
 * The shape of this object is the type of every palette, so a key added here must be added to the
 * dark theme too.
 */
const PAPER = {
  background: "#FBFBF9",
  surface: "#FFFFFF",
  surfaceAlt: "#F2F4F0",
  border: "rgba(20, 25, 23, 0.11)",
  ink: "#141917",
  muted: "#59664E",
  accent: "#536D32",
  accentSoft: "rgba(24, 136, 92, 0.09)",
  apricot: "#E69F87",
  danger: "#DC2626",
  warning: "#B45309",
  disabledBg: "#EBECE9",
  disabledFg: "#7D8681",
};

const THEMES: Record<StageThemeId, typeof PAPER> = {
  paper: PAPER,
  "stage-dark": {
    background: "#111614",
    surface: "#1A211D",
    surfaceAlt: "#242D28",
    border: "rgba(232, 238, 234, 0.16)",
    ink: "#F2F5F2",
    muted: "#B3BFAA",
    accent: "#A8BF64",
    accentSoft: "rgba(112, 199, 161, 0.16)",
    apricot: "#E69F87",
    danger: "#F87171",
    warning: "#FBBF24",
    disabledBg: "#202824",
    disabledFg: "#6C7A72",
  },
};

export type StageThemePalette = typeof PAPER & {
  id: StageThemeId;
  /** For text on the accent. */
  primaryInk: string;
};

const MIN_ACCENT_CONTRAST = 4.5;
/** A colour that cannot be read is given the benefit of the doubt. */
const UNKNOWN_CONTRAST = 7;

/** As WCAG 2.0 defines it; null for anything but three or six hexadecimal digits. */
function relativeLuminance(color: string): number | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(color.trim())?.[1];
  if (!digits) return null;
  // Each digit is doubled: "1a3" becomes "11aa33".
  const hex = digits.length === 3 ? digits.replace(/./g, "$&$&") : digits;
  const channel = (start: number) => {
    const value = Number.parseInt(hex.slice(start, start + 2), 16) / 255;
    return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * channel(0) + 0.7152 * channel(2) + 0.0722 * channel(4);
}

function contrastRatio(first: string, second: string): number {
  const [a, b] = [relativeLuminance(first), relativeLuminance(second)];
  if (a === null || b === null) return UNKNOWN_CONTRAST;
  // The 0.05 keeps the divisor above zero. White on black gives 1.05 / 0.05 = 21, the highest
  // ratio.
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);
}

function contrastForegroundFor(background: string, dark = "#141917", light = "#FFFFFF") {
  // On a tie the dark text wins. That includes a background that cannot be read, where both ratios
  // are 7.
  return contrastRatio(dark, background) >= contrastRatio(light, background) ? dark : light;
}

export function resolveStageThemePalette(
  themeId: unknown,
  override?: StageThemeOverride,
): StageThemePalette {
  const id = normalizeStageThemeId(themeId);
  const theme = THEMES[id];
  const chosen = (name: Exclude<keyof StageThemeOverride, "id">) =>
    (override?.id === id && override[name]) || theme[name];
  const wanted = chosen("accent");
  // Mid-tones fail even with the better of the two texts. At a luminance of 0.2, white reaches
  // 1.05 / 0.25 = 4.2 and the dark text about 4.2 as well, both under 4.5.
  const isLegible = contrastRatio(wanted, contrastForegroundFor(wanted)) >= MIN_ACCENT_CONTRAST;
  const accent = isLegible ? wanted : theme.accent;
  return {
    ...theme,
    id,
    background: chosen("background"),
    surface: chosen("surface"),
    ink: chosen("ink"),
    muted: chosen("muted"),
    apricot: chosen("apricot"),
    accent,
    primaryInk: contrastForegroundFor(accent),
  };
}

/** The scene's own theme, else the stage's, with the stage's colours for that theme. */
export function resolveScenePalette(
  stage: Pick<StagePayload, "themeId" | "themes">,
  scene?: Pick<StageScene, "themeId"> | null,
): StageThemePalette {
  // Normalized before the search below, since overrides are matched by id. An unknown theme name
  // on the scene therefore means "paper", not the stage's theme.
  const themeId = normalizeStageThemeId(scene?.themeId || stage.themeId);
  return resolveStageThemePalette(
    themeId,
    stage.themes.find(({ id }) => id === themeId),
  );
}

const TOKEN_FIELDS = {
  "token:jade": "accent",
  "token:apricot": "apricot",
  "token:ink": "ink",
  "token:muted": "muted",
} as const satisfies Record<(typeof STAGE_COLOR_TOKENS)[number], keyof StageThemePalette>;

export function resolveStageBlockColor(
  color: string | null | undefined,
  palette: StageThemePalette,
): string | undefined {
  const text = color?.trim();
  if (!text) return undefined;
  const field = ownValue(TOKEN_FIELDS, text);
  // A token yields the palette's current colour, so "token:jade" gives the accent after any
  // fallback. Other text is passed on, trimmed, as a colour of its own.
  return field ? palette[field] : text;
}
