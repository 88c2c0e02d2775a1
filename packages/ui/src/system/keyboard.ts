import { type KeyboardFrame, readKeyboard, watchKeyboard } from "@velmora/platform/keyboard";
import { useState, useSyncExternalStore } from "react";
import { useWindowDimensions } from "react-native";
import { resolveKeyboardOverlap } from "./keyboardOverlap";
import { createMirror } from "./mirror";

interface KeyboardState {
  /** Null while the keyboard is hidden. */
  frame: KeyboardFrame | null;
  /** False for the reading taken before any event came. */
  fromListener: boolean;
}

const KeyboardStateStore = createMirror<KeyboardState>({
  idle: { frame: null, fromListener: false },
  read: () => ({ frame: readKeyboard(), fromListener: false }),
  watch: (publish) => watchKeyboard((frame) => publish({ frame, fromListener: true })),
});

export const subscribeKeyboardState = KeyboardStateStore.subscribe;

/** The pixels at the bottom of the window that the software keyboard covers. */
export function useKeyboardInset(): number {
  const { frame, fromListener } = useSyncExternalStore(
    subscribeKeyboardState,
    KeyboardStateStore.get,
  );
  const { height } = useWindowDimensions();
  // The first reading says nothing about a window of another size.
  const [firstHeight] = useState(height);
  return resolveKeyboardOverlap(frame, fromListener ? height : firstHeight);
}

export function useKeyboardVisible(): boolean {
  return useSyncExternalStore(
    subscribeKeyboardState,
    () => KeyboardStateStore.get().frame !== null,
  );
}

/** True when the keyboard or a low window leaves so little height that chrome should tighten. */
export function useCompactHeight(): boolean {
  return useWindowDimensions().height - useKeyboardInset() < 460;
}
