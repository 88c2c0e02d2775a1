/*
 * Builds the general-purpose share of the styles that depend on a palette. makeStyles spreads this
 * result first, so a key repeated by a later builder would silently replace the one here. frameFor
 * keeps the merged styles for each palette object, so a colour changed inside that object
 * afterwards would not reach them.
 */
import { DesignTokens, type PaletteColors } from "@velmora/tokens";
import { StyleSheet } from "react-native";
import { CENTERED, circle, DEPTH, font, PILL, padding, ROW, surfaces } from "./parts";

/** Screens, buttons, text, empty states and notices. */
export function baseStyles(colors: PaletteColors) {
  // Entries set their own values after spreading the card: the notice's borderRadius of 18 wins
  // over any radius the card brings.
  const { card } = surfaces(colors);
  // Some entries are only differences and must follow a fuller one in a style array.
  // iconButtonCompact changes the circle from 44 to 38 but has no centring of its own, and
  // primaryButton and dangerButton set colours without a size. primaryLabel takes the canvas
  // colour because it is read against the brand fill.
  return StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.canvas },
    flex: { flex: 1 },

    iconButton: { ...CENTERED, ...circle(44) },
    iconButtonCompact: circle(38),
    iconButtonFloating: { ...card, ...DEPTH.control },
    textButton: {
      ...CENTERED,
      ...PILL,
      ...card,
      ...DEPTH.control,
      ...padding(14, 8),
      minWidth: 56,
      minHeight: 38,
    },
    dangerButton: { backgroundColor: colors.surface, borderColor: colors.danger },
    controlPressed: { backgroundColor: colors.surfaceRaised },
    primaryPressed: { backgroundColor: colors.brandHover },
    primaryButton: { backgroundColor: colors.brand, borderColor: colors.brand },
    buttonLabel: { ...font(14, 20, "600"), color: colors.textPrimary, textAlign: "center" },
    primaryLabel: { color: colors.canvas },
    dangerText: { color: colors.danger },
    disabled: { opacity: 0.36 },

    body: { ...font(16, 24), color: colors.textPrimary },
    secondary: { ...DesignTokens.type.small, color: colors.textSecondary },
    caption: { ...DesignTokens.type.caption, color: colors.textSecondary },
    rowTitle: { ...font(16, 23, "600"), color: colors.textPrimary },
    title: { ...font(16, 23, "600"), color: colors.textPrimary },
    noteTitle: { ...font(18, 26, "600"), color: colors.textPrimary, marginTop: 6 },
    errorText: { ...font(14, 21), color: colors.danger },

    center: { ...CENTERED, flexGrow: 1, padding: 28, gap: 12 },
    emptyTitle: { ...font(19, 27, "600"), color: colors.textPrimary, textAlign: "center" },
    emptyMessage: {
      ...font(14, 22),
      color: colors.textSecondary,
      textAlign: "center",
      maxWidth: 272,
    },
    notice: { ...card, ...DEPTH.island, ...padding(14, 10), borderRadius: 18, gap: 6 },
    noticeRow: { ...ROW, minWidth: 0, gap: 8 },
    navSide: { ...CENTERED, minWidth: 64, minHeight: 48 },
    renameField: {
      ...card,
      borderRadius: 10,
      paddingHorizontal: 14,
      marginTop: 6,
      marginBottom: 12,
    },
  });
}
