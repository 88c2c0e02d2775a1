/*
 * Holds the style fragments that the theme's sheets spread into their entries. What depends on the
 * palette comes from `surfaces`; the rest is fixed or worked out from sizes. Later keys win when
 * fragments are combined.
 */
import { depth } from "@velmora/platform/depth";
import type { PaletteColors } from "@velmora/tokens";
import { StyleSheet, type TextStyle } from "react-native";

/** The three shadow depths of the interface. */
export const DEPTH = { control: depth(3), island: depth(5), sheet: depth(16) };

/**
 * A radius beyond half the height is cut down to fit, so the ends are round at any ordinary size.
 */
export const PILL = { borderRadius: 999 } as const;
export const ROW = { flexDirection: "row", alignItems: "center" } as const;
export const CENTERED = { alignItems: "center", justifyContent: "center" } as const;
export const CENTERED_ROW = { ...ROW, ...CENTERED } as const;
/** Takes the free width of a row and lets long text shrink. */
export const FILL_ROW = { flex: 1, minWidth: 0 } as const;
export const HAIRLINE = StyleSheet.hairlineWidth;

export function font(fontSize: number, lineHeight: number, fontWeight?: TextStyle["fontWeight"]) {
  // Without a weight the key is left out, because a spread `undefined` would wipe out a weight set
  // earlier.
  return fontWeight ? { fontSize, lineHeight, fontWeight } : { fontSize, lineHeight };
}

export function padding(paddingHorizontal: number, paddingVertical: number) {
  return { paddingHorizontal, paddingVertical };
}

export function circle(size: number) {
  return { width: size, height: size, borderRadius: size / 2 };
}

/** The fills and outlines that many styles share. */
export function surfaces(colors: PaletteColors) {
  // Spread this before a thinner `borderWidth`, or its 1 wins. It sets no radius, so `island`
  // keeps the one from `PILL`.
  const card = { backgroundColor: colors.surface, borderWidth: 1, borderColor: colors.border };
  return {
    card,
    softCard: { ...card, borderWidth: HAIRLINE },
    inset: { ...card, backgroundColor: colors.surfaceRaised, borderWidth: HAIRLINE },
    active: { backgroundColor: colors.selected, borderWidth: 1, borderColor: colors.brand },
    island: { ...ROW, ...PILL, ...card, ...DEPTH.island },
    brandPill: { ...CENTERED_ROW, ...PILL, backgroundColor: colors.brand },
    separator: { borderBottomWidth: HAIRLINE, borderBottomColor: colors.border },
  };
}
