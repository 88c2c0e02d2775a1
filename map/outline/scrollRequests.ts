import type { Point } from "@velmora/format";
import type { LayoutRect } from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";
import type { ViewSize } from "../useViewSize";

/** The offset last reported by a scrolling view, and the target that it has been sent to. */
export interface ScrollRequestState {
  offset: number;
  pending: number | null;
}

function samePixel(a: number, b: number, pixelRatio: number): boolean {
  return Math.abs(a - b) <= 1 / Math.max(1, pixelRatio);
}

/** Notes a reported offset, and tells whether the user, and not a request, brought the view there. */
export function recordScroll(state: ScrollRequestState, offset: number, pixelRatio: number) {
  const arrived = state.pending !== null && samePixel(offset, state.pending, pixelRatio);
  const byUser = !arrived && offset !== state.offset;
  state.offset = offset;
  if (arrived || byUser) state.pending = null;
  return byUser;
}

/** The offset to scroll to, or null when the view is there already or on its way. */
export function requestScroll(state: ScrollRequestState, target: number, pixelRatio: number) {
  if (samePixel(target, state.pending ?? state.offset, pixelRatio)) return null;
  state.pending = target;
  return target;
}

export interface ScrollArea {
  height: number;
  contentHeight: number;
  /** The bands that the editor's chrome covers, with some air. */
  topMargin: number;
  bottomMargin: number;
}

/** The nearest offset that shows a row clear of the chrome. A row too tall for that shows its top. */
export function offsetShowing(
  row: { top: number; bottom: number },
  offset: number,
  { height, contentHeight, topMargin, bottomMargin }: ScrollArea,
): number {
  const showingTop = row.top - topMargin;
  const showingBottom = row.bottom - height + bottomMargin;
  if (offset >= showingBottom && offset <= showingTop) return offset;
  const target = Math.min(showingTop, Math.max(showingBottom, offset));
  return Math.max(0, Math.min(target, contentHeight - height));
}

/** The offsets that centre a rectangle in a view scrolling both ways, never hiding its top. */
export function selectionScrollTarget(rect: LayoutRect, view: ViewSize, content: ViewSize): Point {
  const clamp = (offset: number, most: number) => Math.max(0, Math.min(offset, most));
  const above = Math.max(MAP_LAYOUT.padding, (view.height - rect.height) / 2);
  return {
    x: clamp(rect.x - (view.width - rect.width) / 2, content.width - view.width),
    y: clamp(rect.y - above, content.height - view.height),
  };
}
