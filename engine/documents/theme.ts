/*
 * Converts a map's theme between the form the application uses and the fields a document stores.
 * On the way in, tokens equal to the preset's are dropped; on the way out, the stored ones are
 * laid over the preset's, so an omitted token takes whatever value the preset has when read.
 * Tokens that checkThemeToken objects to are left out in both directions.
 */
import { checkThemeToken, type DocumentTheme, isRecord } from "@velmora/format";
import { MAP_THEMES } from "./catalog/themes";
import { type Fields, textOf } from "./crdt/fields";

export function findPreset(id: string | undefined) {
  return MAP_THEMES.find((preset) => preset.id === id);
}

function soundTokens(tokens: object): [string, string][] {
  return Object.entries(tokens).filter(([key, value]) => !checkThemeToken(key, value));
}

/** A document stores its preset's id, and of the tokens only those that differ from the preset's. */
export function themeFields(theme: DocumentTheme | undefined): Fields {
  const presetTokens = findPreset(theme?.id)?.tokens;
  const { "line.shape": lineShape, ...own } = Object.fromEntries(
    soundTokens(theme?.tokens ?? {}).filter(([key, value]) => presetTokens?.[key] !== value),
  );
  return {
    themeId: theme?.id,
    themeTokens: Object.keys(own).length > 0 ? own : undefined,
    lineShape,
  };
}

export function readTheme({ themeId, themeTokens, lineShape }: Fields): DocumentTheme | undefined {
  const id = textOf(themeId) || undefined;
  // The separate lineShape field is spread last, so it replaces any "line.shape" inside
  // themeTokens.
  const own = soundTokens({ ...(isRecord(themeTokens) && themeTokens), "line.shape": lineShape });
  if (!id && own.length === 0) return undefined;
  return { ...(id && { id }), tokens: { ...findPreset(id)?.tokens, ...Object.fromEntries(own) } };
}
