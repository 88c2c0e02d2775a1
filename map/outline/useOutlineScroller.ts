import { type ComponentRef, useEffect, useLayoutEffect, useRef, useState } from "react";
import { PixelRatio, type ScrollView } from "react-native";
import type { InlineEdit } from "../documentViewInputs";
import { useLatest } from "../useLatest";
import { createOutlineScroller, type OutlineScene } from "./outlineScroller";
import { FIRST_WINDOW } from "./rowWindow";

/** Ties an outline scroller to a scroll view, and tells it when to show the selection. */
export function useOutlineScroller(scene: OutlineScene, editing: InlineEdit | null) {
  const latest = useLatest(scene);
  const editedId = useLatest(editing?.id);
  const scrollView = useRef<ComponentRef<typeof ScrollView>>(null);
  const frame = useRef<number>(undefined);
  const [rowWindow, showWindow] = useState(FIRST_WINDOW);
  const [scroller] = useState(() => {
    const scroller = createOutlineScroller(latest, {
      pixelRatio: PixelRatio.get(),
      scrollTo: (y) => scrollView.current?.scrollTo({ y, animated: false }),
      showWindow,
    });
    // Rows report in bursts, and each burst is worth one pass over the list.
    const refreshSoon = () => {
      frame.current ??= requestAnimationFrame(() => {
        frame.current = undefined;
        scroller.refresh();
      });
    };
    const onRowLayout = (nodeId: string, height: number) => {
      scroller.rowMeasured(nodeId, height);
      // A browser scrolls to the caret by itself, though not clear of the chrome.
      if (nodeId === editedId()) scroller.showSelection();
      else refreshSoon();
    };
    return { ...scroller, onRowLayout };
  });
  useEffect(() => () => cancelAnimationFrame(frame.current ?? 0), []);
  const shift = scroller.shift();
  useLayoutEffect(() => scroller.drawnWith(shift));

  const { list, selectedIndex, viewHeight, topClearance, bottomClearance } = scene;
  const selectedId = list.rows[selectedIndex]?.node.id;
  const rootId = list.rows[0]?.node.id;
  const count = list.rows.length;
  // Whoever types wants to see the field, even after scrolling away from it.
  useEffect(scroller.showSelection, [rootId, selectedId, editing?.id, editing?.text]);
  // Each of the dependencies may put the selection out of view.
  useEffect(editing ? scroller.showSelection : scroller.keepSelection, [
    selectedIndex,
    count,
    viewHeight,
    topClearance,
    bottomClearance,
  ]);
  return { scroller, scrollView, rowWindow, shift };
}
