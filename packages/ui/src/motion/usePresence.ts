/*
 * Turns a `visible` flag into two animated values and a `mounted` flag that outlasts it. On
 * hiding, the container lingers until the move's exit reports back or the time limit passes;
 * `finish` then resets the values and lets it unmount. If it is shown again before that, the
 * effect's cleanup disowns the pending exit, and the new animation starts from the current values.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { type SharedValue, useSharedValue, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import type { PresenceMotion } from "./timings";

export interface Presence {
  /** Visible, or still leaving. */
  mounted: boolean;
  /** Both run from 0, hidden, to 1, at rest. */
  fade: SharedValue<number>;
  move: SharedValue<number>;
}

interface PresenceInputs {
  visible: boolean;
  reducedMotion: boolean;
  /** Whether a container that is visible from its first render animates in. */
  animateInitial?: boolean;
}

/** Drives a container in and out. Turned round halfway, it reverses from where it stands. */
export function usePresence(
  motion: PresenceMotion,
  { visible, reducedMotion, animateInitial = true }: PresenceInputs,
): Presence {
  // Starting at 1 puts the container at rest in its first frame, so the entrance has no distance
  // to cover.
  const start = visible && (reducedMotion || !animateInitial) ? 1 : 0;
  const fade = useSharedValue(start);
  const move = useSharedValue(start);
  const [lingering, setLingering] = useState(visible);
  const shown = useRef(visible);

  useLayoutEffect(() => {
    const jumpTo = (value: number) => {
      fade.set(value);
      move.set(value);
    };
    if (visible) {
      shown.current = true;
      setLingering(true);
      if (reducedMotion) return jumpTo(1);
      fade.set(withTiming(1, motion.fade.enter));
      move.set(withTiming(1, motion.move.enter));
      return;
    }
    // Without this, a container that starts hidden would run an exit and a timer for nothing.
    if (!shown.current) return;

    // Clearing the timer cannot recall a `finish` already scheduled from the animation, so the
    // flag stops that one.
    let abandoned = false;
    const finish = () => {
      if (abandoned) return;
      shown.current = false;
      // When the limit ends the exit, the values may still be partway. A second call just sets the
      // same values again.
      jumpTo(0);
      setLingering(false);
    };
    if (reducedMotion) return finish();
    fade.set(withTiming(0, motion.fade.exit));
    move.set(
      withTiming(0, motion.move.exit, (finished) => {
        "worklet";
        // Not finished means that another animation or value took over, so the exit must not
        // complete.
        if (finished) scheduleOnRN(finish);
      }),
    );
    const limit = setTimeout(finish, motion.exitLimitMs);
    return () => {
      abandoned = true;
      clearTimeout(limit);
    };
  }, [visible, reducedMotion, motion, fade, move]);

  // `visible` counts directly, so the container mounts in the same render, before the effect has
  // run.
  return { mounted: visible || lingering, fade, move };
}
