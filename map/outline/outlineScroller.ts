import type { TreeRow } from "@velmora/geometry";
import {
  FIRST_WINDOW,
  nextRowWindow,
  prefixOffsets,
  type RowWindow,
  WINDOWING_THRESHOLD,
} from "./rowWindow";
import {
  offsetShowing,
  recordScroll,
  requestScroll,
  type ScrollRequestState,
} from "./scrollRequests";

export interface OutlineList {
  rows: readonly TreeRow[];
  /** The topics that show relation chips. */
  related: ReadonlyMap<string, unknown>;
}

export interface OutlineScene {
  list: OutlineList;
  /** -1 while the selected topic is not listed. */
  selectedIndex: number;
  /** 0 until the view has been laid out. */
  viewHeight: number;
  topClearance: number;
  bottomClearance: number;
}

interface ScrollHost {
  pixelRatio: number;
  scrollTo(offset: number): void;
  showWindow(window: RowWindow): void;
}

/** The empty space before the first row and after the last. */
export function listInsets(scene: Pick<OutlineScene, "topClearance" | "bottomClearance">) {
  return {
    paddingTop: Math.max(10, scene.topClearance + 6),
    paddingBottom: Math.max(28, scene.bottomClearance + 16),
  };
}

/**
 * Knows where every row lies, chooses the rows to draw, and keeps the selection in view. Only
 * heights are recorded: offsets are summed from them, so none can outlive a change of the rows.
 */
export function createOutlineScroller(latest: () => OutlineScene, host: ScrollHost) {
  const heights = new Map<string, number>();
  const scroll: ScrollRequestState = { offset: 0, pending: null };
  let table: { list: OutlineList; offsets: Float64Array } | undefined;
  let window = FIRST_WINDOW;
  /** Until the user scrolls away, the selection stays in view while rows find their heights. */
  let following = true;

  function offsetsOf(list: OutlineList): Float64Array {
    if (table?.list !== list) {
      table = { list, offsets: prefixOffsets(list.rows, heights, list.related) };
    }
    return table.offsets;
  }

  function updateWindow() {
    const scene = latest();
    if (scene.list.rows.length < WINDOWING_THRESHOLD || scene.viewHeight === 0) return;
    const listTop = (scroll.pending ?? scroll.offset) - listInsets(scene).paddingTop;
    const next = nextRowWindow(window, offsetsOf(scene.list), listTop, scene.viewHeight);
    if (next === window) return;
    window = next;
    host.showWindow(next);
  }

  function scrollToSelection() {
    const scene = latest();
    const { list, selectedIndex, viewHeight: height } = scene;
    if (selectedIndex < 0 || height === 0) return;
    const { paddingTop, paddingBottom } = listInsets(scene);
    const topOf = (index: number) => paddingTop + (offsetsOf(list)[index] ?? 0);
    const row = { top: topOf(selectedIndex), bottom: topOf(selectedIndex + 1) };
    const wanted = offsetShowing(row, scroll.pending ?? scroll.offset, {
      height,
      contentHeight: topOf(list.rows.length) + paddingBottom,
      topMargin: Math.max(16, scene.topClearance + 6),
      bottomMargin: Math.max(16, scene.bottomClearance + 12),
    });
    const target = requestScroll(scroll, wanted, host.pixelRatio);
    if (target !== null) host.scrollTo(target);
  }

  function refresh() {
    if (following) scrollToSelection();
    updateWindow();
  }

  return {
    offsetsOf,
    showSelection() {
      following = true;
      refresh();
    },
    rowMeasured(nodeId: string, height: number) {
      if (height <= 0 || heights.get(nodeId) === height) return;
      heights.set(nodeId, height);
      table = undefined;
    },
    /** A scroll that was sent before the content had grown may have fallen short. */
    contentResized() {
      scroll.pending = null;
      refresh();
    },
    scrolled(offset: number) {
      if (recordScroll(scroll, offset, host.pixelRatio)) following = false;
      updateWindow();
    },
    refresh,
  };
}
