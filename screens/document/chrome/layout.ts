// Where the chrome floats, and how much of the view's edges it covers.
import type { LayoutMetrics } from "@velmora/tokens";
import type { LayoutChangeEvent } from "react-native";
import type { EdgeInsets } from "react-native-safe-area-context";
import type { EditorSnapshot } from "../state/snapshot";
import { errorBannerText } from "../state/status";

/** The elements that float over the view. */
export type ChromeElement =
  | "header"
  | "presenceBar"
  | "sheetsBar"
  | "findBar"
  | "focusTrail"
  | "recoveryBanner"
  | "connectBanner"
  | "errorBanner"
  | "editingBar"
  | "batchDock"
  | "toolbar"
  | "viewportControls";

export type ChromeSizes = Partial<Record<ChromeElement, { width: number; height: number }>>;

/** Between an element and what it must not cover. */
const GAP = 6;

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
    presenceBar: !typing && Boolean(now.model.collaborators?.length),
    sheetsBar: !typing && now.document.sheets.length > 1,
    findBar: !typing && now.findOpen,
    batchDock: !typing && multiSelectIds !== null,
    toolbar: browsing && !wide,
    viewportControls: browsing && wide && inMap,
    // It steps aside while a title is typed, and is soon back.
    minimap: !multiSelectIds && inMap && minimapWanted(now, wide),
  };
}

/**
 * An element counts with the room that it usually takes, and with more once it is found to be higher:
 * a banner may have many lines, and the system's font be large.
 */
export function resolveChromeLayout(
  now: EditorSnapshot,
  window: EditorWindow,
  sizes: ChromeSizes = {},
) {
  const wide = window.metrics.isWideScreen;
  const edges = edgesOf(now, window);
  const shown = shownElements(now, wide);
  const roomFor = (element: ChromeElement, least: number) =>
    Math.max(least, (sizes[element]?.height ?? 0) + GAP);

  const topStack: [shown: unknown, element: ChromeElement, least: number][] = [
    [true, "header", now.typing && window.compact ? 48 : 56],
    [shown.presenceBar, "presenceBar", 44],
    [shown.sheetsBar && !wide, "sheetsBar", 42],
    [shown.findBar, "findBar", 52],
    [now.focusMode, "focusTrail", 50],
    [now.recovery, "recoveryBanner", 112],
    [now.connectingFromId, "connectBanner", 48],
    [errorBannerText(now), "errorBanner", 62],
  ];
  const topHeight = topStack.reduce(
    (sum, [isShown, element, least]) => sum + (isShown ? roomFor(element, least) : 0),
    0,
  );

  const aboveDock = edges.bottom + roomFor("batchDock", 84);
  function bottomClearance(): number {
    if (now.typing) return edges.editingBottom + roomFor("editingBar", 56);
    if (shown.batchDock)
      return aboveDock + (wide && shown.sheetsBar ? roomFor("sheetsBar", 42) : 0);
    if (!wide) return edges.bottom + roomFor("toolbar", 62);
    return edges.bottom + (shown.sheetsBar || shown.viewportControls ? 54 : 16);
  }

  const clearances = {
    topClearance: edges.top + topHeight,
    bottomClearance: bottomClearance(),
    leftClearance: edges.left,
    rightClearance: edges.inspector && edges.inspector + edges.right,
  };
  const besideTabs = shown.viewportControls ? (sizes.viewportControls?.width ?? 290) + 2 * GAP : 0;
  /** On wide windows the sheets stand in the lower left corner, clear of all else there. */
  const sheetTabs = {
    bottom: shown.batchDock ? aboveDock : edges.bottom,
    maxWidth: window.metrics.width - edges.left - edges.right - edges.inspector - besideTabs,
  };
  return { ...window, wide, edges, shown, clearances, sheetTabs };
}

export interface ChromeLayout extends ReturnType<typeof resolveChromeLayout> {
  /** Every floating element reports its size. */
  measure: (element: ChromeElement, event: LayoutChangeEvent) => void;
}
