/*
 * Builds the palette-dependent styles for the two ways a document is drawn, as an outline and as a
 * map. Selection is styled so that it does not disturb layout: an outline line recolours a border
 * it already has, and a map node gets a ring laid over it. Node width and minimum height come from
 * MAP_LAYOUT instead of being written here, which ties the drawn nodes to that shared constant.
 */
import { DesignTokens, MAP_LAYOUT, type PaletteColors } from "@velmora/tokens";
import { StyleSheet } from "react-native";
import {
  CENTERED,
  CENTERED_ROW,
  circle,
  FILL_ROW,
  font,
  PILL,
  padding,
  ROW,
  surfaces,
} from "./parts";

const { radius, size, type } = DesignTokens;

/** Outline rows and map nodes. */
export function documentStyles(colors: PaletteColors) {
  const { card, inset } = surfaces(colors);
  // The const assertion keeps textAlign as the literal "center". Widened to string, it would not
  // fit the text style type. The type tokens are spread after this object, so a key they share
  // with it wins.
  const nodeText = { color: colors.textPrimary, textAlign: "center" } as const;
  // The unselected outline line keeps a transparent left border of 2.5, so selecting it does not
  // push the row sideways. mapNode sets the canvas background after the card and so overrides any
  // card background. Its height is a minimum, which lets long text grow the node, and the ring
  // follows because it is pinned to all four sides.
  return StyleSheet.create({
    outline: { paddingHorizontal: 14, paddingTop: 10, paddingBottom: 28 },
    outlineLine: {
      ...ROW,
      minHeight: 52,
      borderRadius: radius.control,
      borderLeftWidth: 2.5,
      borderLeftColor: "transparent",
    },
    outlineLineSelected: { borderLeftColor: colors.brand, backgroundColor: colors.selected },
    outlineLeafGutter: { ...CENTERED, width: size.touchAndroidDp, height: 44 },
    outlineLeafDot: { ...circle(5), backgroundColor: colors.border },
    outlineLeafDotSelected: { backgroundColor: colors.brand },
    outlineRow: {
      ...ROW,
      ...FILL_ROW,
      minHeight: 52,
      paddingVertical: 9,
      paddingLeft: 4,
      paddingRight: 10,
      gap: 8,
    },
    outlineBody: { ...FILL_ROW, gap: 2 },
    outlineText: { ...font(15, 22), color: colors.textPrimary },
    outlineBranchText: { ...font(16, 23, "500"), color: colors.textPrimary },
    outlineRootText: { ...font(18, 26, "600"), color: colors.textPrimary },
    outlineNotePreviewRow: { ...ROW, minWidth: 0, gap: 4 },
    outlineNotePreview: { ...type.caption, flexShrink: 1, color: colors.textSecondary },
    outlineCountPill: { ...PILL, ...inset, ...padding(7, 2) },
    outlineCountText: { ...font(11, 15, "600"), color: colors.brand },

    mapNode: {
      ...CENTERED,
      ...card,
      ...padding(16, 10),
      position: "absolute",
      width: MAP_LAYOUT.nodeWidth,
      minHeight: MAP_LAYOUT.nodeHeight,
      borderRadius: radius.control,
      backgroundColor: colors.canvas,
    },
    mapSelectionRing: {
      position: "absolute",
      top: 0,
      right: 0,
      bottom: 0,
      left: 0,
      borderWidth: 1.5,
      borderColor: colors.brand,
      borderRadius: radius.control,
    },
    mapText: { ...nodeText, ...type.nodeNormal },
    branchText: { ...nodeText, ...type.nodeBranch },
    rootText: { ...nodeText, ...type.nodeRoot },
    mapMetaRow: { ...CENTERED_ROW, marginTop: 4, maxWidth: "100%", gap: 6 },
    mapNoteChip: { ...ROW, flexShrink: 1, minWidth: 0, gap: 3 },
    mapNoteSnippet: { ...font(12, 17), flexShrink: 1, color: colors.textSecondary },
    inlineInput: {
      ...font(16, 23),
      color: colors.textPrimary,
      minHeight: 40,
      padding: 0,
      margin: 0,
      textAlignVertical: "center",
    },
  });
}
