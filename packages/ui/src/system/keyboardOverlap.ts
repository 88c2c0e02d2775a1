import type { KeyboardFrame } from "@velmora/platform/keyboard";

const isPositive = (value: number) => Number.isFinite(value) && value > 0;

/** The part of the keyboard inside the window: nothing, where the system has shrunk the window. */
export function resolveKeyboardOverlap(frame: KeyboardFrame | null, windowHeight: number): number {
  if (!frame || ![frame.height, frame.screenY, windowHeight].every(isPositive)) return 0;
  return Math.round(Math.max(0, Math.min(frame.height, windowHeight - frame.screenY)));
}
