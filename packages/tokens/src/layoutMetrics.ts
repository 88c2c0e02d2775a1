/*
 * Turns a window size into one set of layout values. The width is cleaned first, and the class,
 * columns, docking and dialog limits all derive from that cleaned number, so they agree with one
 * another.
 */
import { DesignTokens } from "./tokens";

/** How screens and sheets adapt to a window size. */
export interface LayoutMetrics {
  width: number;
  height: number;
  layoutClass: "compact" | "medium" | "expanded";
  isCompact: boolean;
  isMedium: boolean;
  isExpanded: boolean;
  isWide: boolean;
  isWideScreen: boolean;
  canDockInspector: boolean;
  inspectorWidth: number;
  librarySidebarWidth: number;
  libraryGridColumns: 1 | 2 | 3;
  dialogMaxWidth: number;
  popoverMaxWidth: number;
  outlineMaxWidth: number;
}

const { breakpointPx, size } = DesignTokens;

/**
 * NaN and the infinities become 0, as do negative numbers. A NaN that got through would fail both
 * comparisons in layoutClassOf and come out as expanded.
 */
const asLength = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0);

function layoutClassOf(width: number): LayoutMetrics["layoutClass"] {
  if (width < breakpointPx.mobile) return "compact";
  return width < breakpointPx.compact ? "medium" : "expanded";
}

function gridColumnsOf(width: number): LayoutMetrics["libraryGridColumns"] {
  if (width < breakpointPx.mobile) return 1;
  // Three columns also need 860 units left beside the sidebar, so an expanded window can still
  // have two.
  return width >= breakpointPx.compact && width - size.librarySidebar >= 860 ? 3 : 2;
}

export function resolveLayoutMetrics(windowWidth: number, windowHeight: number): LayoutMetrics {
  const width = asLength(windowWidth);
  const layoutClass = layoutClassOf(width);
  const canDockInspector = width >= 960;
  // The dialog limit is the width less 48, held between 320 and 580: 400 gives 352, and 960 gives
  // 580.
  return {
    width,
    height: asLength(windowHeight),
    layoutClass,
    isCompact: layoutClass === "compact",
    isMedium: layoutClass === "medium",
    isExpanded: layoutClass === "expanded",
    isWide: width >= breakpointPx.wide,
    isWideScreen: width >= breakpointPx.mobile,
    canDockInspector,
    inspectorWidth: canDockInspector ? 336 : 340,
    librarySidebarWidth: size.librarySidebar,
    libraryGridColumns: gridColumnsOf(width),
    dialogMaxWidth: Math.min(580, Math.max(320, width - 48)),
    popoverMaxWidth: Math.min(380, Math.max(300, width - 48)),
    outlineMaxWidth: 780,
  };
}
