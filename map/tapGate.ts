export const DOUBLE_TAP_MS = 360;
/** The release that ends a gesture may arrive as a tap on whatever lies under it. */
const AFTER_GESTURE_MS = 260;
/** The long press of a held topic may arrive just after its drag has ended. */
const AFTER_DRAG_MS = 80;
const ONGOING = Number.POSITIVE_INFINITY;

export type TapGate = ReturnType<typeof createTapGate>;

/** Tells the presses that the user means from those that are only part of a gesture. */
export function createTapGate(now: () => number = Date.now) {
  let multiTouch = false;
  let gestureUntil = 0;
  let dropUntil = 0;
  let dragUntil = 0;
  let lastTap: { id: string; at: number } | null = null;

  return {
    touchStarted(fingers: number) {
      multiTouch = fingers > 1;
      // A fresh touch is no part of the gesture before it, even while the map still coasts.
      if (!multiTouch) gestureUntil = 0;
    },
    touchesEnded() {
      multiTouch = false;
    },
    gestureStarted() {
      lastTap = null;
      gestureUntil = ONGOING;
    },
    cameraRested() {
      if (gestureUntil === ONGOING) gestureUntil = now() + AFTER_GESTURE_MS;
    },
    dragStarted() {
      lastTap = null;
      dragUntil = ONGOING;
    },
    dragEnded(tapsWait: boolean) {
      dragUntil = now() + AFTER_DRAG_MS;
      if (tapsWait) dropUntil = now() + AFTER_GESTURE_MS;
    },

    allowsTap: () => !multiTouch && now() >= Math.max(gestureUntil, dropUntil),
    allowsLongPress: () => !multiTouch && now() >= Math.max(gestureUntil, dragUntil),
    /** Notes a tap on a topic, and tells whether it completes a double tap. */
    isSecondTap(id: string): boolean {
      const second = lastTap?.id === id && now() - lastTap.at < DOUBLE_TAP_MS;
      lastTap = second ? null : { id, at: now() };
      return second;
    },
    /**
     * Moves the map once no second tap can come that would miss its topic. Who starts a gesture
     * before that moves it himself. Returns what calls it off.
     */
    afterTap(move: () => void): (() => void) | undefined {
      const tap = lastTap;
      const wait = tap ? tap.at + DOUBLE_TAP_MS - now() : 0;
      if (wait <= 0) return void move();
      const timer = setTimeout(() => lastTap === tap && move(), wait);
      return () => clearTimeout(timer);
    },
  };
}
