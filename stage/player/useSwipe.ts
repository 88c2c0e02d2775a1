/*
 * Tells sideways swipes from taps and vertical scrolling by way of React Native's responder
 * capture. The start of a touch is noted but left to the children; a move takes the gesture over
 * once it is clearly sideways, and the release reports a direction if it went far enough. A ref
 * carries the touch through these calls, so that none of them causes a redraw.
 */
import { useRef } from "react";
import type { GestureResponderEvent, ViewProps } from "react-native";

const TAKE_OVER_TRAVEL = 22;
const SIDEWAYS_RATIO = 1.4;
const SWIPE_TRAVEL = 48;

/** Sideways swipes over a view that scrolls vertically and holds pressable things. */
export function useSwipe(onSwipe: (direction: "forward" | "back") => void) {
  const touch = useRef({ x: 0, y: 0, taken: false });
  const travel = ({ nativeEvent }: GestureResponderEvent) => ({
    x: nativeEvent.pageX - touch.current.x,
    y: nativeEvent.pageY - touch.current.y,
  });

  const handlers: ViewProps = {
    onStartShouldSetResponderCapture({ nativeEvent }) {
      // Clears `taken` here and not on release, so that `wasSwipe` can still answer for a click
      // that follows the release.
      touch.current = { x: nativeEvent.pageX, y: nativeEvent.pageY, taken: false };
      return false;
    },
    onMoveShouldSetResponderCapture(event) {
      const { x, y } = travel(event);
      // 30 across and 20 down is enough, since 1.4 × 20 = 28; 30 across and 25 down would need
      // more than 35. Once taken, a touch stays taken even if it bends.
      touch.current.taken ||=
        Math.abs(x) > Math.max(TAKE_OVER_TRAVEL, SIDEWAYS_RATIO * Math.abs(y));
      return touch.current.taken;
    },
    // Keeps the gesture when another view, such as a scroll view, asks for it midway.
    onResponderTerminationRequest: () => false,
    onResponderRelease(event) {
      // A drag that was taken over but ends less than 48 away does nothing. Leftward travel is
      // negative and means forward.
      const { x } = travel(event);
      if (Math.abs(x) >= SWIPE_TRAVEL) onSwipe(x < 0 ? "forward" : "back");
    },
  };
  // A mouse still clicks what it was dragged across.
  return { handlers, wasSwipe: () => touch.current.taken };
}
