/*
 * Supplies the styles that the stage's components share, and the helper with which they build
 * their own. A component calls the function it got from perTheme with its current palette while
 * rendering. A builder sees nothing but the palette, so values that change with the window or with
 * props have to be added as separate styles.
 */
import type { StageThemePalette } from "@velmora/format";
import { CENTERED, circle, FILL_ROW, font, perPalette, ROW } from "@velmora/ui";
import { StyleSheet } from "react-native";

/** Builds a set of styles once for each palette that asks for it. */
export function perTheme<Styles>(build: (theme: StageThemePalette) => Styles) {
  return perPalette(build);
}

/**
 * The opacity runs from 0 to 1, and the red is the same for every palette.
 */
export const dangerWash = (opacity: number) => `rgba(220, 38, 38, ${opacity})`;
export const warningWash = (opacity: number) => `rgba(180, 83, 9, ${opacity})`;

/**
 * Meant to be spread first into a larger style, so that keys after it can replace its own.
 */
export function outlined(backgroundColor: string, borderColor: string) {
  return { backgroundColor, borderColor, borderWidth: 1 };
}

/** What every screen and sheet of the stage is built from. */
export const stageStyles = perTheme((theme) =>
  StyleSheet.create({
    card: { ...outlined(theme.surface, theme.border), borderRadius: 16, padding: 14, gap: 12 },
    inset: { ...outlined(theme.surfaceAlt, theme.border), borderRadius: 14, padding: 12 },
    chosen: outlined(theme.accentSoft, theme.accent),
    round: { ...circle(44), ...CENTERED },
    row: { ...ROW, gap: 8 },
    wrap: { ...ROW, flexWrap: "wrap", gap: 8 },
    stack: { gap: 10 },
    fill: FILL_ROW,
    heading: { ...font(15, 22, "700"), color: theme.ink },
    body: { ...font(14, 21, "500"), color: theme.ink },
    label: { ...font(12, 18, "600"), color: theme.muted },
    hint: { ...font(12, 18), color: theme.muted },
    accent: { color: theme.accent },
    bold: { fontWeight: "700" },
    centered: { textAlign: "center" },
    figures: { fontVariant: ["tabular-nums"] },
    pressed: { opacity: 0.72 },
  }),
);
