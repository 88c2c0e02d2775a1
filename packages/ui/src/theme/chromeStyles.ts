/*
 * Builds the palette-dependent styles for the editor's header, view switch, toolbars and viewport
 * controls. The palette first becomes a few surface fragments, which the entries combine with
 * layout parts and token sizes, placing their own values last so that these win. makeStyles
 * spreads the result after the base and library styles and before the document and panel styles,
 * so a key name shared with one of them would overwrite or be overwritten without an error.
 */
import { DesignTokens, type PaletteColors } from "@velmora/tokens";
import { StyleSheet } from "react-native";
import {
  CENTERED,
  CENTERED_ROW,
  circle,
  DEPTH,
  FILL_ROW,
  font,
  HAIRLINE,
  PILL,
  padding,
  ROW,
  surfaces,
} from "./parts";

/**
 * These tokens do not depend on the palette, so they are read once, outside the builder.
 */
const { size, spacing, type } = DesignTokens;

/** What floats over an open document: the header, its islands and the bottom bars. */
export function chromeStyles(colors: PaletteColors) {
  // The island fragment underlies the header groups, the view switch, the focus banner and both
  // bars, so a change to it shows in all of them. The selected view segment and the active tool
  // button are the very same active fragment and cannot differ unless one gets its own entry.
  const { island, inset, active, brandPill } = surfaces(colors);
  // Compact entries name only what changes and belong after the full entry. addButtonCompact takes
  // minWidth from 96 to 46 and drops the side padding of 15 and margin of 3 to 0, while the
  // minHeight of 44 stays. viewportControlPill spreads DEPTH.control after the island, so a key
  // found in both comes from DEPTH.control.
  return StyleSheet.create({
    editorHeader: { ...ROW, minHeight: 46, gap: 8 },
    editorHeaderCompact: { minHeight: 40, gap: 6 },
    headerDocument: {
      ...island,
      flexShrink: 1,
      minWidth: 0,
      minHeight: 44,
      paddingLeft: 14,
      paddingRight: 8,
      gap: 4,
    },
    headerDocumentCompact: { minHeight: 38, paddingLeft: 12, paddingRight: 6 },
    headerTitle: {
      ...ROW,
      ...PILL,
      flexShrink: 1,
      minWidth: 0,
      minHeight: 38,
      paddingVertical: 4,
      paddingRight: 2,
      gap: 4,
    },
    headerTitleText: { flexShrink: 1, minWidth: 0 },
    saveIndicator: { ...CENTERED, ...PILL, height: 32, minWidth: 22, paddingHorizontal: 4 },
    saveStatusPillError: { ...inset, borderColor: colors.danger },

    viewSegmented: { ...island, minHeight: 44, padding: 3 },
    viewSegment: {
      ...CENTERED_ROW,
      ...PILL,
      minWidth: 46,
      minHeight: 36,
      paddingHorizontal: 11,
      gap: 4,
    },
    viewSegmentIconOnly: { minWidth: 38, paddingHorizontal: 8 },
    viewSegmentActive: active,
    viewSegmentText: { ...font(13, 18, "500"), color: colors.textSecondary },
    viewSegmentTextActive: { fontWeight: "600", color: colors.brand },

    focusBanner: {
      ...island,
      minHeight: 44,
      maxWidth: "100%",
      paddingLeft: 4,
      paddingRight: 14,
      paddingVertical: 3,
      gap: 6,
    },
    focusBranchTitle: { ...font(13, 19, "600"), flexShrink: 1, color: colors.textPrimary },

    headerIsland: { ...island, minHeight: size.touchIOS, padding: spacing[1], gap: 2 },
    headerToolBtn: {
      ...CENTERED_ROW,
      ...PILL,
      minWidth: size.controlDesktop,
      minHeight: size.controlDesktop,
      paddingHorizontal: 10,
      gap: 5,
    },
    headerToolBtnActive: active,
    headerToolBtnPrimary: {
      ...DEPTH.control,
      backgroundColor: colors.brand,
      paddingHorizontal: 12,
    },
    headerToolLabel: { ...type.small, fontWeight: "500", color: colors.textPrimary },
    headerToolLabelActive: { fontWeight: "600", color: colors.brand },
    headerToolLabelPrimary: { fontWeight: "600", color: colors.canvas },

    editorToolbar: { ...island, ...padding(8, 5), minHeight: 56 },
    editorToolbarWide: { width: 520, alignSelf: "center" },
    toolbarDivider: {
      width: HAIRLINE,
      height: 22,
      marginHorizontal: 3,
      backgroundColor: colors.border,
    },
    addButton: {
      ...brandPill,
      ...DEPTH.control,
      minWidth: 96,
      minHeight: 44,
      paddingHorizontal: 15,
      marginHorizontal: 3,
      gap: 5,
    },
    addButtonCompact: { minWidth: 46, paddingHorizontal: 0, marginHorizontal: 0 },
    addLabel: { ...font(14, 20, "600"), color: colors.canvas },
    toolbarSpace: FILL_ROW,

    keyboardBar: { ...island, ...padding(8, 4), minHeight: 50, gap: 6 },
    keyboardBarCompact: { minHeight: 42, paddingVertical: 2 },
    keyboardChip: {
      ...CENTERED_ROW,
      ...PILL,
      ...inset,
      minHeight: 40,
      paddingHorizontal: 12,
      gap: 5,
    },
    keyboardChipCompact: { minHeight: 34, paddingHorizontal: 9 },
    keyboardChipLabel: { ...font(13, 18, "500"), color: colors.textPrimary },
    keyboardNoteDot: { ...circle(5), backgroundColor: colors.brand },
    keyboardDoneButton: {
      ...brandPill,
      ...DEPTH.control,
      minWidth: 72,
      minHeight: 40,
      paddingHorizontal: 15,
      gap: 4,
    },
    keyboardDoneButtonCompact: { minHeight: 34, paddingHorizontal: 12 },
    keyboardDoneLabel: { ...font(14, 20, "600"), color: colors.canvas },

    viewportControlPill: {
      ...island,
      ...DEPTH.control,
      ...padding(spacing[2], spacing[1]),
      minHeight: size.touchIOS,
      gap: 4,
    },
  });
}
