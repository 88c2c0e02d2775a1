import { DesignTokens } from "@velmora/tokens";
import { CENTERED, circle, FILL_ROW, HAIRLINE, padding, ROW } from "@velmora/ui";
import { StyleSheet } from "react-native";

const { radius } = DesignTokens;

/** Sizes and layout that the dialogs and the inspector share. Callers add their frame's colours. */
export const dialogStyles = StyleSheet.create({
  row: { ...ROW, gap: 8 },
  fill: FILL_ROW,
  grid2: { flexDirection: "row", flexWrap: "wrap", gap: 10 },
  layoutCard: { flexBasis: "48%", flexGrow: 1, minWidth: 140 },
  themeCardWide: { flexBasis: "48.5%", flexGrow: 1, minWidth: 230 },
  themeSwatchCanvas: {
    width: 54,
    height: 44,
    padding: 6,
    justifyContent: "space-between",
    borderRadius: 8,
    borderWidth: HAIRLINE,
  },
  themeSwatchRoot: { width: 24, height: 11, borderRadius: 3, borderWidth: 1 },
  themeDotsRow: { ...ROW, gap: 3 },
  themeBranchDot: circle(7),
  inspectorWrap: { gap: 16, marginTop: 4 },
  inspectorBlock: { gap: 8 },
  inspectorCard: { padding: 12, borderWidth: 1 },
  /** Shares its row equally with the other chips. */
  evenChip: { flex: 1, paddingHorizontal: 0 },
  linkRow: {
    ...ROW,
    ...padding(10, 6),
    minHeight: 42,
    gap: 8,
    borderRadius: radius.control,
    borderWidth: HAIRLINE,
  },
  /** Eight swatches just fit the docked inspector. */
  swatchRow: { flexDirection: "row", flexWrap: "wrap", columnGap: 6, rowGap: 10 },
  swatchCircle: { ...CENTERED, ...circle(32) },
});
