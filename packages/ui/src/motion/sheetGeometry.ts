/*
 * Works out where a sheet sits, how large it may grow and where it enters from. The window's width
 * settles the presentation, which leads to one of three arrangements; dialogs and popovers share
 * the centered one and differ only in their default width. It keeps no state, so the result
 * follows from the arguments and the design tokens alone.
 */
import { DesignTokens } from "@velmora/tokens";

export type SheetPresentation = "bottom-sheet" | "dialog" | "popover" | "side-sheet";

/** Phones always get a bottom sheet; wider windows get what the caller asks for. */
export function resolveSheetPresentation(
  windowWidth: number,
  widePresentation: SheetPresentation = "dialog",
): SheetPresentation {
  // A window exactly as wide as the breakpoint already counts as wide.
  return windowWidth < DesignTokens.breakpointPx.mobile ? "bottom-sheet" : widePresentation;
}

export interface SheetPlacement {
  topPadding?: number;
  widePresentation?: SheetPresentation;
  /** The greatest width of a dialog or popover; the width of a side sheet. */
  wideMaxWidth?: number;
}

interface SheetGeometry {
  arrangement: "bottom" | "centered" | "side";
  paddingTop: number;
  size: { width?: number; maxWidth?: number; maxHeight: number | "100%" };
  /** The pose that the panel enters from and leaves to. */
  hidden: { opacity: number; x: number; y: number };
}

export function resolveSheetGeometry(
  window: { width: number; height: number },
  keyboardInset: number,
  { topPadding = 24, widePresentation, wideMaxWidth }: SheetPlacement,
): SheetGeometry {
  const kind = resolveSheetPresentation(window.width, widePresentation);
  // The floor of 156 can exceed the room that is really left, so the panel's own style has to let
  // it shrink.
  const heightBelow = (top: number) => Math.max(156, window.height - top - keyboardInset);

  if (kind === "side-sheet") {
    // Leaves 40 of the window free but never caps below 280: at 600 wide the cap is 560, so 356
    // stands and 700 becomes 560.
    const width = Math.min(wideMaxWidth ?? 356, Math.max(280, window.width - 40));
    return {
      arrangement: "side",
      paddingTop: 0,
      size: { width, maxHeight: "100%" },
      hidden: { opacity: 1, x: width, y: 0 },
    };
  }
  if (kind === "bottom-sheet") {
    // A height of 844 gives 523; 400 gives 248, raised to 280; 1000 gives 620, cut to 560.
    const travel = Math.min(560, Math.max(280, Math.round(window.height * 0.62)));
    return {
      arrangement: "bottom",
      paddingTop: topPadding,
      size: { maxHeight: heightBelow(topPadding) },
      hidden: { opacity: 1, x: 0, y: travel },
    };
  }
  // The raised padding also enters the height, so the two agree: 8 becomes 16, and 800 leaves 784.
  const paddingTop = Math.max(16, topPadding);
  const maxWidth = wideMaxWidth ?? (kind === "popover" ? 380 : 560);
  return {
    arrangement: "centered",
    paddingTop,
    size: { maxWidth, maxHeight: heightBelow(paddingTop) },
    hidden: { opacity: 0, x: 0, y: 16 },
  };
}
