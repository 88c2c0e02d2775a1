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
  /** What the chrome covers, or covered before a title was typed, if that is more. */
  restingClearance: number;
  topClearance: number;
  bottomClearance: number;
}

interface ScrollHost {
  pixelRatio: number;
  scrollTo(offset: number): void;
  showWindow(window: RowWindow): void;
}

/**
 * The empty space before the first row and after the last. No row moves while a title is typed: the
 * second tap of two would hit the next.
 */
export function listInsets(scene: Pick<OutlineScene, "restingClearance" | "bottomClearance">) {
  return {
    paddingTop: Math.max(10, scene.restingClearance + 6),
    paddingBottom: Math.max(28, scene.bottomClearance + 16),
  };
}

/** What a row in view keeps from the edges, for the chrome and some air. */
export function rowMargins(scene: Pick<OutlineScene, "topClearance" | "bottomClearance">) {
  return {
    topMargin: Math.max(16, scene.topClearance + 6),
    bottomMargin: Math.max(16, scene.bottomClearance + 12),
  };
}

/**
 * Knows where every row lies, chooses the rows to draw, and keeps the selection in view. Only
 * heights are recorded: offsets are summed from them, so none can outlive a change of the rows.
 *
 * A row that comes in above the view seldom has the height that was guessed for it, and scrolling
 * by the difference would stop a fling. So it is first measured outside the flow, and then the list
 * is shifted by the difference. The shift is traded for a scroll only when the top draws near.
 */
export function createOutlineScroller(latest: () => OutlineScene, host: ScrollHost) {
  const heights = new Map<string, number>();
  const scroll: ScrollRequestState = { offset: 0, pending: null };
  let table: { list: OutlineList; offsets: Float64Array } | undefined;
  let window = FIRST_WINDOW;
  /** Until the user scrolls away, the selection stays in view while rows find their heights. */
  let following = true;
  /** The user has scrolled until nothing of the selection was left in view. */
  let readsElsewhere = false;
  /** The rows outside the flow, each with the height that is kept free for it. */
  let measuring = new Map<string, number>();
  let shift = 0;
  /** The shift is to go with the next draw. */
  let settling = false;
  let needsDraw = false;

  function offsetsOf(list: OutlineList): Float64Array {
    if (table?.list !== list) {
      table = { list, offsets: prefixOffsets(list.rows, heights, list.related) };
    }
    return table.offsets;
  }

  function moveWindow(scene: OutlineScene) {
    const { list, viewHeight, selectedIndex } = scene;
    const offsets = offsetsOf(list);
    const listTop = (scroll.pending ?? scroll.offset) - listInsets(scene).paddingTop - shift;
    const next = nextRowWindow(window, offsets, listTop, viewHeight);
    if (next === window) return;
    const waiting = measuring;
    measuring = new Map();
    for (let index = next.start; index <= next.end; index++) {
      const id = list.rows[index]?.node.id;
      if (id === undefined) break;
      // The selected row is always drawn, so it would not report again.
      const isNew = (index < window.start || index > window.end) && index !== selectedIndex;
      const [top = 0, bottom = 0] = [offsets[index], offsets[index + 1]];
      if (waiting.has(id) || (isNew && bottom <= listTop)) measuring.set(id, bottom - top);
    }
    window = next;
    needsDraw = true;
  }

  function updateWindow() {
    const scene = latest();
    const windowed = scene.list.rows.length >= WINDOWING_THRESHOLD;
    if (windowed && scene.viewHeight > 0) moveWindow(scene);
    const above = windowed ? (offsetsOf(scene.list)[window.start] ?? 0) : 0;
    if (shift !== 0 && !settling && Math.min(above, above + shift) <= 0) {
      settling = true;
      needsDraw = true;
    }
    if (needsDraw) host.showWindow({ ...window });
    needsDraw = false;
  }

  const topOf = (scene: OutlineScene, index: number) =>
    listInsets(scene).paddingTop + shift + (offsetsOf(scene.list)[index] ?? 0);

  function isSelectionSeen() {
    const scene = latest();
    const { selectedIndex, viewHeight, topClearance, bottomClearance } = scene;
    const isBelowTop = topOf(scene, selectedIndex + 1) > scroll.offset + topClearance;
    const isAboveBottom =
      topOf(scene, selectedIndex) < scroll.offset + viewHeight - bottomClearance;
    return selectedIndex >= 0 && isBelowTop && isAboveBottom;
  }

  function scrollToSelection() {
    const scene = latest();
    const { list, selectedIndex, viewHeight: height } = scene;
    if (selectedIndex < 0 || height === 0) return;
    const row = { top: topOf(scene, selectedIndex), bottom: topOf(scene, selectedIndex + 1) };
    const wanted = offsetShowing(row, scroll.pending ?? scroll.offset, {
      height,
      contentHeight: topOf(scene, list.rows.length) + listInsets(scene).paddingBottom,
      ...rowMargins(scene),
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
    /** Whether a row is to be drawn outside the flow, in the place that is kept for it. */
    isMeasuring: (nodeId: string) => measuring.has(nodeId),
    /** How far below its proper place the list is to be drawn. */
    shift: () => (settling ? 0 : shift),
    /** Call it with every draw, before that is painted. */
    drawnWith(drawnShift: number) {
      if (!settling || drawnShift !== 0) return;
      const offset = scroll.pending ?? scroll.offset;
      // Who has jumped to the very top wants the first row.
      scroll.offset = offset > 0 ? Math.max(0, offset - shift) : 0;
      scroll.pending = null;
      [shift, settling] = [0, false];
      host.scrollTo(scroll.offset);
      refresh();
    },
    showSelection() {
      [following, readsElsewhere] = [true, false];
      refresh();
    },
    /** For changes around the selection, which others may have made. */
    keepSelection() {
      // A view that grows may scroll by itself first, which looked like a step away.
      readsElsewhere &&= !isSelectionSeen();
      following ||= !readsElsewhere;
      refresh();
    },
    rowMeasured(nodeId: string, height: number) {
      if (height <= 0) return;
      const kept = measuring.get(nodeId);
      if (kept !== undefined) {
        measuring.delete(nodeId);
        shift += kept - height;
        needsDraw = true;
      }
      if (heights.get(nodeId) === height) return;
      heights.set(nodeId, height);
      table = undefined;
    },
    /** A scroll that was sent before the content had grown may have fallen short. */
    contentResized() {
      scroll.pending = null;
      refresh();
    },
    scrolled(offset: number) {
      if (recordScroll(scroll, offset, host.pixelRatio)) {
        [following, readsElsewhere] = [false, !isSelectionSeen()];
      }
      updateWindow();
    },
    refresh,
  };
}
