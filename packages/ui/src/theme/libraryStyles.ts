/*
 * Builds the palette-dependent styles for the document library: its heading and search field, the
 * featured card, the document rows and the create button floating at the bottom. Shared surface
 * fragments supply the look and each entry adds its own measures after them. The header, search
 * field and bottom bar all stand 20 from the sides, so that figure has to change in each of them
 * to keep the edges in line.
 */
import { DesignTokens, type PaletteColors } from "@velmora/tokens";
import { StyleSheet } from "react-native";
import { CENTERED, circle, DEPTH, FILL_ROW, font, PILL, padding, ROW, surfaces } from "./parts";

/**
 * Tokens are the same for every palette, so they stay outside the builder.
 */
const { radius, type } = DesignTokens;

/**
 * Runs once for each palette object when reached through frameFor, so its result must depend on
 * nothing but the colours and constants.
 */
export function libraryStyles(colors: PaletteColors) {
  // softCard serves only the featured branch pills and separator only the row container, so either
  // can be restyled without touching the other entries here.
  const { card, softCard, inset, brandPill, separator } = surfaces(colors);
  // The more-button overlay and the bottom bar are positioned absolutely and take no room in the
  // layout. The right padding of 42 on the featured top row and 28 on the title therefore holds
  // their content back from the card's right edge. Compact entries are layered over the full ones:
  // the create button goes from a minHeight of 52 to 44 and from side padding of 28 to 22, but
  // keeps its minWidth of 188.
  return StyleSheet.create({
    libraryHeader: {
      flexDirection: "row",
      alignItems: "flex-end",
      minHeight: 68,
      paddingHorizontal: 20,
      paddingTop: 10,
      paddingBottom: 6,
    },
    libraryHeaderCompact: { alignItems: "center", minHeight: 46, paddingTop: 4, paddingBottom: 4 },
    libraryHeading: {
      ...type.display,
      fontWeight: "600",
      letterSpacing: -0.4,
      color: colors.textPrimary,
    },
    libraryHeadingCompact: type.title,
    librarySubtitle: { ...type.caption, color: colors.textSecondary },
    librarySearch: {
      ...ROW,
      ...PILL,
      ...card,
      ...DEPTH.control,
      minHeight: 46,
      marginHorizontal: 20,
      marginTop: 4,
      marginBottom: 10,
    },
    searchGlyph: { marginLeft: 14, marginRight: 8 },
    librarySearchInput: {
      ...FILL_ROW,
      ...font(15, 22),
      color: colors.textPrimary,
      minHeight: 44,
      paddingVertical: 8,
      paddingRight: 12,
    },
    librarySectionLabel: {
      ...font(12, 18, "600"),
      color: colors.textSecondary,
      marginTop: 18,
      marginBottom: 6,
    },

    featuredCardWrap: { minWidth: 0 },
    featuredCardMain: { ...card, ...padding(16, 14), borderRadius: radius.panel, gap: 10 },
    featuredCardMainCompact: { paddingVertical: 10, gap: 6 },
    featuredTopRow: { ...ROW, justifyContent: "space-between", minHeight: 28, paddingRight: 42 },
    featuredDot: { ...circle(6), backgroundColor: colors.brand },
    featuredBadgeText: { ...font(12, 18, "600"), color: colors.brand },
    featuredTitle: { ...font(20, 28, "600"), color: colors.textPrimary, paddingRight: 28 },
    featuredDiagramBox: {
      ...ROW,
      ...padding(12, 10),
      minHeight: 68,
      borderRadius: radius.node,
      backgroundColor: colors.surfaceRaised,
    },
    featuredRootPill: {
      ...card,
      ...padding(10, 6),
      maxWidth: 112,
      borderRadius: radius.control,
      borderLeftWidth: 3,
      borderLeftColor: colors.brand,
    },
    featuredRootPillText: { ...font(13, 18, "600"), color: colors.textPrimary },
    featuredBranchesCol: { ...FILL_ROW, gap: 4 },
    featuredBranchPill: {
      ...softCard,
      ...padding(9, 3),
      borderRadius: 6,
      maxWidth: "100%",
      alignSelf: "flex-start",
    },
    featuredBranchText: { ...font(12, 17), color: colors.textSecondary },
    featuredMoreOverlay: { position: "absolute", top: 8, right: 10 },

    libraryRowContainer: { ...ROW, ...separator },
    libraryRow: { ...ROW, ...FILL_ROW, ...padding(4, 13), minHeight: 74, gap: 12 },
    documentGlyph: { ...CENTERED, ...inset, width: 36, height: 36, borderRadius: 10 },
    libraryRowBody: { ...FILL_ROW, gap: 2 },
    libraryBranchPreview: { ...font(13, 19), color: colors.textSecondary },

    libraryBottomBar: {
      position: "absolute",
      left: 20,
      right: 20,
      bottom: 12,
      zIndex: 20,
      alignItems: "center",
    },
    libraryPrimaryCreate: {
      ...brandPill,
      ...DEPTH.island,
      minHeight: 52,
      minWidth: 188,
      paddingHorizontal: 28,
      gap: 8,
    },
    libraryPrimaryCreateCompact: { minHeight: 44, paddingHorizontal: 22 },
    libraryPrimaryCreateLabel: { ...font(16, 22, "600"), color: colors.canvas },
  });
}
