import type { Measurements, NormalMeasurement } from "./measuredHeights";

export interface BatchTiming {
  first: boolean;
  /** For the camera to come to rest. */
  waited: boolean;
  /** The camera has left the place in which it was put first. */
  moved: boolean;
}

/**
 * Collects the heights that topics report and hands them over once a frame. While the camera
 * moves they wait, because a new layout would cost frames and shift the map under the finger.
 */
export function createMeasurementQueue(
  apply: (reports: Measurements, timing: BatchTiming) => void,
) {
  let pending = new Map<string, NormalMeasurement>();
  let frame: number | undefined;
  let moving = false;
  let timing: BatchTiming = { first: true, waited: false, moved: false };

  function flush() {
    frame = undefined;
    timing.waited ||= moving;
    if (moving) return;
    apply(pending, timing);
    pending = new Map();
    timing = { ...timing, first: false, waited: false };
  }

  function schedule() {
    if (pending.size > 0) frame ??= requestAnimationFrame(flush);
  }

  return {
    report(nodeId: string, signature: string, height: number) {
      pending.set(nodeId, { signature, height });
      schedule();
    },
    setMoving(active: boolean) {
      moving = active;
      timing.moved ||= active;
      schedule();
    },
    cancel() {
      if (frame !== undefined) cancelAnimationFrame(frame);
      frame = undefined;
    },
  };
}
