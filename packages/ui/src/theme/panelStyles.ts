/*
 * Builds the style entries for sheets, docked panels and their contents from one palette.
 * `panelStyles` spreads shared fragments into each entry and then writes the keys that differ, so
 * the order inside an entry matters: the later key wins. Entries such as `formCompact` hold just
 * the keys that change, and take effect when listed after their base style.
 */
import { DesignTokens, type PaletteColors } from "@velmora/tokens";
import { StyleSheet } from "react-native";
import { DEPTH, FILL_ROW, font, padding, ROW, surfaces } from "./parts";

/**
 * `type` is an ordinary value here, a set of text styles, of which `noteHelper` spreads the
 * caption.
 */
const { radius, type } = DesignTokens;

// A corner or side named on its own wins over the shorthand, so the variants of a sheet name each.
const corners = (top: number, bottom: number) => ({
  borderTopLeftRadius: top,
  borderTopRightRadius: top,
  borderBottomLeftRadius: bottom,
  borderBottomRightRadius: bottom,
});

/**
 * Clockwise from the top. Zeros are written out so that a variant laid over `sheet` clears its
 * edges: `borders(0, 0, 0, 1)` turns the top and right widths from 1 to 0 and leaves a line on the
 * left.
 */
const borders = (top: number, right: number, bottom: number, left: number) => ({
  borderTopWidth: top,
  borderRightWidth: right,
  borderBottomWidth: bottom,
  borderLeftWidth: left,
});

/** Sheets, docked panels, and the forms and menus inside them. */
export function panelStyles(colors: PaletteColors) {
  const { softCard, separator } = surfaces(colors);
  // Sets a border colour but no width, so an edge shows just where an entry gives it one.
  // `dockedInspector` names its own background after this spread, which replaces the canvas
  // colour.
  const panel = { backgroundColor: colors.canvas, borderColor: colors.border };
  return StyleSheet.create({
    sheet: { ...panel, ...corners(26, 0), ...borders(1, 1, 0, 1), ...DEPTH.sheet, flexGrow: 1 },
    sheetDialog: {
      ...panel,
      ...corners(radius.panel, radius.panel),
      ...borders(1, 1, 1, 1),
      ...DEPTH.island,
    },
    sheetSideDrawer: { ...panel, ...corners(0, 0), ...borders(0, 0, 0, 1), ...DEPTH.island },
    dockedInspector: {
      ...panel,
      ...DEPTH.island,
      backgroundColor: colors.surface,
      borderLeftWidth: 1,
      flexShrink: 0,
    },
    compactSheet: { flexGrow: 0, paddingBottom: 10 },
    sheetGrabberZone: { alignItems: "center", paddingTop: 9, paddingBottom: 4 },
    sheetGrabber: {
      width: 38,
      height: 4.5,
      borderRadius: 2.5,
      backgroundColor: colors.textSecondary,
      opacity: 0.34,
    },
    sheetHeader: { ...ROW, ...padding(14, 4), justifyContent: "space-between", minHeight: 50 },
    sheetHeaderCompact: { minHeight: 44 },
    sheetTitleStack: { ...FILL_ROW, justifyContent: "center", paddingHorizontal: 6 },
    sheetHeading: { ...font(16, 22, "600"), color: colors.textPrimary, textAlign: "center" },
    sheetSubheading: { ...font(11, 15), color: colors.textSecondary, textAlign: "center" },
    sheetGroup: {
      ...softCard,
      marginHorizontal: 16,
      marginTop: 10,
      borderRadius: radius.popover,
      overflow: "hidden",
    },

    form: { paddingHorizontal: 20, paddingTop: 10, paddingBottom: 24, gap: 8 },
    formCompact: { paddingTop: 4, paddingBottom: 12, gap: 4 },
    field: { ...font(16, 24), ...padding(0, 12), color: colors.textPrimary, minHeight: 48 },
    noteSurface: { ...softCard, ...padding(14, 10), borderRadius: radius.popover },
    noteSurfaceCompact: { paddingVertical: 6 },
    noteHelper: { ...type.caption, color: colors.textSecondary, paddingHorizontal: 2 },
    note: { ...font(16, 24), ...padding(14, 10), minHeight: 200, textAlignVertical: "top" },
    noteCompact: { minHeight: 160, paddingVertical: 8 },

    actionRow: { ...separator, ...padding(16, 13), minHeight: 52, justifyContent: "center" },
  });
}
