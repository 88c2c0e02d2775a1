/*
 * Fixed choices and labels that the dialogs offer for layouts, group looks and topic colours. The
 * values are what gets stored or compared, while the labels are only shown. In the swatch lists
 * the first entry has no value and stands for the default.
 */
import type { BaseDirection, BoundaryShape } from "@velmora/format";

export interface Swatch {
  label: string;
  /** Absent for the swatch that stands for no colour of its own. */
  value?: string;
  /** What the value looks like where it is used, if not like itself. */
  shown?: string;
}

/**
 * The Record type makes the compiler demand a label for each base direction, so a direction added
 * to the format fails here first.
 */
export const LEGACY_LAYOUT_LABELS: Record<BaseDirection, string> = {
  right: "逻辑图 · 向右",
  both: "思维导图",
  left: "逻辑图 · 向左",
  down: "组织架构图 · 向下",
};

export const GROUP_COLOR_SWATCHES: readonly Swatch[] = [
  { label: "默认" },
  { label: "森绿", value: "#2F6F4E" },
  { label: "青蓝", value: "#3B6E8C" },
  { label: "琥珀", value: "#B4693E" },
  { label: "靛紫", value: "#6E56A0" },
  { label: "绛红", value: "#8C4A56" },
];

/**
 * Chips appear in this order. "rounded" has to stay in the list, because a group without a shape
 * is shown as that one. The array type does not force every shape to be listed.
 */
export const BOUNDARY_SHAPE_OPTIONS: readonly { id: BoundaryShape; label: string }[] = [
  { id: "rounded", label: "圆角" },
  { id: "dashed", label: "虚线" },
  { id: "brackets", label: "括弧" },
];

export const NODE_TEXT_COLOR_SWATCHES: readonly Swatch[] = [
  { label: "默认" },
  { label: "墨黑", value: "#232D1B" },
  { label: "森绿", value: "#536D32" },
  { label: "海蓝", value: "#1F5E8C" },
  { label: "琥珀", value: "#8F4F1D" },
  { label: "砖红", value: "#9E2F2F" },
  { label: "山紫", value: "#5C4388" },
];

export const NODE_FILL_SWATCHES: readonly Swatch[] = [
  { label: "默认" },
  { label: "柔绿底", value: "#EFF0DE" },
  { label: "浅蓝底", value: "#EAF2FA" },
  { label: "暖米底", value: "#FBF1E4" },
  { label: "浅绯底", value: "#FCEAEA" },
  { label: "淡紫底", value: "#F1ECF9" },
  { label: "纸灰底", value: "#F2F1E4" },
  { label: "深林底", value: "#26391F" },
];
