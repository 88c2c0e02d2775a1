/*
 * Defines one fixed set of colourless styles for sheet content, created once when the module loads
 * and shared by every palette. SheetShell takes its header band, message area and scrolling body
 * from here, and passes the band's border colour in beside the style. Those three areas share a
 * horizontal padding of 18, which keeps their edges in line, so change it in all of them together.
 * The multiline and tall inputs hold only differences: listed after the plain input in a style
 * array, tallInput raises its minHeight from 46 to 156 and leaves its border and radius alone.
 */
import { DesignTokens } from "@velmora/tokens";
import { StyleSheet } from "react-native";
import {
  CENTERED,
  CENTERED_ROW,
  DEPTH,
  FILL_ROW,
  font,
  HAIRLINE,
  PILL,
  padding,
  ROW,
} from "../theme/parts";

/**
 * Only the glyph and card corners follow these tokens. The input (10) and branch tag (6) have
 * literal radii, which a token change does not reach.
 */
const { radius } = DesignTokens;

/** Sizes, shapes and type for the content of sheets. Callers add the colours of their frame. */
export const sheetStyles = StyleSheet.create({
  headerExtra: {
    paddingHorizontal: 18,
    paddingTop: 6,
    paddingBottom: 10,
    borderBottomWidth: HAIRLINE,
  },
  messages: { paddingHorizontal: 18, paddingTop: 10, paddingBottom: 4, gap: 8 },
  body: { paddingHorizontal: 18, paddingTop: 10, paddingBottom: 24, gap: 12 },
  entryGlyph: {
    ...CENTERED,
    width: 40,
    height: 40,
    borderRadius: radius.node,
    borderWidth: HAIRLINE,
  },
  segmented: { ...PILL, ...DEPTH.control, flexDirection: "row", padding: 3, borderWidth: 1 },
  segmentBtn: { ...CENTERED, ...PILL, flex: 1, minHeight: 38, paddingHorizontal: 6 },
  segmentText: font(13, 18),
  input: { ...font(15, 22), ...padding(13, 10), minHeight: 46, borderWidth: 1, borderRadius: 10 },
  multilineInput: { minHeight: 84, textAlignVertical: "top" },
  // A long paste scrolls inside its field, and leaves the button in reach.
  tallInput: { minHeight: 156, maxHeight: 260, textAlignVertical: "top" },
  filterRow: { ...padding(2, 4), gap: 8 },
  filterChip: {
    ...CENTERED,
    ...PILL,
    ...DEPTH.control,
    minHeight: 36,
    paddingHorizontal: 14,
    borderWidth: 1,
  },
  card: { borderRadius: radius.popover, borderWidth: HAIRLINE, padding: 14, gap: 8 },
  cardHeader: { ...ROW, justifyContent: "space-between", gap: 8 },
  cardTitle: { ...FILL_ROW, ...font(16, 22, "600") },
  cardDesc: font(13, 19),
  tag: { ...PILL, ...padding(9, 2), borderWidth: HAIRLINE },
  tagText: font(11, 16, "600"),
  branchPreviewRow: { flexDirection: "row", flexWrap: "wrap", gap: 8 },
  branchTag: { ...padding(9, 4), maxWidth: "100%", borderRadius: 6, borderWidth: HAIRLINE, gap: 1 },
  primaryBtn: {
    ...CENTERED_ROW,
    ...PILL,
    ...DEPTH.control,
    minHeight: 48,
    paddingHorizontal: 20,
    gap: 6,
  },
  primaryBtnText: font(15, 21, "600"),
  secondaryBtn: {
    ...CENTERED_ROW,
    ...PILL,
    ...DEPTH.control,
    minHeight: 46,
    paddingHorizontal: 14,
    borderWidth: 1,
    gap: 6,
  },
  inlineBtns: { ...ROW, gap: 10 },
  emptyBox: { ...CENTERED, ...padding(12, 28), gap: 8 },
  label: font(12, 18, "600"),
  busyRow: { ...ROW, gap: 8, paddingVertical: 4 },
});
