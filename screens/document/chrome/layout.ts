// Where the chrome floats, and how much of the view's edges it covers.
import type { LayoutMetrics } from "@velmora/tokens";
import type { EdgeInsets } from "react-native-safe-area-context";
import type { EditorSnapshot } from "../state/snapshot";
import { errorBannerText } from "../state/status";

export interface EditorWindow {
  metrics: LayoutMetrics;
  insets: EdgeInsets;
  keyboardInset: number;
  keyboardShown: boolean;
  /** Little height is left above the keyboard. */
  compact: boolean;
}

/** Where each side of a floating element stands. */
function edgesOf(now: EditorSnapshot, { metrics, insets, keyboardShown, compact }: EditorWindow) {
  const bottom = Math.max(10, insets.bottom + 6);
  const aboveKeyboard = compact ? 4 : 6;
  return {
    top: insets.top + (now.typing && compact ? 4 : 6),
    left: insets.left + 12,
    right: insets.right + 12,
    bottom,
    editingBottom: keyboardShown ? aboveKeyboard : bottom,
    /** What the docked inspector adds to the right margin. */
    inspector: now.inspectorDocked ? metrics.inspectorWidth + 12 : 0,
  };
}

function minimapWanted({ minimapOverride, largeMap }: EditorSnapshot, wide: boolean) {
  return minimapOverride ?? (wide && largeMap);
}

function shownElements(now: EditorSnapshot, wide: boolean) {
  const { typing, multiSelectIds } = now;
  const inMap = now.viewState.view === "map";
  const browsing = !typing && !multiSelectIds;
  return {
    sheetsBar: !typing && now.document.sheets.length > 1,
    findBar: !typing && now.findOpen,
    batchDock: !typing && multiSelectIds !== null,
    toolbar: browsing && !wide,
    viewportControls: browsing && wide && inMap,
    // It steps aside while a title is typed, and is soon back.
    minimap: !multiSelectIds && inMap && minimapWanted(now, wide),
  };
}

export function resolveChromeLayout(now: EditorSnapshot, window: EditorWindow) {
  const wide = window.metrics.isWideScreen;
  const edges = edgesOf(now, window);
  const shown = shownElements(now, wide);

  const topStack: [shown: unknown, height: number][] = [
    [true, now.typing && window.compact ? 40 : 48],
    [shown.sheetsBar && !wide, 42],
    [shown.findBar, 52],
    [now.focusMode, 50],
    [now.recovery, 112],
    [errorBannerText(now), 62],
  ];
  const topHeight = topStack.reduce((sum, [isShown, height]) => sum + (isShown ? height : 0), 0);

  function bottomClearance(): number {
    if (now.typing) return edges.editingBottom + 56;
    if (shown.batchDock) return edges.bottom + 84;
    if (!wide) return edges.bottom + 62;
    return edges.bottom + (shown.sheetsBar || shown.viewportControls ? 54 : 16);
  }

  const clearances = {
    topClearance: edges.top + topHeight + 8,
    bottomClearance: bottomClearance(),
    leftClearance: edges.left,
    rightClearance: edges.inspector && edges.inspector + edges.right,
  };
  return { ...window, wide, edges, shown, clearances };
}

export type ChromeLayout = ReturnType<typeof resolveChromeLayout>;
