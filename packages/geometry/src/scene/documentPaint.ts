import {
  type DocumentTheme,
  type MapThemePreset,
  type MapThemeTokens,
  readThemeChoice,
} from "@velmora/format";
import type { PaletteColors } from "@velmora/tokens";
import { type MapThemePaint, resolveMapThemePaint } from "../themePaint";

/** The tokens that the theme carries, else those of the preset that it names. */
export function themeTokensOf(
  theme: DocumentTheme | undefined,
  presets: readonly MapThemePreset[] | undefined,
): MapThemeTokens | undefined {
  if (!theme?.id) return undefined;
  if (theme.tokens && Object.keys(theme.tokens).length > 0) return theme.tokens;
  return presets?.find(({ id }) => id === theme.id)?.tokens;
}

/** Without a preset a map takes the application's palette, but keeps its chosen line shape. */
export function resolveDocumentPaint(
  theme: DocumentTheme | undefined,
  presets: readonly MapThemePreset[] | undefined,
  colors: PaletteColors,
): MapThemePaint {
  const paint = resolveMapThemePaint(themeTokensOf(theme, presets), colors);
  return { ...paint, lineShape: readThemeChoice(theme?.tokens, "line.shape") ?? paint.lineShape };
}
