import { openLink } from "@velmora/ui";
import { useState } from "react";
import type { GestureResponderEvent } from "react-native";
import { createDragSession, type DragScene } from "./drag/dragSession";
import type { NodeDragState } from "./drag/dragState";
import { createMapPresses } from "./mapPresses";
import type { TapGate } from "./tapGate";
import { useLatest } from "./useLatest";

/** Taps, long presses and drags. Every handler lasts as long as the view. */
export function useMapInteraction(scene: DragScene, gate: TapGate) {
  const latest = useLatest(scene);
  const [drag, setDrag] = useState<NodeDragState | null>(null);
  const [handlers] = useState(() => ({
    presses: createMapPresses(() => latest().inputs, gate, openLink),
    dragHandlers: createDragSession(latest, gate, setDrag),
    touchWatchers: {
      // Asked at every touch and every mouse press, before any control. It only listens.
      onStartShouldSetResponderCapture({ nativeEvent }: GestureResponderEvent) {
        gate.touchStarted(nativeEvent.touches.length);
        return false;
      },
      onTouchEnd(event: GestureResponderEvent) {
        // A browser would follow a hold with a click, on the menu that the hold has just opened.
        if (!gate.allowsTap() && event.cancelable) event.preventDefault();
        if (event.nativeEvent.touches.length === 0) gate.touchesEnded();
      },
      onTouchCancel: gate.touchesEnded,
    },
  }));
  return { drag, ...handlers };
}
